#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "recording/record_signal.h"

namespace ecg {

/// QRS width in samples that is typical for the leads of the pass, 0 = none.
RECORDED(SmallInt) TypicalQrsWidth;
/// The same in seconds.
inline float TypicalQrsDuration() { return static_cast<float>(TypicalQrsWidth * kSecondsPerSample); }

/// Chooses for every lead of the pass the cycle that the others are compared with, and sets the lead's reference
/// measures (RefQrsAmplitude to RefSWidth) and TypicalQrsWidth. It is an ordinary cycle in regular rhythm whose QRS
/// resembles those of the lead's other narrow cycles most.
void ChooseReferenceCycles(int pass);

}  // namespace ecg
