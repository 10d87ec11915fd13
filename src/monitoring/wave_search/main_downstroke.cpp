// The main downstroke: the bounds are narrowed to one falling edge, which is then followed to its top and its bottom.

#include <cstdlib>

#include "monitoring/pacing/pacing_state.h"
#include "monitoring/wave_search/search_phases.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

/// The highest sample of the stretch and the lowest one after it. Of a plateau, ripples of one unit included, each
/// takes the side that is next to the fall.
void NarrowBoundsToFall(WindowLead signal) {
  const int last = SearchEnd;
  int top = SearchBegin;
  for (int position = top + 1; position <= last; ++position) {
    const int above_top = signal[position] - signal[top];
    if (above_top >= 0) {
      top = position;
    } else if (above_top == -1 && signal[position + 1] >= signal[position]) {
      top = position + 1;
    }
  }
  int bottom = last;
  for (int position = last - 1; position > top; --position) {
    const int above_bottom = signal[position] - signal[bottom];
    if (above_bottom <= 0) {
      bottom = position;
    } else if (above_bottom == 1 && signal[position - 1] <= signal[position]) {
      bottom = position - 1;
    }
  }
  SearchBegin = top;
  SearchEnd = bottom;
}

/// By more than 20 units, and more than 2.5 a sample, at one of these offsets.
bool RisesSteeply(SignalAround at, int first, int last) {
  for (int offset = first; offset <= last; ++offset) {
    const int rise = at[offset];
    if (rise > 20 && 2 * rise > 5 * offset) return true;
  }
  return false;
}

/// Where a fall that slows down about 20 ms ahead bends most.
int StepToBend(SignalAround at) {
  int step = Dur20;
  int sharpest = 0;
  for (int offset = Dur20 - 1; offset <= Dur20 + 1; ++offset) {
    const int bend = at[offset - Dur20] - 2 * at[offset] + at[offset + Dur20];
    if (bend >= sharpest) {
      sharpest = bend;
      step = offset;
    }
  }
  return step;
}

bool FallsAgainAfter20Ms(SignalAround at) {
  for (const int offset : {0, -1, 1}) {
    if (at[offset + Dur20] - 10 > at[offset + Dur40] && at[offset + Dur40] < 0) return true;
  }
  return false;
}

}  // namespace

Phase WaveSearch::FindMainDownstroke() {
  NarrowBoundsToFall(signal);
  ForgetComplex();
  while (const int step = StepToTop(SearchBegin)) SearchBegin = SearchBegin - step;
  while (const int step = StepToBottom(SearchEnd)) SearchEnd = SearchEnd + step;
  return AcceptMainDownstroke();
}

void WaveSearch::ForgetComplex() {
  Onset = Q = R = S = SecondR = SecondS = QrsEnd = TPeak = TEnd = Top = Bottom = Notch = kNoPosition;
  ExcursionPos = RePeakPos = EndCap = kNoPosition;
  ExcursionAmplitude = ExcursionWidth = 0;
  WaveSearchResult.StimulusPosition = kNoPosition;
  WaveSearchResult.StimulusEnd = kNoPosition;
}

int WaveSearch::StepToTop(int top) {
  if (top <= left_limit + 1) return kStop;
  const SignalAround at = Around(top);
  if (at[-1] > 4) return 1;
  if (at[-2] > 8) return 2;
  // A small step counts when it leads to a peak, not up an endless slope.
  if (at[-1] > 0 && (at[-Dur20] < at[-2] || at[-Dur15] > at[-Dur25] || at[-Dur20] > at[-Dur30])) return 1;

  const auto stride = [&](int length, int step) {
    WalkToExtremum(top, -length, kDownwards);
    return step;
  };
  if (top >= left_limit + 3 && at[-3] > 6) return stride(3, 3);
  // A top well below the baseline is rather a notch of the downstroke.
  if (signal[top] >= base_level - 15) return kStop;
  if (top > left_limit + Dur20 && at[-Dur25] > 8) return stride(Dur25, 3);
  if (top > left_limit + Dur35 && at[-Dur40] > 12) return stride(Dur40, Dur25);
  return kStop;
}

