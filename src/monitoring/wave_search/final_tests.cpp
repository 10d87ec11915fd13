// The last doubts about size and onset of the complex, then its surroundings and its grade.

#include "monitoring/wave_search/final_tests.h"

#include "monitoring/pacing/pacing_state.h"
#include "monitoring/wave_search/search_phases.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

/// Walks SearchBegin down towards S while `is_shallow` holds for the depth of the next sample. Returns where the fall
/// gathers most speed.
int FindSteepening(const WaveSearchState& qrs, int position, auto is_shallow) {
  const auto steepening = [&qrs](int at) { return qrs.Fall(at, at + 3) - qrs.Fall(at - 3, at); };
  int knee = position;
  while (position < qrs.S - 1 && is_shallow(qrs.Depth(position + 1))) {
    ++position;
    if (steepening(position) > steepening(knee)) knee = position;
  }
  SearchBegin = position;
  return knee;
}

/// What lies before the knee is long or shallow against the steep part behind it.
bool IsMereLeadIn(const WaveSearchState& qrs, int knee) {
  const int slow_time = knee - qrs.R;
  const int steep_time = qrs.S - knee;
  return (ConductionCode == kPreExcitation && slow_time > steep_time) || 2 * slow_time > 3 * steep_time ||
         4 * qrs.Depth(knee) < qrs.Fall(knee, qrs.S);
}

bool HasStimulus(const WaveSearchState& qrs) { return WaveSearchResult.StimulusPosition >= qrs.Onset; }

/// More peaks than so many before the top, or in all; a stimulus may add one. Behind the top it doesn't.
bool HasMorePeaks(const WaveSearchState& qrs, const SidePeaks& peaks, int before, int after, int in_all) {
  const int allowance = HasStimulus(qrs) ? 1 : 0;
  return peaks.PeaksBeforeMain > before + allowance || peaks.PeaksAfterMain > after ||
         peaks.PeaksBeforeMain + peaks.PeaksAfterMain > in_all + allowance;
}

bool IsUnlikeForm(const WaveSearchState& qrs) {
  const float swing = static_cast<float>(qrs.MainSwing);
  const float usual_swing = qrs.form_amplitudes[kSwingElement];
  return swing < 2.0F / 3.0F * usual_swing || swing > 1.5F * usual_swing || qrs.ComplexWidth > 1.3 * qrs.form_qrs ||
         qrs.ComplexWidth < 0.7692307692307692 * qrs.form_qrs;
}

void GradeBySidePeaks(const WaveSearchState& qrs, const SidePeaks& peaks) {
  const bool has_outer_peaks = (peaks.PeaksBeforeOnset > 1 && !HasStimulus(qrs)) || peaks.PeaksAfterQrsEnd > 1;
  if (has_outer_peaks || peaks.LargePeaks >= 4 || peaks.LargeOuterPeaks > 0) WaveSearchResult.Grade = kUsableLead;

  // Among many peaks, a complex must be the usual one and stand out.
  if (HasMorePeaks(qrs, peaks, 2, 3, 4) && (IsUnlikeForm(qrs) || 3 * peaks.LargestSidePeak > qrs.MainSwing)) {
    WaveSearchResult.Grade = kNoisyLead;
  }
  if (peaks.ClusteredPeaks >= (HasStimulus(qrs) ? 4 : 3)) WaveSearchResult.Grade = kNoisyLead;
  if (peaks.LargeOuterPeaks > 1) WaveSearchResult.Grade = kMissingLead;
}

/// Where the scan of the lead goes on. Behind a good complex it skips the T wave; behind another one it must not miss a
/// true complex that the search has swallowed.
int ResumePosition(const WaveSearchState& qrs) {
  if (WaveSearchResult.Grade >= kGoodLead) {
    return IsPosition(qrs.TEnd) && !IsPosition(qrs.EndCap) ? qrs.TEnd : qrs.RightPos;
  }
  const bool is_drawn_out = qrs.RightPos - qrs.Onset > Dur225 && qrs.FirstSwingTrough - qrs.Top > Dur100;
  return qrs.Top > qrs.FirstSwingTrough || is_drawn_out ? qrs.FirstSwingTrough + 2 : qrs.RightPos;
}

}  // namespace

