#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"

namespace ecg {

// An impulse of the atria that doesn't reach the ventricles leaves a P wave without a QRS complex. InterpretRecord
// finds out on which of the extra P waves (extra_p_waves.h) the leads agree. The search for conduction blocks, the
// rhythm analysis and the PQ interval build on them: such a wave may also be the true P wave of a cycle with a long PQ.
//
// Positions are samples, 0 = none. The weights are heights in the unit of EcgResult, summed over the leads that agree.

/// Apex of a P wave before that of the cycle. The weight only counts where there is a position.
RECORDED(Table<Integer, 1, kMaxPasses, 1, kMaxCycles>) CycleExtraPWave;
RECORDED(Table<Single, 1, kMaxPasses, 1, kMaxCycles>) CycleExtraPWaveWeight;
/// Onset of the P wave in the T wave of the cycle, whose apex is TWavePPosition.
RECORDED(Table<Integer, 1, kMaxPasses, 1, kMaxCycles>) CycleTWaveMark;
RECORDED(Table<Single, 1, kMaxPasses, 1, kMaxCycles>) CycleTWaveMarkWeight;

/// How many of the cycles that CountBlockedCycles counted follow a T wave with a large P wave in it. Whoever has
/// cycles counted clears it before.
RECORDED(SmallInt) LargeBlockedWaveCount;

/// Looks at what precedes a cycle for signs of a block: a lengthening PQ, a P wave without a QRS, or a pause of twice
/// the usual interval. It raises RhythmFindings and never withdraws one; a lengthening PQ also sets IzmPq and the PQ
/// values of EcgResult.
void CheckConductionBlock(int pass, int cycle);

/// Number of the cycles of a pass that follow a P wave without a QRS. When the PQ is known to lengthen, long intervals
/// aren't counted but raise RhythmFinding::kMobitz1.
int CountBlockedCycles(int pass);

}  // namespace ecg
