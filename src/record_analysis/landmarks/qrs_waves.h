#pragma once

namespace ecg {

/// Walks the polyline that is drawn leftwards from the far side of the R peak: up to the R apex, down its limb and over
/// a Q wave to the QRS onset. When a further peak turns up on the way, that one is R and the first one R'. Places the
/// landmarks from kQrsOnset to kSecondRApex, notes notches and a delta wave in WaveKindCodes and sets MinWaveHeight.
///
/// `vertex` returns where the walk stopped, which may be one beyond the last vertex; DelineatePWaveAndQrsOnset goes on
/// from there. A polyline that ends within the R wave, or is too broken, rejects the cycle in this lead.
void DelineateQrsWaves(int& vertex, int lead, int cycle);

}  // namespace ecg
