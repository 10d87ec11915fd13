// How much speaks for the slot that each lead has chosen: its own quality, and what the other leads show at that time.

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/slot_choice.h"
#include "monitoring/forms/form_table.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::detection {
namespace {

bool HasUsableChoice(int lead) {
  return LeadWaveSlots[lead].ChosenSlot > 0 && ChosenSlotOf(lead).SlotComponentCount > kMissingLead;
}

/// A lead whose choice lies far behind that of another one has missed a beat.
void DropLateLeads() {
  int earliest = std::numeric_limits<int>::max();
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (HasUsableChoice(lead)) earliest = std::min<int>(earliest, ChosenSlotOf(lead).SlotAbsoluteOnset);
  }
  const auto is_late = [earliest](int lead) {
    const int delay = ChosenSlotOf(lead).SlotAbsoluteOnset - earliest;
    return delay > Dur1800 || delay > 1.5 * MeanRR;
  };

  DroppedLeadCount = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    DroppedLeadFlags[lead] = !HasUsableChoice(lead) || is_late(lead) ? 1 : 0;
    DroppedLeadCount += DroppedLeadFlags[lead];
  }
  // The other limb leads are computed from I and II: what only they show is no reason to drop anything.
  const bool lacks_limb_lead = LeadCount == kMaxLeads && (DroppedLeadFlags[kLeadI] + DroppedLeadFlags[kLeadII] > 0);
  if (DroppedLeadCount == LeadCount || lacks_limb_lead) {
    DroppedLeadCount = 0;
    DroppedLeadFlags.Fill(0);
  }
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (DroppedLeadFlags[lead] != 0) LeadWaveSlots[lead].ChosenSlot = 0;
  }
}

/// How far a swing stands out from the noise around the latest beat: 1 without noise, below 0 when it is drowned.
float Clearness(int lead, int swing) {
  return static_cast<float>(1 - 0.7 * LatestComplex().ComplexNoiseSumMid[lead] / swing);
}

/// Above the knee an amplitude counts only a quarter.
float Damped(int amplitude, int knee) {
  return static_cast<float>(amplitude > knee ? knee + 0.25 * (amplitude - knee) : amplitude);
}

int UsualSwing(int lead) { return FormTable[CurrentForm].SetA[lead][kSwingElement]; }

/// Narrow peaks around a complex this high are artefacts rather than muscle noise on a true beat.
bool IsTall(const WaveSlot& slot) { return slot.SwingAmplitude() > 200; }

double OwnQualityFactor(const WaveSlot& slot) {
  switch (slot.SlotComponentCount) {
    case kNoisyLead:
      return 0.1;
    case kDoubtfulLead:
      return 0.05;
    case kUsableLead:
      return IsTall(slot) ? 0.1 : 0.5;
    case kUnsteadyLead:
      return 0.5;
    default:
      return 1;
  }
}

/// Being higher than the present form earns nothing.
float OwnScore(int lead) {
  const WaveSlot& slot = ChosenSlotOf(lead);
  const float clearness = std::max(Clearness(lead, slot.SwingAmplitude()), 0.1F);
  const int usual = UsualSwing(lead);
  const float amplitude = Damped(usual == 0 ? slot.SwingAmplitude() : std::min(slot.SwingAmplitude(), usual), 100);
  const float score = static_cast<float>(slot.SlotComponentCount) * clearness * amplitude;
  return static_cast<float>(score * OwnQualityFactor(slot));
}

double SupportQualityFactor(const WaveSlot& witness, const WaveSlot& rated) {
  switch (witness.SlotComponentCount) {
    case kNoisyLead:
      return 0.2;
    case kDoubtfulLead:
      return 0.01;
    case kUsableLead:
      return IsTall(rated) ? 0.2 : 1;
    default:
      return 1;
  }
}

/// Their onsets are close, or the one that begins earlier lasts about as long as the other.
bool AreSimultaneous(const WaveSlot& witness, const WaveSlot& rated) {
  const int head_start = rated.SlotAbsoluteOnset - witness.SlotAbsoluteOnset;
  if (std::abs(head_start) <= Dur75) return true;
  if (std::abs(head_start) > Dur125) return false;
  return head_start > 0 ? witness.QrsEnd() + Dur25 > rated.QrsEnd() : witness.QrsEnd() - Dur25 < rated.QrsEnd();
}

/// What a slot of another lead adds to the score of the rated slot.
float Support(int witness_lead, const WaveSlot& witness, const WaveSlot& rated) {
  if (witness.SwingAmplitude() <= 0 || !AreSimultaneous(witness, rated)) return 0;
  const double nearness = 1 - 0.04 * std::abs(rated.SlotAbsoluteOnset - witness.SlotAbsoluteOnset);
  const float clearness = std::max(Clearness(witness_lead, witness.SwingAmplitude()), 0.0F);
  const float amplitude = Damped(std::min(witness.SwingAmplitude(), UsualSwing(witness_lead)), 50);
  const auto support =
      static_cast<float>(witness.SlotComponentCount * nearness * clearness * amplitude * OverlapRatio(rated, witness));
  return static_cast<float>(support * SupportQualityFactor(witness, rated));
}

LeadRating RatingOf(int lead) {
  if (!HasUsableChoice(lead) || ChosenSlotOf(lead).SwingAmplitude() <= 0) return {};
  const WaveSlot& rated = ChosenSlotOf(lead);
  LeadRating rating{.score = OwnScore(lead)};
  for (int other = 1; other <= LeadCount; ++other) {
    if (other == lead) continue;
    const LeadSlots& slots = LeadWaveSlots[other];
    float best = 0;
    for (int slot = 1; slot <= slots.SlotCount; ++slot) best = std::max(best, Support(other, slots.Slots[slot], rated));
    rating.score += best;
    if (best > 20) ++rating.support;
  }
  return rating;
}

}  // namespace

LeadRatings RateChosenSlots() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadWaveSlots[lead].ChosenSlot > 0) DowngradeTouchingSlots(lead);
  }
  DropLateLeads();

  LeadRatings ratings{};
  for (int lead = 1; lead <= LeadCount; ++lead) ratings[lead] = RatingOf(lead);
  return ratings;
}

}  // namespace ecg::detection
