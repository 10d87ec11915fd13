// A complex that ends at another level than it began at, or long after its last trough, has too much or too little at
// one of its ends.

#include <algorithm>
#include <cstdlib>

#include "monitoring/wave_search/search_phases.h"
#include "record_analysis/qrs/qrs_point_search.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

/// Onset and end may lie so far apart in level.
constexpr int kLevelTolerance = 60;

/// A walk of SearchBegin along an upstroke, away from the complex, for a better onset or end.
struct BoundWalk {
  WindowLead signal;
  int direction;
  int from;
  /// The first position that it leaves out.
  int limit;
  /// The level at the other bound, and the distance from it that a position has to undercut.
  int level;
  int distance;

  /// Returns the last position that came nearer to the level than all before it and passed the test, if any. The test
  /// can ask how much the signal rises between two offsets from the position, counted in the direction of the walk.
  int Find(auto passes) const {
    int found = kNoPosition;
    int nearest = std::min(distance, kLevelTolerance + 1);
    int position = from;
    for (; direction * position < direction * limit; position += direction) {
      const int off_level = std::abs(signal[position] - level);
      const auto rise = [&](int near, int far) {
        return direction * (signal[position + direction * far] - signal[position + direction * near]);
      };
      if (off_level < nearest && passes(rise)) {
        nearest = off_level;
        found = position;
      }
    }
    SearchBegin = position;
    return found;
  }

  /// Where the steep part of the upstroke gives way to a flatter one.
  int FindKnee() const {
    return Find([](auto rise) {
      const int ahead = rise(0, Dur20);
      return ahead < 0.7 * rise(-Dur20, 0) && (ahead < 1.2 * rise(Dur20, Dur40) || ahead < 1.2 * rise(Dur40, Dur60));
    });
  }

  /// Failing that, where it flattens at all, and more than before.
  int FindBend() const {
    int sharpest = 0;
    return Find([&sharpest](auto rise) {
      const int bend = rise(-Dur20, 0) - rise(0, Dur20);
      if (bend <= sharpest) return false;
      sharpest = bend;
      return true;
    });
  }
};

/// Up from a trough, for an end near the onset level before `peak`.
BoundWalk WalkForEnd(const WaveSearchState& qrs, int trough, int peak) {
  const int from = trough + Dur20;
  return {qrs.signal, kForwards, from, peak - Dur20, qrs.signal[qrs.Onset], std::abs(qrs.Height(from))};
}

/// Without a knee, the end comes within 75 ms of the trough.
int FindEndAtBend(const WaveSearchState& qrs, int trough, int peak) {
  BoundWalk walk = WalkForEnd(qrs, trough, peak);
  walk.limit = std::min(walk.limit, trough + Dur75);
  const int bend = walk.FindBend();
  return IsPosition(bend) ? bend : trough + Dur75;
}

/// The first place where the main downstroke is much flatter than before and after.
int FindShelf(const WaveSearchState& qrs) {
  for (int position = qrs.Top + Dur20; position <= qrs.Bottom - Dur40; ++position) {
    const SignalAround at = qrs.Around(position);
    const int change = at[Dur20];
    const bool steepens_again = change > 0.6 * (at[Dur40] - at[Dur20]) || change > 0.6 * (at[Dur60] - at[Dur40]);
    if (change > -20 && change > 0.6 * -at[-Dur20] && steepens_again) return position;
  }
  return kNoPosition;
}

/// The second R comes as late and falls as little as a T wave does.
bool IsSecondPairTWave(const WaveSearchState& qrs) {
  const int rise_time = qrs.SecondR - qrs.S;
  const int tail = qrs.RightPos - qrs.SecondR;
  const bool is_late_for_rate =
      (ReferenceRR < Dur500 && rise_time > Dur90) || (ReferenceRR < Dur450 && rise_time > Dur80);
  const bool is_late = (rise_time > Dur120 && tail > Dur60) || (is_late_for_rate && tail > Dur40);
  return is_late && qrs.Fall(qrs.SecondR, qrs.SecondS) < 0.8 * QrsFallAmplitude && qrs.S - qrs.Onset > Dur25;
}

/// The last trough of the complex, which can be a deep notch of the last upstroke.
int LateTrough(const WaveSearchState& qrs) {
  const int trough = std::max(qrs.SecondS, qrs.Bottom);
  return qrs.Notch > trough && qrs.Depth(qrs.Notch) > 50 ? qrs.Notch : trough;
}

/// The higher the end and the faster the heart, the sooner the last upstroke is suspected of leading into T.
bool MayEndInTWave(const WaveSearchState& qrs, int late_trough) {
  const int height = qrs.Height(qrs.RightPos);
  const int upstroke = qrs.RightPos - late_trough;
  const bool is_high =
      height > 80 || (height > 45 && upstroke > Dur100) || (height > 35 && upstroke > Dur80 && ReferenceRR < 100);
  const bool is_late = upstroke > (ReferenceRR < Dur400 ? Dur60 : Dur125) || qrs.RightPos - qrs.Top > Dur200;
  return is_high || is_late;
}

}  // namespace