Phase WaveSearch::AcceptComplex() {
  if (!IsPosition(Onset)) return Reject();
  if (MainSwing < 40 && PeakHeight < 18 && Rise(Bottom, RightPos) < 18) {
    if (IsTooSmall()) return Reject();
    WaveSearchResult.Grade = kVeryGoodLead;
  }

  // A slow start in front of a deep late S is a P or T wave: the QRS begins where the fall becomes steep.
  SDepth = Depth(S);
  if (Q >= Onset) return Phase::kConclude;
  const int knee = R > Onset + 2 ? FindKneeBehindSlowR() : FindKneeOfSlowDescent();
  if (!IsPosition(knee) || !IsMereLeadIn(*this, knee)) return Phase::kConclude;
  Onset = R = knee;
  if (Top < knee) Top = knee;
  return Phase::kCompleteWalk;
}

/// A small complex must be more than a step of the baseline or a blip.
bool WaveSearch::IsTooSmall() const {
  const int upstrokes = PeakHeight + Rise(Bottom, RightPos);
  const int step = Fall(LeftPos, RightPos);
  const int width = RightPos - Onset;
  if (mode.relaxed) return 2 * upstrokes < step || upstrokes < 10 || width < Dur40;
  return upstrokes < step || upstrokes < 15 || width < Dur60;
}

int WaveSearch::FindKneeBehindSlowR() const {
  const bool is_fast = ReferenceRR < Dur350;
  const bool is_slow_r = R > Onset + Dur20 && (R >= Onset + Dur40 || is_fast || ConductionCode == kPreExcitation);
  const bool is_late_s = S - Onset > (is_fast ? Dur60 : Dur90) || S - R > Dur80;
  if (!is_slow_r || Height(R) >= 45 || !is_late_s) return kNoPosition;

  int end_of_r = R + 1;
  while (end_of_r < S - 1 && Height(end_of_r + 1) >= -2) ++end_of_r;
  const int knee = FindSteepening(*this, end_of_r, [this](int depth) { return depth < 25 && 4 * depth < SDepth; });

  const float rise = SlopePerSample(Height(R), R - Onset);
  const float fall = SlopePerSample(Fall(R, knee), knee - R);
  const bool is_true_r = rise >= 2.0F || fall >= 2.5F || rise + fall >= 3.0F || knee - Onset <= Dur50;
  return is_true_r ? kNoPosition : knee;
}

int WaveSearch::FindKneeOfSlowDescent() const {
  const bool is_fast = ReferenceRR < Dur450;
  const bool is_late_s =
      S - Onset > (is_fast ? Dur60 : Dur90) && (S - R > Dur100 || is_fast || ConductionCode == kPreExcitation);
  if (R < Onset || RHeight > 4 || !is_late_s) return kNoPosition;
  return FindSteepening(*this, R + 3,
                        [this](int depth) { return (depth < 35 || ReferenceRR < Dur350) && 2 * depth < SDepth; });
}

Phase WaveSearch::Conclude() {
  // A complex with a flaw gets a second pass, built around the largest downstroke that the first one has met.
  const bool began_with_largest = LargestSwingPeak == FirstSwingPeak && LargestSwingTrough == FirstSwingTrough;
  if (WaveSearchResult.Grade < kCleanLead && SearchPassCount == 1 && !began_with_largest) {
    SearchBegin = LargestSwingPeak;
    SearchEnd = LargestSwingTrough;
    SearchPassCount = 2;
    RestartCount = 0;
    SavedMainPeak = kNoPosition;
    return Phase::kFindMainDownstroke;
  }

  FindTWave(*this);
  if (has_pacemaker && PacingChamber != kAtrialPacing) {
    FindPacingSpikes(*this);
    if (HasStimulus(*this)) MeasureQrsAmplitudes();
  }
  FindInitialNotch(*this);

  const bool may_be_two_complexes = SecondR - R > Dur100 && QrsEnd - Onset > Dur225 && !HasStimulus(*this);
  if (may_be_two_complexes) CapGrade(kGoodLead);
  const SidePeaks peaks = CountSidePeaks(*this);
  GradeBySidePeaks(*this, peaks);
  GradeCandidateAgainstForm(*this);
  if (WaveSearchResult.Grade == kMissingLead) return RejectArtefact();
  if (WaveSearchResult.Grade < kUsableLead && HasMorePeaks(*this, peaks, 1, 2, 3)) WaveSearchResult.Grade = kNoisyLead;

  SearchBegin = ResumePosition(*this);
  return Phase::kAssembleResult;
}

}  // namespace ecg::wave_search
