// A further wave behind the main downstroke: from its peak (RightPos) down to its trough (SearchBegin). It may be the
// true main wave, a T wave, or one more wave of this complex.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "monitoring/wave_search/search_phases.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

/// The shortest step over which the signal falls as a stroke of the QRS does.
int StepDownSteepFall(SignalAround at) {
  if (at[1] <= -4) return 1;
  if (at[2] <= -6) return 2;
  // Behind a slur the fall has to resume steeply, and lead clearly below the present level.
  const auto resumes = [&](int from, int to, int fall) { return at[to] < at[from] - fall && at[to] < -8; };
  if (at[3] < -10 || resumes(1, 3, 10)) return 3;
  if (resumes(2, Dur20, 12) || resumes(3, Dur30, 12)) return Dur20;
  return kStop;
}

/// The rise that begins here has a top like a T wave.
bool LeadsToBluntTop(SignalAround at) {
  int top = 0;
  while (top < Dur100 && at[top + 1] >= at[top]) ++top;
  return 2 * at[top] - at[top + 3] - at[top - 3] < 30;
}

/// A trough that comes so long after the main trough can be the end of the T wave.
int ShortestRecovery() {
  if (ReferenceRR < Dur400) return Dur125;
  if (ReferenceRR < Dur450) return Dur150;
  if (ReferenceRR < Dur500) return Dur175;
  return Dur200;
}

/// In degrees; positive where a rise slows down.
float TurnAngle(SignalAround at) {
  const double before = std::atan(static_cast<double>(-at[-Dur20]) / Dur20);
  const double after = std::atan(static_cast<double>(at[Dur20]) / Dur20);
  return static_cast<float>(180 / std::numbers::pi * (before - after));
}

}  // namespace

Phase WaveSearch::FollowDescent() {
  while (const int step = StepDownDescent(SearchBegin)) SearchBegin = SearchBegin + step;
  return Phase::kJudgeDownstroke;
}

int WaveSearch::StepDownDescent(int position) {
  const int width = position - Onset;
  const int behind_top = position - Top;
  const bool is_late = behind_top >= Dur200 || (!has_pacemaker && behind_top >= Dur125 && width >= Dur250);
  if (is_late && position - RightPos >= Dur60 && width >= form_qrs) return kStop;

  const SignalAround at = Around(position);
  const int above_onset = Height(position);
  const bool has_passed_hump = IsPosition(RePeakPos);
  if (const int step = has_passed_hump && above_onset > 5 ? StepDownGentleFall(at) : StepDownSteepFall(at)) return step;
  if (behind_top >= Dur100 && !has_passed_hump && LeadsToBluntTop(at)) return kStop;

  // The fall may go on behind a hump. Less of it will do while the complex is high and narrower than its form.
  const int fall_at_40 = at[Dur20] - at[Dur40];
  if (at[Dur40] < -8 && fall_at_40 > (above_onset > 15 && width + Dur20 < form_qrs ? 10 : 15)) {
    return StrideOverRePeak(position, 7, Dur30);
  }
  const int fall_at_60 = at[Dur40] - at[Dur60];
  if (at[Dur60] < -15 && fall_at_60 > (above_onset > 15 && width + Dur50 <= form_qrs ? 15 : 25)) {
    return StrideOverRePeak(position, 11, Dur40);
  }
  const bool falls_at_80 = at[Dur80] < at[Dur60] - 15 || at[Dur80] < at[Dur40] - 15;
  if (above_onset > 20 && width + Dur60 < form_qrs && falls_at_80) return StrideOverRePeak(position, 11, Dur60);
  return kStop;
}

/// A hump within the next `length` samples that is higher than the peak takes its place, and the descent begins anew.
int WaveSearch::StrideOverRePeak(int position, int length, int step) {
  RePeakPos = FindMaximumSample(position + 1, position + length);
  if (Rise(RightPos, RePeakPos) <= 0) return step;
  RightPos = RePeakPos;
  return RePeakPos + 1 - position;
}

