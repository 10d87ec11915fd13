/*
 * Brings the P wave values of a cycle and those of EcgResult into the same form, so that callers
 * can subtract one from the other, and tells by lead and by distance from the T wave whether to
 * believe them.
 */
#include "record_analysis/p_waves/p_wave_values.h"

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/record_signal.h"

namespace ecg {
namespace {

PWave PWaveAmong(const auto& values) {
  return {.positive = values[EcgParameter::kPositiveP],
          .negative = values[EcgParameter::kNegativeP],
          .size = values[EcgParameter::kP],
          .sharpness = values[EcgParameter::kPSharpness],
          .duration = values[EcgParameter::kPDuration],
          .pq = values[EcgParameter::kPq]};
}

}  // namespace

PWave PWaveOf(int lead, int cycle) { return PWaveAmong(CycleParameters[lead][cycle]); }

PWave PWaveOfResult(int lead) { return PWaveAmong(EcgResult.Parameters[lead]); }

bool HasLargestTWaves(int lead) { return !rhythm::ShowsAtria(lead) && lead != kLeadV2; }

bool LiesClearOfTWave(int pass, int cycle, float pq) {
  constexpr int kMargin = 60;  // samples
  // With an interval of 200 samples and an ExpectedQt of 90, 50 remain, and the PQ must be shorter
  // than that.
  return RRInterval[pass][cycle - 1] - ExpectedQt - kMargin > pq * kSamplesPerSecond;
}

bool IsSafeFromTWave(int pass, int lead, int cycle, float pq) {
  // The first cycle has no known T wave before it, so there only the lead can decide.
  return rhythm::ShowsAtria(lead) || (cycle > 1 && LiesClearOfTWave(pass, cycle, pq));
}

double PWaveNoise(int lead) { return 0.05 * AtrialActivityLevel[lead]; }

}  // namespace ecg
