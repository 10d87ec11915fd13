#include "record_analysis/delineation/cycle_delineation.h"

namespace ecg {

void DelineateCycles() {}

}  // namespace ecg
