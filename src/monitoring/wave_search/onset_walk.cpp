// Leftwards from a peak (SearchBegin) down to the foot of its rise (LeftPos), and what that rise means for the complex.

#include <cstdlib>

#include "monitoring/wave_search/search_phases.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {

Phase WaveSearch::WalkToOnset() {
  while (LeftPos > left_limit + 1) {
    const int step = StepToOnset();
    if (step == kStop) {
      StepOverFoot();
      return Phase::kJudgeOnsetRise;
    }
    LeftPos -= step;
  }
  while (const int step = StepBeyondLeftLimit()) LeftPos -= step;
  return Phase::kJudgeOnsetRise;
}

/// A steep rise that is still well above the baseline may begin a few samples before the limit.
int WaveSearch::StepBeyondLeftLimit() const {
  const bool is_low_enough = signal[LeftPos] <= signal[SearchEnd] || signal[LeftPos] <= base_level + 15;
  const bool is_far_enough = LeftPos <= SearchEnd - Dur225 || LeftPos < left_limit - 4;
  if (is_low_enough || is_far_enough) return kStop;
  const SignalAround at = Around(LeftPos);
  if (at[-1] < -6) return 1;
  if (at[-2] < -12) return 2;
  return kStop;
}

int WaveSearch::StepToOnset() {
  const SignalAround at = Around(LeftPos);
  if (at[-1] <= -4) return 1;
  if (at[-2] <= -8) return 2;
  if (at[-1] < -1) return 1;
  if (at[-2] < -6) return 2;
  if (at[-1] - 2 > at[-2] && at[-2] < -3) return 2;
  // A notch: a steep piece of the rise lies shortly before.
  for (int back = 3; back <= Dur35; ++back) {
    if (at[2 - back] - at[-back] > 6 || at[3 - back] - at[-back] > 8) return StrideOverEarlierPeak(back - 2, back - 2);
  }
  return StrideToOnset();
}

/// Over a flat stretch to an earlier piece of the rise: the longer the stride, the better its reason has to be.
int WaveSearch::StrideToOnset() {
  const SignalAround at = Around(LeftPos);
  const int room = LeftPos - left_limit;
  const auto rises_between = [&](int far, int near, int rise) { return room > far && at[-near] - at[-far] > rise; };

  if (room > Dur30 && LeftPos > Top - Dur75) {
    if (at[-Dur20] - 12 > at[-Dur40] && at[-Dur40] < -8) return StrideOverEarlierPeak(Dur40, Dur20);
    if (at[-Dur30] - 12 > at[-Dur50] && at[-Dur50] < -8) return StrideOverEarlierPeak(Dur50, Dur30);
  }
  // In a bundle-branch block R has a broad top.
  if (ConductionCode > kNormalConduction) {
    if (rises_between(Dur70, Dur50, 22)) return StrideOverEarlierPeak(Dur70, Dur50);
    if (widest_form_qrs > Dur110 && rises_between(Dur90, Dur70, 25)) return StrideOverEarlierPeak(Dur90, Dur70);
    if (widest_form_qrs > Dur150 && rises_between(Dur120, Dur100, 25)) return StrideOverEarlierPeak(Dur120, Dur100);
  }
  // Hardly below the peak yet, a slow rise will do.
  if (Rise(LeftPos, Top) < 20) {
    const bool rises_slowly = (room > Dur30 && at[-Dur30] < -6) || (room > Dur40 && at[-Dur40] < -8);
    if (at[-Dur20] <= -3 && rises_slowly) return Dur20;
    if (rises_between(Dur50, Dur30, 8)) return StrideOverEarlierPeak(Dur50, Dur30);
    if (rises_between(Dur60, Dur40, 10)) return StrideOverEarlierPeak(Dur60, Dur40);
    if (rises_between(Dur70, Dur50, 12)) return StrideOverEarlierPeak(Dur70, Dur50);
  }
  return kStop;
}

int WaveSearch::StrideOverEarlierPeak(int length, int step) {
  WalkToExtremum(LeftPos, -length, kUpwards, ExtremumUse::kNotchAndFirstPeak);
  return step;
}

