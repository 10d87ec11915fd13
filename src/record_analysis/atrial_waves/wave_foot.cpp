/*
 * Walks from the apex of a wave down one flank, first across the flat top, then to the first
 * sample where the descent stops.
 */
#include "record_analysis/atrial_waves/wave_foot.h"

#include <cstdlib>

namespace ecg::atrial_waves {

int FindWaveFoot(const LeadSignal& signal, int apex, int polarity, int step) {
  const auto in_reach = [&](int i) { return std::abs(i - apex) < 25 && (step < 0 ? i > 1 : i < RecordLength - 2); };
  const auto drop = [&](int from, int to) { return polarity * (signal[from] - signal[to]); };

  int foot = apex;
  while (in_reach(foot) && drop(apex, foot + step) <= 3) foot += step;  // the top is flat too
  for (; in_reach(foot); foot += step) {
    const int next_drop = drop(foot, foot + step);
    const int next_but_one = foot + 2 * step;
    // Of 12, 5, 5, 4 the first 5 is the foot: no drop to the next sample, 1 to the one after.
    if (next_drop < -1 || (next_drop <= 0 && next_but_one >= 1 && drop(foot, next_but_one) <= 1)) return foot;
  }
  return 0;
}

}  // namespace ecg::atrial_waves
