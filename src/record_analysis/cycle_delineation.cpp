#include "record_analysis/cycle_delineation.h"

namespace ecg {

void DelineateCycles() {}

}  // namespace ecg
