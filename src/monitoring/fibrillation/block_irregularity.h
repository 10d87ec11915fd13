#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// Atrial fibrillation shows as a block of 30 seconds (data_blocks.h) whose intervals follow no rule and whose beats
// have no P wave. The scan of a block (block_irregularity.cpp) measures how the intervals change where no extrasystole
// explains it, and lets each beat vote by its atrial waves (atrial_evidence.h). Both make the grade (block_grade.h),
// which is lowered when the intervals swing in regular waves, as the breath moves them (rr_waves.h, rr_slopes.h).

/// Grades a complete block: sets BlockIrregularityGrade and its entry of BlockIrregularityGrades. A block without beats
/// leaves the grade of the one before it.
void AnalyzeBlockIrregularity(int block);

/// Number of blocks by their grade.
RECORDED(Table<Integer, 0, 4>) BlockGradeCounts;
/// Blocks of fibrillation that 24 hours of this recording would have. Only a pass over the stored beats sets it.
RECORDED(Integer) RecordAfBlockEstimate;

// What one block hands on to the next.

/// 1 = the latest change of the conduction was to pre-excitation.
RECORDED(Integer) WpwConductionFlag;
/// The beat that ends the latest run of intervals that all grow or all shrink; 0 = none.
RECORDED(Integer) TrendRunEnd;
/// Class of the beat that was scanned last.
RECORDED(Byte) PreviousBeatClass;

// Values of RRVerdict; 0 = not judged.
inline constexpr int kSteadyRR = -1;
inline constexpr int kModerateRRChange = 1;
inline constexpr int kLargeRRChange = 2;

/// How the interval of the beat that was judged last has changed. A beat that isn't judged votes with that of an
/// earlier one.
RECORDED(SmallInt) RRVerdict;

}  // namespace ecg
