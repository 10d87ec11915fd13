#pragma once

#include "record_analysis/rhythm/rhythm_phases.h"

namespace ecg::rhythm {

/// Atrial waves a minute: up to the first it is a tachycardia, beyond the second no adult's atria flutter.
inline constexpr int kFastestAtrialTachycardia = 200;
inline constexpr int kFastestFlutter = 360;
/// Children up to this age don't fibrillate, flutter faster and have wider swings of the pulse.
inline constexpr int kOldestChild = 15;

/// Whether the largest atrial waves are slow enough for flutter; the higher they are, the faster they may be.
bool HasFlutterRate();

/// Regular or irregular flutter, by the beat of the ventricles.
void RaiseFlutter(const CycleCounts& counts);

/// For atrial waves that are too weak for a verdict: atrial tachycardia or doubtful flutter, by their rate.
void RaiseDoubtfulAtrialWaves();

}  // namespace ecg::rhythm
