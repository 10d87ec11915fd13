#include "record_analysis/wave_delineation.h"

namespace ecg {

void DelineateWaves() {}

}  // namespace ecg
