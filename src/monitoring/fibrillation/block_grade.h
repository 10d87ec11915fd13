#pragma once

#include <cstdint>

#include "monitoring/fibrillation/atrial_evidence.h"

namespace ecg::fibrillation {

/// What the scan of a block has found. Intervals and their changes are in samples.
struct BlockFindings {
  AtrialEvidence evidence;
  /// The intervals that were looked at.
  std::int64_t RRSumAnalysed = 0;
  int RRCountAnalysed = 0;
  /// Their changes that nothing explains, and the number of large ones among these.
  std::int64_t RRChangeSum = 0;
  int LargeRRChangeCount = 0;
  /// How much the single long intervals differ from each other, and the single short ones. Extrasystoles and blocked
  /// beats repeat their intervals, fibrillation doesn't.
  int TableVariation = 0;
};

/// The grade (data_blocks.h) of a block of `beat_count` beats; 0 when too few of them could be judged.
int GradeBlock(const BlockFindings& findings, int beat_count);

}  // namespace ecg::fibrillation
