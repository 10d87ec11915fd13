#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// What stages of a pass leave for later ones. Some of it is read in a later pass, where that skips the stage.

/// Margin of complexes 0..3 against their best forms. A candidate that is accepted at once leaves them as they are.
RECORDED(Table<Integer, 0, 3>) ComplexScoreMargins;
/// In how many leads the suspect complex (0 or 1) that was scored last is much smaller than the forms; a lead that is
/// only somewhat smaller counts half.
RECORDED(Single) SmallLeadScore;
/// 1 = this pass has restored a missed complex, so that the beat behind it has to be analysed once more.
RECORDED(Byte) ComplexInserted;
/// 1 = the interval before the beat under analysis was examined for a pause. Only then ReferenceRR follows the beat.
RECORDED(SmallInt) PauseExamined;
/// ComplexPrecedingNoise of the beat under analysis, summed over the leads; until that is done, of the beat before it.
RECORDED(Integer) ActivityTotal;

}  // namespace ecg
