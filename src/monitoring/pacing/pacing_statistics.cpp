// Rates and delays of the paced rhythm: summed in PacingStatistics beat by beat, with their extremes and in the end
// their means in MonitoringResult.

#include <cstdint>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/monitoring_result.h"
#include "recording/patient_info.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

/// Where one kind of heart rate is kept for one pacing state.
struct RateRecord {
  using Minimum = decltype(MonitoringResultRecord::PacedRateMin)::Element;

  Integer& sum;
  Integer& count;
  Minimum& min;
  SmallInt& max;
  SmallInt& mean;
  Integer& min_position;
  Integer& max_position;

  void AddInterval(int rr, int position) {
    const int rate = RoundHalfEven(static_cast<double>(PortionLength2) / rr);
    if (rate < min) {
      min = rate;
      min_position = position;
    }
    if (rate > max) {
      max = rate;
      max_position = position;
    }
    sum += rate;
    ++count;
  }

  void Finish() {
    if (count > 0) mean = RoundedMean(sum, count);
    if (min == Minimum::kStart) min = 0;
  }

  void ClearResults() { min = max = mean = min_position = max_position = 0; }
};

RateRecord PacedRates(int state) {
  return {PacingStatistics.PacedRateSum[state],        PacingStatistics.PacedRateCount[state],
          MonitoringResult.PacedRateMin[state],        MonitoringResult.PacedRateMax[state],
          MonitoringResult.PacedRateMean[state],       MonitoringResult.PacedRateMinPosition[state],
          MonitoringResult.PacedRateMaxPosition[state]};
}

RateRecord OnsetRates(int state) {
  return {PacingStatistics.OnsetRateSum[state],        PacingStatistics.OnsetRateCount[state],
          MonitoringResult.OnsetRateMin[state],        MonitoringResult.OnsetRateMax[state],
          MonitoringResult.OnsetRateMean[state],       MonitoringResult.OnsetRateMinPosition[state],
          MonitoringResult.OnsetRateMaxPosition[state]};
}

// ---- A change of the pacing state

/// The interval from the patient's last own beat to the first paced one shows at which rate the pacemaker steps in.
void CountOnsetRate(int state) {
  constexpr CodeSet kNoOwnRhythm{kArtefactBeat,   kVentricularBeat,    kUncertainVentricularBeat,
                                 kPacedBeat,      kMissedStimulusBeat, kUnconfirmedPacedBeat,
                                 kEarlyPacedBeat, kPseudofusionBeat};
  const int rr = SecondPreviousRR();
  if (rr <= 0 || !HasOtherClass(BeatOfComplex(kSecondPreviousComplex + 1), kNoOwnRhythm)) return;
  OnsetRates(state).AddInterval(rr, PreviousComplex().AbsoluteOnset - PreviousRR());
}

bool IsPacedInBothChambers(int beat) { return HasClass(beat, kPacedBeat) && HasSubtype(beat, kDualPacing); }

// ---- The end of the recording

void StoreMeanSeconds(Single& seconds, int sum, int count) {
  if (count > 10) seconds = sum / static_cast<double>(std::int64_t{Dur1000} * count);
}

void StoreMeanDelays() {
  const PacingCounters& counted = PacingStatistics;
  StoreMeanSeconds(MonitoringResult.IntrinsicPqSeconds, counted.IntrinsicPqSum, counted.IntrinsicPqCount);
  const bool mostly_after_p_wave = static_cast<float>(counted.PacedPqCount) >
                                   0.5F * static_cast<float>(counted.StimulusBeatCount[kVentricularPacing]);
  if (mostly_after_p_wave) StoreMeanSeconds(MonitoringResult.PacedPqSeconds, counted.PacedPqSum, counted.PacedPqCount);
  StoreMeanSeconds(MonitoringResult.AvDelaySeconds, counted.AvDelaySum, counted.AvDelayCount);
}

