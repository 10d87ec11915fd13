#include "record_passes/trends/trend_signal.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <numeric>
#include <optional>
#include <vector>

#include "base/rounding.h"
#include "base/saturation.h"
#include "recording/patient_info.h"
#include "recording/record_signal.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

/// Samples on both sides of the block that are cleaned with it.
constexpr int kMargin = 120;

bool IsShortRecord(int length) { return length == 800 || length == 2500; }

/// The mean over one period of the mains, in which the hum cancels out.
int Smoothed(const WindowSignal& signal, int i) {
  const int inner = signal[i - 1] + signal[i] + signal[i + 1];
  const int outer = signal[i - 2] + signal[i + 2];
  return RoundHalfEven(Recorder250Hz != 0 ? (inner + outer) * 0.2 : (inner + 0.5 * outer) * 0.25);
}

struct RobustMean {
  int mean;
  /// Distance of the farthest value that was kept.
  int spread;
  int kept;
};

RobustMean MeanWithoutOutliers(std::vector<int> values, int most_left_out) {
  for (int left_out = 0;; ++left_out) {
    const int kept = static_cast<int>(values.size());
    const int mean = RoundedMean(std::accumulate(values.begin(), values.end(), 0), kept);
    const auto farthest = std::ranges::max_element(values, {}, [=](int value) { return std::abs(value - mean); });
    const int spread = std::abs(*farthest - mean);
    if (left_out == most_left_out || spread < 6 || 2 * spread <= std::abs(mean)) return {mean, spread, kept};
    values.erase(farthest);
  }
}

/// One period of the hum.
struct HumTemplate {
  bool IsUsable() const { return size > 5 && size > 2 * spread; }
  /// The hum so many samples behind the start of the steep stretch.
  int At(int distance) const { return by_phase[distance % Dur20]; }

  Table<int, 0, 4> by_phase{};
  // Sums over the phases.
  int size = 0;
  int spread = 0;
};

struct Stretch {
  int start;
  int end;
};

class LeadFilter {
 public:
  LeadFilter(int lead, int length)
      : raw_(PortionSignalWindow[lead]), out_(SmoothedSignalWindow[lead]), length_(length) {}

  void Run() {
    SplitSignal();
    for (int position = -Dur150; position <= length_;) {
      const Stretch steep = NextSteepStretch(position);
      if (PacemakerFlag != 0) {
        for (int i = position; i < steep.start; ++i) Store(i, raw_[i] - HumBetweenStretches(i, steep.start));
      }
      if (steep.start <= length_) Clean(steep);
      position = steep.end + 1;
    }
  }

 private:
  void Store(int i, int value) { out_[i] = Saturated16(value); }

  void SplitSignal() {
    if (IsShortRecord(length_)) {
      for (int i = 3; i <= length_ - 2; ++i) smooth_[i] = Smoothed(raw_, i);
      for (int i = -70; i <= 2; ++i) smooth_[i] = raw_[i] = raw_[3];
      for (int i = length_ - 1; i <= length_ + 90; ++i) {
        smooth_[i] = smooth_[length_ - 2];
        raw_[i] = raw_[length_ - 2];
      }
    } else {
      for (int i = -kMargin; i <= PortionLength + kMargin; ++i) smooth_[i] = Smoothed(raw_, i);
    }
    for (int i = -kMargin; i <= length_ + kMargin; ++i) {
      residual_[i] = raw_[i] - smooth_[i];
      if (PacemakerFlag == 0) out_[i] = smooth_[i];
    }
  }

  // ---- Steep stretches: QRS complexes and stimuli

  bool IsSteep(int i) const {
    const auto bend = [&](int reach) { return std::abs(smooth_[i - reach] + smooth_[i + reach] - 2 * smooth_[i]); };
    const int wide = bend(period_);
    const int narrow = bend(2);
    const bool stands_out = std::abs(raw_[i - period_] - raw_[i]) > 16 && std::abs(raw_[i + period_] - raw_[i]) > 16;
    return (wide >= 26 && narrow >= 17) || (wide > 16 && narrow > 20) || stands_out;
  }

  /// The nearest position, up to three samples away in this direction, to which the signal still moves quickly.
  std::optional<int> NextChange(int i, int direction) const {
    constexpr Table<int, 1, 3> kLeastChange{6, 10, 12};
    for (int distance = 1; distance <= 3; ++distance) {
      const int other = i + direction * distance;
      if (std::abs(smooth_[i] - smooth_[other]) >= kLeastChange[distance]) return other;
    }
    return std::nullopt;
  }

