// Is there a Q wave? SearchBegin climbs the limb that descends into the onset; if that limb belongs to the QRS, its top
// is the onset.

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/wave_search/search_phases.h"
#include "recording/patient_info.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

int UsualQDuration(int lead) { return FormTable[CurrentForm].SetB[lead][kQElement]; }

/// An upright P wave ends so close to the QRS that a long walk would climb into it.
bool HasCloseUprightP(int lead) {
  const PReference& sinus = PReferenceTable[kSinusP];
  const bool is_close = sinus.RefPQ > 0 && sinus.RefPQ < Dur150 && sinus.RefPQ - Dur60 < sinus.RefPDuration;
  return is_close && sinus.RefPositive[lead] > 10 && sinus.RefNegative[lead] < 5;
}

/// A limb that flattens or grows long is followed further only towards the peak that the search began with.
bool MustStopEarly(const WaveSearchState& qrs, int position) {
  if (!IsPosition(qrs.SavedMainPeak) || position < qrs.SavedMainPeak + 2) return true;
  const bool is_nearly_usual_q = qrs.Onset - position > 0.75 * UsualQDuration(qrs.lead) ||
                                 qrs.Height(position) > 0.75 * qrs.form_amplitudes[kQElement];
  return is_nearly_usual_q && HasCloseUprightP(qrs.lead);
}

bool Flattens(const WaveSearchState& qrs, int position) {
  const int length = qrs.Onset - position;
  return length > 1 &&
         SlopePer5Ms(qrs.Fall(position - 2, position), 2) < 0.5F * SlopePer5Ms(qrs.Height(position), length);
}

/// Before a slow rise with a low hump in it, the limb is followed up to the level of that hump, however gently it goes.
int StepToLevelOfHump(const WaveSearchState& qrs, int position) {
  const int hump = qrs.ExcursionPos;
  if (hump <= 0 || qrs.R - qrs.Onset <= Dur50 || qrs.Height(hump) >= 35 || qrs.Rise(position, hump) <= 0) return kStop;
  const SignalAround at = qrs.Around(position);
  if (at[-1] > 0) return 1;
  if (at[-2] > 1) return 2;
  if (at[-Dur20] >= 4) return Dur20;
  return kStop;
}

/// A Q of only a few units shows as a step down from a flat baseline. Returns the top of that step, or the position.
int TopOfFlatLimb(const WaveSearchState& qrs, int position) {
  if (qrs.Height(position) >= 3 || position <= qrs.left_limit + Dur20) return position;
  const int step = qrs.Fall(position - Dur20, position);
  const int step_before = qrs.Fall(position - Dur40, position - Dur20);
  if (!((step >= 3 && step_before <= 1) || (step >= 4 && step_before <= 2))) return position;
  int top = position - Dur20;
  while (qrs.signal[top + 1] == qrs.signal[top]) ++top;
  while (qrs.signal[top - 1] > qrs.signal[top]) --top;
  return top;
}

/// The Q of a wide complex can have a flat bottom, with the steep limb before it. Dur35 also serves as a height: the
/// walk has climbed less than 8 signal units, or 7 with a 200-Hz recorder.
int StepOverWideQ(const WaveSearchState& qrs, int position) {
  if (qrs.widest_form_qrs < Dur120 || qrs.Height(position) >= Dur35 || position <= qrs.left_limit + Dur20) return kStop;
  const SignalAround at = qrs.Around(position);
  for (int back = 3; back <= Dur50; ++back) {
    if (at[-back] - at[2 - back] > 6 || at[-back] - at[3 - back] > 8) return back - 2;
  }
  return kStop;
}

/// The form has a clear Q, the walk has found much less, and the signal does fall from where that Q would begin.
int StepToUsualQ(const WaveSearchState& qrs, int position) {
  const int depth = qrs.form_amplitudes[kQElement];
  const int duration = UsualQDuration(qrs.lead);
  const int length = qrs.Onset - position;
  const bool is_short_of_q = depth > 10 && 2 * qrs.Height(position) < depth && length < 0.6 * duration;
  if (!is_short_of_q || qrs.Onset - duration < qrs.left_limit) return kStop;
  if (SlopePer5Ms(qrs.Height(qrs.Onset - duration), duration) <= 2.0F) return kStop;
  return RoundHalfEven(0.8 * duration) - length;
}

/// Per sample, of the rise from the onset back to the level at which the limb began.
float ReturnSlope(const WaveSearchState& qrs, int limb_top) {
  int position = qrs.Onset + 1;
  while (position < qrs.R && qrs.signal[position] < qrs.signal[limb_top]) ++position;
  return SlopePerSample(qrs.Height(position), position - qrs.Onset);
}

