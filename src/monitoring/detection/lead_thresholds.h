#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

/// How steeply the signal of a lead has to fall to be taken for a QRS complex: by each threshold (signal units) over
/// the distance (samples) of the same number.
struct DetectionThresholds {
  SmallInt SlopeThreshold1;
  SmallInt SlopeThreshold2;
  SmallInt SlopeThreshold3;
  SmallInt SlopeDistance1;
  SmallInt SlopeDistance2;
  SmallInt SlopeDistance3;
};

/// By position of the lead in LeadList.
RECORDED(Table<DetectionThresholds, 1, kMaxLeads>) LeadDetectionThresholds;

/// Sets the thresholds of a lead from the QRS forms known by now, so that they suit the form that is lowest there.
void SetLeadThresholds(int lead);

}  // namespace ecg
