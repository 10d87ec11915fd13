// Corrections for complexes close to another wave: slow descents at either end, a hump or a small wave in front, and
// small complexes of which the walks saw only the downstroke.

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/wave_search/search_phases.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

bool IsQNearerToEndLevel(const WaveSearchState& qrs) {
  return std::abs(qrs.Fall(qrs.Q, qrs.RightPos)) < std::abs(qrs.LevelStep());
}

/// The supposed Q limb comes down from above the R peak, soon after the previous beat: it is the end of a T wave.
bool BeginsOnPreviousT(const WaveSearchState& qrs) {
  const bool is_early = qrs.Onset - qrs.left_limit < (TrackedQt > Dur400 ? Dur275 : Dur250);
  return qrs.Q > qrs.Onset && qrs.Top - qrs.Onset > Dur50 && is_early && !qrs.mode.fixed_left_limit &&
         qrs.Height(qrs.Top) < 0 && IsQNearerToEndLevel(qrs);
}

/// Looks back as far as a P wave would begin whose fall was taken for the Q limb: does the signal rise to the onset as
/// it would then?
bool LookBackForPWave(const WaveSearchState& qrs) {
  const PReference& sinus = PReferenceTable[kSinusP];
  const int limit = std::min(Dur20 + RoundHalfEven(0.5 * (qrs.Onset + qrs.Q)) - sinus.RefPQ, qrs.Onset - Dur100);
  int dip = 0;
  int rise = 0;
  for (int position = qrs.Onset - 1; position > limit; --position) {
    dip = std::max(dip, qrs.Depth(position));
    rise = std::max(rise, qrs.Height(position));
  }
  SearchBegin = limit;

  const int p_height = sinus.RefPositive[qrs.lead];
  const int q_depth = qrs.Depth(qrs.Q);
  const bool rises_like_p = p_height > 5 && 2 * dip > p_height && dip < 2 * p_height && dip > 0.4 * q_depth;
  const bool is_near_top = (p_height > 5 && rise < 0.7 * p_height) || rise < 0.6 * q_depth;
  return (rises_like_p || dip > 0.6 * q_depth) && is_near_top;
}

/// Walks SearchBegin up the Q limb and returns the position with the best score above 0, if any.
int FindOnQLimb(const WaveSearchState& qrs, int (*score_of)(SignalAround)) {
  int found = kNoPosition;
  int best = 0;
  int position = qrs.Q - Dur20;
  for (; position > qrs.Onset + Dur20; --position) {
    const int score = score_of(qrs.Around(position));
    if (score > best) {
      best = score;
      found = position;
    }
  }
  SearchBegin = position;
  return found;
}

int Steepening(SignalAround at) {
  const int after = -at[Dur20];
  const int before = at[-Dur20];
  const int earlier = at[-Dur40] - at[-Dur20];
  const bool is_uneven = before < 0.8 * earlier || earlier < 0.8 * before;
  return before < 0.7 * after || (before < 0.8 * after && is_uneven) ? after - before : 0;
}

int Flattening(SignalAround at) {
  const int after = -at[Dur20];
  const int before = at[-Dur20];
  return after < 0.7 * before ? before - after : 0;
}

/// The foot of the rise that leads to a position. The walk passes ripples of up to `ripple` samples.
int FindFoot(WindowLead signal, int position, int limit, int ripple) {
  for (; position > limit; --position) {
    const SignalAround at(signal, position);
    bool goes_down = at[-1] < 0 || at[-2] < 0;
    for (int back = 3; back <= ripple && !goes_down; ++back) goes_down = at[-back] < 0 && at[-back - 1] < -1;
    if (!goes_down) break;
  }
  return position;
}

