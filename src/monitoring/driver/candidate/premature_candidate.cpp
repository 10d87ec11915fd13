/*
 * Decides whether an early complex 0 is kept as a beat or dropped as a T wave, P wave or noise.
 * ScreenPrematureCandidate first lets through what keeps the rhythm, is not early enough or
 * matches well. The rest is measured into SmallLeadScore and pass.t_wave_excess, and
 * IsFalsePrematureCandidate weighs these against timing and form matches, where the first test
 * that applies settles the verdict. The helpers take no complex as argument but read the window,
 * CurrentQt, ReferenceRR and ComplexScoreMargins, so these have to belong to the present candidate
 * before the stage runs.
 */
#include "monitoring/driver/candidate/premature_candidate.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/driver/candidate/candidate_terms.h"
#include "monitoring/driver/lead_smallness.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_matching.h"
#include "recording/lead_limits.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

// RematchCandidate fills these margins from the best match of each complex before it passes
// control to the screening.
int CandidateMargin() { return ComplexScoreMargins[kNewComplex]; }
int LatestMargin() { return ComplexScoreMargins[kLatestComplex]; }

/// From the onset of complex 1 to the end of the candidate: its QT, if the candidate is its T wave.
int QtThroughCandidate() { return NewComplex().QrsEnd - LatestComplex().Onset; }

bool HasNoClearMainForm(const QrsComplex& complex) {
  return PrefersNoMainForm(complex) || complex.MatchStatus == kEitherMainFormMatch;
}

// ---- Which candidates are screened

bool LiesWhereTWaveIs() {
  const QrsComplex& candidate = NewComplex();
  const int behind_qrs = candidate.QrsEnd - LatestComplex().QrsEnd;
  // Between Dur350 and Dur400 of RR the distance from QRS end to QRS end may come up to Dur20
  // short of CurrentQt and still count; from Dur400 on it must be Dur50 short.
  return candidate.RR < Dur350 || behind_qrs < CurrentQt - Dur50 ||
         (candidate.RR < Dur400 && behind_qrs < CurrentQt - Dur20);
}

bool MatchesPoorly() {
  const QrsComplex& candidate = NewComplex();
  const int similarity = candidate.BestMatch().Similarity;
  // Without a positive similarity there is no match to weigh, so the candidate goes on to be
  // measured.
  if (similarity <= 0) return true;

  const bool very_unlike = CandidateMargin() < -MatchLimit580;
  // A candidate that resembles a T wave has to beat complex 1 by more than MatchLimit145;
  // otherwise any lead over it is enough.
  const bool no_better_than_latest =
      CandidateMargin() <= LatestMargin() ||
      (candidate.TWaveLikeness >= kWeakTWaveMatch && CandidateMargin() <= LatestMargin() + MatchLimit145);
  if (HasNoClearMainForm(candidate) && (very_unlike || (similarity < MatchLimit580 && no_better_than_latest))) {
    return true;
  }
  return candidate.MatchStatus == kNoFormMatch && CandidateMargin() < ScaledLimit400 && candidate.TWaveLikeness > 0 &&
         IsWideWaveBehindLatest();
}

// ---- What is measured

/// A long and gentle phase behind the candidate speaks for a T wave of its own, a short or steep one against it.
int TWaveExcessOfLead(int lead) {
  const QrsComplex& candidate = NewComplex();
  if (candidate.LeadCodes[lead] <= kUsableLead) return 0;

  int excess = 0;
  for (const int phase : {kFirstTElement, kSecondTElement}) {
    const int amplitude = std::abs(candidate.SetA[lead][phase]);
    const int duration = candidate.SetC[lead][phase];
    // A phase of duration 30, if that is above Dur80, has its limit at 6 * 30 = 180: amplitude 100
    // adds 100, amplitude 200 subtracts 200. At exactly Dur80 a phase can subtract but not add.
    if (duration < Dur80 || amplitude > 6 * duration) excess -= amplitude;
    if (duration > Dur80 && amplitude < 6 * duration) excess += amplitude;
  }
  // With flutter there is always a wave behind the candidate.
  return AtrialTrainsAreFrequent() ? std::max(excess - CurrentPReference().RefSwing[lead], 0) : excess;
}

// ---- What speaks for the candidate

bool IsClearOfTWave() {
  const QrsComplex& candidate = NewComplex();
  const QrsComplex& latest = LatestComplex();
  const bool late_t_wave = latest.MatchStatus == kFurtherFormMatch || CurrentQt > Dur350 + Dur25;
  // The second limit grows with the QRS of complex 1: one that is 10 samples wider than Dur150
  // demands an RR of at least Dur350 + 10.
  const bool close = candidate.RR < Dur350 || candidate.RR < latest.Measures[kQrsMeasure] - Dur150 + Dur350 ||
                     (candidate.RR < Dur400 && late_t_wave);
  return !close && candidate.QrsEnd >= latest.QrsEnd + CurrentQt - Dur50;
}

