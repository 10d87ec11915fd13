// Rightwards from a trough: RightPos climbs until the rise is over. There the complex ends, or a further wave has its
// peak.

#include <cmath>
#include <cstdlib>
#include <numbers>

#include "monitoring/forms/form_table.h"
#include "monitoring/pacing/pacing_state.h"
#include "monitoring/wave_search/search_phases.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

constexpr int kNoKnee = 0;

/// The signal rises a little, and hasn't just come up steeply.
bool RisesGently(SignalAround at) {
  const auto rises_over = [&](int span, int rise) { return at[span] >= rise && at[-span] >= -2 * rise; };
  return rises_over(1, 2) || rises_over(2, 3) || rises_over(Dur15, 5) || rises_over(Dur20, 6);
}

/// Whether the second of two chords of 20 ms is flatter by more than 30 degrees; a rise of 12 units makes 45 degrees.
bool TurnsFlat(int rise_before, int rise_after) {
  if (rise_before - rise_after < 7) return false;  // never enough, and arctangents are dear
  const double turn = std::atan(rise_after * (1.0 / 12)) - std::atan(rise_before * (1.0 / 12));
  return static_cast<float>(turn * 180 / std::numbers::pi) < -30.0F;
}

/// The offset of the first place, up to about `reach` samples ahead, where a rise levels off.
int FindKneeAhead(SignalAround at, int reach) {
  for (int middle = Dur20; middle <= reach; middle += Dur20) {
    for (const int knee : {middle - 2, middle, middle + 2}) {
      if (TurnsFlat(at[knee] - at[knee - Dur20], at[knee + Dur20] - at[knee])) return knee;
    }
  }
  return kNoKnee;
}

/// Within 60 ms the signal comes down again: the upstroke may have ended on a peak, and not on the ST segment.
bool FallsLater(SignalAround at) {
  return at[2] <= -3 || at[Dur20] <= -3 || at[Dur40] <= -7 || at[Dur60] <= -7 || at[Dur60] <= at[Dur40] - 7;
}

bool FallsSteeply(SignalAround at) { return at[2] < -14 || at[Dur20] < -30 || at[Dur40] < -80; }

}  // namespace

/// A jump over a flat or notched piece of the upstroke.
struct WaveSearch::Stride {
  /// So many samples are searched for a notch, and by so many the walk moves.
  int length = 0;
  int step = kStop;
  /// A deep dip on the way shows that the upstroke is over.
  bool ends_at_dip = false;
};

Phase WaveSearch::CompleteLeftSide() {
  if (!IsPosition(Onset)) Onset = LeftPos;

  // A tall R whose downstroke runs on into an inverted T wave.
  const int downstroke = Bottom - Top;
  const bool is_too_long = downstroke > (has_pacemaker ? Dur200 : Dur100) && downstroke > Top - Onset;
  if (is_too_long && Height(Top) > 50 && Depth(Bottom) > 50 && Depth(Bottom) < 400) {
    TrimMainTrough();
    MeasureQrsAmplitudes();
    CapGrade(kVeryGoodLead);
    return Phase::kAcceptComplex;
  }
  LateWaveDone = false;
  return Phase::kFollowUpstroke;
}

/// The complex ends where the downstroke crosses the onset level or, close to the peak, where it stops being steep.
void WaveSearch::TrimMainTrough() {
  while (Height(Bottom - 1) < 0 && (Bottom - Top > Dur50 || Fall(Bottom - 1, Bottom) < 4)) --Bottom;
  RightPos = Bottom;
  SearchEnd = Bottom;
  MainSwing = Fall(Top, Bottom);
  if (S > Bottom) S = Bottom;
  if (SecondS > Bottom) {
    SecondS = Bottom;
    if (SecondR > Bottom) DropSecondPair();
  }
}

