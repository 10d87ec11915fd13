#include "monitoring/p_waves/lead_search/wave_scan.h"

#include <algorithm>
#include <climits>

#include "monitoring/p_waves/lead_search/surroundings.h"
#include "recording/patient_info.h"

namespace ecg::atrial::lead_search {
namespace {

/// In place of a position. A plain number, unlike a std::optional, stays in a register; and kNoPosition is a place
/// that a flank can reach.
constexpr int kNotFound = INT_MIN;

/// A maximum (polarity 1) or minimum (-1).
struct FoundWave {
  int polarity;
  int onset;
  int peak;
  int end;
};

bool LiesInSegment(const FoundWave& wave, bool segment_is_empty) {
  if (wave.peak > SegmentStart + Dur20 && wave.onset >= SegmentStart - 2) return true;
  if (wave.peak <= SegmentStart) return false;
  // A wave that begins in the end of the T wave will do when there is no other, or when a pause lets expect it.
  if (segment_is_empty && wave.onset > SegmentStart - Dur25) return true;
  return CurrentRR() > Dur1500 && ExpectedPPosition > SegmentStart && wave.peak > ExpectedPPosition - Dur120;
}

class WaveFinder : SearchedLead {
 public:
  WaveFinder(const SearchedLead& searched, int margin) : SearchedLead(searched), margin_(margin) {}

  /// Goes backwards from the end of the segment, from turn to turn (see ScannedStretch).
  void Run() {
    wave_count = 0;
    int position = limit_ - 2;
    while (wave_count < kMaxLeadWaves) {
      position = stretch_.TurnFrom(position);
      if (position <= stop_) return;
      const Surroundings around = stretch_.Around(position);
      position = around[0] < around[-1] ? ExamineMinimum(around, position) : ExamineMaximum(around, position);
    }
  }

 private:
  /// Appends a wave to the list, and returns where the scan goes on.
  int List(const FoundWave& found) {
    LeadWave& wave = waves[++wave_count];
    wave.WavePolarity = found.polarity;
    wave.WaveOnset = found.onset;
    wave.WavePeak = found.peak;
    wave.WaveEnd = found.end;
    if (LiesInSegment(found, segment_wave_count == 0)) ++segment_wave_count;

    limit_ = found.peak;
    precedes_minimum_ = found.polarity < 0;
    return StartOfFlank(found);
  }

  /// Where the first flank of a wave stops leading away from its peak.
  int StartOfFlank(const FoundWave& wave) const {
    int position = wave.onset;
    while (position - previous_qrs_end > 5 && wave.polarity * (signal[position] - signal[position - 1]) > 0) --position;
    return position;
  }

  /// Tells whether the signal gets to the level of a peak again, from `nearest` to `furthest` samples before it.
  static bool IsMatchedBefore(Surroundings peak, int polarity, int nearest, int furthest) {
    for (int distance = nearest; distance <= furthest; ++distance) {
      if (polarity * peak[-distance] >= polarity * peak[0]) return true;
    }
    return false;
  }

  /// 40 ms, in which a slow flank may not turn back.
  int SlowFlankSpan() const { return has_250_hz_ ? 10 : 8; }

  // ---- Maxima

  /// For a position above both samples before it: lists the wave whose flank rises through it, if the signal comes down
  /// again. Returns where the scan goes on.
  int ExamineMaximum(Surroundings around, int position) {
    const int onset = OnsetOfMaximum(around, position);
    if (onset == kNotFound) return position - 1;

    const int searched_to = std::min(position + 3, limit_ - 2);
    const int peak = PeakWithin(onset + 2, searched_to, 1, position, around[0]);
    const Surroundings top = peak == position ? around : stretch_.Around(peak);
    const int drop = DropBefore(top, peak);
    if (const int edge = IsDeep(drop) ? EdgeOfFlatTop(peak) : kNotFound; edge != kNotFound) {
      const int end = edge + Dur20;
      return List({1, onset, PeakWithin(onset + 1, end - 2, 1, peak, signal[edge]), end});
    }

    const int end = EndOfMaximum(top, peak, margin_ - ReliefBy(IsClear(drop)));
    // Without an end the signal rises on from the onset.
    if (end == kNotFound) return onset + 1;
    // The peak of the wave is its highest sample from onset + 1 to end - 2. The search above has been through those
    // from onset + 2 to searched_to: this one goes on behind them, unless the one at onset + 1 is higher.
    const int first = signal[onset + 1] > top[0] ? onset + 1 : std::max(onset + 1, searched_to) + 1;
    return List({1, onset, PeakWithin(first, end - 2, 1, peak, top[0]), end});
  }

