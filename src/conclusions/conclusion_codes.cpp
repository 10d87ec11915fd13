#include "conclusions/conclusion_codes.h"

#include <string>

#include "conclusions/rule_elements.h"

namespace ecg {

void AppendStatementCode(const Statement& statement) {
  TString100& codes = StatementCodeText;
  String_ToByteArray(BufferToString(codes) + (HasText(codes) ? "," : "") + RuleText(statement.StatementCode), codes);
}

}  // namespace ecg