int WaveSearch::StepToBottom(int bottom) {
  const SignalAround at = Around(bottom);
  if (at[1] <= -3) return 1;
  if (at[2] <= -5) return 2;
  // A small step counts when it leads to a trough.
  if (at[1] < 0 && (at[Dur20] > at[2] || at[Dur25] - 1 > at[Dur15] || at[Dur30] - 2 > at[Dur20])) return 1;

  // Notches: the fall pauses and goes on.
  if (at[3] < -9) {
    WalkToExtremum(bottom, 3, kUpwards);
    return 3;
  }
  if (at[2] > 20) return kStop;
  if (at[Dur20] < at[2] - 12 && at[Dur20] < -8) {
    WalkToExtremum(bottom, Dur20, kUpwards);
    return Dur20;
  }
  if (at[Dur15] - 12 > at[Dur30] && at[Dur30] < -8) return StrideOverHump(bottom, Dur30, Dur20);

  if (bottom >= SearchBegin + Dur90 && !has_pacemaker) return kStop;
  return SlowStepToBottom(bottom);
}

/// Where the fall has become slow: on to a trough or a bend nearby, or over a flat stretch to a further fall.
int WaveSearch::SlowStepToBottom(int bottom) {
  const SignalAround at = Around(bottom);
  if (RisesSteeply(at, 1, 6)) return kStop;
  for (int offset = 1; offset <= 8; ++offset) {
    const bool is_lower_trough = at[offset] < 0 && at[offset + Dur20] > at[offset] + 8;
    if (is_lower_trough) return StrideOverHump(bottom, 6, offset);
  }
  const int next_fall = -at[Dur20];
  if (next_fall > 6 && next_fall > at[Dur20] - at[2 * Dur20] + 2) return StepToBend(at);

  const int room = SearchBegin + Dur110 - bottom;
  const bool gets_lower_in_time = (Dur40 < room && at[Dur40] < -10) || (Dur50 < room && at[Dur60] < -10);
  if (gets_lower_in_time && FallsAgainAfter20Ms(at)) return StrideOverHump(bottom, Dur40, Dur20);

  // Only small and paced complexes fall more hesitantly still.
  const bool may_be_paced = has_pacemaker && PacingChamber != kAtrialPacing;
  if (!may_be_paced && form_amplitudes[kSwingElement] >= 70) return kStop;
  if (RisesSteeply(at, 7, 12)) return kStop;
  if (at[Dur30] - 8 > at[Dur50] && at[Dur50] < -10) return StrideOverHump(bottom, Dur50, Dur30);
  if (at[Dur40] - 10 > at[Dur60] && at[Dur60] < 15) return StrideOverHump(bottom, Dur60, Dur40);
  return kStop;
}

/// The step, unless the next `length` samples hold the peak of a much larger wave: that is no part of this downstroke.
int WaveSearch::StrideOverHump(int bottom, int length, int step) {
  const int peak = WalkToExtremum(bottom, length, kUpwards).FollowingWavePeak;
  return IsPosition(peak) && Rise(bottom, peak) > 20 ? kStop : step;
}

Phase WaveSearch::AcceptMainDownstroke() {
  const int swing = Fall(SearchBegin, SearchEnd);
  if (std::abs(swing) > kArtefactSwing) return RejectArtefact();
  if (swing < 0.7 * form_amplitudes[kSwingElement] && swing < (mode.relaxed ? 10 : 18)) {
    SearchBegin = SearchEnd + Dur15;
    return Reject();
  }

  Top = R = FirstSwingPeak = LargestSwingPeak = SearchBegin;
  Bottom = S = FirstSwingTrough = LargestSwingTrough = SearchEnd;
  MainSwing = swing;
  LeftPos = Top - 1;
  RightPos = Bottom + 1;
  LeftSideDone = RightSideDone = LateWaveDone = false;
  WaveSearchResult.Grade = kCleanLead;
  return Phase::kWalkToOnset;
}

}  // namespace ecg::wave_search