  // The further the signal drops on one side of a maximum, the less is asked of the other side: a small P wave on a
  // slope hardly rises against the slope. A single sample that lies low enough will do: the lowest one decides.
  bool IsClear(int drop) const { return drop >= margin_ + 1; }
  bool IsDeep(int drop) const { return drop >= margin_ + 5; }
  /// What a drop takes off the margin.
  static int ReliefBy(bool drop_is_clear) { return drop_is_clear ? 1 : 0; }

  /// The drops within 60 ms beside a peak, short of the start of the segment and of the limit.
  int DropBefore(Surroundings around, int peak) const {
    return around.Drop<kBackwards>(std::min<int>(Dur60, peak - SegmentStart - 1));
  }
  int DropBehind(Surroundings around, int peak) const {
    return around.Drop<kForwards>(std::min<int>(Dur60, limit_ - peak - 1));
  }

  // Behind a peak a sloping baseline decides by itself: a falling one is a deep drop, a rising one none. On a level one
  // the samples decide, and a minimum that follows is a clear drop in any case.
  bool DropsClearlyBehind(Surroundings around, int peak) const {
    return baseline_falls_ || (!baseline_rises_ && (precedes_minimum_ || IsClear(DropBehind(around, peak))));
  }
  bool DropsDeeplyBehind(Surroundings around, int peak) const {
    return baseline_falls_ || (!baseline_rises_ && IsDeep(DropBehind(around, peak)));
  }

  /// Where the flank before a peak begins: at the nearest place that lies lower by the margin. Within 20 ms a unit less
  /// will do when the signal drops clearly behind the peak. Slower flanks have rules of their own.
  int OnsetOfMaximum(Surroundings around, int peak) const {
    const auto rise = [&](int distance) { return around[0] - around[-distance]; };
    const bool keeps_rising = std::min(rise(3), rise(Dur20)) > 0;
    // So quick a flank needs no relief, which saves measuring the drop. Before a minimum none is measured anyway.
    if (!precedes_minimum_ && AllOf(keeps_rising, rise(2) >= margin_)) return peak - 2;
    const bool drops_behind = DropsClearlyBehind(around, peak);
    if (!drops_behind && !keeps_rising) return kNotFound;

    const int quick_rise = margin_ - ReliefBy(drops_behind);
    for (int distance = 2; distance <= 4; ++distance) {
      if (rise(distance) >= quick_rise) return peak - distance;
    }
    if (has_250_hz_ && rise(Dur20) >= quick_rise) return peak - Dur20;

    // A slower flank has to be steady, and to stay clear of the previous QRS.
    const auto rises = [&](int distance, int by) {
      return peak - previous_qrs_end >= distance && rise(distance) >= by;
    };
    if (IsMatchedBefore(around, 1, 5, 6)) return kNotFound;
    if (rises(5, margin_)) return peak - 5;
    if (rises(6, margin_)) return peak - 6;
    if (IsMatchedBefore(around, 1, 7, SlowFlankSpan())) return kNotFound;
    if (has_250_hz_ && rises(Dur30, margin_)) return peak - Dur30;
    if (rises(Dur40, margin_ + 1)) return peak - Dur35;
    // With a deep drop behind the peak, the slowest flank only mustn't fall.
    if (rises(Dur50, margin_) || (rises(Dur50, 0) && DropsDeeplyBehind(around, peak))) return peak - Dur40;
    return kNotFound;
  }

  /// Where a top of 20 to 150 ms breaks off.
  int EdgeOfFlatTop(int peak) const {
    int edge = peak;
    while (edge - peak < Dur150 && edge + 1 < limit_ && signal[edge + 1] >= signal[edge] - 1) ++edge;
    const bool is_flat_top = edge - peak >= Dur20 && edge - peak < Dur150;
    const bool breaks_off = edge + Dur20 <= limit_ && signal[edge + Dur20] <= signal[edge] - margin_;
    if (is_flat_top && breaks_off) return edge;
    return kNotFound;
  }

