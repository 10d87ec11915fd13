#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// The recording in blocks of 30 seconds, 1..WindowNumber. When a block is complete, the irregularity of its intervals
// is graded: fibrillation of the atria shows there.

inline constexpr int kMaxDataBlocks = 2880;

/// The beats of a block; 0 = none yet.
struct DataBlock {
  Integer first;
  Integer last;
};
RECORDED(Table<DataBlock, 1, kMaxDataBlocks>) DataBlockTable;

// Values of BlockIrregularityGrade; 0 = not graded.
inline constexpr int kRegularBlock = 1;
inline constexpr int kUndecidedBlock = 2;
inline constexpr int kIrregularBlock = 3;
inline constexpr int kFibrillationBlock = 4;

/// Grade of the latest block, and of the one before it.
RECORDED(SmallInt) BlockIrregularityGrade;
RECORDED(SmallInt) PreviousBlockGrade;
/// Grades of all blocks.
RECORDED(Table<Byte, 1, kMaxDataBlocks>) BlockIrregularityGrades;
/// 1 = the phrase about fibrillation stands: it isn't repeated before two blocks in a row are regular again.
RECORDED(SmallInt) FibrillationPhraseFlag;
/// Number of ventricular extrasystoles in each block.
RECORDED(Table<SmallInt, 1, kMaxDataBlocks>) BlockVCounts;

}  // namespace ecg
