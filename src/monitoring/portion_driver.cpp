#include "monitoring/portion_driver.h"

namespace ecg {

// The analysis of the beats isn't built yet: portions are stored and answered, and no beat is counted.
void RRst() {}

}  // namespace ecg
