#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/atrial_waves/wave_foot.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg {
namespace {

/// No second beat of the atria comes closer before the P wave (560 ms).
constexpr int kLeastDistance = 140;

/// 1 on a peak, -1 in a trough, else 0. Close behind the T wave a wide one would be the U wave.
int PolarityAt(const LeadSignal& signal, int sample, bool may_be_wide) {
  for (const int polarity : {1, -1}) {
    const auto stands_out = [&](int reach, int least) {
      const int rise = polarity * (signal[sample] - signal[sample - reach]);
      const int fall = polarity * (signal[sample] - signal[sample + reach]);
      return rise > least && fall > least && rise + fall > 10;
    };
    if (stands_out(5, 3) || (may_be_wide && stands_out(10, 4))) return polarity;
  }
  return 0;
}

int ApexNear(const LeadSignal& signal, int sample, int polarity) {
  int apex = sample;
  for (int i = sample - 4; i <= sample + 4; ++i) {
    if (polarity * (signal[i] - signal[apex]) > 0) apex = i;
  }
  return apex;
}

/// Height of the wave above the lead's atrial activity; 0 when it has no feet, or is too tall or too wide for a P wave.
int HeightAboveActivity(int lead, int apex, int polarity) {
  const LeadSignal& signal = RecordSignal[lead];
  const int onset = atrial_waves::FindWaveFoot(signal, apex, polarity, -1);
  const int end = atrial_waves::FindWaveFoot(signal, apex, polarity, 1);
  if (onset == 0 || end == 0 || end - onset >= 40) return 0;

  const auto above = [&](int level) { return polarity * (signal[apex] - level); };
  if (above(signal[onset]) >= 35 || above(signal[end]) >= 35) return 0;
  return above(RoundHalfEven((signal[onset] + signal[end]) * 0.5)) - AtrialActivityLevel[lead];
}

}  // namespace

void FindInterCycleWave(int pass, int cycle, int lead) {
  const int t_end = CycleTEnd[pass][cycle - 1];
  const int p_onset = CyclePoint[Landmark::kPOnset][pass][cycle];
  const int cycle_onset = p_onset > 0 ? p_onset : CycleQrsOnset[pass][cycle];
  if (t_end <= 0) return;

  for (int sample = t_end + 5; sample < cycle_onset - kLeastDistance;) {
    const int polarity = PolarityAt(RecordSignal[lead], sample, sample > t_end + 50);
    if (polarity == 0) {
      ++sample;
      continue;
    }
    const int apex = ApexNear(RecordSignal[lead], sample, polarity);
    const int height = HeightAboveActivity(lead, apex, polarity);
    if (std::abs(height) > 8) {
      CyclePWavePosition[lead][cycle] = apex;
      CyclePWavePeak[lead][cycle] = height;
      return;
    }
    sample = apex + 6;
  }
}

}  // namespace ecg
