#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"
#include "recording/record_signal.h"

namespace ecg {

/// The record as the delineation of the waves sees it: every sample inside the QRS complexes, and between them one mean
/// for every 5 samples, at their middle. kMissingSample elsewhere.
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kMaxRecordSamples>) DelineationSignal;

}  // namespace ecg
