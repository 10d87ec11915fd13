#pragma once

namespace ecg {

/// Marks off the cycles that BuildCycles found, over all their leads, and prepares the search for their waves:
/// 1. the QT that is to be expected (normal_limits.h);
/// 2. the common QRS onset once more; a cycle without one is excluded;
/// 3. the end of every T wave (t_wave_end.h), corrected where it strays from the record's typical QT;
/// 4. how restless each lead is between T and QRS (tp_waves.h), and by that its DelineationSignal
///    (signal_condensing.h);
/// 5. flutter and fibrillation waves (atrial_waves.h), and the isolines on the new signal.
///
/// It never stops the analysis.
void DelineateCycles();

}  // namespace ecg