/// How far below a position the signal was in the 100 ms before it.
int DipBefore(SignalAround at) {
  int dip = 0;
  for (int back = 1; back < Dur100; ++back) dip = std::max(dip, -at[-back]);
  return dip;
}

bool FollowsSteepRise(SignalAround at) {
  return at[-Dur20] < -15 || at[-3] < -10 || at[-2] - at[-5] > 10 || at[-2] - at[-Dur20 - 2] > 10;
}

}  // namespace

Phase WaveSearch::WalkUpPrecedingLimb() {
  SearchBegin = LeftPos - 1;
  while (const int step = StepUpLimb(SearchBegin)) SearchBegin = SearchBegin - step;
  return Phase::kJudgePrecedingLimb;
}

/// The step counts from SearchBegin, which a flat limb moves even when the walk then ends.
int WaveSearch::StepUpLimb(int position) {
  if (position <= left_limit + 1) return kStop;
  const SignalAround at = Around(position);
  if (at[-1] > 4) return 1;
  if (at[-2] > 8) return 2;
  if (Flattens(*this, position) && MustStopEarly(*this, position)) return kStop;
  if (!has_pacemaker) {
    if (at[-1] > 1) return 1;
    if (at[-2] > 6) return 2;
  }
  const bool is_far_left = position < Bottom - Dur100 && position < Onset - Dur50;
  if (is_far_left && MustStopEarly(*this, position)) return kStop;

  if (const int length = StrideUpLimb(position)) {
    WalkToExtremum(position, -length, kDownwards);
    return length;
  }
  if (const int step = StepToLevelOfHump(*this, position)) return step;
  SearchBegin = TopOfFlatLimb(*this, position);
  if (const int step = StepOverWideQ(*this, SearchBegin)) return step;
  return StepToUsualQ(*this, SearchBegin);
}

/// Over a notch of the limb.
int WaveSearch::StrideUpLimb(int position) const {
  const SignalAround at = Around(position);
  // Between two distances back the limb is steep again, and it comes from clearly above the present level.
  const auto resumes = [&](int from, int to) { return at[-to] > at[-from] + 8 && at[-to] > 8; };
  if (resumes(1, 3)) return 3;
  if (resumes(2, 4)) return 4;
  if (Recorder250Hz > 0 && resumes(2, 5)) return 5;
  const bool is_at_window_start = !IsPosition(SavedMainPeak) && position < kFirstWindowPosition + Dur40;
  if (!is_at_window_start && (at[-Dur40] > at[-Dur20] + 10 || at[-Dur40] > 15)) return 5;
  return kStop;
}

Phase WaveSearch::JudgePrecedingLimb() {
  const int limb_top = SearchBegin;
  const int width = Onset - limb_top;
  const int height = Height(limb_top);
  if (std::abs(height) > kArtefactSwing) return RejectArtefact();
  if ((width < 2 && height < 10) || width > Dur75) return Phase::kCompleteLeftSide;
  const float slope = SlopePer5Ms(height, width);
  if (slope < 2.5F && ReturnSlope(*this, limb_top) < 2.5F) return Phase::kCompleteLeftSide;
  // A limb that begins on a peak is the end of an earlier wave.
  const int dip = DipBefore(Around(limb_top));
  if (2 * dip > height) return Phase::kCompleteLeftSide;

  const bool fits_into_qrs = widest_form_qrs >= Dur120 || width <= Dur25 || limb_top >= R - Dur100;
  const bool looks_like_q = dip <= 0.35 * height || slope >= 3.5F;
  if (!fits_into_qrs && !looks_like_q) {
    // The hump that the onset walk went over may be nearer to the level before the limb than the onset is.
    if (ExcursionPos > 0 && std::abs(Fall(limb_top, ExcursionPos)) < std::abs(height)) Onset = ExcursionPos;
    return Phase::kCompleteLeftSide;
  }

  Q = Onset;
  Onset = limb_top;
  const bool may_follow_peak = height > 20 || FollowsSteepRise(Around(limb_top));
  if (!may_follow_peak) return Phase::kCompleteLeftSide;
  LeftPos = limb_top - 2;
  if (CountRestart()) return Phase::kWalkToOnset;
  MoveOnsetToQ();
  WaveSearchResult.Grade = kNoisyLead;
  return Phase::kCompleteLeftSide;
}

}  // namespace ecg::wave_search
