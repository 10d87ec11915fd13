#pragma once

namespace ecg {

// The signal behind the QRS: ST segment and T wave.

struct RepolarizationComparison {
  /// Largest difference, in signal units.
  int max_difference = 0;
  /// Number of runs of differences of one sign.
  int sign_changes = 0;
};

/// Compares ST and T of two complexes in one lead, each against its own baseline. Both values are 0 when that can't be
/// done.
RepolarizationComparison CompareRepolarization(int lead, int complex_a, int complex_b);

/// Places BeatStPoint of the beat under analysis, and marks the leads whose ST level can be trusted with kStLeadChosen.
/// `form` is the present main form.
void FindStPoint(int form);

/// Measures ST in the leads that FindStPoint chose, how far ST and T differ from those of comparable beats, and BeatQt.
void MeasureBeatRepolarization();

}  // namespace ecg