/// Behind a hump, and still above the onset level, the stroke is unfinished: a gentler fall will do.
int WaveSearch::StepDownGentleFall(SignalAround at) {
  if (at[1] <= -2) return 1;
  if (at[2] <= -4) return 2;
  const auto resumes = [&](int from, int to, int fall, int depth) {
    return at[to] <= at[from] - fall && at[to] <= -depth;
  };
  if (at[3] <= -7 || resumes(1, 3, 5, 6)) return 3;
  if (resumes(2, Dur20, 8, 8) || resumes(3, Dur30, 12, 10)) return Dur20;
  return kStop;
}

/// What is the new fall? In this order: an artefact, a ripple, the true main wave, a T wave, one more wave of the QRS.
Phase WaveSearch::JudgeDownstroke() {
  const int trough = SearchBegin;
  const int fall = Fall(RightPos, trough);
  if (std::abs(fall) > kArtefactSwing) {
    SearchBegin = RightPos;
    return Reject();
  }
  if (fall <= (RestartCount == 0 ? 5 : 16)) return Phase::kCompleteWalk;

  if (Bottom > Top) MainSlope = SlopePer5Ms(Fall(Top, Bottom), Bottom - Top);
  const float slope = SlopePer5Ms(fall, trough - RightPos);
  // What the search began with is too slow for a QRS, or too far away to be of the same complex: a P wave, say.
  const bool doubts_main_wave = MainSlope < 1.5F || trough - Onset > form_qrs;
  if (doubts_main_wave && IsBetterMainWave(fall, slope)) return ReplaceMainWave();

  const int recovery = trough - Bottom;
  const bool is_far_behind = recovery > 2 * (Bottom - Onset) && recovery > ShortestRecovery();
  const bool is_weak_for_qrs = slope < 10.0F && fall < MainSwing;
  if (is_far_behind && is_weak_for_qrs && SlopePerSample(fall, recovery) < 3.5F) {
    EndAtBendOfRecovery();
    return Phase::kCompleteWalk;
  }

  const int behind_top = trough - Top;
  const bool is_too_late = trough - Onset >= Dur250 || behind_top >= Dur200;
  const bool is_at_place_of_t = !has_pacemaker && behind_top > Dur125 && behind_top > Top - Onset;
  // Behind an R of over 0.5 mV, a trough of 0.5 to 3 mV.
  const bool is_inverted_t = is_at_place_of_t && Height(Top) > 50 && Depth(trough) > 50 && Depth(trough) < 300;
  if (is_too_late || is_inverted_t) {
    // The QRS ends where the rise to the new peak reaches the onset level.
    while (RightPos > Bottom && Height(RightPos - 1) >= 0) --RightPos;
    SearchBegin = RightPos;
    return Phase::kCompleteWalk;
  }

  if (doubts_main_wave && Rise(Top, RightPos) > 10 && fall > 1.25 * MainSwing) return ReplaceMainWave();
  return Phase::kInsertWavePair;
}

bool WaveSearch::IsBetterMainWave(int fall, float slope) const {
  const int trough = SearchBegin;
  const int above_top = Rise(Top, RightPos);

  const bool dwarfs_main_wave = -above_top < 0.1 * fall && RightPos - Top >= Dur40 && Fall(Top, Bottom) < 0.2 * fall;
  if (fall > 2 * MainSwing && slope > 7.0F && (above_top > 0 || dwarfs_main_wave)) return true;

  const bool is_larger_and_steeper = fall > 1.25 * MainSwing && slope > MainSlope && above_top > 10;
  const bool is_near = trough - Onset < Dur250 && trough - Top < Dur200;
  const bool may_be_stimulus = has_pacemaker && Height(Top) >= 20 && MainSlope >= 5.0F;
  if (is_larger_and_steeper && is_near && !may_be_stimulus) return true;

  // The main wave was only a step down of the baseline, long before this fall.
  const bool was_step_down = Height(Top) < 0.2 * MainSwing && signal[RightPos] < signal[Onset] - 0.3 * MainSwing;
  return was_step_down && (trough - Onset >= Dur200 || RightPos - Top >= Dur150) && fall > 30;
}

Phase WaveSearch::ReplaceMainWave() {
  SearchEnd = SearchBegin;
  SearchBegin = RightPos;
  if (MainSlope > 2.5F) SavedMainPeak = Top;
  return Phase::kFindMainDownstroke;
}

