#include "monitoring/p_waves/lead_search/preceding_wave.h"

#include <algorithm>

#include "recording/patient_info.h"

namespace ecg::atrial::lead_search {
namespace {

/// How clearly the signal on one side of a maximum lies below it. The lower it is there, the less is asked of the other
/// side: a small P wave on a slope hardly rises against the slope.
enum class Drop { kNone, kClear, kDeep };

/// What a drop takes off the margin.
int ReliefBy(Drop drop) { return drop == Drop::kNone ? 0 : 1; }

class WaveFinder : SearchedLead {
 public:
  WaveFinder(const SearchedLead& searched, const WaveScan& scan)
      : SearchedLead(searched), limit_(scan.ScanLimit), margin_(scan.ExtremumMargin) {}

  // This loop sees every sample between the beats, in every lead. Most positions cost it one read: only one that
  // lies above or below both samples before it is looked at more closely.
  std::optional<FoundWave> ScanFrom(int position) const {
    const int stop = std::max(previous_qrs_end + Dur25, previous_qrs_onset + Dur75);
    while (true) {
      position = SkipLevelStretch(position, stop);
      if (position <= stop) return std::nullopt;

      if (signal[position] < signal[position - 1]) {
        if (const auto wave = WaveAtMinimum(position)) return wave;
        --position;
      } else if (const auto onset = OnsetOfMaximum(position)) {
        if (const auto wave = MaximumFrom(*onset, position)) return wave;
        // The signal rises on from there.
        position = *onset + 1;
      } else {
        --position;
      }
    }
  }

 private:
  /// The next position that lies above both samples before it or below both; at most `stop` when there is none.
  int SkipLevelStretch(int position, int stop) const {
    int level = signal[position];
    int before = signal[position - 1];
    for (; position > stop; --position) {
      const int second_before = signal[position - 2];
      if (level > std::max(before, second_before) || level < std::min(before, second_before)) break;
      level = before;
      before = second_before;
    }
    return position;
  }

  /// Tells whether the signal gets to the level of a peak again, from `nearest` to `furthest` samples before it.
  bool IsMatchedBefore(int peak, int polarity, int nearest, int furthest) const {
    const int level = polarity * signal[peak];
    for (int distance = nearest; distance <= furthest; ++distance) {
      if (polarity * signal[peak - distance] >= level) return true;
    }
    return false;
  }

  /// 40 ms, in which a slow flank may not turn back.
  int SlowFlankSpan() const { return has_250_hz_ ? 10 : 8; }

  // ---- Maxima

  /// The drop within 60 ms on one side of a peak (`step` 1 or -1), short of `bound`.
  Drop DropBeside(int peak, int step, int bound) const {
    const int level = signal[peak];
    const int reach = std::min<int>(Dur60, step * (bound - peak) - 1);
    Drop drop = Drop::kNone;
    for (int distance = 3; distance <= reach; ++distance) {
      const int depth = level - signal[peak + step * distance];
      if (depth >= margin_ + 5) return Drop::kDeep;
      if (depth >= margin_ + 1) drop = Drop::kClear;
    }
    return drop;
  }

  Drop DropBehind(int peak) const {
    if (baseline_slope_ < -0.08) return Drop::kDeep;
    if (baseline_slope_ >= 0.08) return Drop::kNone;
    const Drop drop = DropBeside(peak, 1, limit_);
    return drop == Drop::kNone && precedes_minimum_ ? Drop::kClear : drop;
  }

