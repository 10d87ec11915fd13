#pragma once

#include "monitoring/forms/comparison/comparator.h"
#include "monitoring/forms/form_match_record.h"

namespace ecg::qrs_forms {

/// Compares the QRS of one lead. Its ComponentShift goes into `record`. So do the grades of its waves, if the options
/// ask for them; they must be 0 before.
MatchPoints CompareQrs(const ComparatorSides& sides, const ComparatorOptions& options, int lead,
                       FormMatchRecord& record);

}  // namespace ecg::qrs_forms
