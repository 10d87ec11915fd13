#pragma once

namespace ecg::driver {

// How the baseline of a lead (position in LeadList) runs around the beat under analysis. From one QRS onset to the
// next it is level unless it drifts, or unless the later beat starts on the T wave of the earlier one.

/// The level of the baseline is taken this many samples before a QRS onset.
inline constexpr int kBeforeOnset = 2;

/// Sets LeadOnsetSlope, CommonOnsetSlope and the beat's TpSlope. What can't be measured is 0.
void MeasureBaselineSlopes(int lead);

}  // namespace ecg::driver
