#include "monitoring/driver/acceptance/lead_vote.h"

#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/lead_smallness.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

/// Numbers of leads by what they make of the beat.
struct Votes {
  int matching = 0;
  int poor = 0;
  int small = 0;
  /// Leads that show nothing, or no more than a P wave; half a vote when it is twice as large.
  float p_like = 0;

  float Against() const { return static_cast<float>(poor + small) + p_like; }
};

bool IsPoor(int code) { return code == kNoisyLead || code == kDoubtfulLead; }

/// Tells whether the beat is smaller than a share of the present form, and of the other main form if there is one.
bool IsBelowMainForms(double share, int lead) {
  const int size = Swing(CurrentComplex(), lead);
  const int other = Swing(FormTable[AlternateForm], lead);
  return size < share * Swing(PresentForm(), lead) && (other == 0 || size < share * other);
}

bool LooksLikePWave(int lead) {
  const QrsComplex& beat = CurrentComplex();
  const PReference& p_wave = CurrentPReference();
  const int size = Swing(beat, lead);
  const int upward = beat.SetA[lead][kTopElement] - beat.SetA[lead][kBottomElement];
  const int p_upward = p_wave.RefPositive[lead] - p_wave.RefNegative[lead];
  const bool same_direction = (upward > 0 && p_upward > 0) || (upward < 0 && p_upward < 0);
  const bool atrial = size < 2.5 * p_wave.RefSwing[lead] && (same_direction || AtrialTrainsAreFrequent());
  return (size < 20 || atrial) && IsBelowMainForms(0.4, lead);
}

Votes CollectVotes() {
  const QrsComplex& beat = CurrentComplex();
  Votes votes;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int code = beat.LeadCodes[lead];
    const int size = Swing(beat, lead);
    if (IsPoor(code) || code == kJumpingLead) {
      ++votes.poor;
    } else if (code <= kMissingLead || LooksLikePWave(lead)) {
      votes.p_like += size >= 2 * CurrentPReference().RefSwing[lead] ? 0.5F : 1.0F;
    } else if (beat.BestMatch().LeadSimilarity[lead] > beat.BestMatch().LeadDifference[lead]) {
      ++votes.matching;
    } else if (size < 30 && IsBelowMainForms(0.3, lead)) {
      ++votes.small;
    }
  }
  return votes;
}

/// Poor leads alone withdraw nothing: they may hide a true beat.
bool IsVotedOut(const Votes& votes, bool regular) {
  if (votes.small + votes.p_like <= 0 || votes.Against() < 0.6 * LeadCount) return false;

  const int interval = CurrentRR();
  const bool splits_interval = interval < 0.9 * ReferenceRR && interval + NextRR() < 1.4 * ReferenceRR;
  const bool flutter_wave = AtrialTrainsAreFrequent() && !regular;
  const bool p_wave =
      votes.p_like > 0.7 * LeadCount || (votes.p_like > 0.5F * LeadCount && votes.Against() >= 0.7 * LeadCount);
  return splits_interval || flutter_wave || p_wave;
}

}  // namespace

BeatSize WeighCurrentBeat(int good_leads) {
  const QrsComplex& beat = CurrentComplex();
  BeatSize size{.good_leads = good_leads};
  size.regular =
      LongPauseCount < 100 && FitsIntervalsOf(beat.RR, {kPreviousComplex, kSecondPreviousComplex, kLatestComplex});
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int code = beat.LeadCodes[lead];
    if (code < kMissingLead) continue;
    size.swing_sum += Swing(beat, lead);
    size.form_swing_sum += Swing(PresentForm(), lead);
    if (code > kMissingLead && LeadQrsWidth(beat, lead) < LeadQrsWidth(PresentForm(), lead) - Dur30)
      ++size.narrow_leads;
    if (IsPoor(code)) ++size.poor_leads;
  }
  size.small_leads = LowestScoreOverForms(SmallnessOfCurrentBeat);
  return size;
}

Stage VoteOnCurrentBeat(const Pass& pass) {
  RenewAlternateForm();
  const BeatSize size = WeighCurrentBeat(pass.good_leads);

  // A single lead that matches the beat's best form outweighs all others.
  if (const Votes votes = CollectVotes(); votes.matching == 0) {
    if (IsVotedOut(votes, size.regular)) return Stage::kWithdrawCurrentBeat;
    if (votes.Against() >= 0.9 * LeadCount) BeatClasses[CurrentBeat] = kArtefactBeat;
  }
  return ApplyWithdrawalRules(size);
}

}  // namespace ecg::driver
