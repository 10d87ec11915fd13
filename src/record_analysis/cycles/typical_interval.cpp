#include "record_analysis/cycles/typical_interval.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

/// The usable intervals behind beats that start above the ventricles, the one behind the last cycle included.
std::vector<int> SupraventricularIntervals(int pass) {
  const auto& types = CycleType[pass];
  const int last = Cikl[pass];
  std::vector<int> intervals;
  for (int cycle = 1; cycle <= last; ++cycle) {
    const bool counts = types[cycle] <= kMigrationCycle && (cycle == last || types[cycle + 1] <= kMigrationCycle);
    if (counts && RRInterval[pass][cycle] != 0) intervals.push_back(RRInterval[pass][cycle]);
  }
  return intervals;
}

std::vector<int> OrdinaryIntervals(int pass) {
  const auto& types = CycleType[pass];
  std::vector<int> intervals;
  for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
    const bool ordinary = types[cycle] == kOrdinaryCycle && types[cycle + 1] == kOrdinaryCycle;
    if (ordinary && RRInterval[pass][cycle] > 0) intervals.push_back(RRInterval[pass][cycle]);
  }
  return intervals;
}

/// Mean of the intervals around the middle between the longest and the shortest one. The band narrows as long as enough
/// of them stay in it. 0 = there are too few.
int MeanAroundCentre(const std::vector<int>& intervals) {
  if (intervals.empty()) return 0;
  const int shortest = std::min(*std::min_element(intervals.begin(), intervals.end()), 1'000);
  const int longest = *std::max_element(intervals.begin(), intervals.end());
  const auto centre = static_cast<float>(RoundHalfEven((shortest + longest) / 2.0));

  int mean = 0;
  for (float tolerance = 0.3F;; tolerance = static_cast<float>(tolerance - 0.05)) {
    int sum = 0;
    int count = 0;
    for (const int interval : intervals) {
      if (interval < centre * (1.0F - tolerance) || interval > centre * (1.0F + tolerance)) continue;
      sum += interval;
      ++count;
    }
    if (count < 2.0F * RecordTenSecondUnits) return mean;
    mean = RoundedMean(sum, count);
    if (count <= 3 || tolerance <= 0.1) return mean;
  }
}

struct CommonInterval {
  int interval = 0;
  int others = 0;  ///< how many other intervals are about as long
};

/// The candidate that most intervals agree with; among equals the one that is closest to what is expected.
CommonInterval FindCommonInterval(const std::vector<int>& candidates, const std::vector<int>& intervals,
                                  double largest_ratio, int expected) {
  CommonInterval best;
  for (const int candidate : candidates) {
    const auto agree = std::count_if(intervals.begin(), intervals.end(), [&](double interval) {
      return interval / candidate < largest_ratio && candidate / interval < largest_ratio;
    });
    const int others = static_cast<int>(agree) - 1;
    const bool closer = std::abs(candidate - expected) < std::abs(best.interval - expected);
    if (others > best.others || (others == best.others && closer)) best = {candidate, others};
  }
  return best;
}

}  // namespace

int FindTypicalInterval(int pass) {
  int typical = RecordMeanRR;
  const int mean = MeanAroundCentre(SupraventricularIntervals(pass));
  if (mean > 0) typical = mean;

  const std::vector<int> intervals = OrdinaryIntervals(pass);
  // Slow beats vary less. The precision counts: 1.1F lies just above 1.1, so that a difference of a tenth passes.
  const float largest_ratio = typical < 166 ? 1.15F : typical < 300 ? 1.1F : 1.05F;
  const CommonInterval dominant = FindCommonInterval(intervals, intervals, largest_ratio, typical);
  if (dominant.others > 0.5 * intervals.size()) typical = dominant.interval;

  // Many early beats can pull it down to half of the regular interval.
  if (typical >= 0.9 * PassMeanRR[pass] || typical >= 150) return typical;
  std::vector<int> long_intervals;
  for (const int interval : intervals) {
    if (interval > 1.6 * typical) long_intervals.push_back(interval);
  }
  const CommonInterval regular = FindCommonInterval(long_intervals, intervals, 1.1, 2 * typical);
  return regular.others >= 3.0F * RecordTenSecondUnits ? regular.interval : typical;
}

}  // namespace ecg
