#include "monitoring/driver/acceptance/baseline_slopes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/current_beat.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window_samples.h"
#include "record_analysis/cycle_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

/// Beats with a wide QRS, whose T wave is large and late; and beats whose T wave is that of the main form.
constexpr CodeSet kLateTClasses = kWideClasses | kParasystolicBeat;
constexpr CodeSet kNarrowClasses =
    kSupraventricularGroup | CodeSet{kNormalBeat, kLateBeat, kPauseBeat, kUnconfirmedPacedBeat, kPseudofusionBeat};

int LeadOnset(const QrsComplex& complex, int lead) { return complex.WavePoints[lead][kOnsetPoint]; }

/// Tells whether a complex comes early, before the T wave of the one before it has ended.
bool StartsWithinQt(int complex, int lead, bool t_wave_is_late) {
  const int distance = LeadOnset(ComplexWindow[complex], lead) - LeadOnset(ComplexWindow[complex + 1], lead);
  return ComplexWindow[complex].RR < 0.8 * ReferenceRR && distance < CurrentQt + (t_wave_is_late ? Dur50 : 0);
}

/// Tells whether a step between two onsets has the direction and at most about the height of the usual T wave.
bool IsStepOntoTWave(int step, int lead) {
  const int t_wave = PresentForm().SetA[lead][kFirstTElement] + PresentForm().SetA[lead][kSecondTElement];
  return (step > 0 && step < 1.5 * t_wave) || (step < 0 && step > 1.5 * t_wave);
}

/// Looks for the flattest slope of one interval: a single onset can lie on a wave, the quiet stretch between T and P
/// doesn't.
class FlattestSlope {
 public:
  FlattestSlope(int lead, int interval)
      : own_(LeadOnsetSlope[lead][interval]), common_(CommonOnsetSlope[lead][interval]) {}

  void Offer(float slope) {
    if (std::abs(slope) < std::abs(flattest_)) flattest_ = slope;
  }

  /// The flattest slope that was offered replaces the stored ones that are steeper. With a slow heart the quiet stretch
  /// is long enough to be believed even where the onsets are more level. Returns it; 0 when there is none of use.
  float Conclude() {
    if (std::abs(flattest_) < std::abs(own_)) own_ = flattest_;
    if (std::abs(flattest_) < std::abs(common_)) common_ = flattest_;
    if (std::abs(flattest_) >= kTooSteep) return 0;
    if (std::abs(flattest_) > std::abs(common_) && RecordHeartRate < 85) common_ = flattest_;
    return flattest_;
  }

 private:
  static constexpr float kTooSteep = 1000;

  Single& own_;
  Single& common_;
  float flattest_ = std::numeric_limits<float>::infinity();
};

/// Where the T wave of the beat before has surely ended.
int EndOfPreviousTWave(int lead, int previous_onset) {
  const int measured = PreviousComplex().WavePoints[lead][kTEndPoint];
  return std::max({previous_onset + CurrentQt, previous_onset + Dur250, measured});
}

void MeasureQuietStretchBefore(int lead) {
  const int from = PreviousComplex().Onset - kBeforeOnset;
  const int to = CurrentComplex().Onset - kBeforeOnset;
  if (to > from) CommonOnsetSlope[lead][kFromPreviousBeat] = BaselineSlopeBetween(lead, from, to);

  FlattestSlope search(lead, kFromPreviousBeat);
  const int before_p_wave = to - std::max<int>(CurrentPReference().RefPQ + Dur50, Dur250);
  for (int at = std::max(EndOfPreviousTWave(lead, from), to - Dur450); at < before_p_wave; at += Dur20) {
    search.Offer(BaselineSlopeBetween(lead, at, to));
  }
  search.Conclude();
}

void MeasureQuietStretchAfter(int lead) {
  QrsComplex& beat = CurrentComplex();
  const int from = beat.Onset - kBeforeOnset;
  const int to = LatestComplex().Onset - kBeforeOnset;
  if (to > from) CommonOnsetSlope[lead][kToNextBeat] = BaselineSlopeBetween(lead, from, to);
  if (beat.TEnd <= from) return;

  FlattestSlope search(lead, kToNextBeat);
  const int next_p_wave = to - CurrentPReference().RefPQ;
  const int far_enough = std::max(beat.Onset + Dur550, LeadOnset(beat, lead) + CurrentQt + Dur125);
  for (int at = beat.TEnd; at < next_p_wave && (at == beat.TEnd || at < far_enough); at += Dur20) {
    search.Offer(BaselineSlopeBetween(lead, from, at));
  }
  beat.TpSlope[lead] = search.Conclude();
}

/// Returns how far the beat's onset lies off the baseline because it starts on a T wave; 0 when it doesn't.
int MeasureIntervalBefore(int lead) {
  const QrsComplex& beat = CurrentComplex();
  const QrsComplex& previous = PreviousComplex();
  const bool both_placed = IsPosition(beat.Onset) && IsPosition(previous.Onset) && IsPosition(LeadOnset(beat, lead)) &&
                           IsPosition(LeadOnset(previous, lead));
  if (!both_placed) return 0;

  const int from = LeadOnset(previous, lead) - kBeforeOnset;
  const int to = LeadOnset(beat, lead) - kBeforeOnset;
  if (SecondPreviousBeat > 0 && StartsWithinQt(kCurrentComplex, lead, HasClass(SecondPreviousBeat, kLateTClasses))) {
    const int step = WindowSample(lead, to) - WindowSample(lead, from);
    const bool on_usual_t_wave = HasClass(PreviousBeat, kNarrowClasses) && IsStepOntoTWave(step, lead);
    if (on_usual_t_wave || HasClass(PreviousBeat, kLateTClasses)) return std::abs(step);
  }

  if (to > from) LeadOnsetSlope[lead][kFromPreviousBeat] = BaselineSlopeBetween(lead, from, to);
  MeasureQuietStretchBefore(lead);
  return 0;
}

void MeasureIntervalAfter(int lead) {
  const QrsComplex& beat = CurrentComplex();
  const int from = LeadOnset(beat, lead);
  const int to = LeadOnset(LatestComplex(), lead);
  if (to <= from) return;

  if (StartsWithinQt(kLatestComplex, lead, beat.MatchStatus >= kFurtherFormMatch)) {
    const int step = WindowSample(lead, to) - WindowSample(lead, from);
    if (beat.MatchStatus != kCurrentFormMatch || IsStepOntoTWave(step, lead)) return;
  }
  LeadOnsetSlope[lead][kToNextBeat] = BaselineSlopeBetween(lead, from, to);
  MeasureQuietStretchAfter(lead);
}

}  // namespace

void MeasureBaselineSlopes(int lead) {
  LeadOnsetSlope[lead].Fill(0);
  CommonOnsetSlope[lead].Fill(0);
  CurrentComplex().TpSlope[lead] = 0;
  if (CurrentComplex().LeadCodes[lead] <= kMissingLead) return;

  // An onset high up on a T wave spoils the interval after the beat as well.
  const int height_on_t_wave = MeasureIntervalBefore(lead);
  if (height_on_t_wave <= 30) MeasureIntervalAfter(lead);
}

}  // namespace ecg::driver
