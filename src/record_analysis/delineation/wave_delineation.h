#pragma once

namespace ecg {

/// Finds onset and end of the waves of every cycle in every lead. Does nothing yet.
void DelineateWaves();

}  // namespace ecg
