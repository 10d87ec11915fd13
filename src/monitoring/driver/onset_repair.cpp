#include "monitoring/driver/onset_repair.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/wave_search/wave_search.h"
#include "monitoring/window/repeated_search.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/working_files.h"

namespace ecg::driver {
namespace {

constexpr int kOnlyLead = 1;

struct RepeatedSearch {
  /// The baseline is taken here.
  int start;
  WaveSearchMode mode;
  /// The lead gets at most `code_after_step` when its new onset lies on quite another level than the sample at
  /// `known_onset`.
  int known_onset;
  int code_after_step;
};

/// Searches the largest swing of a lead again. Tells whether that gave a complex, which the lead then has.
bool SearchAgain(QrsComplex& complex, int lead, const RepeatedSearch& search) {
  SearchBegin = complex.WavePoints[lead][kTopPoint];
  SearchEnd = complex.WavePoints[lead][kBottomPoint];
  FindWaveComponents(lead, search.start, WindowSample(lead, search.start), search.mode);
  const auto finding = beat_window::NewFinding(lead, search.known_onset, search.code_after_step);
  if (!finding) return false;

  beat_window::StoreFinding(*finding, complex, lead);
  if (PacemakerFlag != 0) {
    const int stimulus_width = WaveSearchResult.StimulusEnd - WaveSearchResult.StimulusPosition;
    complex.PCandidateWidth[lead][kVentricularSpike] = std::max(stimulus_width, 0);
  }
  return true;
}

/// The direction in which the present form mainly goes: its extreme, and the two waves of that direction. Each number
/// is that of an element and of its wave point.
struct MainDeflection {
  int extreme;
  int first_wave;
  int second_wave;
};

MainDeflection MainDeflectionOfForm() {
  const LeadElements& form = PresentForm().SetA[kOnlyLead];
  if (form[kTopElement] > form[kBottomElement]) return {kTopElement, kRElement, kSecondRElement};
  return {kBottomElement, kSElement, kSecondSElement};
}

bool IsMinorWave(int wave, const MainDeflection& main) {
  const LeadElements& amplitudes = LatestComplex().SetA[kOnlyLead];
  return amplitudes[wave] < 0.5 * amplitudes[main.extreme];
}

/// Tells whether complex 1 starts further ahead of its main deflection than one of its neighbours does.
bool StartsEarlierThanNeighbours(const MainDeflection& main) {
  const auto extreme_of = [&](const QrsComplex& complex) -> int { return complex.WavePoints[kOnlyLead][main.extreme]; };
  const QrsComplex& latest = LatestComplex();
  if (latest.SetA[kOnlyLead][main.extreme] <= 30 || !IsPosition(extreme_of(latest))) return false;
  if (!IsMinorWave(main.first_wave, main) && !IsMinorWave(main.second_wave, main)) return false;

  const int before = IsPosition(extreme_of(CurrentComplex())) ? extreme_of(latest) - extreme_of(CurrentComplex()) : 0;
  const int after = IsPosition(extreme_of(NewComplex())) ? extreme_of(NewComplex()) - extreme_of(latest) : 0;
  return latest.Onset - CurrentComplex().Onset < before || (after > 0 && NewComplex().Onset - latest.Onset > after);
}

/// Tells whether the Q wave of complex 1 is too wide and too gentle for one, or lies above the end of the QRS: then it
/// is the baseline sinking towards the complex.
bool QWaveIsBaseline() {
  const QrsComplex& latest = LatestComplex();
  const WavePointTable& points = latest.WavePoints[kOnlyLead];
  const int onset = points[kOnsetPoint];
  const int trough = points[kQPoint];
  if (trough <= onset) return false;
  if (latest.SetC[kOnlyLead][kQElement] <= PresentForm().SetC[kOnlyLead][kQElement] + Dur15) return false;

  const WindowLead signal(kOnlyLead);
  int crossing = trough + 1;
  while (crossing < points[kRPoint] && signal[onset] > signal[crossing + 1]) ++crossing;
  const double fall = static_cast<double>(latest.SetA[kOnlyLead][kQElement]) / (trough - onset);
  const double rise = static_cast<double>(signal[crossing] - signal[trough]) / (crossing - trough);
  const float gentler_flank = static_cast<float>(std::min(fall, rise));

  const int end_level = signal[points[kQrsEndPoint]];
  if (gentler_flank < 3.5 || signal[trough] > end_level) return true;
  return gentler_flank < 5.0 && signal[trough] + (signal[onset] - signal[trough]) * 0.65 > end_level;
}

}  // namespace

bool StartsOffItsBaseline(int lead) {
  const QrsComplex& candidate = NewComplex();
  const WavePointTable& points = candidate.WavePoints[lead];
  if (points[kOnsetPoint] >= candidate.Onset - Dur15) return false;
  if (points[kTopPoint] <= candidate.Onset || points[kBottomPoint] <= candidate.Onset) return false;

  // A wrong baseline adds to the top what it takes from the bottom.
  const int top_error = candidate.SetA[lead][kTopElement] - PresentForm().SetA[lead][kTopElement];
  const int bottom_error = candidate.SetA[lead][kBottomElement] - PresentForm().SetA[lead][kBottomElement];
  if (!(top_error > 20 && bottom_error < -20) && !(top_error < -20 && bottom_error > 20)) return false;

  const WindowLead signal(lead);
  const int step = signal[points[kOnsetPoint]] - signal[candidate.Onset];
  return std::abs(top_error + step) < std::abs(top_error) && std::abs(bottom_error - step) < std::abs(bottom_error);
}

void RepairLeadOnset(int lead) {
  if (!StartsOffItsBaseline(lead)) return;
  QrsComplex& candidate = NewComplex();
  const RepeatedSearch search{.start = candidate.Onset,
                              .mode = {.fixed_left_limit = true},
                              .known_onset = candidate.WavePoints[lead][kOnsetPoint],
                              .code_after_step = kUnsteadyLead};
  SearchAgain(candidate, lead, search);
}

int LaterStartOfSingleLead() {
  const QrsComplex& latest = LatestComplex();
  if (LeadCount != 1 || latest.Measures[kQrsMeasure] <= PresentForm().Measures[kQrsMeasure] + Dur15) return kNoPosition;
  const MainDeflection main = MainDeflectionOfForm();
  if (!StartsEarlierThanNeighbours(main)) return kNoPosition;

  const WavePointTable& points = latest.WavePoints[kOnlyLead];
  const bool opens_with_minor_wave =
      IsPosition(points[main.first_wave]) && IsPosition(points[kSPoint]) && IsMinorWave(main.first_wave, main);
  if (opens_with_minor_wave) return points[kSPoint] - 1;
  return QWaveIsBaseline() ? points[kQPoint] - 1 : kNoPosition;
}

Stage TrimSingleLeadOnset() {
  QrsComplex& latest = LatestComplex();
  const RepeatedSearch search{.start = LaterStartOfSingleLead(),
                              .mode = {.no_pre_onset_search = true, .fixed_left_limit = true, .relaxed = true},
                              .known_onset = NewComplex().WavePoints[kOnlyLead][kOnsetPoint],
                              .code_after_step = kGoodLead};
  if (!IsPosition(search.start) || !SearchAgain(latest, kOnlyLead, search)) return Stage::kCountLatestComplex;

  latest.Onset = latest.WavePoints[kOnlyLead][kOnsetPoint];
  latest.AbsoluteOnset = latest.Onset + WindowOffset;
  latest.RR = latest.Onset - CurrentComplex().Onset;
  NewComplex().RR = NewComplex().Onset - latest.Onset;
  return Stage::kCountLatestComplex;
}

}  // namespace ecg::driver