bool IsOutsideQt() {
  const QrsComplex& candidate = NewComplex();
  // The measured QT of complex 1 can only lengthen the limit here, never shorten it below
  // CurrentQt.
  const int longer_qt = std::max<int>(CurrentQt, LatestComplex().Measures[kQtMeasure]);
  if (candidate.RR < longer_qt - Dur25) return false;
  return candidate.RR >= CurrentQt + Dur50 || !IsWeakNearlyEverywhere(candidate);
}

/// Complex 1 came early itself and has no form, while the candidate could be a QRS: rather complex 1 is the false one.
bool LatestIsMoreSuspect() {
  const QrsComplex& candidate = NewComplex();
  const QrsComplex& latest = LatestComplex();
  // The longest of three earlier intervals is the yardstick, so one short interval among them
  // doesn't hide that complex 1 came early. With ReferenceRR 200 and a longest interval of 190, an
  // RR of 170 is early, as it lies below both 180 and 171.
  const int longest_before = std::max<int>({CurrentComplex().RR, PreviousComplex().RR, SecondPreviousComplex().RR});
  const bool came_early = latest.RR <= 0.9 * ReferenceRR && latest.RR <= 0.9 * longest_before;
  // An early pair vouches for complex 1 even when no form matches it.
  const bool formless = latest.MatchStatus == kNoFormMatch && latest.EarlyPairFlag != 1;
  const bool like_qrs = candidate.Measures[kQrsMeasure] <= Dur175 && SmallLeadScore < WeakLeadScoreLimit;
  const bool no_t_wave = QtThroughCandidate() >= CurrentQt + Dur100 || candidate.TWaveLikeness != kClearTWaveMatch;
  return came_early && formless && like_qrs && no_t_wave;
}

bool IsPaced() {
  return PacemakerFlag != 0 && HasVentricularSpike(NewComplex()) &&
         NewComplex().PCandidateDistance[kVentricularSpike] > -PacingIntervalMin;
}

// ---- What speaks against it

bool IsTooSmall(int t_wave_excess) {
  const QrsComplex& candidate = NewComplex();
  if (!HasNoClearMainForm(candidate) || SmallLeadScore <= 1.0) return false;
  // From half a point above the limit the score decides alone; between the limit and there, the
  // match must be very bad and the T wave excess small as well.
  if (SmallLeadScore >= WeakLeadScoreLimit + 0.5) return true;

  // Each dropped lead lowers the similarity limit by 40, so two of them lower it by 80.
  const bool utterly_unlike =
      candidate.BestMatch().Similarity < MatchLimit58 + MatchLimit29 - 40 * candidate.DroppedLeadCount &&
      CandidateMargin() < -ScaledLimit640;
  return SmallLeadScore >= WeakLeadScoreLimit && utterly_unlike && t_wave_excess < MatchLimit29;
}

bool IsSmallAndWorseThanLatest() {
  const QrsComplex& candidate = NewComplex();
  const bool very_early = candidate.RR < Dur350 && candidate.RR < ReferenceRR - Dur250;
  const bool doubtful = SmallLeadScore > ClassQuorum || candidate.TWaveLikeness == kClearTWaveMatch;
  const bool small = SmallLeadScore > 1.0 && (SmallLeadScore >= WeakLeadScoreLimit || (doubtful && very_early));
  if (!small || candidate.MatchStatus != kNoFormMatch) return false;
  // Complex 1 has a form and the candidate has none: no closer comparison is needed. Below, both
  // are without a form and their margins have to decide.
  if (LatestComplex().MatchStatus != kNoFormMatch) return true;

  if (SimilarityGap() >= -MatchLimit145) return false;
  // With margins of 300 for complex 1 and -100 for the candidate the lag is 400. The worse complex
  // 1 fits itself, the larger the lag has to be.
  const int lag = LatestMargin() - CandidateMargin();
  if (LatestMargin() > 0 && lag > MatchLimit145) return true;
  return LatestMargin() > -MatchScoreMargin && lag > MatchLimit580 && CandidateMargin() < -MatchLimit290;
}

bool IsTWaveOfLatest(int t_wave_excess) {
  const int status = LatestComplex().MatchStatus;
  const bool after_extrasystole = status > kCurrentFormMatch || status == kFurtherOverOtherMatch;
  // Ending this late, the candidate can't be the T wave of complex 1, whatever its shape. Behind a
  // complex of another form the T wave is granted more time.
  if (QtThroughCandidate() >= CurrentQt + (after_extrasystole ? Dur200 : Dur125)) return false;

  const int likeness = NewComplex().TWaveLikeness;
  // The clearer the likeness to a T wave, the more excess it takes to outweigh it.
  return (likeness == kClearTWaveMatch && t_wave_excess < MatchLimit232) ||
         (likeness == kWeakTWaveMatch && t_wave_excess < MatchLimit145);
}

