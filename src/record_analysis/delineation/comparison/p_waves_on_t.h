#pragma once

namespace ecg {

/// Single leads find a small wave on the end of T (CycleTPoint). This decides for every ordinary cycle whether it is
/// a P wave, as with a long PQ or a blocked beat, and sets TWavePPosition. When it begins where T should have ended, it
/// was taken for a part of T: CycleTEnd and the leads' landmarks move back to its onset.
///
/// It also sets CyclePOnT and CyclePOnTStep where a cycle's own P wave sets in on the T wave before; it never clears
/// them.
void FindPWavesOnT();

}  // namespace ecg
