#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// A P wave that comes early falls into the T wave of the beat before it (complex 3), and only shows as a deformation.

/// Strength of the hidden wave that the latest check found, in signal units; 0 = none. Only with one: the position in
/// the signal window where it begins.
RECORDED(SmallInt) HiddenWaveScore;
RECORDED(Integer) HiddenWavePosition;

/// What the wave would explain: that a wide beat comes from the atria, or a pause.
enum class HiddenWaveCheck { kAtrialOrigin, kPause };

/// Sets these two.
void CheckTWaveDeformation(HiddenWaveCheck purpose);

/// Makes a ventricular beat an aberrant one when a P wave, visible or hidden, has led to it. Only when a recording is
/// processed as a whole (OnlineMode 0).
void ConfirmAtrialOrigin();

}  // namespace ecg
