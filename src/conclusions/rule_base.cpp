#include "conclusions/rule_base.h"

namespace ecg {

void LoadRules() {}

}  // namespace ecg