  int EndOfMaximum(Surroundings around, int peak, int fall) const {
    const int end_level = around[0] - fall;
    if (around[2] <= end_level) return peak + 2;

    const auto has_fallen = [&](int distance) {
      return AllOf(limit_ - peak >= distance, around[distance] <= end_level);
    };
    for (int distance = 3; distance <= 7; ++distance) {
      if (has_fallen(distance)) return peak + distance;
    }
    if (has_fallen(8)) return peak + 7;
    if (has_250_hz_ && has_fallen(Dur40)) return peak + Dur40;
    if (has_fallen(Dur50)) return peak + Dur50;
    // The slowest flanks must make all of the fall in their last 40 ms.
    if (has_fallen(Dur60) && around[Dur60] <= around[Dur20] - fall) return peak + Dur60;
    if (has_fallen(Dur70) && around[Dur70] <= around[Dur30] - fall) return peak + Dur70;
    return kNotFound;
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

  /// For a position below the four samples before it: lists the wave there, if any. Returns where the scan goes on.
  int ExamineMinimum(Surroundings around, int trough) {
    const int onset = OnsetOfMinimum(around, trough);
    if (onset == kNotFound) return trough - 1;
    if (const int end = EndOfMinimum(around, trough); end != kNotFound) {
      // The peak of the wave is its lowest sample up to end - 2. Those from the onset to the trough lie above the
      // trough, or it would have no onset: only a later one can be lower.
      return List({-1, onset, PeakWithin(trough + 1, end - 2, -1, trough, around[0]), end});
    }
    const int shoulder = ShoulderBefore(trough);
    return shoulder == kNotFound ? trough - 1 : List({1, OnsetOfShoulder(shoulder), shoulder, trough});
  }

  int OnsetOfMinimum(Surroundings around, int trough) const {
    const auto fall = [&](int distance) { return around[-distance] - around[0]; };
    for (int distance = 2; distance <= 4; ++distance) {
      if (fall(distance) >= margin_) return trough - distance;
    }
    if (has_250_hz_ && fall(Dur20) >= margin_) return trough - Dur20;

    if (IsMatchedBefore(around, -1, 5, SlowFlankSpan())) return kNotFound;
    const auto falls = [&](int distance, int by) {
      return trough - previous_qrs_end >= distance && fall(distance) >= by;
    };
    if (falls(5, margin_ + 1)) return trough - 5;
    if (falls(6, margin_ + 1)) return trough - 6;
    if (has_250_hz_ && falls(Dur30, margin_ + 1)) return trough - Dur30;
    if (falls(Dur40, margin_ + 1)) return trough - Dur35;
    if (falls(Dur50, margin_ + 2)) return trough - Dur40;
    return kNotFound;
  }

  int EndOfMinimum(Surroundings around, int trough) const {
    const int level = around[0];
    if (around[2] >= level + margin_) return trough + 2;

    const auto has_risen = [&](int distance, int by) {
      return AllOf(limit_ - trough >= distance, around[distance] >= level + by);
    };
    for (int distance = 3; distance <= 6; ++distance) {
      if (has_risen(distance, margin_)) return trough + distance;
    }
    if (has_250_hz_ && has_risen(Dur30, margin_)) return trough + Dur30;
    if (has_risen(Dur40, margin_)) return trough + Dur35;
    if (has_risen(Dur50, margin_)) return trough + Dur40;
    if (has_risen(Dur60, margin_) && around[Dur60] >= around[Dur20] + margin_) return trough + Dur60;
    if (has_risen(Dur70, margin_ + 1) && around[Dur70] >= around[Dur30] + margin_) {
      return trough + Dur70;
    }
    return kNotFound;
  }

  // ---- Shoulders

  /// On a steeply falling baseline, such as the end of a T wave, a positive P wave has no maximum. It shows as a
  /// shoulder: the fall slows down, sets in again and flattens at `end`. Returns its peak.
  int ShoulderBefore(int end) const {
    const bool may_hide_wave = baseline_slope_ < -0.15 && limit_ - end >= 5;
    if (!may_hide_wave || UpwardBend(end, 4) <= 3) return kNotFound;

    int peak = kNotFound;
    int sharpest = 3;
    const int first = std::max({end - 15, previous_qrs_end + Dur40 + 1, previous_qrs_onset + Dur100 + 1});
    for (int position = first; position <= end - 3; ++position) {
      const int bend = -signal.Curvature(position);
      if (bend > sharpest) {
        sharpest = bend;
        peak = position;
      }
    }
    return peak;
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

  const int margin_;
  const double baseline_slope_ = SegmentBaselineSlope[lead];
  const bool baseline_falls_ = baseline_slope_ < -0.08;
  const bool baseline_rises_ = baseline_slope_ >= 0.08;
  const bool has_250_hz_ = Recorder250Hz != 0;
  const int stop_ = std::max(previous_qrs_end + Dur25, previous_qrs_onset + Dur75);
  const ScannedStretch stretch_{signal, stop_, SegmentEnd};

  /// The latest position for the end of the next wave, and whether the wave behind it is a minimum.
  int limit_ = SegmentEnd;
  bool precedes_minimum_ = false;
};

}  // namespace

void ListWaves(const SearchedLead& searched, int margin) { WaveFinder(searched, margin).Run(); }

}  // namespace ecg::atrial::lead_search
