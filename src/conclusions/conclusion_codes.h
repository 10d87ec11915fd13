#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "base/text_1251.h"
#include "conclusions/rule_records.h"

namespace ecg {

// What the conclusion rules leave of the statements that they chose: their result, also where no answer shows it.

/// Entry 0 is the final level of urgency, entries 1..10 are the numbers of the first statements; 0 = none.
RECORDED(Table<Byte, 0, 10>) ConclusionCodes;
/// Highest urgency of the statements on each area.
RECORDED(Table<Byte, 1, 16>) AreaUrgency;
/// The short codes of the statements, with commas between them.
RECORDED(TString100) StatementCodeText;

/// Adds the code of a statement to StatementCodeText, as far as there is room.
void AppendStatementCode(const Statement& statement);

}  // namespace ecg
