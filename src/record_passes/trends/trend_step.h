#pragma once

#include "record_passes/trends/pass_findings.h"
#include "record_passes/trends/step_sums.h"

namespace ecg {

/// Ends PassStep at BeatCursor, a beat of `block`: turns its sums into the entries of step_trends.h, keeps the extremes
/// of the pass and of the recording, and moves on to the step of the next beat with empty sums.
void EndTrendStep(int block, StepSums& step, PassFindings& findings);

/// Tells whether the intervals of a block enter the summary of the pass.
bool IsSummarizedBlock(int block);

}  // namespace ecg
