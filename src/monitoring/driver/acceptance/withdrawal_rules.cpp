#include <algorithm>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/acceptance/lead_vote.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

/// The interval that is left when the beat is withdrawn; and that together with the one before it.
int Span() { return CurrentRR() + NextRR(); }
int SpanWithPrevious() { return Span() + PreviousRR(); }

int ShorterInterval() { return std::min<int>(CurrentRR(), NextRR()); }

/// ReferenceRR and MeanRR differ while the rate changes: a span is only short when it is so for both.
int ShorterUsualInterval() { return std::min<int>(ReferenceRR, MeanRR); }

bool HasAnySpike() { return HasAtrialSpike(CurrentComplex()) || HasVentricularSpike(CurrentComplex()); }

bool IsUnlikeNeighbours() { return CurrentComplex().SameAsPrevious == 0 && LatestComplex().SameAsPrevious == 0; }

/// Neither a neighbour nor a main form backs the beat.
bool IsUnbacked() {
  const QrsComplex& beat = CurrentComplex();
  return beat.EarlyPairFlag == 0 && IsUnlikeNeighbours() && MatchesNoMainForm(beat) &&
         beat.BestMatch().Margin() < MatchLimit145;
}

bool IsSmallNearlyEverywhere(const BeatSize& size) { return size.small_leads >= WeakLeadScoreLimit + 0.5; }
bool IsSmallInMostLeads(const BeatSize& size) { return size.small_leads >= WeakLeadScoreLimit; }
bool IsSmallOrNarrowInMostLeads(const BeatSize& size) {
  return size.narrow_leads + size.small_leads > WeakLeadScoreLimit;
}

/// Tells whether the summed swings are below a limit, and below a share of those of the present form.
bool IsBelow(const BeatSize& size, int limit, double share) {
  return size.swing_sum < limit && size.swing_sum < share * size.form_swing_sum;
}

// ---- A small complex in a place where false ones are common

/// Pauses give the lead searches time to take a P wave for a complex.
bool PausesAreFrequent() { return LongPauseCount > 100; }

bool LiesInCompensatoryPause(const BeatSize& size) {
  const bool after_extrasystole = HasClass(PreviousBeat, kEctopicClasses) && PreviousRR() < 0.85 * ReferenceRR &&
                                  SpanWithPrevious() < 2.7 * ReferenceRR;
  if (!after_extrasystole) return false;

  const bool stranger = IsUnlikeNeighbours() && CurrentComplex().MatchStatus == kNoFormMatch;
  if (Span() < Dur1800 && Span() < 1.7 * ReferenceRR && (Span() < 1.75F * MeanRR || stranger)) return true;
  return size.good_leads <= LeadQuorumMin && Span() < 1.8 * ReferenceRR && Span() < Dur1275;
}

bool LiesInSuspectPlace(const BeatSize& size) {
  if (LiesInCompensatoryPause(size) || IsSqueezedIn()) return true;
  if (!PausesAreFrequent()) return false;
  return (size.good_leads <= LeadQuorum && IsSmallNearlyEverywhere(size)) || IsSmallOrNarrowInMostLeads(size) ||
         (IsSmallInMostLeads(size) && size.swing_sum < ScaledLimit400);
}

bool IsInferiorToNextBeat(const BeatSize& size) {
  return CurrentComplex().BestMatch().Margin() < LatestComplex().BestMatch().Margin() ||
         size.swing_sum < size.form_swing_sum;
}

bool IsTooSmallForItsPlace(const BeatSize& size) {
  const QrsComplex& beat = CurrentComplex();
  if (!size.regular && IsSmallNearlyEverywhere(size)) return true;

  const bool superfluous = (SpanWithPrevious() < 2.1 * ReferenceRR || IsSqueezedIn()) && !HasAnySpike();
  if (superfluous && !size.regular && IsSmallInMostLeads(size)) return true;
  if (superfluous && size.small_leads >= LeadFactor10 && IsBelow(size, ScaledLimit320, 0.25)) return true;

  const bool p_wave_in_pause = PausesAreFrequent() && beat.DroppedLeadCount == 0 && size.good_leads <= LeadQuorum;
  if (p_wave_in_pause && IsSmallInMostLeads(size) && IsBelow(size, ScaledLimit400, 0.4)) return true;

  // With one more sign, a third of the leads are enough.
  if (size.small_leads < ClassQuorum) return false;
  const bool noisy =
      beat.ComplexNoiseTotalWide > ScaledLimit320 || LatestComplex().ComplexNoiseTotalWide > ScaledLimit320;
  const bool within_qt = IsSqueezedIn() || ShorterInterval() < TrackedQt - Dur50;
  const bool like_noise = noisy && IsBelow(size, ScaledLimit480, 0.3);
  const bool like_t_wave = within_qt && size.small_leads > ClassQuorum && IsBelow(size, ScaledLimit640, 0.4);
  const bool like_spike = size.narrow_leads >= LeadQuorum && IsBelow(size, ScaledLimit480, 0.4);
  return like_noise || like_t_wave || like_spike;
}