  /// For a position above both samples before it.
  std::optional<int> OnsetOfMaximum(int peak) const {
    const int level = signal[peak];
    const auto rise = [&](int distance) { return level - signal[peak - distance]; };
    const Drop behind = DropBehind(peak);
    if (behind == Drop::kNone && (rise(3) <= 0 || rise(Dur20) <= 0)) return std::nullopt;

    const int quick_rise = margin_ - ReliefBy(behind);
    for (int distance = 2; distance <= 4; ++distance) {
      if (rise(distance) >= quick_rise) return peak - distance;
    }
    if (has_250_hz_ && rise(Dur20) >= quick_rise) return peak - Dur20;

    // A slower flank has to be steady, to stay clear of the previous QRS, and to rise the more the longer it takes.
    const auto rises = [&](int distance, int by) {
      return peak - previous_qrs_end >= distance && rise(distance) >= by;
    };
    if (IsMatchedBefore(peak, 1, 5, 6)) return std::nullopt;
    if (rises(5, margin_)) return peak - 5;
    if (rises(6, margin_)) return peak - 6;
    if (IsMatchedBefore(peak, 1, 7, SlowFlankSpan())) return std::nullopt;
    if (has_250_hz_ && rises(Dur30, margin_)) return peak - Dur30;
    if (rises(Dur40, margin_ + 1)) return peak - Dur35;
    if (rises(Dur50, behind == Drop::kDeep ? 0 : margin_)) return peak - Dur40;
    return std::nullopt;
  }

  /// The wave whose flank rises from `onset` through `position`, if the signal comes down again.
  std::optional<FoundWave> MaximumFrom(int onset, int position) const {
    const int peak = PeakWithin(onset + 2, std::min(position + 3, limit_ - 2), 1, position, signal[position]);
    const Drop before = DropBeside(peak, -1, SegmentStart);

    int top_level = signal[peak];
    std::optional<int> end;
    if (const auto edge = before == Drop::kDeep ? EdgeOfFlatTop(peak) : std::nullopt) {
      top_level = signal[*edge];
      end = *edge + Dur20;
    } else {
      end = EndOfMaximum(peak, margin_ - ReliefBy(before));
    }
    if (!end) return std::nullopt;
    return FoundWave{1, onset, PeakWithin(onset + 1, *end - 2, 1, peak, top_level), *end};
  }

  /// Where a top of 20 to 150 ms breaks off.
  std::optional<int> EdgeOfFlatTop(int peak) const {
    int edge = peak;
    while (edge - peak < Dur150 && edge + 1 < limit_ && signal[edge + 1] >= signal[edge] - 1) ++edge;
    const bool is_flat_top = edge - peak >= Dur20 && edge - peak < Dur150;
    const bool breaks_off = edge + Dur20 <= limit_ && signal[edge + Dur20] <= signal[edge] - margin_;
    if (is_flat_top && breaks_off) return edge;
    return std::nullopt;
  }

  std::optional<int> EndOfMaximum(int peak, int fall) const {
    const int end_level = signal[peak] - fall;
    if (signal[peak + 2] <= end_level) return peak + 2;

    const auto has_fallen = [&](int distance) {
      return limit_ - peak >= distance && signal[peak + distance] <= end_level;
    };
    for (int distance = 3; distance <= 7; ++distance) {
      if (has_fallen(distance)) return peak + distance;
    }
    if (has_fallen(8)) return peak + 7;
    if (has_250_hz_ && has_fallen(Dur40)) return peak + Dur40;
    if (has_fallen(Dur50)) return peak + Dur50;
    // The slowest flanks must make all of the fall in their last 40 ms.
    if (has_fallen(Dur60) && signal[peak + Dur60] <= signal[peak + Dur20] - fall) return peak + Dur60;
    if (has_fallen(Dur70) && signal[peak + Dur70] <= signal[peak + Dur30] - fall) return peak + Dur70;
    return std::nullopt;
  }

  /// The first extreme sample from `first` to `last` if it lies beyond `level`, else `peak`.
  int PeakWithin(int first, int last, int polarity, int peak, int level) const {
    for (int position = first; position <= last; ++position) {
      const int sample = signal[position];
      if (polarity * (sample - level) > 0) {
        level = sample;
        peak = position;
      }
    }
    return peak;
  }

  // ---- Minima: they get no relief, and their slow flanks have to be higher

  /// For a position below both samples before it.
  std::optional<FoundWave> WaveAtMinimum(int trough) const {
    const auto onset = OnsetOfMinimum(trough);
    if (!onset) return std::nullopt;
    const auto end = EndOfMinimum(trough);
    if (!end) return ShoulderBefore(trough);
    return FoundWave{-1, *onset, PeakWithin(*onset + 2, *end - 2, -1, trough, signal[trough]), *end};
  }

