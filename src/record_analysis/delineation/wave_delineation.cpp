#include "record_analysis/delineation/wave_delineation.h"

namespace ecg {

void DelineateWaves() {}

}  // namespace ecg
