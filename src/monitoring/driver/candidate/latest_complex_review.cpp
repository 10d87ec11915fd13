// The candidate is beyond suspicion. When complex 1 only splits what would be one interval of the rhythm, and is small,
// slow or poorly shown, it is the false one.

#include <algorithm>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/driver/candidate/candidate_terms.h"
#include "monitoring/driver/lead_smallness.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/pacing/paced_beats.h"
#include "recording/lead_limits.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

int ShorterIntervalAtLatest() { return std::min<int>(NewComplex().RR, LatestComplex().RR); }

bool SpanLiesBetween(double low, double high) {
  return low * ReferenceRR < SpanAroundLatest() && SpanAroundLatest() < high * ReferenceRR;
}

// ---- A complex without a form in a place where no beat is due

/// Without complex 1 the intervals make sense: one cycle, a compensatory pause, or two cycles.
bool RhythmNeedsNoLatest() {
  const int span = SpanAroundLatest();
  const int after = NewComplex().RR;
  const int earlier = CurrentComplex().RR;
  const int earliest = PreviousComplex().RR;

  const bool one_interval =
      span < 1.1 * ReferenceRR || (span < 1.25F * ReferenceRR && ShorterIntervalAtLatest() < Dur400);
  const bool ends_compensatory_pause =
      earlier < 0.8 * ReferenceRR && LatestComplex().RR > 1.1 * ReferenceRR && after < Dur400;
  const bool was_steady = earlier > 0.9 * earliest && earliest > 0.9 * earlier;
  const bool one_recent_interval = LeadCount == 1 && span < 0.55 * (earlier + earliest) && was_steady;
  const bool late_in_double_interval = SpanLiesBetween(1.9, 2.1) && after < 0.6 * ReferenceRR;
  return one_interval || ends_compensatory_pause || one_recent_interval || late_in_double_interval;
}

bool LatestIsStray() {
  const QrsComplex& latest = LatestComplex();
  return latest.MatchStatus == kNoFormMatch && latest.EarlyPairFlag == 0 && NewComplex().EarlyPairFlag == 0 &&
         RhythmNeedsNoLatest();
}

bool LatestIsSmall(float score) {
  return (score >= WeakLeadScoreLimit + 0.5 && score > 1.0) || (score == 1.0 && LeadCount == 1);
}

bool IsTWaveOfBeatBefore(int t_wave_excess) {
  const QrsComplex& latest = LatestComplex();
  const bool like_t_wave = latest.TWaveLikeness == kClearTWaveMatch ||
                           (latest.TWaveLikeness == kWeakTWaveMatch && t_wave_excess < MatchLimit145);
  return like_t_wave && latest.QrsEnd - CurrentComplex().Onset < CurrentQt + Dur125 && NewComplex().RR < Dur400;
}

/// With no other lead to ask: complex 1 lies within a QT of one of its neighbours, or is a slow wave.
bool LatestIsFalseInSingleLead() {
  if (LeadCount != 1 || NewComplex().MatchStatus == kNoFormMatch) return false;
  if (ShorterIntervalAtLatest() < TrackedQt - Dur20) return true;
  const auto wave = FindMonophasicWave(LatestComplex(), 1);
  return wave && (LatestComplex().SetC[1][kSwingElement] <= 0 || wave->steepness < 3.0);
}

// ---- The weaker one of a pair

bool CandidateStartsWithStimulus() {
  const int distance = NewComplex().PCandidateDistance[kVentricularSpike];
  return PacemakerFlag != 0 && distance != 0 && distance > -10 && distance < PacingIntervalMin;
}

/// The more leads show complex 1 poorly, the longer the two intervals together may be.
bool PairIsOneBeat() {
  const int span = SpanAroundLatest();
  const int weak_leads = LatestComplex().WeakLeadCount;
  if (SpanLiesBetween(0.9, 1.1) || (SpanLiesBetween(0.8, 1.2) && ShorterIntervalAtLatest() < Dur400)) return true;

  const bool after_steady_beat = CurrentComplex().RR > 0.8 * ReferenceRR;
  if (weak_leads > LeadQuorumMin && span < 1.25F * ReferenceRR && after_steady_beat &&
      ShorterIntervalAtLatest() < Dur450) {
    return true;
  }
  if (weak_leads > LeadQuorum && span < 1.4 * ReferenceRR) return true;
  return NewComplex().RR < Dur300 && NewComplex().RR < ReferenceRR - Dur150;
}

bool IsWeakInLatest(int lead) {
  const int code = LatestComplex().LeadCodes[lead];
  const int size = Swing(LatestComplex(), lead);
  const int usual = Swing(PresentForm(), lead);
  const bool small = size < 0.6 * usual && size < 90 && (code < kVeryGoodLead || size < 70);
  if (code < kGoodLead || small) return true;

  // A fast heart leaves less room for a beat in between: it takes less to doubt one.
  if (ReferenceRR >= Dur700) return false;
  const bool huge = size > 600 && 3 * size > usual && ReferenceRR < Dur550;
  return code < kVeryGoodLead || (1.7 * size < usual && size < 90) || huge;
}

/// Tells whether the stimulus of complex 1 is a ventricular one, and not the atrial one of the candidate.
bool LatestIsPacedBeat() {
  const QrsComplex& latest = LatestComplex();
  const int distance = latest.PCandidateDistance[kVentricularSpike];
  if (distance == 0 || distance < -PacingIntervalMin) return false;
  return distance + NewComplex().RR > PacingIntervalMax ||
         NewComplex().Measures[kQrsMeasure] >= latest.Measures[kQrsMeasure] ||
         latest.PTemplateChoice[kVentricularSpike] == kVentricularSpike;
}

bool IsWeakerOneOfPair() {
  const bool candidate_is_beat = NewComplex().MatchStatus != kNoFormMatch ||
                                 (CandidateStartsWithStimulus() && ComplexScoreMargins[kNewComplex] > -MatchLimit145);
  if (LatestComplex().MatchStatus != kNoFormMatch || !candidate_is_beat || !PairIsOneBeat()) return false;

  const int weak_leads = CountLeadsWhere(IsWeakInLatest);
  const int margin = ComplexScoreMargins[kLatestComplex];
  if (PacemakerFlag == 0) return weak_leads > LeadQuorum && margin < -MatchScoreMargin;
  return !LatestIsPacedBeat() && CandidateStartsWithStimulus() && (weak_leads >= LeadQuorum || SmallLeadScore >= 1.0) &&
         margin < -MatchLimit290;
}

}  // namespace

Stage ReviewLatestComplex(const Pass& pass) {
  const QrsComplex& latest = LatestComplex();
  if (latest.EarlyPairFlag == 1 && (NewComplex().RR > Dur200 || SwingSlotMode > 0)) return Stage::kTrimSingleLeadOnset;
  if (PacemakerFlag != 0 && PrefersNoMainForm(latest) && IsStimulusArtefact(kLatestComplex)) return Stage::kDropLatest;
  if (CandidateKeepsTheRhythm()) return Stage::kTrimSingleLeadOnset;

  if (LatestIsStray()) {
    SmallLeadScore = SumOverLeads(SmallnessOfLatest);
    if (LatestIsSmall(SmallLeadScore)) return Stage::kDropLatest;
    if (IsTWaveOfBeatBefore(pass.t_wave_excess)) return Stage::kDropLatestUnmerged;
    if (LatestIsFalseInSingleLead()) return Stage::kDropLatest;
  }
  return IsWeakerOneOfPair() ? Stage::kDropLatest : Stage::kChooseBetweenComplexes;
}

}  // namespace ecg::driver
