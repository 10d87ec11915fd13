/*
 * Looks for a P wave buried in a T wave in three ways: by the gap before QRS, by the sharpness of
 * T, and by its growth over the record's averages. The growth test falls back on the sharpness
 * test when the gain is moderate. All three only read the cycle tables and EcgResult, so both must
 * be filled first.
 */
#include "record_analysis/beat_types/hidden_p_wave.h"

#include <algorithm>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/rhythm/extra_p_waves.h"

namespace ecg {

// An onset of 0 gives false. A T end that lies behind the onset gives a negative gap, which counts
// as close.
bool FollowsTWaveClosely(int pass, int cycle) {
  const int onset = CommonQrsOnset[pass][cycle];
  return onset > 0 && onset - CycleTEnd[pass][cycle - 1] < 26;
}

// Both limits must be passed: with an average of 30, a sharpness of 70 is more than double but
// stays below 90.
bool HasPeakInTWave(int lead, int cycle) {
  const float sharpness = CycleParameters[lead][cycle][EcgParameter::kTSharpness];
  const bool sharper = sharpness > 2 * EcgResult.Parameters[lead][EcgParameter::kTSharpness] && sharpness > 90;
  return sharper || CycleTPoint[lead][cycle] > 0;
}

bool TWaveHidesPWave(int pass, int cycle) {
  int leads = 0;
  float growth_sum = 0;
  for (const int lead : LeadsOfPass(pass)) {
    if (CycleLeadStatus[lead][cycle] != 0) continue;
    const auto& values = CycleParameters[lead][cycle];
    const float usual_positive = EcgResult.Parameters[lead][EcgParameter::kPositiveT];
    const float usual_negative = EcgResult.Parameters[lead][EcgParameter::kNegativeT];
    // The larger gain of the two directions counts, so an upright or an inverted wave is noticed
    // alike.
    const float growth =
        std::max(values[EcgParameter::kPositiveT] - usual_positive, values[EcgParameter::kNegativeT] - usual_negative);
    const bool large_for_this_t = growth > 0.3 * usual_positive && growth > 0.3 * usual_negative;
    // A P wave on T adds to its height. A small gain only counts on a low T wave, or with a peak that T lacks
    // elsewhere.
    if (growth > 2 || (growth > 0.7 && (large_for_this_t || HasPeakInTWave(lead, cycle)))) {
      ++leads;
      growth_sum += growth;
    }
  }
  // Two leads that gain 1.0 each reach 2.0, enough with up to four leads but not with more.
  return (leads > 1 && growth_sum > 2.6) || (LeadCount <= 4 && growth_sum > 1.6);
}

}  // namespace ecg