/// The rhythm has never changed to another pacing state, and hardly a beat has shown one.
bool WasOnlyPacedIn(int state) {
  int other_beats = 0;
  for (int other = kAtrialPacing; other <= kDualPacing; ++other) {
    if (other == state) continue;
    if (PacingStatistics.StateChangeCount[other] != 0) return false;
    other_beats += PacingStatistics.StimulusBeatCount[other];
  }
  return PacingStatistics.StateChangeCount[state] > 0 && 0.05 * PacingStatistics.StimulusBeatCount[state] > other_beats;
}

/// Rates with an atrial stimulus are only reported for the modes DVI and DDD, and when the mode isn't given and the
/// recording doesn't speak for a ventricular pacemaker.
bool ReportsAtrialPacing() {
  constexpr int kModeNotGiven = 0;
  constexpr int kModeDvi = 9;
  constexpr int kModeDdd = 10;
  const int mode = PacientInfo.HeartPacemakerType;
  if (mode == kModeNotGiven) {
    if (WasOnlyPacedIn(kAtrialPacing)) return true;
    if (WasOnlyPacedIn(kVentricularPacing)) return false;
  }
  return (mode == kModeNotGiven || mode == kModeDvi || mode == kModeDdd) && PacingChamber != kVentricularPacing;
}

void ClearUnfoundedResults() {
  const auto& changes = PacingStatistics.StateChangeCount;
  if (!ReportsAtrialPacing()) {
    PacedRates(kAtrialPacing).ClearResults();
    PacedRates(kDualPacing).ClearResults();
  }
  RateRecord ventricular = PacedRates(kVentricularPacing);
  if (changes[kVentricularPacing] == 0) ventricular.ClearResults();
  // At a fixed rate, or none, the pacemaker doesn't follow the P waves: their distance from the QRS is chance.
  if (ventricular.max - ventricular.min < 10) MonitoringResult.PacedPqSeconds = 0;
  if (changes[kDualPacing] == 0) {
    PacedRates(kDualPacing).ClearResults();
    MonitoringResult.AvDelaySeconds = 0;
  }
}

}  // namespace

void CountPacedRate(int state, int complex) {
  PacedRates(state).AddInterval(ComplexWindow[complex].RR, ComplexWindow[complex].AbsoluteOnset);
}

void CountAvDelay(int complex) {
  const auto& distances = ComplexWindow[complex].PCandidateDistance;
  const int delay = distances[kAtrialSpike] - distances[kVentricularSpike];
  const bool plausible = delay > 25 && delay < 90;
  if (!plausible) return;
  PacingStatistics.AvDelaySum += delay;
  ++PacingStatistics.AvDelayCount;
}

void UpdatePacingStatistics(int new_state, int strong_beats) {
  ++PacingStatistics.StateChangeCount[new_state];
  PacingStatistics.StateConfirmBeats[new_state] += strong_beats;

  // The two earlier beats were analysed in the old state, and so haven't been counted.
  const bool between_paced_beats = HasClass(SecondPreviousBeat, kPacedBeat) && HasClass(PreviousBeat, kPacedBeat);
  if (between_paced_beats && HasSubtype(PreviousBeat, new_state) && HasSubtype(CurrentBeat, new_state)) {
    CountPacedRate(new_state, kPreviousComplex);
  }
  if (new_state == kDualPacing) {
    if (IsPacedInBothChambers(PreviousBeat)) CountAvDelay(kPreviousComplex);
    if (IsPacedInBothChambers(SecondPreviousBeat)) CountAvDelay(kSecondPreviousComplex);
  }
  CountOnsetRate(new_state);
}

void StoreRhythmAverages() {
  for (int state = kAtrialPacing; state <= kDualPacing; ++state) {
    PacedRates(state).Finish();
    OnsetRates(state).Finish();
  }
  StoreMeanDelays();
  ClearUnfoundedResults();
}

}  // namespace ecg
