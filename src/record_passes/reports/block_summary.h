#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_passes/trends/pass_findings.h"
#include "recording/answer_state.h"
#include "recording/lead_list.h"

namespace ecg {

/// The figures that a monitor shows of the last block of a pass. One that the block has too few beats for stays that of
/// an earlier pass. Leads are positions in LeadList.
struct monitor_ {
  /// Per minute.
  Packed<SmallInt> MeanRate;
  /// The latest smoothed ST level, in millimetres.
  Table<Packed<Single>, 1, kMaxLeads> StLevels;
  /// Extrasystoles and pauses of the whole pass.
  Packed<SmallInt> VentricularCount;
  Packed<SmallInt> SupraventricularCount;
  Packed<SmallInt> PauseCount;
  /// In seconds.
  Packed<Single> MeanPq;
  Packed<Single> MeanQt;
  /// The averaged complex above its baseline, in signal units; all 0 where there is none. AveragePoints are in use.
  Table<ComplexCurve<Packed<SmallInt>>, 1, kMaxLeads> AverageComplexes;
  Packed<SmallInt> AveragePoints;
};
static_assert(sizeof(monitor_) == 5466);

/// A result of the passes, for their caller.
RECORDED(monitor_) BlockSummary;

void FillBlockSummary(const PassFindings& findings);

}  // namespace ecg
