#pragma once

namespace ecg {

/// Finds the end of T and the segments between the waves of every cycle. Does nothing yet.
void DelineateCycles();

}  // namespace ecg
