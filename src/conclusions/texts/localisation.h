#pragma once

#include "conclusions/rule_records.h"

namespace ecg {

/// Writes where in the heart muscle the finding of a statement lies: one name for a well-known combination of regions,
/// otherwise their list. An anterior finding that V1 doesn't show loses the anteroseptal region.
void WriteLocalisation(const Statement& statement);

}  // namespace ecg
