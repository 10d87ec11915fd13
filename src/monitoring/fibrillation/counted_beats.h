#pragma once

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"

namespace ecg::fibrillation {

// At the end of a monitored block the rules look ahead at beats that aren't counted yet. The tables may still hold a
// withdrawn beat there: these read it as cleared.

inline bool IsCounted(int beat) { return beat >= 1 && beat <= BeatCount; }

/// 0 = not known.
inline int IntervalOf(int beat) { return IsCounted(beat) ? int{BeatRR[beat]} : 0; }

/// The atrial activity before a beat, amplitudes summed over the leads.
struct AtrialActivity {
  int p_type = 0;
  int p_amplitude = 0;
  int hidden_amplitude = 0;
  bool p_like_previous = false;
  /// Waves of flutter or fibrillation, and how many of them form a regular train.
  int wave_amplitude = 0;
  int train = 0;

  /// There is no train of waves, or the P wave stands out from it.
  bool PDominates() const { return train == 0 || p_amplitude > wave_amplitude; }
};

inline AtrialActivity AtrialActivityOf(int beat) {
  if (!IsCounted(beat)) return {};
  return {.p_type = PWaveTypes[beat],
          .p_amplitude = BeatPAmplitudeSum[beat],
          .hidden_amplitude = HiddenAtrialWaveAmplitude[beat],
          .p_like_previous = BeatPLikePrevious[beat] > 0,
          .wave_amplitude = BeatAtrialWaveSum[beat],
          .train = BeatAtrialTrain[beat]};
}

}  // namespace ecg::fibrillation
