#pragma once

#include <optional>

#include "monitoring/detection/lead_thresholds.h"
#include "monitoring/wave_search/wave_search.h"
#include "monitoring/window_samples.h"

namespace ecg::detection {

// Every QRS complex has a steep fall, whichever way it points. So the scans of a lead look for nothing else, and hand
// each fall to the wave search.

/// A fall of the signal from one position to another.
struct Fall {
  int begin;
  int end;
};

/// The first steep fall that begins at one of the positions first..last: one that reaches a threshold of the lead over
/// its distance, or a smaller one from a peak or into a notch.
std::optional<Fall> FindSteepFall(int lead, int first, int last);

/// The test for a second look at a stretch in which a complex is expected: smaller falls will do.
class RelaxedFallTest {
 public:
  enum class Thresholds {
    kLowered,  ///< a little below those of the lead
    kLowest,   ///< the same for every lead, just above the noise
  };

  struct Finding {
    /// The one of the lead's distances over which the signal falls; 0 = it doesn't.
    int distance = 0;
    /// The fall is only large enough with one sample more.
    bool needs_next_sample = false;
  };

  /// Sets the thresholds of the lead anew.
  RelaxedFallTest(int lead, Thresholds thresholds);

  /// A slow fall counts only when it ends before `next_onset`.
  Finding At(int position, std::optional<int> next_onset = {}) const;

 private:
  WindowLead signal_;
  DetectionThresholds limits_;
};

/// Has the wave search look for a complex around a fall. Returns where the fall ends, as the search has seen it: a scan
/// goes on there, or at SearchBegin when that lies later.
int SearchAroundFall(int lead, Fall fall, int left_limit, int base_level, WaveSearchMode mode = {});

}  // namespace ecg::detection