/// The new wave is the T wave, and the upstroke of S runs straight into it: the QRS ends where that rise bends most.
void WaveSearch::EndAtBendOfRecovery() {
  const double last = Bottom + 0.55 * (RightPos - Bottom);
  const double highest = std::max(20.0, 0.5 * Height(SearchBegin));
  int bend = kNoPosition;
  float sharpest = 0.0F;
  int position = Bottom + Dur20;
  for (; position <= last && Height(position) < highest; ++position) {
    const float angle = TurnAngle(Around(position));
    if (angle >= sharpest) {
      sharpest = angle;
      bend = position;
    }
  }
  RightPos = IsPosition(bend) ? bend : position - 1;
  if (SecondR >= RightPos) DropSecondPair();
  SecondS = std::min(SecondS, RightPos);
  LeftPos = Onset;
}

Phase WaveSearch::InsertWavePair() {
  const int peak = RightPos;
  const int trough = SearchBegin;
  if (Fall(peak, trough) > MainSwing) {
    MainSwing = Fall(peak, trough);
    LargestSwingPeak = peak;
    LargestSwingTrough = trough;
  }
  if (!IsPosition(SecondR)) {
    SecondR = peak;
    SecondS = trough;
  } else {
    if (!has_pacemaker) WaveSearchResult.Grade = kGoodLead;
    if (!MergeThirdPair()) return Phase::kCompleteWalk;
  }
  Top = Fall(R, S) >= Fall(SecondR, SecondS) ? R : SecondR;
  Bottom = Top == SecondR || signal[SecondS] < signal[S] ? SecondS : S;

  RightPos = trough + 1;
  const bool is_unfinished = Fall(LeftPos, RightPos) > 10 || (has_pacemaker && RightPos - Onset < Dur75);
  if (!is_unfinished) return Phase::kCompleteWalk;
  return CountRestart() ? Phase::kFollowUpstroke : GiveUpWalking();
}

/// There is room for two pairs: the smallest of the six strokes goes, and of equal ones the earliest. Returns whether
/// the walk may go on behind the new pair.
bool WaveSearch::MergeThirdPair() {
  const int peak = RightPos;
  const int trough = SearchBegin;
  const int first_rise = Rise(Q > Onset ? Q : Onset, R);
  const int first_fall = Fall(R, S);
  const int second_rise = Rise(S, SecondR);
  const int second_fall = Fall(SecondR, SecondS);
  const int third_rise = Rise(SecondS, peak);
  const int third_fall = Fall(peak, trough);
  const auto drop_first_pair = [&] {
    DropFirstPair();
    SecondR = peak;
    SecondS = trough;
  };
  const auto begin_at_first_peak = [&] {
    Onset = R;
    Q = S;
    drop_first_pair();
  };

  // Wider than its form, with the main trough in the middle: the weaker of the outer waves is no part of the complex.
  if (trough - Onset > form_qrs && Bottom == SecondS) {
    const bool is_first_weaker = first_rise <= third_rise && first_fall <= third_rise;
    if (is_first_weaker && first_rise <= second_rise + 15 && first_rise < second_fall && first_rise <= third_fall) {
      begin_at_first_peak();
      return false;
    }
    const bool is_third_weaker = third_rise <= first_rise || third_rise <= first_fall;
    if (is_third_weaker && third_rise <= second_fall && third_rise <= third_fall) return false;
  }

  const int smallest = std::min({first_rise, first_fall, second_rise, second_fall, third_rise, third_fall});
  if (first_rise == smallest && Top == SecondR) {
    begin_at_first_peak();
  } else if (first_fall == smallest) {  // a notch on the way up to the second peak
    drop_first_pair();
  } else if (second_rise == smallest) {  // a notch on the way down to the second trough
    S = SecondS;
    SecondR = peak;
    SecondS = trough;
  } else if (second_fall == smallest) {  // a notch on the way up to the new peak
    SecondR = peak;
    SecondS = trough;
  } else if (third_rise == smallest) {  // a notch on the way down to the new trough
    SecondS = trough;
  } else {  // the new pair stays outside
    SearchBegin = peak;
    return false;
  }
  return true;
}

}  // namespace ecg::wave_search
