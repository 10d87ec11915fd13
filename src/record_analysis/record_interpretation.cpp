#include "record_analysis/record_interpretation.h"

namespace ecg {

void InterpretRecord() {}

}  // namespace ecg
