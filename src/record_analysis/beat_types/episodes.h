#pragma once

#include <algorithm>
#include <numeric>
#include <vector>

namespace ecg {

// What the searches for the different kinds of episodes share.

/// So many cycles in a row make an episode.
inline constexpr int kShortestEpisode = 3;

struct CycleRun {
  int first = 0;
  int length = 0;

  int Last() const { return first + length - 1; }
  std::vector<int> Cycles() const {
    std::vector<int> cycles(length);
    std::iota(cycles.begin(), cycles.end(), first);
    return cycles;
  }

  void Extend(int cycle) {
    if (length++ == 0) first = cycle;
  }
};

/// Keeps the longest run of a pass, of equally long ones the first. A cycle that neither extends nor ends a run adds
/// nothing to its length, so that the run then ends as much too early.
class LongestRunSearch {
 public:
  void Extend(int cycle) {
    current_.Extend(cycle);
    if (current_.length > longest_.length) longest_ = current_;
  }
  void End() { current_ = {}; }
  CycleRun Longest() const { return longest_; }

 private:
  CycleRun current_;
  CycleRun longest_;
};

/// Where the search for the shortest interval starts: 4 seconds are no part of a rhythm.
inline constexpr int kNoShortestInterval = 1000;

/// Sums up intervals between cycles.
struct IntervalStatistics {
  int count = 0;
  int sum = 0;
  int shortest = kNoShortestInterval;
  int longest = 0;

  void Add(int interval) {
    ++count;
    sum += interval;
    shortest = std::min(shortest, interval);
    longest = std::max(longest, interval);
  }
  /// Rounded, 0 = there are none.
  int Mean() const;
  /// Below 0 when there are none.
  int Spread() const { return longest - shortest; }
};
IntervalStatistics StatisticsOf(const std::vector<int>& intervals);

/// Puts the mean, the lowest and the highest heart rate of an episode into rows 0, 1 and 2 of
/// EcgParameter::kEpisodeRate.
void StoreEpisodeRates(const IntervalStatistics& intervals);

}  // namespace ecg
