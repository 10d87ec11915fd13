#include "monitoring/fibrillation/rr_waves.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>

#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "monitoring/fibrillation/rr_slopes.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::fibrillation {
namespace {

constexpr int kMaxSlopes = 200;

std::vector<RRSlope> FindSlopes(int first, int last) {
  std::vector<RRSlope> slopes;
  RRSlopeScan scan(first, last);
  while (std::ssize(slopes) < kMaxSlopes) {
    const std::optional<RRSlope> slope = scan.Next();
    if (!slope) break;
    slopes.push_back(*slope);
  }
  return slopes;
}

/// A lone slope makes a wave when the intervals drop on the other side of its peak, too abruptly for a slope.
std::optional<RRWave> WaveOfLoneSlope(const RRSlope& slope, int last_beat) {
  const int peak = slope.peak;
  const int outwards = slope.lengthens ? 1 : -1;
  const auto drop_to = [&](int beat) { return BeatRR[peak] - BeatRR[beat]; };
  if (drop_to(peak + outwards) <= 10 && drop_to(peak + 2 * outwards) <= 20) return std::nullopt;

  const int foot = DescendRRSlope(peak + outwards, outwards, slope.lengthens ? last_beat : 2);
  if (slope.lengthens) {
    return RRWave{.start = slope.trough, .peak = peak, .end = foot, .rise = slope.swing, .fall = drop_to(foot)};
  }
  return RRWave{.start = foot, .peak = peak, .end = slope.trough, .rise = drop_to(foot), .fall = slope.swing};
}

/// The waves of a block and of two blocks on either side, as far as they are complete and hold beats.
std::vector<RRWave> FindWavesAround(int block) {
  int first = std::max(block - 2, 1);
  int last = std::min({block + 2, std::max<int>(PassEndBlock, block), kMaxDataBlocks});
  while (first < block && DataBlockTable[first].first == 0) ++first;
  while (last > block && DataBlockTable[last].first == 0) --last;
  return FindRRWaves(DataBlockTable[first].first, DataBlockTable[last].last);
}

/// Sum of the steps of more than 5 samples that lead from beat `from` to beat `to`.
int ChangeBetween(int from, int to) {
  int sum = 0;
  for (int beat = from + 1; beat <= to; ++beat) {
    const int step = std::abs(BeatRR[beat] - BeatRR[beat - 1]);
    if (step > 5) sum += step;
  }
  return sum;
}

int Close(int a, int b) { return a > 0.7 * b && 0.7 * a < b ? 1 : 0; }

/// In four of five features.
bool AreSimilar(const RRWave& a, const RRWave& b) {
  const int close_features = Close(BeatRR[a.peak], BeatRR[b.peak]) + Close(a.rise, b.rise) + Close(a.fall, b.fall) +
                             Close(a.peak - a.start, b.peak - b.start) + Close(a.end - a.peak, b.end - b.peak);
  return close_features >= 4;
}

/// A large wave that comes back often, or some times and then accounts for much of all change.
bool IsPeriodic(const RRWave& wave, const std::vector<RRWave>& waves, int change_between_waves) {
  if (wave.rise <= Dur200 && wave.fall <= Dur200) return false;
  int similar = 0;
  int explained = 0;
  int unexplained = change_between_waves;
  for (const RRWave& other : waves) {
    if (AreSimilar(other, wave)) {
      ++similar;
      explained += other.rise + other.fall;
    } else {
      unexplained += other.rise + other.fall;
    }
  }
  // The first test decides only for sums below 0, which a rise that ends below its start can make.
  const bool explains_much = explained > unexplained || 2 * explained > unexplained;
  return similar > 6 || (similar > 3 && explains_much);
}

}  // namespace

std::vector<RRWave> FindRRWaves(int first_beat, int last_beat) {
  const int last = std::min(last_beat, BeatCount - 2);
  const std::vector<RRSlope> slopes = FindSlopes(std::max(first_beat, 3), last);

  std::vector<RRWave> waves;
  for (auto slope = slopes.begin(); slope != slopes.end(); ++slope) {
    const bool belongs_to_last_wave = !slope->lengthens && !waves.empty() && slope->peak <= waves.back().end;
    if (belongs_to_last_wave) continue;

    const auto next = std::next(slope);
    if (slope->lengthens && next != slopes.end() && !next->lengthens && next->peak - slope->peak <= 2) {
      waves.push_back({.start = slope->trough,
                       .peak = slope->peak,
                       .end = next->trough,
                       .rise = slope->swing,
                       .fall = next->swing});
    } else if (const std::optional<RRWave> wave = WaveOfLoneSlope(*slope, last)) {
      waves.push_back(*wave);
    }
  }
  return waves;
}

bool BlockHasPeriodicWaves(int block) {
  const std::vector<RRWave> waves = FindWavesAround(block);
  if (waves.size() <= 3) return false;

  // The waves that start in the block. The last one found may be cut off, and is never among them.
  const DataBlock& beats = DataBlockTable[block];
  const auto final_wave = std::prev(waves.end());
  auto first = waves.begin();
  while (first != final_wave && first->start < beats.first) ++first;
  auto end = std::next(first);
  while (end < final_wave && end->start < beats.last) ++end;
  if (end - first < 2) return false;

  int change_between_waves = 0;
  int gap_start = first == waves.begin() ? int{beats.first} : std::prev(first)->end;
  for (auto wave = first; wave != end; ++wave) {
    change_between_waves += ChangeBetween(gap_start, wave->start);
    gap_start = wave->end;
  }
  change_between_waves += ChangeBetween(gap_start, beats.last);

  const auto is_periodic = [&](const RRWave& wave) { return IsPeriodic(wave, waves, change_between_waves); };
  return std::count_if(first, end, is_periodic) >= 2;
}

}  // namespace ecg::fibrillation
