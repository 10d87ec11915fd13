#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/answer_state.h"
#include "recording/lead_list.h"

namespace ecg {

/// A complex as it can be averaged with others: all leads (positions in LeadList) against their baseline.
struct LevelledComplex {
  /// 0 = there is none.
  Byte Valid;
  Table<ComplexCurve<Integer>, 1, kMaxLeads> Signal;
};

/// The five latest of them. AqRingSlot is the newest; 0 = none yet.
RECORDED(Table<LevelledComplex, 1, 5>) AqRing;
RECORDED(SmallInt) AqRingSlot;

/// Called after each analysed beat: renews HeartRate and AverageQrs, and adds phrases about a marked rise into
/// tachycardia or fall into bradycardia, and about frequent extrasystoles.
void UpdateRateAndAverageQrs();

}  // namespace ecg
