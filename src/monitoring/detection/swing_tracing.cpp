// Whether a lead shows a train of regular swings.

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/detection/swing_train.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::detection {
namespace {

// Directions of a turning point.
constexpr int kUp = 1;
constexpr int kDown = -1;

class SwingTracer {
 public:
  SwingTracer(int lead, int end) : lead_(lead), signal_(lead), end_(end) {}

  SwingTrace Run(int slot) {
    for (Phase phase = StartAt(slot); phase != Phase::kDone;) {
      switch (phase) {
        case Phase::kTrace:
          phase = Trace();
          break;
        case Phase::kEvaluate:
          phase = Evaluate();
          break;
        case Phase::kMatch:
          phase = Match();
          break;
        case Phase::kDone:
          break;
      }
    }
    return {matching_, points_up_, typical_.fall, typical_.cycle, swings_};
  }

 private:
  enum class Phase { kTrace, kEvaluate, kMatch, kDone };

  Phase StartAt(int slot) {
    if (slot > LeadWaveSlots[lead_].SlotCount) return Phase::kDone;
    position_ = LeadWaveSlots[lead_].Slots[slot].Onset();
    swings_[0].min_position = position_;
    swings_[0].min_level = signal_[position_];
    count_ = 0;
    return Phase::kTrace;
  }

  bool IsSecondSlotAhead() const {
    const LeadSlots& slots = LeadWaveSlots[lead_];
    return slots.SlotCount >= 2 && slots.Slots[2].Onset() > swings_[0].min_position;
  }

  // ---- Tracing: from turning point to turning point, as long as the swings look like flutter

  Phase Trace() {
    ++count_;
    // When the signal runs out, the swing that wasn't traced stays in the count. Its entry is empty or holds what was
    // traced there before: a ripple, a notch, a swing before a new start. So two swings are judged as three, and the
    // first may be dropped, or the trace begin anew at slot 2.
    while (position_ <= end_ - Dur150) {
      TracedSwing& swing = swings_[count_];
      swing.max_position = FollowToTurn(position_ + 1, kUp);
      swing.max_level = signal_[swing.max_position];
      if (count_ > kMaxTrainSwings || !FollowFall()) return StopWithoutLatest();

      if (count_ >= 2 && swing.cycle < Dur150) {
        if (LatestIsRipple()) continue;
        if (LatestIsNotchOfFall()) JoinLatestToPrevious();
      }
      if (count_ == 1) points_up_ = Sharpness(swings_[1].max_position) > -Sharpness(swings_[1].min_position);
      swings_[count_].width = HalfAmplitudeWidth(swings_[count_]);
      if (IsTooSharp(swings_[count_])) return StopWithoutLatest();
      ++count_;
    }
    return Phase::kEvaluate;
  }

  Phase StopWithoutLatest() {
    --count_;
    return Phase::kEvaluate;
  }

  /// The next maximum or minimum: the signal clearly turns back from it, or doesn't pass it for a while.
  int FollowToTurn(int start, int direction) const {
    int turn = start;
    for (int position = start + 1; position <= end_ && position - turn <= Dur100 + 1; ++position) {
      const int advance = direction * (signal_[position] - signal_[turn]);
      if (advance > 0) {
        turn = position;
      } else if (advance < -25 && position - turn > 2) {
        break;
      }
    }
    return turn;
  }

  /// Follows the latest swing from its maximum to its minimum and measures it. False = it is too slow for flutter.
  bool FollowFall() {
    TracedSwing& swing = swings_[count_];
    const TracedSwing& previous = swings_[count_ - 1];
    position_ = FollowToTurn(swing.max_position + 1, kDown);
    swing.min_position = position_;
    swing.min_level = signal_[position_];
    swing.rise = swing.max_position - previous.min_position;
    swing.fall = swing.min_position - swing.max_position;
    if (swing.fall > ShortRRLimit - Dur25) return false;

    if (count_ >= 2) {
      swing.period =
          points_up_ ? swing.max_position - previous.max_position : swing.min_position - previous.min_position;
      if (swing.period > ShortRRLimit + Dur25 || swing.rise > ShortRRLimit - Dur25) return false;
    }
    swing.rise_amplitude = swing.max_level - previous.min_level;
    swing.fall_amplitude = swing.max_level - swing.min_level;
    swing.cycle = swing.min_position - previous.min_position;
    return true;
  }

  /// A dent in a rise, or a wave that is tiny beside the swing before it.
  bool LatestIsRipple() const {
    const TracedSwing& swing = swings_[count_];
    const double tiny = 0.2 * swings_[count_ - 1].fall_amplitude;
    return (swing.fall_amplitude < 50 && swing.fall_amplitude < 0.5 * swing.rise_amplitude) ||
           (swing.rise_amplitude < tiny && swing.fall_amplitude < tiny);
  }

  bool LatestIsNotchOfFall() const {
    const TracedSwing& swing = swings_[count_];
    return swing.rise_amplitude < 50 && swing.rise_amplitude < 0.5 * swing.fall_amplitude;
  }

  void JoinLatestToPrevious() {
    const TracedSwing& notch = swings_[count_];
    TracedSwing& swing = swings_[--count_];
    if (swing.max_level < notch.max_level) {
      swing.rise_amplitude = notch.max_level - swings_[count_ - 1].min_level;
      swing.rise = notch.max_position - swings_[count_ - 1].min_position;
      swing.fall_amplitude = notch.fall_amplitude;
      swing.fall = notch.fall;
    } else {
      swing.fall_amplitude = swing.max_level - notch.min_level;
      swing.fall = notch.min_position - swing.max_position;
    }
    swing.cycle += notch.cycle;
    swing.min_position = notch.min_position;
    swing.min_level = notch.min_level;
  }

  /// Above 0 at a maximum, below 0 at a minimum. The swings point to the side of the sharper turns.
  int Sharpness(int turn) const { return 2 * signal_[turn] - signal_[turn - Dur40] - signal_[turn + Dur40]; }

  int PeakAmplitude(const TracedSwing& swing) const { return points_up_ ? swing.rise_amplitude : swing.fall_amplitude; }

  int HalfAmplitudeWidth(const TracedSwing& swing) const {
    const int peak = points_up_ ? swing.max_position : swing.min_position;
    const int first = points_up_ ? swings_[count_ - 1].min_position : swing.max_position;
    const int last = points_up_ ? position_ : end_ - Dur150;
    const auto is_near_peak = [&](int position) {
      return 2 * (points_up_ ? kUp : kDown) * (signal_[peak] - signal_[position]) < PeakAmplitude(swing);
    };
    int left = peak;
    while (left > first && is_near_peak(left)) --left;
    int right = peak;
    while (right < last && is_near_peak(right)) ++right;
    return right - left;
  }

  /// Ordinary QRS complexes are narrow and steep, and leave a long way to the next one.
  bool IsTooSharp(const TracedSwing& swing) const {
    if (swing.width <= Dur30) return true;
    const auto slope = [&](float amplitude) { return amplitude / static_cast<float>(swing.width) * RateFactor; };
    const float peak_slope = slope(0.5F * static_cast<float>(PeakAmplitude(swing)));
    const float mean_slope = slope(0.25F * static_cast<float>(swing.rise_amplitude + swing.fall_amplitude));
    const double widths_per_cycle = static_cast<double>(swing.cycle) / swing.width;

    // Dur125 serves as a slope: 31 signal units per 5 ms, or 25 with a 200-Hz recorder.
    const bool is_steep = peak_slope > static_cast<float>(Dur125) || mean_slope > 25;
    const bool is_steep_for_its_cycle = (peak_slope > 22 || mean_slope > 22) && swing.cycle > Dur200;
    const bool is_spike =
        (swing.width <= Dur50 && widths_per_cycle > 9) || (swing.width <= Dur40 && widths_per_cycle > 6);
    return is_steep || is_steep_for_its_cycle || is_spike;
  }

  // ---- Evaluation: what the typical swing is like

  Phase Evaluate() {
    if (count_ < 2) return IsSecondSlotAhead() ? StartAt(2) : Phase::kDone;
    if (!points_up_) MeasureFromMaximumToMaximum();
    if (!IsFast()) return Phase::kDone;

    int reference = 2;
    if (count_ > 2) {
      if (const int typical = FindTypicalSwing(&TracedSwing::period, Dur50, Dur125, Dur50 + ShortRRLimit)) {
        reference = typical;
      } else if (SwingTrainSeen > 0) {
        // Flutter is known in this patient: the swing at one of the ends may be no part of it.
        if (LevelDifference(2, 1) < LevelDifference(2, 3)) return StopWithoutLatest();
        if (IsSecondSlotAhead()) return StartAt(2);
      }
    }
    return FindTypicalValues(swings_[reference]) && TypicalSwingStandsOut() ? Phase::kMatch : Phase::kDone;
  }

  /// A swing that points down leaves a maximum (its "rise") and returns to the next one (its "fall").
  void MeasureFromMaximumToMaximum() {
    for (int i = 1; i <= count_; ++i) {
      TracedSwing& swing = swings_[i];
      const TracedSwing& next = swings_[i + 1];
      swing.cycle = next.max_position - swing.max_position;
      swing.rise = swing.fall;
      swing.fall = next.max_position - swing.min_position;
      swing.rise_amplitude = swing.fall_amplitude;
      swing.fall_amplitude = next.max_level - swing.min_level;
    }
  }

  /// Faster than any normal rhythm, and faster than the present one unless that is very fast itself.
  bool IsFast() const {
    const int span = swings_[count_].max_position - swings_[1].max_position;
    if (span > (count_ - 1) * ShortRRLimit) return false;
    return ReferenceRR <= Dur400 || span <= 0.9 * ReferenceRR * (count_ - 1);
  }

  int LevelDifference(int a, int b) const {
    return std::abs(swings_[a].max_level - swings_[b].max_level) +
           std::abs(swings_[a].min_level - swings_[b].min_level);
  }

  /// The swing whose value most others share, at the least tolerance at which any two agree; 0 = none.
  int FindTypicalSwing(int TracedSwing::*value, int least_tolerance, int most_tolerance, int cycle_limit) const {
    const auto takes_part = [&](int i) {
      return swings_[i].cycle > Dur120 && swings_[i].cycle < cycle_limit && swings_[i].*value > 0;
    };
    int typical = 0;
    for (int tolerance = least_tolerance; typical == 0 && tolerance <= most_tolerance; ++tolerance) {
      int most_alike = 0;
      for (int i = 1; i <= count_; ++i) {
        if (!takes_part(i)) continue;
        int alike = 0;
        for (int j = 1; j <= count_; ++j) {
          if (j != i && takes_part(j) && std::abs(swings_[i].*value - swings_[j].*value) < tolerance) ++alike;
        }
        if (alike <= most_alike) continue;
        most_alike = alike;
        typical = i;
      }
    }
    return typical;
  }

  /// 0 = the swings don't agree.
  int TypicalValue(int TracedSwing::*value, int least_tolerance, int most_tolerance) const {
    const int typical = FindTypicalSwing(value, least_tolerance, most_tolerance, ShortRRLimit);
    return typical > 0 ? swings_[typical].*value : 0;
  }

  bool FindTypicalValues(const TracedSwing& reference) {
    typical_ = reference;
    const int cycle = TypicalValue(&TracedSwing::cycle, Dur50, Dur125);
    typical_.cycle = cycle > 0 ? cycle : reference.period;
    typical_.fall = TypicalValue(&TracedSwing::fall, Dur40, Dur80);
    typical_.width = TypicalValue(&TracedSwing::width, Dur40, Dur80);
    typical_.fall_amplitude = TypicalValue(&TracedSwing::fall_amplitude, 40, 200);
    return typical_.period != 0 && typical_.rise != 0 && typical_.fall != 0 && typical_.width != 0;
  }

  /// It has to be more than atrial waves, and more than the noise that the latest beat showed.
  bool TypicalSwingStandsOut() const {
    if (static_cast<double>(typical_.rise_amplitude) / typical_.cycle * RateFactor < 1) return false;
    const int least_amplitude = SwingTrainSeen == 0 ? 60 : 40;
    if (typical_.rise_amplitude < least_amplitude || typical_.fall_amplitude < least_amplitude) return false;

    const int noise = LatestComplex().ComplexNoiseSumMid[lead_];
    const bool is_in_noisy_stretch = swings_[0].min_position - LatestComplex().Onset < Dur600 && noise > 100;
    return !is_in_noisy_stretch || typical_.rise_amplitude >= noise || typical_.fall_amplitude >= noise;
  }

  // ---- Matching: how many swings are like the typical one

  Phase Match() {
    const TracedSwing& first = swings_[1];
    const bool is_like_second = FirstIsLikeSecond();
    // A complex that towers over the swings is a beat, and they are the noise behind it.
    const int excess = first.rise_amplitude - typical_.rise_amplitude;
    if (is_like_second && (excess > 200 || excess > typical_.rise_amplitude)) return Phase::kDone;

    int matching = 0;
    if (is_like_second && !IsFarSlowerThanTypical(first) && HasTypicalFallAndWidth(first)) {
      ++matching;
    } else if (count_ >= 3 &&
               std::abs(first.fall_amplitude - swings_[2].fall_amplitude) > 0.5 * typical_.fall_amplitude) {
      DropFirstSwing();
      return Phase::kTrace;
    }
    if (!ContinuesTrain(2, matching)) return Phase::kDone;
    ++matching;
    if (count_ >= 3 && ContinuesTrain(3, matching)) ++matching;
    if (matching >= 2) matching_ = matching;
    return Phase::kDone;
  }

  bool FirstIsLikeSecond() const {
    const TracedSwing& first = swings_[1];
    const TracedSwing& second = swings_[2];
    const auto differ = [](int a, int b) { return std::abs(a - b) > 0.75 * std::min(a, b); };
    const bool is_lower =
        first.rise_amplitude < 0.6 * second.rise_amplitude && first.fall_amplitude < 0.7 * second.fall_amplitude;
    const bool is_higher = second.rise_amplitude < 0.6 * first.rise_amplitude;
    const bool has_other_width = differ(first.width, second.width) && std::abs(first.width - second.width) >= Dur70;
    return !is_lower && !is_higher && !has_other_width && !differ(first.fall, second.fall);
  }

  static bool IsFarOff(int deviation, int typical_duration) {
    return deviation > Dur100 || deviation > 2 * typical_duration;
  }

  bool IsFarSlowerThanTypical(const TracedSwing& swing) const {
    return IsFarOff(swing.fall - typical_.fall, typical_.fall) || IsFarOff(swing.rise - typical_.rise, typical_.rise);
  }

  /// Between half and twice the typical amplitude, and no more than `tolerance` from it.
  static bool IsLikeAmplitude(int amplitude, int typical, int tolerance) {
    const int excess = amplitude - typical;
    return std::abs(excess) <= tolerance && excess <= typical && -excess <= 0.5 * typical;
  }

  bool HasTypicalFallAndWidth(const TracedSwing& swing) const {
    const int width_deviation = std::abs(swing.width - typical_.width);
    return IsLikeAmplitude(swing.fall_amplitude, typical_.fall_amplitude, 300) &&
           (width_deviation <= 0.5 * typical_.width || width_deviation < Dur50);
  }

  bool HasTypicalTiming(const TracedSwing& swing) const {
    const auto breaks_rhythm = [](int deviation, int typical) {
      return deviation > Dur120 || deviation > 0.5 * typical;
    };
    return !breaks_rhythm(typical_.period - swing.period, typical_.period) &&
           !breaks_rhythm(std::abs(swing.cycle - typical_.cycle), typical_.cycle) &&
           !IsFarOff(std::abs(swing.rise - typical_.rise), typical_.rise) &&
           !IsFarOff(std::abs(swing.fall - typical_.fall), typical_.fall);
  }

  /// Behind two matching swings the train may grow faster.
  bool ContinuesTrain(int index, int matching) const {
    const TracedSwing& swing = swings_[index];
    const int excess = swing.rise_amplitude - typical_.rise_amplitude;
    const bool has_typical_rise = matching < 2 ? IsLikeAmplitude(swing.rise_amplitude, typical_.rise_amplitude, 270)
                                               : std::abs(excess) <= 300 && -excess <= 0.5 * typical_.rise_amplitude;
    const bool is_fading = swing.rise_amplitude < 0.6 * swings_[index - 1].rise_amplitude;
    return has_typical_rise && !is_fading && HasTypicalTiming(swing) && HasTypicalFallAndWidth(swing);
  }

  /// The first swing only led into the train.
  void DropFirstSwing() {
    for (int i = swings_.kFirst; i < swings_.kLast; ++i) swings_[i] = swings_[i + 1];
    --count_;
    points_up_ = swings_[1].rise_amplitude > 0.5 * swings_[1].fall_amplitude;
  }

  const int lead_;
  const WindowLead signal_;
  const int end_;

  /// How far the trace has come.
  int position_ = 0;
  /// Swings 1..count_ are under examination. A new start doesn't clear the entries.
  decltype(SwingTrace::swings) swings_{};
  int count_ = 0;
  bool points_up_ = true;
  TracedSwing typical_;
  int matching_ = 0;
};

}  // namespace

SwingTrace TraceSwings(int lead, int slot, int end) { return SwingTracer(lead, end).Run(slot); }

}  // namespace ecg::detection
