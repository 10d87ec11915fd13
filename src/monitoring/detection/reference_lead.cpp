// The lead that gives the next complex its onset. The best slot at the time when a beat is due is the favourite; the
// best one that comes early or late challenges it.

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/slot_choice.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::detection {
namespace {

// ---- In a train of swings

bool HasChosenSwing(int lead) {
  return LeadWaveSlots[lead].ChosenSlot > 0 && ChosenSlotOf(lead).SlotComponentCount == kSwingLead;
}

int IntervalOf(int lead) { return ChosenSlotOf(lead).Onset() - LatestComplex().Onset; }

/// Tells whether a lead shows a swing before that of the other lead, and yet late enough to be a new one.
bool ShowsEarlierSwing(int lead, int other, double least_share_of_rr) {
  const int interval = IntervalOf(lead);
  return interval < IntervalOf(other) - 20 && interval > Dur175 && interval > least_share_of_rr * LatestComplex().RR;
}

/// The leads swing out of phase, so a change of lead would shift the intervals: only a skipped swing is worth that.
int KeepSwingLead(int reference) {
  if (IntervalOf(reference) <= 1.6 * LatestComplex().RR) return reference;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (HasChosenSwing(lead) && ShowsEarlierSwing(lead, reference, 0.7)) reference = lead;
  }
  return reference;
}

/// 0 = no lead has chosen a swing.
int ChooseSwingLead(const LeadRatings& ratings) {
  const int former = LastReferenceLead;
  if (former >= 1 && former <= LeadCount && HasChosenSwing(former)) return KeepSwingLead(former);

  int reference = 0;
  const auto shows_swing_better = [&](int lead) {
    return IntervalOf(lead) < IntervalOf(reference) + Dur100 && ratings[lead].score > ratings[reference].score;
  };
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!HasChosenSwing(lead)) continue;
    if (reference == 0 || shows_swing_better(lead) || ShowsEarlierSwing(lead, reference, 0.8)) reference = lead;
  }
  return reference;
}

// ---- Among single complexes

/// An early beat doesn't shift the rhythm.
int ExpectedOnset() {
  const bool latest_came_early = LatestComplex().RR < 0.65 * MeanRR;
  return (latest_came_early ? CurrentComplex() : LatestComplex()).AbsoluteOnset + MeanRR;
}

/// A slot with a higher score can stand without the support of another lead.
constexpr float kConvincingScore = 300;

/// The chosen slot of a lead.
struct Proposal {
  /// 0 = there is none; then all else is 0, too.
  int lead = 0;
  float score = 0;
  int support = 0;
  int code = 0;
  /// Samples by which it comes before the expected onset; below 0 = it is late.
  int earliness = 0;

  const WaveSlot& Slot() const { return ChosenSlotOf(lead); }
  /// No other lead shows it, though all of them could.
  bool IsAlone() const { return support == 0 && LeadCount != 1 && DroppedLeadCount == 0; }
};

/// Behind a beat of a known form and at an ordinary rate, what only one lead shows out of time is taken for noise.
bool LooksLikeNoise(const Proposal& proposal) {
  const bool is_doubtful =
      proposal.score <= kConvincingScore || proposal.Slot().SlotAbsoluteOnset - LatestComplex().AbsoluteOnset <= Dur450;
  return proposal.IsAlone() && is_doubtful && MeanRR <= 240 && NewComplex().MatchStatus != kNoFormMatch;
}

bool EarlyOneReplaces(const Proposal& early, const Proposal& challenger) {
  if (early.score > challenger.score || challenger.earliness < 0) return true;

  const int swing = early.Slot().SwingAmplitude();
  const int challenger_swing = challenger.Slot().SwingAmplitude();
  const bool challenger_is_poor = challenger.code < kUnsteadyLead;
  if (challenger_is_poor && early.code >= kGoodLead && 2 * swing > challenger_swing) return true;

  // With a lower score it still goes first when it is a beat of its own, well before the challenger.
  if (early.earliness <= challenger.earliness + Dur175) return false;
  if (swing > 2 * challenger_swing) return true;
  if (early.IsAlone() && early.score <= 0.7 * challenger.score && early.score <= kConvincingScore) return false;
  return challenger_is_poor || early.code >= kGoodLead;
}