  std::optional<int> OnsetOfMinimum(int trough) const {
    if (IsMatchedBefore(trough, -1, 3, 4)) return std::nullopt;
    const int level = signal[trough];
    const auto fall = [&](int distance) { return signal[trough - distance] - level; };
    for (int distance = 2; distance <= 4; ++distance) {
      if (fall(distance) >= margin_) return trough - distance;
    }
    if (has_250_hz_ && fall(Dur20) >= margin_) return trough - Dur20;

    if (IsMatchedBefore(trough, -1, 5, SlowFlankSpan())) return std::nullopt;
    const auto falls = [&](int distance, int by) {
      return trough - previous_qrs_end >= distance && fall(distance) >= by;
    };
    if (falls(5, margin_ + 1)) return trough - 5;
    if (falls(6, margin_ + 1)) return trough - 6;
    if (has_250_hz_ && falls(Dur30, margin_ + 1)) return trough - Dur30;
    if (falls(Dur40, margin_ + 1)) return trough - Dur35;
    if (falls(Dur50, margin_ + 2)) return trough - Dur40;
    return std::nullopt;
  }

  std::optional<int> EndOfMinimum(int trough) const {
    const int level = signal[trough];
    if (signal[trough + 2] >= level + margin_) return trough + 2;

    const auto has_risen = [&](int distance, int by) {
      return limit_ - trough >= distance && signal[trough + distance] >= level + by;
    };
    for (int distance = 3; distance <= 6; ++distance) {
      if (has_risen(distance, margin_)) return trough + distance;
    }
    if (has_250_hz_ && has_risen(Dur30, margin_)) return trough + Dur30;
    if (has_risen(Dur40, margin_)) return trough + Dur35;
    if (has_risen(Dur50, margin_)) return trough + Dur40;
    if (has_risen(Dur60, margin_) && signal[trough + Dur60] >= signal[trough + Dur20] + margin_) return trough + Dur60;
    if (has_risen(Dur70, margin_ + 1) && signal[trough + Dur70] >= signal[trough + Dur30] + margin_) {
      return trough + Dur70;
    }
    return std::nullopt;
  }

  // ---- Shoulders

  /// On a steeply falling baseline, such as the end of a T wave, a positive P wave has no maximum. It shows as a
  /// shoulder: the fall slows down, sets in again and flattens at `end`.
  std::optional<FoundWave> ShoulderBefore(int end) const {
    const bool may_hide_wave = baseline_slope_ < -0.15 && limit_ - end >= 5;
    if (!may_hide_wave || UpwardBend(end, 4) <= 3) return std::nullopt;

    std::optional<int> peak;
    int sharpest = 3;
    const int first = std::max({end - 15, previous_qrs_end + Dur40 + 1, previous_qrs_onset + Dur100 + 1});
    for (int position = first; position <= end - 3; ++position) {
      const int bend = -signal.Curvature(position);
      if (bend > sharpest) {
        sharpest = bend;
        peak = position;
      }
    }
    if (!peak) return std::nullopt;
    return FoundWave{1, OnsetOfShoulder(*peak), *peak, end};
  }

  /// The first clear bend before the peak, or else the sharpest one.
  int OnsetOfShoulder(int peak) const {
    int onset = peak - Dur60;
    int sharpest = 0;
    for (int position = peak - 4; position > peak - 30 && sharpest < 4; --position) {
      const int bend = UpwardBend(position, 4);
      if (bend > sharpest) {
        sharpest = bend;
        onset = position;
      }
    }
    return onset;
  }

  const int limit_;
  const int margin_;
  const double baseline_slope_ = SegmentBaselineSlope[lead];
  const bool precedes_minimum_ = wave_count > 0 && waves[wave_count].WavePolarity < 0;
  const bool has_250_hz_ = Recorder250Hz != 0;
};

}  // namespace

std::optional<FoundWave> FindPrecedingWave(const SearchedLead& searched, const WaveScan& scan) {
  return WaveFinder(searched, scan).ScanFrom(scan.ScanPosition);
}

}  // namespace ecg::atrial::lead_search