Phase WaveSearch::FollowUpstroke() {
  for (;;) {
    const SignalAround at = Around(RightPos);
    if (const int step = at[1] >= 4 ? 1 : at[2] >= 6 ? 2 : kStop) {
      RightPos += step;
      continue;
    }
    const int below_onset = LevelStep();
    const int excess_width = RightPos - Onset - (form_qrs - Dur20);
    if ((below_onset > 0 || excess_width < 0) && RisesGently(at)) {
      ++RightPos;
      continue;
    }
    // At a fast rate the T wave is close.
    if (excess_width > 0 && ReferenceRR < Dur500 && below_onset < 20) return Phase::kJudgeUpstroke;

    const Stride stride = NextUpstrokeStride(below_onset);
    if (stride.step == kStop) break;
    const int lowest = WalkToExtremum(RightPos, stride.length, kDownwards).LowestPos;
    if (stride.ends_at_dip && Fall(RightPos, lowest) > 20) return Phase::kJudgeUpstroke;
    RightPos += stride.step;
  }
  StepOverPlateau();
  return Phase::kJudgeUpstroke;
}

/// The farther the walk still is below the onset level, the farther it looks for the rest of the upstroke.
WaveSearch::Stride WaveSearch::NextUpstrokeStride(int below_onset) {
  if (below_onset <= 5) return {};
  const SignalAround at = Around(RightPos);
  // Behind a slur or notch the rise has to resume steeply, and lead clearly above the present level.
  const auto resumes = [&](int from, int to, int rise) { return at[to] > at[from] + rise && at[to] > 8; };
  if (resumes(1, 3, 8)) return {3, 3};
  if (resumes(2, Dur20, 12)) return {Dur20, Dur20};
  if (resumes(Dur20, Dur30, 12)) return {Dur30, Dur20};
  if (resumes(Dur20, Dur40, 16)) return {Dur40, Dur30, true};

  if (below_onset <= 12) return {};
  const int width = RightPos - Onset;
  const int knee = FindKneeAhead(at, Dur200 - width);
  const bool is_low_and_narrow = below_onset > 17 && width < widest_form_qrs - 2;
  const bool has_j_point_ahead = width < Dur125 && knee != kNoKnee;
  const bool seems_unfinished = below_onset > 30 || is_low_and_narrow || has_j_point_ahead;
  return seems_unfinished ? NextKneeStride(below_onset, knee) : Stride{};
}

/// For an upstroke that seems unfinished: a gentler rise will do, and it may lie up to 80 ms ahead.
WaveSearch::Stride WaveSearch::NextKneeStride(int below_onset, int knee) {
  const SignalAround at = Around(RightPos);
  if (knee != kNoKnee && knee <= Dur20 + 2 && at[knee] > 2) return {knee, knee};
  if (at[Dur20] > at[2] + 6 && at[Dur20] > 6) return {Dur20, Dur20};
  if (at[Dur30] > at[Dur20] + 6 && at[Dur30] > 6) return {Dur30, Dur20};

  // Longer strides must not reach the T wave.
  if (ReferenceRR <= Dur400 || (knee != kNoKnee && RightPos + knee - Bottom >= Dur100)) return {};
  const int width = RightPos - Onset;
  if (at[Dur60] > at[Dur40] + 10 && at[Dur60] > 10) return {Dur60, Dur40, true};
  const bool stays_in_trough = at[Dur80] < below_onset && width + Dur80 < Dur175;
  if (stays_in_trough && at[Dur80] > at[Dur60] + 10 && at[Dur80] > 0) return {Dur80, Dur60, true};

  // A last try for a complex that is narrower than the forms, or unlike them.
  PeakHeight = Height(Top);
  TroughDepth = Depth(Bottom);
  const bool is_narrow = width < QrsWidthOfForm(kMainForm) - Dur15 || width < QrsWidthOfForm(kChangedForm) - Dur20;
  const bool is_unlike_form = std::abs(PeakHeight - form_amplitudes[kTopElement]) > 50 ||
                              std::abs(TroughDepth - form_amplitudes[kBottomElement]) > 50;
  if (!((below_onset > 30 && is_narrow) || (below_onset > 50 && is_unlike_form))) return {};
  if (at[Dur50] > at[Dur30] + 10 && at[Dur50] > 20) return {Dur50, Dur30, true};
  if (at[Dur60] > at[Dur40] + 10) return {Dur40, Dur40, true};
  if (at[Dur80] > at[Dur60] + 20) return {Dur60, Dur60, true};
  return {};
}

