#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// Extrasystoles and pauses that the walk over the stored beats has met. Counter j has the name ArrhythmiaNames[j + 4]
// and the limit P_max[j + 1].

inline constexpr int kVentricularRunCounter = 0;
inline constexpr int kVentricularPairCounter = 1;
inline constexpr int kVentricularCounter = 2;  ///< all of them, whatever their pattern
inline constexpr int kSupraventricularRunCounter = 3;
inline constexpr int kSupraventricularPairCounter = 4;
inline constexpr int kSupraventricularCounter = 5;  ///< likewise
inline constexpr int kInterpolatedCounter = 6;
inline constexpr int kVentricularBigeminyCounter = 7;
inline constexpr int kVentricularTrigeminyCounter = 8;
inline constexpr int kOnTWaveCounter = 9;
inline constexpr int kParasystoleCounter = 10;
inline constexpr int kSupraventricularBigeminyCounter = 11;
inline constexpr int kSupraventricularTrigeminyCounter = 12;
inline constexpr int kMissedStimulusCounter = 13;
inline constexpr int kPauseCounter = 14;

/// Number of beats of each kind, and the latest of them.
RECORDED(Table<Integer, 0, kPauseCounter>) EctopyCounters;
RECORDED(Table<Integer, 0, kPauseCounter>) EctopyLastBeats;
/// The same for beats of the ventricular group without a reliable form.
RECORDED(Integer) UncertainVCount;
RECORDED(Integer) UncertainVLastBeat;

/// Counts the beat at BeatCursor, a ventricular one also in BlockVCounts[block]. Beats that make up CurrentRhythm
/// are no extrasystoles and don't count.
void CountEctopyBins(int block);

}  // namespace ecg