/// The supposed Q limb is the far side of a hump.
bool BeginsOnHump(const WaveSearchState& qrs) {
  if (qrs.Q < qrs.Onset + Dur15 || qrs.Top - qrs.Onset <= Dur50) return false;
  if (qrs.LevelStep() <= 5 || !IsQNearerToEndLevel(qrs)) return false;
  const int foot = FindFoot(qrs.signal, qrs.Onset - 2, qrs.Onset - Dur100, 3);
  const int rise_time = qrs.Onset - foot;
  const bool is_mere_drift = rise_time >= Dur100 - 1 && rise_time >= 3 * (qrs.Q - qrs.Onset);
  return 2 * qrs.Depth(foot) > qrs.Depth(qrs.Q) && !is_mere_drift;
}

/// The end of the steepest rise of 20 ms before the onset, if it can be an upstroke of this complex.
int FindEarlierRise(const WaveSearchState& qrs) {
  const int first = std::max(qrs.Top - Dur110, qrs.left_limit + Dur20);
  int rise_end = kNoPosition;
  int steepest = 8;
  for (int position = std::min(qrs.Top - 10, qrs.Onset - 2); position >= first; --position) {
    const int rise = qrs.Rise(position - Dur20, position);
    if (rise > steepest) {
      steepest = rise;
      rise_end = position;
    }
  }
  return qrs.RightPos - rise_end < Dur150 ? rise_end : kNoPosition;
}

}  // namespace

Phase WaveSearch::CorrectSlowDescents() {
  if (BeginsOnPreviousT(*this)) MoveOnsetToQ();
  if (EndAtKneeOfLastDescent()) return Phase::kCompleteWalk;
  if (Q - Onset >= Dur50) ShortenGentleQ();
  return Phase::kDropPrecedingWave;
}

/// A long last descent that peters out has run on into the ST segment. Returns whether the end was moved.
bool WaveSearch::EndAtKneeOfLastDescent() {
  const int peak = SecondR > R ? SecondR : R;
  int& trough = SecondR > R ? SecondS : S;
  if (trough - peak <= Dur90) return false;
  const bool has_upstroke = Rise(trough, RightPos) >= 20 && RightPos - trough <= Dur90;
  if (has_upstroke || 2 * Fall(trough - Dur20, trough) >= Fall(peak, peak + Dur20)) return false;

  int knee = kNoPosition;
  int sharpest = 0;
  for (int position = trough - Dur20; position >= peak + Dur20 && 2 * Height(position) < Height(peak); --position) {
    const int bend = Fall(position - Dur20, position) - Fall(position, position + Dur20);
    if (bend > sharpest) {
      sharpest = bend;
      knee = position;
    }
  }
  if (!IsPosition(knee) || std::abs(Height(knee)) >= std::abs(Height(trough))) return false;
  trough = RightPos = knee;
  Bottom = std::min(Bottom, knee);
  return true;
}

/// A long gentle Q limb may be the fall of the P wave: only a steep end of it belongs to the QRS.
void WaveSearch::ShortenGentleQ() {
  const float slope = SlopePerSample(Depth(Q), Q - Onset);
  if (slope >= 4.0F) return;
  const bool follows_p = LookBackForPWave(*this);
  if (!follows_p && slope >= 1.3 && RightPos - Onset <= widest_form_qrs + Dur20) return;

  if (SlopePerSample(Fall(Q - Dur20, Q), Dur20) > slope) {
    const int steep_start = FindOnQLimb(*this, Steepening);
    if (!IsPosition(steep_start)) return;
    if (SlopePerSample(Depth(steep_start), steep_start - Onset) < (follows_p ? 3.0 : 1.6)) Onset = steep_start;
  } else {
    const int steep_end = FindOnQLimb(*this, Flattening);
    if (!IsPosition(steep_end)) return;
    if (SlopePerSample(Fall(steep_end, Q), Q - steep_end) < (follows_p && LevelStep() > 5 ? 2.0 : 1.5)) MoveOnsetToQ();
  }
}

Phase WaveSearch::DropPrecedingWave() {
  if (BeginsOnHump(*this)) MoveOnsetToQ();
  return IsFirstPairSeparate() ? BeginWithSecondPair() : Phase::kRebuildSmallComplex;
}

