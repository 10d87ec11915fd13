#pragma once

#include <string>
#include <vector>

namespace ecg {

/// What an electrode with a poor contact adds to its leads.
enum class Disturbance {
  kHum,     ///< from the mains, 50 Hz
  kMuscle,  ///< noise without a pattern
  kWander,  ///< a slow wave, as when the patient breathes or turns over
  kJumps,   ///< the contact comes and goes, and the baseline is elsewhere each time
};

struct BadElectrode {
  /// The leads that it disturbs, by their place in a frame (from 1).
  std::vector<int> leads = {};
  Disturbance disturbance = Disturbance::kHum;
  /// How far it moves the signal at most, in microvolts.
  double amplitude = 1000.0;
};

/// Any signal as the host delivers it, made or real, recorded with such an electrode. The first 20 seconds stay as they
/// are: ten for the ECG at rest, and ten for the monitoring to settle.
std::string WithBadElectrode(std::string signal, int lead_count, const BadElectrode& electrode);

}  // namespace ecg
