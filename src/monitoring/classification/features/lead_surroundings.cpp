#include <algorithm>
#include <cmath>
#include <cstdint>

#include "base/rounding.h"
#include "monitoring/classification/features/lead_features.h"
#include "monitoring/current_beat.h"
#include "monitoring/level_drop.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "recording/lead_limits.h"

namespace ecg::classifier {
namespace {

// ---- Drift of the baseline

int SlopeGrade(int lead, int interval) {
  const float slope =
      std::max(std::abs(float{LeadOnsetSlope[lead][interval]}), std::abs(float{CommonOnsetSlope[lead][interval]}));
  if (slope > 1.35) return 2;
  return slope > 0.45 ? 1 : 0;
}

float Bend(const Table<Single, 1, 2>& slopes) { return std::abs(slopes[kFromPreviousBeat] - slopes[kToNextBeat]); }

bool IsLostWithOtherLeads(int lead, const QrsComplex& neighbour) {
  return neighbour.LeadCodes[lead] == kMissingLead && neighbour.DroppedLeadCount > LeadQuorumMin;
}

int DriftGrade(const LeadView& view) {
  // The beats of a fast pair begin on each other's T waves: their onsets tell nothing of the baseline.
  if (CurrentComplex().EarlyPairFlag != 0 || PreviousComplex().EarlyPairFlag != 0) return 0;

  const int lead = view.lead;
  const int before = SlopeGrade(lead, kFromPreviousBeat);
  const int behind = SlopeGrade(lead, kToNextBeat);
  const bool turns = LeadOnsetSlope[lead][kToNextBeat] * LeadOnsetSlope[lead][kFromPreviousBeat] < 0;
  int drift = turns ? before + behind : std::max(before, behind);
  if (drift == 0 && (Bend(LeadOnsetSlope[lead]) > 0.45 || Bend(CommonOnsetSlope[lead]) > 0.55)) drift = 1;

  const bool lost_nearby = IsLostWithOtherLeads(lead, LatestComplex()) || IsLostWithOtherLeads(lead, PreviousComplex());
  return view.FormSwing() > 40 && lost_nearby ? drift + 1 : drift;
}

// ---- Waves in ST and T

/// The largest changes of level within 20 ms that a stretch has, all without a sign.
struct Relief {
  std::uint16_t rise = 0;
  std::uint16_t fall = 0;
  /// Of a trough or a peak, against both sides.
  std::uint16_t depth = 0;
};

Relief ReliefOf(const WindowLead& signal, int first, int last) {
  const SignalStretch before = signal.Stretch(first - Dur20, last - Dur20);
  const SignalStretch level = signal.Stretch(first, last);
  const SignalStretch behind = signal.Stretch(first + Dur20, last + Dur20);
  Relief relief;
  for (int i = 0; i < level.size(); ++i) {
    const std::uint16_t trough = LevelDrop(std::min<std::int16_t>(before[i], behind[i]), level[i]);
    const std::uint16_t peak = LevelDrop(level[i], std::max<std::int16_t>(before[i], behind[i]));
    relief.rise = std::max(relief.rise, LevelDrop(behind[i], level[i]));
    relief.fall = std::max(relief.fall, LevelDrop(level[i], behind[i]));
    relief.depth = std::max(relief.depth, std::max(trough, peak));
  }
  return relief;
}

/// Behind a true QRS the signal makes one slow T wave; behind an artefact it goes on swinging.
class StrayWaveScan {
 public:
  explicit StrayWaveScan(const LeadView& view) : view_(view) {
    const int t_end =
        std::max<int>({CurrentQt + CurrentComplex().Onset, CurrentComplex().TEnd, view.points[kTEndPoint]});
    const int end = std::min(t_end + Dur50, next_onset_) - Dur20;
    const int first = view.QrsEnd() + Dur20;

    // Most leads have no wave to examine, and then only their slopes count.
    if (const Relief relief = ReliefOf(view.signal, first, end - 1); relief.depth <= kShallow) {
      steepest_rise_ = relief.rise;
      steepest_fall_ = -relief.fall;
      return;
    }
    for (int position = first; position < end; ++position) {
      if (!ExamineWaveAt(position)) continue;
      grade_ += GradeOfSharpestWave();
      position += Dur20;
    }
  }

  int Grade() const { return grade_ + SteepnessGrade() + (widest_ > Dur400 ? 1 : 0) + (widest_ > Dur500 ? 1 : 0); }

  int DepthWithin40Ms() const { return depth_40_ms_; }
  /// The depths weighted by the QT: at a fast rate the T wave is sharp by itself.
  int WeightedDepthWithin20Ms() const { return RoundHalfEven(depth_20_ms_ * weight_); }
  int WeightedDepthWithin40Ms() const { return RoundHalfEven(depth_40_ms_ * weight_); }

