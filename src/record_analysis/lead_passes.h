#pragma once

#include "base/recorded.h"
#include "base/table.h"
#include "base/text_1251.h"
#include "recording/lead_list.h"

namespace ecg {

/// Names of the leads by lead number; only SetLeadOrderByMode fills them.
RECORDED(Table<TextBuffer<3>, 1, kMaxLeads>) RecordLeadNames;

/// Distributes the leads of a record over passes, as recorders need it that take a few leads at a time (WorkMode 0 and
/// 2). The ECG at rest holds all leads at the same time and is analysed in one pass without this call.
void SetLeadOrderByMode();

}  // namespace ecg
