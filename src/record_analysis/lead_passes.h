#pragma once

namespace ecg {

/// Distributes the leads of a record over passes, as recorders need it that take a few leads at a time (WorkMode 0 and
/// 2). The ECG at rest holds all leads at the same time and is analysed in one pass without this call.
void SetLeadOrderByMode();

}  // namespace ecg