/// The first pair is as low and as long as a P wave, and the rest is wide enough for a QRS.
bool WaveSearch::IsFirstPairSeparate() const {
  if (SecondR <= R || R <= Onset || S - Onset <= Dur40 || RightPos - S < Dur60) return false;
  int foot = Q > Onset ? Q : Onset;
  if (LevelStep() > 0 && 2 * (S - R) > R - Onset) foot = FindFoot(signal, foot, Onset - Dur75, 4);

  const int rise = Rise(foot, R);
  const int fall = Fall(R, S);
  // At a fast rate P rides on the T wave, which hides one of its sides.
  const bool is_lopsided = rise <= 0.2 * fall || fall <= 0.2 * rise;
  if (is_lopsided && ReferenceRR >= Dur350) return false;
  const bool is_long = S - foot > Dur60 && S - foot > 0.8 * (RightPos - SecondR);
  const bool is_low = rise < 0.35 * MainSwing && rise < 50 && fall < 0.35 * MainSwing && fall < 60;
  return is_long && is_low;
}

/// A complex that is hardly more than a step down lacks an upstroke, which lies before it or behind it.
Phase WaveSearch::RebuildSmallComplex() {
  MeasureQrsAmplitudes();
  const int last_rise = Rise(Bottom, RightPos);
  const int upstrokes = PeakHeight + last_rise;
  const bool is_mainly_step = upstrokes < Fall(LeftPos, RightPos);

  const bool lacks_rise = LevelStep() > (upstrokes < 15 || ComplexWidth < Dur60 || is_mainly_step ? 10 : 15);
  if (lacks_rise && MainSwing < 100 && SearchPassCount < 2 && Top - Dur110 - Dur20 > left_limit) {
    const int rise_end = FindEarlierRise(*this);
    if (IsPosition(rise_end)) {
      BeginAtEarlierRise(rise_end);
      return Phase::kCompleteWalk;
    }
  }
  return PeakHeight < 10 && last_rise < 10 && is_mainly_step ? StretchToFormWidth() : Phase::kCheckLevelStep;
}

void WaveSearch::BeginAtEarlierRise(int rise_end) {
  ++SearchPassCount;
  WaveSearchResult.Grade = kGoodLead;
  if (R == Top) {
    int peak = LeftPos;
    for (int position = rise_end; position <= LeftPos - Dur20; ++position) {
      if (Rise(peak, position) > 0) peak = position;
    }
    if (peak < LeftPos) {
      R = peak;
      S = LeftPos;
      SecondR = Top;
      SecondS = Bottom;
    }
  }
  const int first = std::max(Top - Dur120, left_limit + Dur20);
  int foot = rise_end - 2;
  while (foot >= first && (Rise(foot - 1, foot) >= 2 || Rise(foot - 2, foot) >= 3)) --foot;
  LeftPos = Onset = foot;
}

/// In a lead with small complexes the upstroke can be too slow for the walks. If it is there, it shows once the complex
/// is given the width of its form.
Phase WaveSearch::StretchToFormWidth() {
  const int onset = SearchEnd - form_qrs - 2;
  const int end = Onset + form_qrs + 2;
  if (SearchPassCount >= 2 || onset < left_limit || form_amplitudes[kSwingElement] >= 100) return Reject();

  const double least_rise = 0.65 * MainSwing;
  if (onset < Onset && Onset - onset < Dur75 && Rise(onset, Top) > least_rise && SearchBegin >= left_limit) {
    LeftPos = Onset = onset;
  } else if (Bottom < end && Rise(Bottom, end) > least_rise) {
    RightPos = end;
  } else {
    return Reject();
  }
  ++SearchPassCount;
  WaveSearchResult.Grade = kGoodLead;
  return Phase::kCompleteWalk;
}

}  // namespace ecg::wave_search
