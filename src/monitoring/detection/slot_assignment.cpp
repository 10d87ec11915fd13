// The time of the next complex is known: every other lead chooses again, the slot that lies there.

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_rescan.h"
#include "monitoring/detection/slot_choice.h"
#include "recording/recorder_constants.h"

namespace ecg::detection {
namespace {

/// A slot close behind another one may begin late only because its search couldn't go back any further.
void FreeLateOnset(int lead, const ReferenceComplex& reference) {
  const LeadSlots& slots = LeadWaveSlots[lead];
  const int chosen = slots.ChosenSlot;
  if (chosen <= 1) return;
  const int onset = slots.Slots[chosen].Onset();
  const int obstacle = std::max(slots.Slots[chosen - 1].End(), reference.onset - Dur50);
  if (onset <= reference.onset + Dur15 || onset - obstacle >= Dur100) return;

  const int left_limit = onset - 20;
  SearchSlotAgain(lead, chosen, left_limit, WindowSample(lead, left_limit));
}

/// `head_start` is the number of samples, at least -Dur125, by which the slot begins before the reference.
bool BelongsToReference(const WaveSlot& slot, int head_start, float overlap) {
  if (std::abs(head_start) < Dur75 || overlap > 0.3) return true;
  const int reference_end = ChosenSlotOf(ComplexReferenceLead).QrsEnd();
  if (head_start < 0) return slot.QrsEnd() < reference_end + Dur40;
  return head_start <= Dur125 && slot.QrsEnd() > reference_end - Dur25;
}

/// Of two slots that both belong to the complex, the later one has to be higher or cleaner, and no broad wave.
bool ReplacesChoice(const WaveSlot& later, const WaveSlot& chosen, bool overlaps_more) {
  if (later.QrsDuration() >= Dur250) return false;
  const int swing = later.SwingAmplitude();
  const int chosen_swing = chosen.SwingAmplitude();
  if (swing > 2 * chosen_swing) return true;
  if (!overlaps_more || swing <= 0.6 * chosen_swing) return false;

  const bool is_very_good = later.SlotComponentCount >= kVeryGoodLead;
  if (is_very_good && chosen.SlotComponentCount < kVeryGoodLead) return true;
  if (swing <= chosen_swing) return false;
  return later.SlotAbsoluteOnset - chosen.SlotAbsoluteOnset < Dur100 || (is_very_good && later.QrsDuration() < Dur150);
}

void Choose(int lead, int slot) {
  LeadWaveSlots[lead].ChosenSlot = slot;
  DowngradeTouchingSlots(lead);
  ChosenComponentCount[lead] = ChosenSlotOf(lead).SlotComponentCount;
}

/// Tells whether the lead has a slot for the complex.
bool ChooseAmongSlots(int lead, const ReferenceComplex& reference) {
  LeadSlots& slots = LeadWaveSlots[lead];
  slots.ChosenSlot = 0;
  ChosenComponentCount[lead] = kMissingLead;

  float first_overlap = 0;
  for (int index = 1; index <= slots.SlotCount; ++index) {
    WaveSlot& slot = slots.Slots[index];
    const int head_start = reference.absolute_onset - slot.SlotAbsoluteOnset;
    if (head_start < -Dur125) break;
    const float overlap = OverlapRatio(slot, ChosenSlotOf(ComplexReferenceLead));
    if (!BelongsToReference(slot, head_start, overlap)) continue;

    if (slots.ChosenSlot == 0) {
      first_overlap = overlap;
      Choose(lead, index);
      if (slot.SlotComponentCount == kCleanLead) ChosenComponentCount[lead] = slot.SlotComponentCount = kVeryGoodLead;
    } else if (ReplacesChoice(slot, slots.Chosen(), overlap > first_overlap)) {
      Choose(lead, index);
    }
  }
  return slots.ChosenSlot > 0;
}

/// Shortly before the onset, but clear of the latest complex and of the latest one that was dropped.
int RescanBegin(const ReferenceComplex& reference) {
  const int dropped_ahead = ComplexHistory[1].HistoryOnset + Dur150 - reference.absolute_onset;
  const int begin = dropped_ahead > 0 ? reference.onset + dropped_ahead
                                      : std::max(reference.onset - Dur40, LatestComplex().QrsEnd + Dur75);
  return std::min(begin, reference.onset + Dur25);
}

bool ChooseByRescan(int lead, const ReferenceComplex& reference) {
  if (LatestComplex().QrsEnd >= reference.onset) return false;
  const int slot =
      RescanLead(lead, RescanBegin(reference), reference.rescan_limit, RelaxedFallTest::Thresholds::kLowest);
  if (slot > 0) Choose(lead, slot);
  return slot > 0;
}

}  // namespace

int AssignSlotsToReference(const ReferenceComplex& reference) {
  ChosenComponentCount[ComplexReferenceLead] = ChosenSlotOf(ComplexReferenceLead).SlotComponentCount;
  int assigned_leads = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (lead == ComplexReferenceLead) continue;
    FreeLateOnset(lead, reference);
    if (ChooseAmongSlots(lead, reference) || ChooseByRescan(lead, reference)) ++assigned_leads;
  }
  return assigned_leads;
}

}  // namespace ecg::detection
