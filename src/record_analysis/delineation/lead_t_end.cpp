#include "record_analysis/delineation/lead_t_end.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/delineation_signal.h"

namespace ecg::t_end_search {
namespace {

/// A peak or a trough.
struct Apex {
  int position = 0;  ///< 0 = none
  int height = 0;    ///< above the baseline
  int polarity = 0;  ///< 1 = peak, -1 = trough
};

/// Whether a limb has flattened. `step` and `steepest` count towards the baseline, so that the limb's steps are above
/// 0.
bool HasFlattened(int step, int steepest) {
  if (step <= 0) return true;
  const int lost = steepest - step;
  if (step <= 2) return lost > 0.625 * steepest;
  if (step == 3) return static_cast<float>(lost) > 0.6666666865348816F * static_cast<float>(steepest);
  if (step == 4) return lost > 0.7142857142857143 * steepest;
  return step == 5 && lost > 0.7692307692307692 * steepest;
}

class LeadSearch {
 public:
  LeadSearch(int lead, const Bounds& bounds)
      : bounds_(bounds),
        means_(DelineationSignal[lead]),
        raw_(RecordSignal[lead]),
        origin_(NearestValidSample(lead, bounds.qrs_onset - 3)) {
    if (bounds.next_qrs_onset <= 0) return;
    const int next = NearestValidSample(lead, bounds.next_qrs_onset - 3);
    slope_ = SlopeOf(Rise(origin_, next), next - origin_);
  }

  LeadTEnd Run() {
    if (std::abs(slope_) > 1.0F) return {};  // the baseline drifts too much
    FindApexes();
    if (peak_.position == 0 && trough_.position == 0) return {};

    const bool peak_is_later = peak_.position > trough_.position;
    const Apex& later = peak_is_later ? peak_ : trough_;
    const Apex& earlier = peak_is_later ? trough_ : peak_;
    const LeadTEnd found = FollowLimb(later);
    if (earlier.position == 0) return found;
    if (found.end == 0) return EndAtLaterApex(earlier, later);
    const bool belongs_to_t = peak_is_later ? LaterPeakBelongsToT(found) : LaterTroughBelongsToT(found);
    return belongs_to_t ? found : FollowLimb(earlier);
  }

 private:
  bool HasValue(int x) const { return means_[x] > kMissingSample; }
  int Rise(int from, int to) const { return means_[to] - means_[from]; }
  int StepAt(int x) const { return Rise(x, x + kBlockLength); }
  float DriftAt(int x) const { return slope_ * static_cast<float>(x - origin_); }
  int HeightAt(int x) const { return Rise(origin_, x) - RoundHalfEven(DriftAt(x)); }

  // ---- The apexes

  void FindApexes() {
    int direction = 0;  // in which the signal moves
    for (int x = bounds_.first_apex; x < bounds_.apex_limit; ++x) {
      if (!HasValue(x)) continue;
      if (direction == 0) {
        const int rise = Rise(x - 2 * kBlockLength, x);
        direction = rise > 2 ? 1 : rise < -2 ? -1 : 0;
      } else if (direction * StepAt(x) < 0) {
        const Apex apex{x, HeightAt(x), direction};
        if (IsNextPWave(apex)) return;
        KeepIfGreater(apex);
        direction = -direction;
      } else if (HasComeToRest(x)) {
        return;
      }
    }
  }

  /// Behind the expected end of T, shortly before the next QRS, and no larger than the wave that was found.
  bool IsNextPWave(const Apex& apex) const {
    if (peak_.position == 0 && trough_.position == 0) return false;
    const bool in_place = apex.position > bounds_.expected_end + 14 && bounds_.next_qrs_onset > 0 &&
                          apex.position > bounds_.next_qrs_onset - 55;
    const Apex& opposite = apex.polarity > 0 ? trough_ : peak_;
    return in_place && std::abs(opposite.height) >= std::abs(apex.height);
  }

  void KeepIfGreater(const Apex& apex) {
    if (apex.polarity < 0) {
      if (trough_.position == 0 || trough_.height > apex.height) trough_ = apex;
      return;
    }
    const bool is_second_hump = apex.height > 12 && trough_.position > peak_.position && StepAt(apex.position) < -2;
    if (peak_.position == 0 || peak_.height < apex.height || is_second_hump) peak_ = apex;
  }

  /// A flat stretch towards the end of the search; behind a clear wave it may come earlier.
  bool HasComeToRest(int x) const {
    const int room = bounds_.apex_limit - x;
    if (room >= 50 || x >= RecordLength - 15) return false;
    for (int from = x; from < x + 3 * kBlockLength; from += kBlockLength) {
      if (!HasValue(from + kBlockLength) || std::abs(StepAt(from)) >= 3) return false;
    }
    return trough_.height > 20 || peak_.height > 20 || room < 25;
  }

  /// Otherwise it is a U or P wave behind an inverted T wave.
  bool LaterPeakBelongsToT(const LeadTEnd& found) const {
    const bool too_early_for_p = peak_.position < bounds_.next_qrs_onset - 65;
    return found.drop > 20 || peak_.height > 0.5 * -trough_.height || (too_early_for_p && found.drop >= 5);
  }

  /// Otherwise it is the dip behind an upright T wave, from which the signal hardly rises.
  bool LaterTroughBelongsToT(const LeadTEnd& found) const {
    const int rise = -found.drop;
    if (found.fall_after_end > 0.5 * rise) return false;
    const int lasting_rise = rise - found.fall_after_end;
    const float steepness = SlopeOf(rise, found.end - trough_.position);
    if (lasting_rise < 10 && (lasting_rise < 0.2 * peak_.height || steepness < 0.4)) return false;
    return lasting_rise >= 5 || lasting_rise >= 0.5 * peak_.height;
  }

