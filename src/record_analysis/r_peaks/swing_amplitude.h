#pragma once

namespace ecg {

/// How long the rise or the fall of a wave may last before MeasureSwingAmplitude takes it for drift.
enum class SwingLength {
  kShort,  ///< 80 ms
  kLong,   ///< 160 ms
};

/// Mean height of the small waves that follow each other in samples from..to of a lead of RecordSignal, in signal
/// units. Between the T wave and the next P wave these are the waves of flutter or fibrillation, or tremor. 0 = there
/// are too few of them, or the stretch is shorter than 30 samples.
int MeasureSwingAmplitude(int from, int to, int lead, SwingLength length);

}  // namespace ecg