Phase WaveSearch::CheckLevelStep() {
  const int step = LevelStep();
  // A ripple on a rising baseline.
  if (step < 0 && -step > 2 * MainSwing && MainSwing < 30) return Reject();

  // A lone long downstroke that starts slowly: its upper part may be the wave before.
  const bool is_lone_downstroke = step > 25 && !IsPosition(SecondR) && PeakHeight < 10 && Bottom - Top > Dur80;
  if (is_lone_downstroke && !mode.fixed_left_limit && Fall(Top, Top + 8) < Fall(Bottom - 8, Bottom)) {
    const int shelf = FindShelf(*this);
    if (IsPosition(shelf)) return RestartBehindNotch(shelf, shelf + Dur30);
  }

  const bool lacks_upstroke =
      (step > 80 && (3 * step > MainSwing || 2 * PeakHeight < step)) || (step > 30 && 2 * step > MainSwing);
  if (lacks_upstroke) return Phase::kExtendSides;

  // The onset lies in the trough of an inverted T wave, from which a long rise leads up to R.
  const bool begins_low = step < -30 && Top - Onset > Dur60 && RightPos - Onset > Dur125;
  const bool may_begin_in_t = Onset - left_limit < Dur200 || (step < -50 && Top - Onset > Dur80);
  return begins_low && may_begin_in_t && MoveOnsetUpToEndLevel() ? Phase::kCompleteWalk : Phase::kCutOffLateWave;
}

/// Returns whether the onset has moved.
bool WaveSearch::MoveOnsetUpToEndLevel() {
  BoundWalk walk{signal, kBackwards, Top - Dur20, Onset + Dur20, signal[RightPos], std::abs(LevelStep())};
  int onset = walk.FindKnee();
  if (!IsPosition(onset) && R - Onset > Dur60) {
    walk.limit = std::max(walk.limit, R - Dur60);
    onset = walk.FindBend();
  }
  if (!IsPosition(onset)) {
    if (Fall(Top, RightPos) <= -40) return false;
    onset = Top;
    while (std::abs(Fall(onset - 1, RightPos)) < std::abs(Fall(onset, RightPos))) --onset;
    LeftPos = onset;
  }
  const bool has_moved = onset != Onset;
  Onset = onset;
  return has_moved;
}

Phase WaveSearch::CutOffLateWave() {
  if (IsSecondPairTWave(*this)) {
    int end = WalkForEnd(*this, S, SecondR).FindKnee();
    if (!IsPosition(end)) end = FindEndAtBend(*this, S, SecondR);
    DropSecondPair();
    Top = R;
    Bottom = S;
    return MoveEndTo(end);
  }

  const int late_trough = LateTrough(*this);
  if (!MayEndInTWave(*this, late_trough)) return Phase::kGradeEndLevel;
  if (Height(RightPos) > 200) {
    WaveSearchResult.Grade = kDoubtfulLead;
    return Phase::kAcceptComplex;
  }
  if (LateWaveDone) return Phase::kGradeEndLevel;
  LateWaveDone = true;
  return SearchEndAround(late_trough);
}

Phase WaveSearch::SearchEndAround(int late_trough) {
  const bool is_trough_of_t = late_trough - Top > Dur125 && RightPos - Top > Dur200 && Depth(late_trough) > 60;
  if (is_trough_of_t) {
    const int end = FindKneeBeforeTrough(late_trough);
    if (IsPosition(end)) {
      for (int* trough : {&S, &SecondS, &Bottom}) *trough = std::min(*trough, end);
      return MoveEndTo(end);
    }
  }
  // High, but not late: the walk has stopped on a peak.
  if (Top + Dur90 > RightPos || late_trough + Dur60 >= RightPos) return Phase::kFollowLateDescent;

  const int knee = WalkForEnd(*this, late_trough, RightPos).FindKnee();
  if (IsPosition(knee)) return MoveEndTo(knee);
  if (late_trough + Dur100 >= RightPos) return Phase::kGradeEndLevel;
  return MoveEndTo(FindEndAtBend(*this, late_trough, RightPos));
}

/// Back from the trough of an inverted T wave to where the downstroke flattens, below the onset level and near to it.
int WaveSearch::FindKneeBeforeTrough(int trough) const {
  int position = trough - Dur40;
  int knee = kNoPosition;
  int nearest = std::min(std::abs(Depth(position)), kLevelTolerance + 1);
  int sharpest = 0;
  for (; position > Top + Dur20 && Depth(position) > 0; --position) {
    const int before = Fall(position - Dur20, position);
    const int after = Fall(position, position + Dur20);
    if (Depth(position) < nearest && before - after > sharpest && after < 0.7 * before) {
      nearest = Depth(position);
      sharpest = before - after;
      knee = position;
    }
  }
  SearchBegin = position;
  return knee;
}

Phase WaveSearch::MoveEndTo(int end) {
  RightPos = end;
  EndCap = kNoPosition;
  return Phase::kCompleteWalk;
}

/// Down from an end that lies high, towards the onset level. The later it gets, the higher the walk may stop.
Phase WaveSearch::FollowLateDescent() {
  int position = RightPos + 1;
  for (;;) {
    const int height = Height(position);
    const int width = position - Onset;
    const bool is_long_enough = position - RightPos >= Dur60 && width >= form_qrs + 2;
    const bool is_late = (!has_pacemaker && position - Top >= Dur125 && width >= Dur250 && height < 50) ||
                         (position - Top >= Dur200 && height < 70);
    const int step = height < 5 || (is_long_enough && is_late) ? kStop : StepDownGentleFall(Around(position));
    if (step == kStop) break;
    position += step;
  }
  SearchBegin = position;
  return MoveEndTo(position);
}

}  // namespace ecg::wave_search