  // ---- From an apex to the end

  /// The later apex has no limb back to the baseline. When it is the smaller one and late enough, T ends there.
  LeadTEnd EndAtLaterApex(const Apex& earlier, const Apex& later) const {
    const int end = later.position;
    if (std::abs(later.height) >= std::abs(earlier.height) || end <= bounds_.earliest_normal_end) return {};
    if (end - earlier.position < kBlockLength) return {};
    int steepest = 0;
    for (int x = earlier.position; x <= end && HasValue(x + kBlockLength); x += kBlockLength) {
      if (earlier.polarity * StepAt(x) <= earlier.polarity * steepest) steepest = StepAt(x);
    }
    return {.end = end, .tangent_end = end, .steepest_step = 2 * steepest, .drop = Rise(end, earlier.position)};
  }

  /// The step of the limb behind an apex at x, above 0 while it leads away from the apex.
  int Descent(const Apex& apex, int x) const { return -apex.polarity * StepAt(x); }

  LeadTEnd FollowLimb(const Apex& apex) const {
    const int steepest_at = FindSteepestStep(apex);
    if (steepest_at == 0) return {};
    const Flattening flat = FindFlattening(apex, steepest_at);
    if (flat.end == 0) return {};
    if (SettlesLater(flat.end)) return {.end = flat.end + 15};

    LeadTEnd found{.end = flat.end,
                   .tangent_end = FindTangentEnd(apex, steepest_at, flat.end),
                   .steepest_step = StepAt(steepest_at),
                   .drop = Rise(flat.end, apex.position)};
    const bool is_late = (flat.end > bounds_.expected_end && flat.turns_back) || flat.end > bounds_.latest_normal_end;
    const bool has_room = flat.end < bounds_.end_limit && flat.end + 15 < bounds_.next_onset_limit;
    if (!is_late && has_room) found.fall_after_end = std::max(0, -Rise(flat.end, flat.end + 15));
    return found;
  }

  /// The last step before the limb gets less steep; 0 = it doesn't within the bounds.
  int FindSteepestStep(const Apex& apex) const {
    int steepest = 0;
    int steepest_at = 0;
    for (int x = apex.position; x <= bounds_.end_limit - 5 && HasValue(x + kBlockLength); x += kBlockLength) {
      if (Descent(apex, x) < steepest) return steepest_at;
      steepest = Descent(apex, x);
      steepest_at = x;
    }
    return 0;
  }

  struct Flattening {
    int end = 0;
    /// Where the search stopped, the signal moves back to the side of the apex.
    bool turns_back = false;
  };

  /// The last flat place near the baseline, up to one at which the wave is clearly over.
  Flattening FindFlattening(const Apex& apex, int steepest_at) const {
    const int steepest = Descent(apex, steepest_at);
    const int apex_height = apex.polarity * apex.height;
    int end = 0;
    int x = steepest_at + kBlockLength;
    for (; x <= bounds_.end_limit + 5 && HasValue(x); x += kBlockLength) {
      if (!HasFlattened(Descent(apex, x), steepest)) continue;
      const int height = apex.polarity * HeightAt(x);
      const bool is_level = Descent(apex, x) < 3;
      const bool is_low = height < 0.2 * apex_height;
      if (std::abs(height) < std::abs(apex_height) && (height < 10 || (height < 25 && is_low) || is_level)) end = x;

      const bool has_faded = (height < 10 && is_low) || (is_level && height < 0.5 * apex_height);
      if (height < 5 || (x > bounds_.earliest_normal_end + 3 && has_faded)) break;
    }
    return {end, Descent(apex, x) < 0};
  }

  /// The signal still moves fast behind the end, and is at rest 60 ms later.
  bool SettlesLater(int end) const {
    const auto settles = [&](int after, int least_move) {
      return std::abs(Rise(end, end + after)) > least_move && std::abs(Rise(end + after, end + after + 15)) < 5;
    };
    return end < bounds_.next_onset_limit - 30 && (settles(10, 8) || settles(15, 10));
  }

  /// A tangent that meets the baseline too early for a T wave is followed a little further, while the signal itself
  /// has not come back.
  int FindTangentEnd(const Apex& apex, int steepest_at, int end) const {
    const auto tangent_slope = static_cast<float>(StepAt(steepest_at) * 0.2);
    const auto side = static_cast<float>(apex.polarity);
    for (int x = steepest_at; x <= end; ++x) {
      const float tangent = raw_[steepest_at] + tangent_slope * static_cast<float>(x - steepest_at);
      const float baseline = means_[origin_] + DriftAt(x);
      if (side * tangent > side * baseline) continue;
      const bool signal_is_back = side * (raw_[x] - baseline) <= 5;
      const bool far_beyond = side * tangent <= side * baseline - 10;
      if (x >= bounds_.earliest_normal_end || signal_is_back || far_beyond) return std::max(steepest_at, x - 1);
    }
    return end;
  }

  const Bounds& bounds_;
  const LeadSignal& means_;
  const LeadSignal& raw_;
  // The baseline leads from right before the QRS to right before the next one.
  const int origin_;
  float slope_ = 0.0F;

  Apex peak_;
  Apex trough_;
};

}  // namespace

LeadTEnd FindLeadTEnd(int lead, const Bounds& bounds) { return LeadSearch(lead, bounds).Run(); }

}  // namespace ecg::t_end_search
