#include "record_analysis/cycles/pass_mean_rr.h"

#include "base/value_sum.h"
#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

constexpr int kLongPause = 300;  // samples: 1.2 s

/// Sums the regular intervals between cycles whose types go up to `highest_type`.
ValueSum SumRegularIntervals(int pass, int highest_type) {
  const double mean = PassMeanRR[pass];
  const auto& intervals = RRInterval[pass];
  const auto& types = CycleType[pass];
  const int last_interval = Cikl[pass] - 1;

  ValueSum regular;
  for (int cycle = 1; cycle <= last_interval; ++cycle) {
    const int interval = intervals[cycle];
    const int next = intervals[cycle + 1];
    if (types[cycle] > highest_type || types[cycle + 1] > highest_type || interval == 0) continue;

    const bool early_beat =
        interval < 0.8 * mean && (cycle == last_interval || interval + next < 1.4 * mean || next > 1.05 * mean);
    const bool early_beat_with_pause = interval < 0.9 * mean && next > 1.15 * mean;
    if (early_beat || early_beat_with_pause) {
      ++cycle;  // the interval behind the early beat is no regular one either
      continue;
    }
    if (interval > 1.3 * mean && interval > kLongPause) continue;

    regular.Add(interval);
  }
  return regular;
}

}  // namespace

void RefinePassMeanRR(int pass) {
  ValueSum regular = SumRegularIntervals(pass, kOrdinaryCycle);
  if (regular.count == 0) regular = SumRegularIntervals(pass, kMigrationCycle);
  if (regular.count >= 2) PassMeanRR[pass] = regular.Mean();
}

}  // namespace ecg
