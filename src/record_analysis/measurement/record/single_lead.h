#pragma once

namespace ecg {

// In a record of one lead no other lead tells a P wave from noise.

/// Sets SingleLeadPeakLevel.
void MeasureSingleLeadNoise();

/// Adds that noise to the tremor in EcgResult. Where the P wave doesn't stand out from it, what rests on P waves is
/// withdrawn, and a PQ outside the normal values is only kept when nearly all cycles confirm it.
void CorrectSingleLeadResults();

}  // namespace ecg
