/*
 * Fills the PQ and P duration of the result and, where neither wespq, steady P waves nor
 * fibrillation settle the matter, takes the PQ from extra P waves. Each pass with enough of them
 * overwrites dpq0 and the result. An impossible PQ clears both and returns false, which makes
 * AnalyzeRhythm skip the blocks.
 */
#include <optional>

#include "base/rounding.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/rhythm_phases.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "recording/record_signal.h"

namespace ecg::rhythm {
namespace {

void CompleteResultValues() {
  Single& pq = ResultValue(EcgParameter::kPq);
  Single& duration = ResultValue(EcgParameter::kPDuration);
  // Taking off 0.001 moves the rounding limit: 0.1555 gives 0.15 instead of 0.16. A dpq0 of 0
  // leaves the PQ at 0, and the corrections below don't apply.
  if (pq == 0) pq = RoundHalfEven((dpq0 - 0.001) * 100) * 0.01;
  if (RecordPDuration > 0) duration = RecordPDuration;
  if (pq > 0 && duration > pq) duration = pq;
  // In doubt a PQ isn't called short.
  if (pq > 0 && pq <= 0.11) pq += 0.002;
}

/// Samples from the onset of the extra P waves to the QRS, when enough cycles have one.
std::optional<int> PqOfExtraPWaves(int pass) {
  int sum = 0;
  int count = 0;
  for (const Cycle cycle : CyclesOfPass(pass, kWithPrevious)) {
    const int onset = cycle.In(CycleQrsOnset);
    const int extra = cycle.In(CycleExtraPWave);
    const int in_t_wave = cycle.Previous().In(TWavePPosition);
    if (extra > 0 || (in_t_wave > 0 && onset - in_t_wave > 80)) {
      sum += onset - (extra > 0 ? extra : in_t_wave);
      ++count;
    }
  }
  // Both limits must be passed: with 1 ten-second unit and Cikl[pass] at 20 they are 2 and 4, so 5
  // cycles are needed.
  if (count <= 2 * RecordTenSecondUnits || count <= 0.2 * Cikl[pass]) return std::nullopt;
  return RoundedMean(sum, count) + kPOnsetToApex;
}

}  // namespace

bool SettleRecordPq(const SteadyPWaves& steady) {
  CompleteResultValues();
  if (wespq >= 0.4 || steady.Amerc != 0 || Found(RhythmFinding::kFibrillation)) return true;

  for (int pass = 1; pass <= PassCount; ++pass) {
    const auto samples = PqOfExtraPWaves(pass);
    if (!samples) continue;
    const float pq = *samples * kSecondsPerSample;
    const bool close_behind_previous_qrs = RecordMeanRR * kSecondsPerSample - pq < 0.25;
    // A PQ that is far too long is rejected outright only when its wave lies close behind the
    // previous QRS, as with 0.6 s at a mean RR of 0.8 s. Otherwise the pass is ignored.
    if (IsFarTooLongPq(pq) && !close_behind_previous_qrs) continue;

    MeanAtrialInterval = *samples;  // stays only when the PQ is rejected
    dpq0 = IsFarTooLongPq(pq) ? 0.0F : pq;
    ResultValue(EcgParameter::kPq) = RoundHalfEven(dpq0 * 100) * 0.01;

    if (dpq0 == 0) {
      // Flutter, atrial tachycardia and blocked extrasystoles, from kRegularFlutter upwards,
      // remain.
      for (int finding = 0; finding < RhythmFinding::kRegularFlutter; ++finding) Withdraw(finding);
      return false;
    }
  }
  return true;
}

}  // namespace ecg::rhythm