/// With no other lead to ask: the rhythm has no need of the beat, and it is poorly shown or far lower than the form.
bool IsFalseInSingleLead() {
  const QrsComplex& beat = CurrentComplex();
  const bool splits_interval = Span() < 1.15 * PreviousRR() && Span() < 1.15 * SecondNextRR();
  if (LeadCount != 1 || !IsUnbacked() || !(splits_interval || IsSqueezedIn())) return false;

  const int size = Swing(beat, 1);
  const int usual = Swing(PresentForm(), 1);
  const bool drowns_in_noise = size < 55 && 2 * beat.ComplexNoiseSumWide[1] > size;
  const bool faint = size < 0.5 * usual && (size < 40 || drowns_in_noise);
  const bool dwarfed_by_form = size < 70 && size < 0.3 * usual;
  return beat.LeadCodes[1] < kUsableLead || faint || dwarfed_by_form;
}

// ---- A complex with a short interval on one side

bool HasShortIntervalOutsideRun() {
  return CurrentComplex().EarlyPairFlag == 0 && PreviousComplex().EarlyPairFlag == 0 &&
         ShorterInterval() < 0.9 * ReferenceRR;
}

/// Enough leads are alive to show a beat, and what they show is unlike any form.
bool IsFormlessInWorkingLeads() {
  const QrsComplex& beat = CurrentComplex();
  const bool leads_work =
      LeadCount > 2 && beat.DroppedLeadCount <= LeadQuorumMin && LatestComplex().DroppedLeadCount <= LeadQuorumMin;
  return leads_work && beat.MatchStatus == kNoFormMatch && beat.FormMatches[CurrentForm].Margin() < 0;
}

bool IsFalseWithinOneInterval(const BeatSize& size) {
  const QrsComplex& beat = CurrentComplex();
  const int longer_neighbour = std::max<int>(SecondNextRR(), PreviousRR());
  const bool one_interval =
      Span() < 1.2 * ReferenceRR || (Span() < 1.5 * ReferenceRR && Span() < 1.2 * longer_neighbour);
  if (!one_interval || beat.RR >= Dur1250 || size.good_leads > LeadQuorumMajor || !IsFormlessInWorkingLeads()) {
    return false;
  }

  // It has a stimulus of a kind that the beat before didn't show.
  if (PacemakerFlag > 0 && HasAnySpike()) {
    const int stimulus = HasVentricularSpike(beat) ? kVentricularSpike : kAtrialSpike;
    if (PreviousComplex().PTemplateChoice[stimulus] == 0) return true;
  }
  return IsBelow(size, ScaledLimit400, 0.3) && IsSmallOrNarrowInMostLeads(size);
}

bool IsPoorlyShown(const BeatSize& size) {
  if (size.good_leads <= LeadQuorumMin) return true;
  if (size.good_leads > LeadQuorum || !IsFormlessInWorkingLeads()) return false;

  const int interval = CurrentRR();
  const bool unlike_extrasystole = interval < 1.4 * ReferenceRR && interval < Dur2000 &&
                                   (TimingGrade == kOnTimeGrade || TimingGrade == kWithinQtGrade);
  return unlike_extrasystole || IsSmallNearlyEverywhere(size);
}

/// Tells whether a poorly shown complex with a stimulus is only that: all small, or the atrial stimulus of the next
/// beat.
bool IsMereStimulus(const BeatSize& size) {
  const QrsComplex& beat = CurrentComplex();
  const QrsComplex& next = LatestComplex();
  const bool formless = beat.MatchStatus == kNoFormMatch && beat.FormMatches[CurrentForm].Margin() < ActivityLimit;
  if (HasVentricularSpike(beat) && formless && size.small_leads >= LeadFactor10) return true;

  if (next.MatchStatus == kNoFormMatch) return false;
  if (PreviousComplex().PTemplateChoice[kVentricularSpike] == kAtrialSpike) return true;

  // From its stimulus to that of the next beat, or to its onset when it has none.
  const int delay = next.RR + beat.PCandidateDistance[kVentricularSpike] - next.PCandidateDistance[kVentricularSpike];
  const int usual_delay = PTemplates.PTemplatePosition[HasVentricularSpike(next) ? kDelayBetweenStimuli : kAtrialSpike];
  return usual_delay > 0 && delay < usual_delay + Dur100;
}

