#include "record_analysis/r_peaks/swing_amplitude.h"

#include <algorithm>
#include <cstddef>
#include <vector>

#include "base/rounding.h"
#include "recording/record_signal.h"

namespace ecg {
namespace {

constexpr int kShortestStretch = 30;  // samples
constexpr std::size_t kMaxSwings = 60;

/// A small wave: the way up from the trough before it and down to the one behind it.
struct Swing {
  int rise;
  int rise_length;
  int fall;
  int fall_length;

  int Height() const { return std::max(rise, fall); }
};

/// Walks from extreme to extreme through a stretch of a lead. Missing samples are passed over.
class SwingWalk {
 public:
  SwingWalk(const LeadSignal& signal, int to) : signal_(signal), last_(to - 2) {}

  /// The next peak or trough behind `start`; `start` itself when there is none.
  int FindNextMaximum(int start) const { return FindNextExtreme(start, 1); }
  int FindNextMinimum(int start) const { return FindNextExtreme(start, -1); }

 private:
  /// An extreme counts once the signal has turned back by 3, or has not passed it for four samples.
  int FindNextExtreme(int start, int direction) const {
    int extreme = start;
    int samples_since = 0;
    for (int i = start + 1; i <= last_; ++i) {
      if (signal_[i] <= kMissingSample) continue;
      ++samples_since;
      const int gain = direction * (signal_[i] - signal_[extreme]);
      const bool flat_trough = direction < 0 && gain == 0 && i - start < 6;  // it ends where the rise begins
      if (gain > 0 || flat_trough) {
        extreme = i;
        samples_since = 0;
      } else if (extreme != start && (samples_since > 3 || gain <= -3)) {
        break;
      }
    }
    return extreme;
  }

  const LeadSignal& signal_;
  const int last_;
};

std::vector<Swing> FindSwings(const LeadSignal& signal, int from, int to) {
  while (signal[from] == kMissingSample && from < to) ++from;

  const SwingWalk walk(signal, to);
  std::vector<Swing> swings;
  int trough = walk.FindNextMinimum(from);
  while (swings.size() < kMaxSwings && trough <= to - 6) {
    const int peak = walk.FindNextMaximum(trough);
    if (peak == trough) break;
    const int next_trough = walk.FindNextMinimum(peak);
    if (next_trough == peak) break;
    swings.push_back(
        {signal[peak] - signal[trough], peak - trough, signal[peak] - signal[next_trough], next_trough - peak});
    trough = next_trough;
  }
  return swings;
}

/// The height of a rise or fall, less or nothing when it is so slow that it is rather drift or a part of a T wave.
int WithoutDrift(int height, int samples, SwingLength length) {
  const bool long_swings = length == SwingLength::kLong;
  if (samples >= (long_swings ? 40 : 20)) return 0;
  if (samples >= (long_swings ? 31 : 16)) return RoundHalfEven(height * 0.5);
  return height;
}

}  // namespace

int MeasureSwingAmplitude(int from, int to, int lead, SwingLength length) {
  if (to - from < kShortestStretch) return 0;
  std::vector<Swing> swings = FindSwings(RecordSignal[lead], from, to);
  if (swings.empty()) return 0;

  // The largest one may be a P wave or an artefact.
  swings.erase(std::max_element(swings.begin(), swings.end(),
                                [](const Swing& a, const Swing& b) { return a.Height() < b.Height(); }));

  int count = 0;
  int sum = 0;
  for (const Swing& swing : swings) {
    const int heights =
        WithoutDrift(swing.rise, swing.rise_length, length) + WithoutDrift(swing.fall, swing.fall_length, length);
    if (heights < 2) continue;
    sum += heights;
    ++count;
  }
  const double swings_per_sample = (count + 1.0) / (to - from);
  if (count < 2 || swings_per_sample < 0.04) return 0;
  return RoundHalfEven(sum / (2.0 * count));
}

}  // namespace ecg
