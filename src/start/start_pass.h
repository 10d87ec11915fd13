#pragma once

namespace ecg {

/// The start pass of a recording: analyses the ECG at rest and takes from it everything that the monitoring compares
/// later beats with. AbortFlag is set when the ECG at rest can't serve as reference.
///
/// `run` is 0; 1 would continue an earlier recording with a new record. `b` and `c` are 0.
void Nac_hol(int run, int b, int c);

}  // namespace ecg