bool SplitsIntervalEarly(const BeatSize& size) {
  const int usual = ShorterUsualInterval();
  if (size.regular || ShorterInterval() >= Dur500 || Span() >= 1.25F * usual) return false;

  const int longer_before = std::max<int>(PreviousRR(), SecondPreviousRR());
  const bool within_qt = ShorterInterval() < CurrentQt - Dur50 && ShorterInterval() < 0.65 * usual;
  return Span() < 1.25F * longer_before || Span() < 0.9 * usual || within_qt;
}

/// All leads together show under a tenth of the form, or under 1 mV in a span too short for two beats: the smaller the
/// beat, the longer that span may be. A well matched beat with an interval of the rhythm on one side is spared.
bool IsSmallInSum() {
  const QrsComplex& beat = CurrentComplex();
  const auto on_time = [](int interval) { return interval > 0.9 * ReferenceRR && interval < 1.1 * MeanRR; };
  const bool well_matched =
      beat.FormMatches[CurrentForm].Similarity > MatchLimit580 && beat.ComplexNoiseTotalWide < ScaledLimit800;
  if (well_matched && (on_time(NextRR()) || on_time(beat.RR))) return false;

  const int sum = SumOverLeads([&](int lead) { return Swing(beat, lead); });
  const int form_sum = SumOverLeads([](int lead) { return Swing(PresentForm(), lead); });
  const int usual = ShorterUsualInterval();
  const bool small_for_span =
      (sum < 0.6 * form_sum && Span() < 1.25F * usual) || (sum < 0.3 * form_sum && Span() < 1.5F * usual);
  return (sum < 100 && small_for_span) || sum < 0.1 * form_sum;
}

bool IsSmallInEveryUsableLead() {
  const QrsComplex& beat = CurrentComplex();
  int small = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (beat.LeadCodes[lead] < kUsableLead) continue;
    const LeadElements& amplitudes = beat.SetA[lead];
    const int height = amplitudes[kTopElement] + amplitudes[kBottomElement];
    const int upstroke = amplitudes[kTopElement] + amplitudes[kQElement];
    const int usual = Swing(PresentForm(), lead);
    if (height > 40 || upstroke > 40 || height > 0.5 * usual || (height > 30 && height > 0.3 * usual)) return false;
    ++small;
  }
  return small > RescanQuorum && beat.ComplexNoiseTotalNear < ScaledLimit480;
}

/// Only leads that fail at the neighbouring beats show it, and those that work there don't.
bool IsMissingInReliableLeads() {
  const QrsComplex& beat = CurrentComplex();
  const auto good_neighbours = [](int lead) {
    return (LatestComplex().LeadCodes[lead] >= kGoodLead) + (PreviousComplex().LeadCodes[lead] >= kGoodLead);
  };
  const int showing =
      CountLeadsWhere([&](int lead) { return beat.LeadCodes[lead] >= kUsableLead && good_neighbours(lead) > 0; });
  const int lacking =
      CountLeadsWhere([&](int lead) { return beat.LeadCodes[lead] == kMissingLead && good_neighbours(lead) == 2; });
  return showing == 0 && lacking > LeadQuorum && !HasVentricularSpike(beat);
}

bool IsFalseWithoutStimulus(const BeatSize& size) {
  if (SplitsIntervalEarly(size) || IsSmallInSum()) return true;
  return RecordedLeadCount < kMaxLeads && (IsSmallInEveryUsableLead() || IsMissingInReliableLeads());
}

}  // namespace

Stage ApplyWithdrawalRules(BeatSize size) {
  if (LiesInSuspectPlace(size) && IsUnbacked() && IsInferiorToNextBeat(size)) {
    // For such a beat poor leads count as small ones, in all rules from here on.
    size.small_leads += static_cast<float>(size.poor_leads);
    if (IsTooSmallForItsPlace(size)) return Stage::kWithdrawCurrentBeat;
  }
  if (IsFalseInSingleLead()) return Stage::kWithdrawCurrentBeat;

  if (HasShortIntervalOutsideRun()) {
    if (IsFalseWithinOneInterval(size)) return Stage::kWithdrawCurrentBeat;
    if (IsPoorlyShown(size)) {
      const bool stimulated = PacemakerFlag > 0 && HasAnySpike();
      if (stimulated ? IsMereStimulus(size) : IsFalseWithoutStimulus(size)) return Stage::kWithdrawCurrentBeat;
      if (stimulated) BeatClasses[CurrentBeat] = kArtefactBeat;
    }
  }
  return HasClass(CurrentBeat, kArtefactBeat) ? Stage::kRestoreHiddenComplex : Stage::kMeasureCurrentBeat;
}

}  // namespace ecg::driver
