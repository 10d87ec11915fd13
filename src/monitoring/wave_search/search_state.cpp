/*
 * Measures a complex from its points and edits those points while a search runs. The constructor
 * fixes the lead and the form data to compare with; WalkToExtremum records what a stride passed
 * over and can add a pair of waves. Dropping a pair or moving the onset changes points only, so
 * the amplitudes are out of date until MeasureQrsAmplitudes is called again.
 */
#include "monitoring/wave_search/search_state.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/forms/form_table.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::wave_search {
namespace {

// The second test carries the walk over one flat sample: in 20, 19, 14 the first step falls by
// only 1, but two steps fall by 6.
int EndOfSteepFall(WindowLead signal, int position) {
  while (signal[position + 1] <= signal[position] - 3 || signal[position + 2] <= signal[position] - 5) ++position;
  return position;
}

}  // namespace

float SlopePerSample(int change, int samples) { return static_cast<float>(static_cast<double>(change) / samples); }

void CapGrade(int grade) {
  if (WaveSearchResult.Grade > grade) WaveSearchResult.Grade = grade;
}

WaveSearchState::WaveSearchState(int searched_lead, int first_left_limit, int level_of_baseline,
                                 WaveSearchMode search_mode)
    : lead(searched_lead),
      signal(lead),
      left_limit(first_left_limit),
      base_level(level_of_baseline),
      mode(search_mode),
      has_pacemaker(PacemakerFlag != 0),
      form_amplitudes(FormTable[CurrentForm].SetA[lead]),
      form_qrs(QrsWidthOfForm(CurrentForm)),
      widest_form_qrs(std::max<int>(QrsWidthOfForm(kMainForm), QrsWidthOfForm(kChangedForm))) {}

int WaveSearchState::FindMaximumSample(int first, int last) const {
  int highest = first;
  for (int position = first + 1; position <= last; ++position) {
    if (Rise(highest, position) >= 0) highest = position;
  }
  return highest;
}

void WaveSearchState::MeasureQrsAmplitudes() {
  QrsEnd = RightPos;
  ComplexWidth = QrsEnd - Onset;
  SwingDuration = LargestSwingTrough - LargestSwingPeak;
  // A missing Q counts as 0 deep. R, S, Top and Bottom get no such check and must be set before.
  QDepth = Q > Onset ? Depth(Q) : 0;
  RHeight = Height(R);
  SDepth = Depth(S);
  PeakHeight = Height(Top);
  TroughDepth = Depth(Bottom);
  EndLevel = Height(QrsEnd);
}

// Top and Bottom stay as they are; if they lay in the first pair, the caller has to choose them
// again.
void WaveSearchState::DropFirstPair() {
  R = SecondR;
  S = SecondS;
  DropSecondPair();
}

void WaveSearchState::DropSecondPair() { SecondR = SecondS = kNoPosition; }

void WaveSearchState::MoveOnsetToQ() {
  Onset = Q;
  Q = kNoPosition;
}

WaveSearchState::Excursion WaveSearchState::WalkToExtremum(int start, int count, int polarity, ExtremumUse use) {
  Excursion excursion{.LowestPos = start};
  const int length = std::abs(count);
  // Nothing but a pacing spike fits into so short a stride.
  if (length < 4 && !has_pacemaker) return excursion;

  const int direction = count > 0 ? kForwards : kBackwards;
  const SignalAround at = Around(start);
  int extremum = start;
  int amplitude = 0;
  int lowest = 0;
  // The landing sample is left out: a count of -5 looks at offsets -1 to -4.
  for (int offset = direction; std::abs(offset) < length; offset += direction) {
    const int level = at[offset];
    if (polarity * level > amplitude) {
      amplitude = polarity * level;
      extremum = start + offset;
    }
    if (level < lowest) {
      lowest = level;
      excursion.LowestPos = start + offset;
    }
  }

  // Within a short stride only the largest notch so far counts; a longer one takes whatever it finds.
  const bool is_notch = amplitude > (length >= 6 ? 0 : std::max(ExcursionAmplitude, 5));
  // After a notch of 8, a stride of 5 needs at least 9 to count.
  if (use == ExtremumUse::kNotchAndFirstPeak) ExcursionPos = is_notch ? extremum : start;
  if (!is_notch) return excursion;

  int wave_end = extremum;
  // The length limit ends this walk if the signal never returns to the start level.
  while (std::abs(wave_end - extremum) <= length && polarity * Rise(start, wave_end + direction) > 0) {
    wave_end += direction;
  }
  Notch = extremum;
  ExcursionAmplitude = amplitude;
  ExcursionWidth = std::abs(wave_end - start);

  // Once R has moved off Top, later strides add no further pair.
  if (use == ExtremumUse::kNotchAndFirstPeak && R == Top) {
    SecondR = Top;
    SecondS = Bottom;
    R = extremum;
    S = start;
  }
  if (direction == kForwards && Fall(extremum, EndOfSteepFall(signal, wave_end)) > 2 * Fall(SearchBegin, SearchEnd)) {
    excursion.FollowingWavePeak = extremum;
  }
  return excursion;
}

}  // namespace ecg::wave_search
