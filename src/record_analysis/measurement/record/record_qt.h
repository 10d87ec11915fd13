#pragma once

namespace ecg {

/// Measures RecordQt and the record's QT in EcgResult: a mean over the cycles of each lead with a clear T wave, then
/// over the leads. The steeper a T wave ends, the more it counts. When no lead gives a QT, EcgResult stays as it is.
void ComputeRecordQt();

}  // namespace ecg