/// The walk hasn't left the level of the peak: an R of only a few units shows as a step up from a flat baseline.
void WaveSearch::StepOverFoot() {
  if (Rise(LeftPos, Top) >= 3 || LeftPos <= left_limit + Dur20) return;
  const int step = Rise(LeftPos - Dur20, LeftPos);
  const int step_before = Rise(LeftPos - Dur40, LeftPos - Dur20);
  if (!((step >= 3 && step_before <= 1) || (step >= 4 && step_before <= 2))) return;
  LeftPos -= Dur20;
  while (signal[LeftPos + 1] == signal[LeftPos]) ++LeftPos;
  while (signal[LeftPos - 1] < signal[LeftPos] && LeftPos > left_limit) --LeftPos;
}

/// With an onset already known, this is the rise of a wave before Q.
Phase WaveSearch::JudgeOnsetRise() {
  int rise_end = SearchBegin;
  while (rise_end > LeftPos && signal[rise_end - 1] >= signal[rise_end]) --rise_end;
  const int rise = Rise(LeftPos, rise_end);
  if (std::abs(rise) > kArtefactSwing) return RejectArtefact();
  const int width = rise_end - LeftPos;
  const float slope = SlopePer5Ms(rise, width);

  // As slow as a P or T wave.
  const bool is_wide_and_gentle = width > Dur150 && slope < 3.5F;
  if (IsPosition(Onset) && (slope < 2.4 || is_wide_and_gentle)) return Phase::kCompleteLeftSide;
  if (is_wide_and_gentle && !mode.fixed_left_limit) {
    left_limit = Top - 10;
    LeftPos = Top - 1;
    return Phase::kWalkToOnset;
  }

  if (IsPosition(Q) && R < Top) {  // there is no room for a third peak
    LeftPos = Q;
    MoveOnsetToQ();
    return Phase::kCompleteLeftSide;
  }
  if (IsPosition(Q) && IsSmallWaveBeforeQ(rise)) {
    MoveOnsetToQ();
    return Phase::kCompleteLeftSide;
  }

  if (!IsPosition(Onset)) {
    Onset = LeftPos;
  } else if (rise >= 15) {
    InsertPrecedingPair();
  } else {
    if (IsPosition(Q) && Fall(LeftPos, Q) < 10) {  // the supposed Q was only the way down from a ripple
      LeftPos = Q;
      MoveOnsetToQ();
    }
    return Phase::kCompleteLeftSide;
  }

  const bool is_weak_rise = rise < 10 || (rise < 20 && !has_pacemaker && slope < 3.0F);
  return mode.no_pre_onset_search || is_weak_rise ? Phase::kCompleteLeftSide : Phase::kWalkUpPrecedingLimb;
}

/// A low wave well ahead of a steep complex, which begins and ends at about the same level: a P wave.
bool WaveSearch::IsSmallWaveBeforeQ(int rise) const {
  const bool is_far_ahead = Top - LeftPos > Dur100;
  const bool is_low = rise < 0.35 * MainSwing && rise < 25 && signal[SearchBegin] - 15 < signal[Top] &&
                      Fall(SearchBegin, Q) < 0.15 * MainSwing;
  const bool is_complex_steep =
      Bottom > Top && static_cast<double>(Fall(Top, Bottom)) / (Bottom - Top) * RateFactor > 7.0;
  return is_far_ahead && is_low && is_complex_steep && Fall(LeftPos, Q) < 15;
}

/// What was taken for the onset is a peak, and Q the trough behind it.
void WaveSearch::InsertPrecedingPair() {
  if (!IsPosition(SecondR)) {
    SecondR = Top;
    SecondS = Bottom;
  } else if (!has_pacemaker) {
    WaveSearchResult.Grade = kGoodLead;
  }
  Onset = LeftPos;
  R = SearchBegin;
  S = Q;
  Q = kNoPosition;

  const int first_fall = Fall(R, S);
  Top = first_fall >= Fall(SecondR, SecondS) ? R : SecondR;
  Bottom = Top == SecondR || signal[SecondS] < signal[S] - 0.4 * first_fall ? SecondS : S;
}

}  // namespace ecg::wave_search