 private:
  /// Up to this depth within 20 ms a bend is no wave.
  static constexpr int kShallow = 15;

  /// Notes slope and depth at a position. Tells whether a stray wave has its top or bottom there.
  bool ExamineWaveAt(int position) {
    const int step = view_.signal[position + Dur20] - view_.signal[position];
    steepest_rise_ = std::max(steepest_rise_, step);
    steepest_fall_ = std::min(steepest_fall_, step);

    const int sign = step > 0 ? 1 : -1;
    const int depth_20_ms = Depth(position, Dur20, sign);
    if (depth_20_ms <= kShallow) return false;
    const int depth_40_ms = Depth(position, Dur40, sign) - TallTAllowance();
    depth_20_ms_ = std::max(depth_20_ms_, depth_20_ms);
    depth_40_ms_ = std::max(depth_40_ms_, depth_40_ms);

    int left = position - Dur20;
    while (left > view_.QrsEnd() && sign * (view_.signal[left - Dur20] - view_.signal[left]) >= 2) left -= Dur20;
    int right = position + Dur20;
    while (right < next_onset_ && sign * (view_.signal[right + Dur20] - view_.signal[right]) >= 2) right += Dur20;
    const int width = right - left;
    widest_ = std::max(widest_, width);

    const int delay = left - view_.QrsEnd();
    const bool too_sharp_for_t = depth_20_ms * weight_ > 40 || depth_40_ms * weight_ > 50;
    const bool too_late_for_t = position > CurrentComplex().TEnd || (delay > Dur200 && delay > 0.5F * CurrentQt);
    return too_sharp_for_t || width < Dur100 || width > Dur400 || (width < Dur200 && too_late_for_t);
  }

  /// How far a trough (sign 1) or a peak (-1) stands out against both sides.
  int Depth(int position, int reach, int sign) const {
    const int level = view_.signal[position];
    return std::min(sign * (view_.signal[position - reach] - level), sign * (view_.signal[position + reach] - level));
  }

  int TallTAllowance() const {
    const int t_wave = TWaveSize(view_.amplitudes);
    if (t_wave > 200) return 70;
    return t_wave > 150 ? 30 : 0;
  }

  int GradeOfSharpestWave() const {
    if (depth_40_ms_ * weight_ > 70) return 3;
    return depth_20_ms_ * weight_ > 35 || depth_40_ms_ * weight_ > 50 ? 2 : 1;
  }

  int SteepnessGrade() const {
    const int steepest = std::max(steepest_rise_, -steepest_fall_);
    if (steepest > 130) return 2;
    return steepest > 100 || (steepest_rise_ > 50 && steepest_fall_ < -50) ? 1 : 0;
  }

  const LeadView& view_;
  const float weight_ = static_cast<float>(static_cast<double>(MonitorExpectedQt) / Dur400);
  /// kNoPosition in a lead that lacks the next complex, which therefore isn't scanned.
  const int next_onset_ = std::min<int>(LatestComplex().Onset, LatestComplex().WavePoints[view_.lead][kOnsetPoint]);
  int grade_ = 0;
  // The extremes so far.
  int steepest_rise_ = 0;
  int steepest_fall_ = 0;
  int depth_20_ms_ = 0;
  int depth_40_ms_ = 0;
  int widest_ = 0;
};

/// A QRS ends near the level at which it began; a jump of an electrode doesn't.
int LevelShiftGrade(int shift, int qrs_height) {
  if (shift <= 30) return 0;
  if (shift > 0.5F * qrs_height) return 2;
  return shift > 0.3 * qrs_height ? 1 : 0;
}

}  // namespace

LeadSurroundings ExamineSurroundings(const LeadView& view) {
  const StrayWaveScan scan(view);
  LeadSurroundings surroundings;
  surroundings.drift = static_cast<float>(DriftGrade(view));
  surroundings.level_shift = std::abs(view.signal[view.Onset()] - view.signal[view.QrsEnd()]);
  surroundings.extra_waves = scan.Grade() + LevelShiftGrade(surroundings.level_shift, view.Height());
  surroundings.largest_wave = scan.DepthWithin40Ms();

  if (view.form == CurrentForm) {
    const int sharpest_wave = scan.WeightedDepthWithin20Ms();
    surroundings.largest_wave = scan.WeightedDepthWithin40Ms();
    if (sharpest_wave > 33) AddInterbeatDeflection(view.lead, sharpest_wave, kLatestComplex);
    if (surroundings.largest_wave > 70) AddInterbeatDeflection(view.lead, surroundings.largest_wave, kLatestComplex);
  }
  return surroundings;
}

}  // namespace ecg::classifier
