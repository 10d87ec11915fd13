#pragma once

#include "monitoring/forms/comparison/comparator.h"
#include "monitoring/forms/form_match_record.h"

namespace ecg::qrs_forms {

/// Compares the QRS of one lead. If the options ask for grades, those of its waves go into `record`, where they must be
/// 0 before.
WavePairing CompareQrs(const ComparatorSides& sides, const ComparatorOptions& options, int lead,
                       FormMatchRecord& record);

}  // namespace ecg::qrs_forms