/// The walk has hardly left the trough: an S of only a few units shows as a step up to a flat ST segment.
void WaveSearch::StepOverPlateau() {
  const int rise = Rise(Bottom, RightPos);
  if (rise >= 3 && (Height(Top) + rise >= LevelStep() || RightPos - Onset >= Dur175)) return;
  const int step = Rise(RightPos, RightPos + Dur20);
  const int step_after = Rise(RightPos + Dur20, RightPos + Dur40);
  if (!((step >= 3 && step_after <= 1) || (step >= 4 && step_after <= 2))) return;
  RightPos += Dur20;
  while (signal[RightPos - 1] == signal[RightPos]) --RightPos;
  while (signal[RightPos + 1] > signal[RightPos]) ++RightPos;
}

Phase WaveSearch::JudgeUpstroke() {
  if (!FallsLater(Around(RightPos))) return Phase::kCompleteWalk;

  const bool has_second_pair = IsPosition(SecondR) && SecondS >= SecondR;
  const int trough = has_second_pair ? SecondS : S;
  if (has_second_pair && RightPos <= trough) RightPos = trough + 1;
  const int rise = Rise(trough, RightPos);
  if (std::abs(rise) > kArtefactSwing) return RejectArtefact();
  // 0 where a correction of the end has left it in the trough itself.
  const float slope = signal.Slope(trough, RightPos);

  const SignalAround at = Around(RightPos);
  const int width = RightPos - Onset;
  const bool is_ripple = !mode.relaxed && rise < 20 && RightPos - trough < Dur15 && at[Dur20] > -10;
  const bool runs_into_t = ReferenceRR < Dur350 && (RightPos - S > Dur70 || RightPos - R > Dur125);
  const bool is_whole_form = mode.relaxed && width > 0.9 * form_qrs && 2 * MainSwing > form_amplitudes[kSwingElement];
  if (is_ripple || slope < 2.5F || runs_into_t || is_whole_form) return Phase::kCompleteWalk;

  // A peak with a steep side is a wave of the QRS, however late it comes.
  if (slope <= 6.0F && !FallsSteeply(at)) {
    if (EndsPacedComplex()) {
      EndCap = SearchEnd;
      return Phase::kCompleteWalk;
    }
    if (width >= Dur250 || (!has_pacemaker && width >= Dur150 && RightPos - Bottom > Dur75)) {
      if (IsPosition(SecondR)) EndCap = std::abs(Depth(SearchEnd)) > std::abs(Height(SecondR)) ? SecondR : SearchEnd;
      return Phase::kCompleteWalk;
    }
    if (SearchPassCount == 2) return Phase::kCompleteWalk;
  }
  SearchBegin = RightPos + 1;
  return Phase::kFollowDescent;
}

/// Where nearly all paced beats are paced in both chambers, a late peak or the rise from a late trough is cut off.
bool WaveSearch::EndsPacedComplex() const {
  const auto& paced_beats = PacingStatistics.StimulusBeatCount;
  if (!has_pacemaker || !(0.05 * paced_beats[kDualPacing] > paced_beats[kVentricularPacing])) return false;
  const SignalAround peak = Around(RightPos);
  if (RightPos - Onset >= 18 && peak[Dur20] < -20 && peak[-Dur20] < -20) return true;
  const SignalAround trough = Around(Bottom);
  return Bottom - Onset >= Dur90 && trough[Dur20] > 20 && trough[-Dur20] < 20;
}

}  // namespace ecg::wave_search