bool LateOneReplaces(const Proposal& late, const Proposal& challenger) {
  if (challenger.lead == 0) return true;
  if (challenger.earliness > 0 || (challenger.code >= kUnsteadyLead && late.code < kGoodLead)) return false;
  const int head_start = late.earliness - challenger.earliness;
  return head_start > Dur175 || (head_start > -Dur175 && late.score > challenger.score);
}

/// Tells whether a slot is too wide for a QRS beside a clearly better one.
bool IsBroadWaveBeside(const Proposal& broad, const Proposal& better) {
  const int duration = broad.Slot().QrsDuration();
  return duration > Dur200 && duration > 1.5 * better.Slot().QrsDuration() && better.score > 1.25 * broad.score;
}

bool ChallengerWins(const Proposal& challenger, const Proposal& favourite) {
  const int delay = favourite.earliness - challenger.earliness;
  if (delay >= Dur300) return false;
  const bool is_same_complex = std::abs(delay) <= Dur150;
  if (is_same_complex) return challenger.score >= favourite.score;
  if (delay > 0) {
    return challenger.Slot().Onset() - favourite.Slot().QrsEnd() < Dur150 && IsBroadWaveBeside(favourite, challenger);
  }

  // The challenger comes first: is it an extrasystole?
  if (challenger.support >= LeadQuorumMajor) return true;
  if (challenger.score < 0.4 * favourite.score) return false;
  const int gap = favourite.Slot().Onset() - challenger.Slot().QrsEnd();
  if (gap >= 0 && (gap >= Dur150 || challenger.support >= LeadQuorum)) return true;
  if (IsBroadWaveBeside(challenger, favourite)) return false;
  return favourite.score <= 1.5 * challenger.score || favourite.earliness <= -Dur100;
}

enum class Admission {
  kPlausible,  ///< neither noise nor what comes very late
  kAll,
};

/// 0 = no lead with a score is admitted.
int ChooseByRhythm(const LeadRatings& ratings, Admission admission) {
  const bool admits_all = admission == Admission::kAll;
  const int expected_onset = ExpectedOnset();
  Proposal favourite;
  Proposal challenger;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (ratings[lead].score <= 0) continue;
    const WaveSlot& slot = ChosenSlotOf(lead);
    const Proposal proposal{lead, ratings[lead].score, ratings[lead].support, slot.SlotComponentCount,
                            expected_onset - slot.SlotAbsoluteOnset};
    if (std::abs(proposal.earliness) < Dur150) {
      if (proposal.score > favourite.score) favourite = proposal;
      continue;
    }
    const bool is_very_late = proposal.earliness < 0 && -proposal.earliness >= std::min<int>(Dur250, MeanRR - Dur150);
    if (!admits_all && (is_very_late || LooksLikeNoise(proposal))) continue;
    if (proposal.earliness > 0 ? EarlyOneReplaces(proposal, challenger) : LateOneReplaces(proposal, challenger)) {
      challenger = proposal;
    }
  }
  if (challenger.lead == 0) return favourite.lead;
  return favourite.lead == 0 || ChallengerWins(challenger, favourite) ? challenger.lead : favourite.lead;
}

}  // namespace

int ChooseReferenceLead(const LeadRatings& ratings) {
  if (const int lead = ChooseSwingLead(ratings)) {
    SwingSlotMode = 1;
    return lead;
  }
  for (const Admission admission : {Admission::kPlausible, Admission::kAll}) {
    if (const int lead = ChooseByRhythm(ratings, admission)) return lead;
  }
  // No lead has a score.
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadWaveSlots[lead].ChosenSlot > 0) return lead;
  }
  return 0;
}

}  // namespace ecg::detection