bool IsSlow(const MonophasicWave& wave, int lead) {
  // The T wave of a wide complex points away from its QRS.
  const int opposite_deflection = LatestComplex().SetA[lead][wave.upward ? kBottomElement : kTopElement];
  // With an opposite deflection of 120, a wave of amplitude 50 is below the limit of 60 and may
  // count as discordant, provided it is also long and not too steep.
  const bool discordant_t_wave =
      wave.steepness < 7.0 && wave.duration > Dur125 && wave.amplitude < 0.5F * opposite_deflection;
  const bool long_and_gentle = wave.steepness < 2.6 && wave.duration > Dur150;
  return wave.steepness < 2.0 || long_and_gentle || discordant_t_wave;
}

/// At least half of the leads that show the candidate as a single wave show a slow one.
bool IsSlowWave() {
  const QrsComplex& candidate = NewComplex();
  const int width = candidate.Measures[kQrsMeasure];
  const bool much_wider = width > Dur175 && width > 1.25F * LatestComplex().Measures[kQrsMeasure];
  // At or beyond CurrentQt only a candidate much wider than complex 1 is still examined, and only
  // if it ends less than Dur200 after the QT.
  if (candidate.RR >= CurrentQt && !(QtThroughCandidate() < CurrentQt + Dur200 && much_wider)) return false;

  int judged = 0;
  int slow = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (candidate.LeadCodes[lead] <= kUsableLead || candidate.SetC[lead][kSwingElement] <= 0) continue;
    if (const auto wave = FindMonophasicWave(candidate, lead)) {
      ++judged;
      if (IsSlow(*wave, lead)) ++slow;
    }
  }
  // Two slow leads of four are enough, one of three is not. Without slow > 0 a candidate with no
  // judged lead would pass as slow, since 0 >= 0.
  return slow > 0 && 2 * slow >= judged;
}

/// The candidate doesn't stand out from what goes on between the beats anyway.
bool IsInterbeatActivity() {
  const QrsComplex& candidate = NewComplex();
  const QrsComplex& latest = LatestComplex();
  const bool deep_in_qt = candidate.RR < 0.7 * CurrentQt;
  if (!deep_in_qt && (candidate.RR >= CurrentQt - Dur40 || candidate.WeakLeadCount <= LeadQuorumMin)) return false;

  const int active = CountLeadsWhere([&](int lead) {
    const int code = candidate.LeadCodes[lead];
    const int size = Swing(candidate, lead);
    // Deep in the QT a very good lead is examined too, if its code was still higher in complex 1.
    const bool examined = code < kVeryGoodLead || (deep_in_qt && latest.LeadCodes[lead] > code);
    return examined && (1.5F * size < Swing(latest, lead) || IsRestlessNear(candidate, lead) ||
                        candidate.ComplexNoiseMaxNear[lead] > 0.6 * size);
  });
  // Short of all leads, a majority counts only without a pacemaker and behind a complex 1 that has
  // a form.
  return active >= LeadCount || (active > LeadQuorum && PacemakerFlag == 0 && latest.MatchStatus != kNoFormMatch);
}

}  // namespace

float SmallLeadScoreOfCandidate() { return LowestScoreOverForms(SmallnessOfCandidate); }

int TWaveExcessOfCandidate() {
  // What ends later than any QT is no T wave of the candidate.
  if (NewComplex().TEnd - NewComplex().Onset >= CurrentQt + Dur50) return 0;
  // The sum can be negative, as short or steep phases subtract; while atrial trains are frequent
  // each lead is held at 0 or above.
  return SumOverLeads(TWaveExcessOfLead);
}

// The order carries the verdict: smallness is asked before anything that speaks for the candidate,
// and a point in its favour ends the matter before the T wave tests. SmallLeadScore must already
// be set.
bool IsFalsePrematureCandidate(int t_wave_excess) {
  if (IsTooSmall(t_wave_excess)) return true;
  const bool late_enough = NewComplex().RR >= ReferenceRR - Dur150;
  if (late_enough || IsClearOfTWave() || IsOutsideQt() || LatestIsMoreSuspect() || IsPaced()) return false;
  if (IsSmallAndWorseThanLatest() || IsTWaveOfLatest(t_wave_excess)) return true;
  // A match with a further form protects only against the two tests below, not against those
  // above.
  if (NewComplex().MatchStatus == kFurtherFormMatch) return false;
  return IsSlowWave() || IsInterbeatActivity();
}

Stage ScreenPrematureCandidate(Pass& pass) {
  if (CandidateKeepsTheRhythm()) return Stage::kReviewLatestComplex;
  // This has to come before MatchesPoorly, which judges by the match as it then stands.
  if (LiesWhereTWaveIs()) MatchBySignal();
  // With ReferenceRR 200 the limit is 164: an RR of 165 passes unscreened, one of 160 passes only
  // if it matches well enough.
  if (NewComplex().RR >= 0.82 * ReferenceRR || !MatchesPoorly()) return Stage::kReviewLatestComplex;

  SmallLeadScore = SmallLeadScoreOfCandidate();
  pass.t_wave_excess = TWaveExcessOfCandidate();
  return IsFalsePrematureCandidate(pass.t_wave_excess) ? Stage::kDropCandidate : Stage::kReviewLatestComplex;
}

}  // namespace ecg::driver