  // A stretch is bounded by a period without a quick change.
  int StartOfStretch(int steep, int limit) const {
    int start = steep;
    for (int i = steep; i - 3 > limit && steep - i < 5 * period_; --i) {
      start = NextChange(i, -1).value_or(start);
      if (start - i > period_) break;
    }
    return start;
  }

  /// Where there is none, the result lies behind the block.
  Stretch NextSteepStretch(int position) const {
    const int last = length_ + Dur250;
    int i = position + 1;
    while (i <= last && !IsSteep(i)) ++i;
    if (i > last) return {length_ + 200, length_ + Dur450};

    const int start = StartOfStretch(i, position);
    if (start == i) ++i;
    for (int end = i; i <= last; ++i) {
      end = NextChange(i, 1).value_or(end);
      if (i > end + period_ || i > start + 10 * period_) return {start, end};
    }
    return {start, length_ + Dur450};
  }

  // ---- Hum

  /// The residual at the same phase of the mains in neighbouring periods.
  std::vector<int> SamePhase(int i, int first_period, int last_period) const {
    std::vector<int> values;
    for (int period = first_period; period <= last_period; ++period) values.push_back(residual_[i + period * period_]);
    return values;
  }

  /// From the five periods behind a position.
  HumTemplate MeasureHum(int origin) const {
    HumTemplate hum;
    for (int phase = 1; phase <= period_; ++phase) {
      const RobustMean value = MeanWithoutOutliers(SamePhase(origin + phase, 0, 4), 2);
      hum.by_phase[phase % period_] = value.mean;
      hum.size += std::abs(value.mean);
      hum.spread += value.spread;
    }
    return hum;
  }

  /// The hum before a stretch can only be carried through it when that is short and the hum is steady.
  void MeasureHumAround(Stretch steep) {
    hum_before_.reset();
    hum_after_.reset();
    if (steep.end - steep.start >= Dur150) return;
    const int periods = (steep.end - steep.start + period_ - 1) / period_;
    const HumTemplate before = MeasureHum(steep.start - 6 * period_);
    const HumTemplate after = MeasureHum(steep.start + periods * period_);
    if (after.IsUsable()) hum_after_ = after;
    if (before.IsUsable() && (hum_after_ || before.size >= 3 * before.spread)) hum_before_ = before;
  }

  int HumWithin(Stretch steep, int i) const {
    const int before = hum_before_->At(i - steep.start);
    if (!hum_after_) return before;
    const int after = hum_after_->At(i - steep.start);
    return RoundedMean((steep.end - i) * before + (i - steep.start) * after, steep.end - steep.start);
  }

  /// From up to three periods on each side, and from the side that fits the sample clearly better.
  int HumBetweenStretches(int i, int next_start) const {
    int back = 3;
    while (back > 1 && i - back * period_ <= previous_.end) --back;
    int ahead = 3;
    while (ahead > 1 && i + ahead * period_ >= next_start) --ahead;
    if (back == 1 && hum_before_) return hum_after_.value_or(*hum_before_).At(i - previous_.start);

    const RobustMean left = MeanWithoutOutliers(SamePhase(i, -back, 0), 3);
    const RobustMean right = MeanWithoutOutliers(SamePhase(i, 0, ahead), 3);
    const auto is_better = [&](const RobustMean& one, const RobustMean& other) {
      const bool fits_better = std::abs(other.mean - residual_[i]) > 1.5 * std::abs(one.mean - residual_[i]);
      return one.kept >= 2 && (fits_better || other.kept == 1);
    };
    if (is_better(left, right)) return left.mean;
    if (is_better(right, left)) return right.mean;
    return RoundedMean(left.mean + right.mean, 2);
  }

  // ---- Within a steep stretch

  void Clean(Stretch steep) {
    MeasureHumAround(steep);
    if (hum_before_) {
      for (int i = steep.start; i <= steep.end; ++i) Store(i, raw_[i] - HumWithin(steep, i));
    } else {
      SmoothGently(steep);
    }
    if (PacemakerFlag == 0) {
      for (int i = steep.start; i <= steep.end;) i = FlattenSpike(i);
    }
    previous_ = steep;
  }

