#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

/// Looks at the baseline under the P wave, from its onset to the QRS, and before it. Right behind the T wave it may
/// fall a little faster.
bool SitsOnSteepBaseline(int lead) {
  const int onset = LeadWaveLists[lead][MainWaveFirst[lead]].WaveOnset;
  const bool clear_of_t = onset - SegmentOrigin > Dur25;
  const auto is_steep = [](float slope, bool strict) {
    return slope > AmplitudeLimit4 || slope < -1.5 || (strict && slope < -1.2);
  };

  const int duration = LeadPDuration[lead];
  if (duration > Dur75 && is_steep(BaselineSlopeBetween(lead, onset, onset + duration), clear_of_t)) return true;
  if (is_steep(BaselineSlopeBetween(lead, onset, SegmentEnd), clear_of_t && SegmentEnd - onset > Dur75)) return true;
  if (onset <= SegmentOrigin + Dur75) return false;
  const float slope_before = BaselineSlopeBetween(lead, SegmentOrigin, onset);
  return slope_before > 1.0 || slope_before < -1.5;
}

/// The more unusual its place or its duration, the more a wave has to show.
bool IsTooFaint(int lead) {
  const int amplitude = LeadPAmplitude[lead];
  const int pq = LeadPQ[lead];
  const int duration = LeadPDuration[lead];
  if (amplitude < 2 || (duration > Dur225 && amplitude < 5)) return true;

  if (pq > 0 && pq <= Dur50) {
    return (pq < Dur50 && amplitude < 4) || (amplitude < 5 && LeadPPositiveAmplitude[lead] < 3);
  }
  if (pq > Dur500) {
    const bool low_and_flat = amplitude < 6 && duration > 0 && static_cast<double>(amplitude) / duration < 0.17;
    return amplitude < 3 || duration <= Dur40 || low_and_flat;
  }
  return false;
}

}  // namespace

void ScreenLeadPWaves() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPValid[lead] > 0 && MainWaveFirst[lead] > 0 && SitsOnSteepBaseline(lead)) LeadPValid[lead] = 0;
    LeadPCandidate[lead] = LeadPValid[lead];

    if (LeadPValid[lead] > 0) {
      // A quiet lead without a P wave stays valid: that it shows none counts, too.
      if (IsTooFaint(lead)) {
        ClearLeadPMeasures(lead);
      } else if (LeadPDuration[lead] > Dur225) {
        LeadPValid[lead] = 0;
      }
    }
    LeadPUsable[lead] = LeadPValid[lead];
  }
}

}  // namespace ecg::atrial