  /// The quieter the signal before the stretch, the more a sample counts against its neighbours.
  double CentreWeight(int start) const {
    int sum = 0;
    for (const int value : SamePhase(start, -5, -1)) sum += std::abs(value);
    const int noise = RoundedMean(sum, 5);
    if (noise < 2) return 8;
    if (noise < 3) return 6;
    if (noise < 4) return 4;
    if (noise < 8) return 3;
    return noise < 12 ? 2 : 1.5;
  }

  void SmoothGently(Stretch steep) {
    const double weight = CentreWeight(steep.start);
    for (int i = steep.start; i <= steep.end; ++i) {
      const double sum = 0.3 * raw_[i - 2] + raw_[i - 1] + weight * raw_[i] + raw_[i + 1] + 0.3 * raw_[i + 2];
      Store(i, RoundHalfEven(sum / (weight + 2.6)));
    }
  }

  /// The feet of a spike: a peak of one or two samples that is as high on both sides, too narrow to be a wave.
  static std::optional<Stretch> SpikeAt(const WindowSignal& signal, int peak) {
    const int rise = signal[peak] - signal[peak - 1];
    const int fall = signal[peak] - signal[peak + 1];
    const int steeper = std::max(std::abs(rise), std::abs(fall));
    if ((rise > 0) != (fall > 0) || steeper <= 16 || std::min(std::abs(rise), std::abs(fall)) <= 6) return std::nullopt;

    const auto foot = [&](int direction) -> std::optional<int> {
      for (const int i : {peak + direction, peak + 2 * direction}) {
        if (std::abs(signal[i] - signal[i + direction]) <= RoundHalfEven(0.2 * steeper)) return i;
      }
      return std::nullopt;
    };
    const std::optional<int> left = foot(-1);
    const std::optional<int> right = foot(1);
    if (!left || !right || *right - *left > 3) return std::nullopt;
    const int above_left = std::abs(signal[peak] - signal[*left]);
    const int above_right = std::abs(signal[peak] - signal[*right]);
    if (above_left > 1.2 * above_right || above_right > 1.2 * above_left) return std::nullopt;
    return Stretch{*left, *right};
  }

  int RawMean(int first, int last) const {
    return RoundedMean(std::accumulate(&raw_[first], &raw_[last] + 1, 0), last - first + 1);
  }

  /// Result: where the search for spikes goes on.
  int FlattenSpike(int peak) {
    const std::optional<Stretch> feet = SpikeAt(hum_before_ ? out_ : raw_, peak);
    if (!feet) return peak + 1;
    const auto [left, right] = *feet;
    if (!hum_before_) {  // smoothing has smeared the spike over its neighbours
      const int overlap = Recorder250Hz != 0 ? 1 : 0;
      for (int i = left - 2; i <= left; ++i) Store(i, RawMean(i - 3, i + overlap));
      for (int i = right; i <= right + 2; ++i) Store(i, RawMean(i - overlap, i + 3));
    }
    for (int i = left + 1; i < right; ++i) {
      Store(i, RoundedMean((right - i) * out_[left] + (i - left) * out_[right], right - left));
    }
    return right + 3;
  }

  WindowSignal& raw_;
  WindowSignal& out_;
  const int length_;
  /// One period of the mains.
  const int period_ = Dur20;
  // The signal without hum and noise, and what it lacks; 0 beyond the margins.
  Table<int, kFirstWindowPosition, kLastWindowPosition> smooth_{};
  Table<int, kFirstWindowPosition, kLastWindowPosition> residual_{};

  Stretch previous_{-60, -60};
  // Around the stretch that was cleaned last; the second only counts with the first.
  std::optional<HumTemplate> hum_before_;
  std::optional<HumTemplate> hum_after_;
};

}  // namespace

void SmoothSignalWindow() {
  const int first = Recorder250Hz != 0 ? -1250 : -1000;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    for (int i = first; i <= PortionLength + kMargin; ++i) {
      SmoothedSignalWindow[lead][i] = Smoothed(PortionSignalWindow[lead], i);
    }
  }
}

void FilterTrendLeads(int length) {
  for (int stored = 1; stored <= StoredLeadCount; ++stored) {
    const int lead = stored <= 2 || RecordedLeadCount < 6 ? stored : stored + 4;  // I, II and the chest leads
    std::make_unique<LeadFilter>(lead, length)->Run();
    if (!IsShortRecord(length)) continue;
    for (int i = 1; i <= length; ++i) RecordSignal[lead][i] = SmoothedSignalWindow[lead][i];
  }
}

}  // namespace ecg
