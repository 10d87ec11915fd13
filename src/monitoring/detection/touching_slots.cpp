// Slots of one lead that touch each other are pieces of one disturbed complex, or a complex and noise.

#include "monitoring/complex_window.h"
#include "monitoring/detection/slot_choice.h"
#include "monitoring/measurement/complex_measurement.h"
#include "recording/recorder_constants.h"

namespace ecg::detection {
namespace {

bool Touch(const WaveSlot& earlier, const WaveSlot& later) { return later.Onset() - earlier.QrsEnd() < Dur40; }

/// Otherwise the slot may be the T wave of the latest beat, which an early complex does touch.
bool LiesBehindTWave(int lead, const WaveSlot& slot) {
  return slot.SlotAbsoluteOnset + 0.5 * slot.QrsDuration() > LeadTEndEstimate[lead];
}

void LowerTowardsGood(WaveSlot& slot) {
  if (slot.SlotComponentCount > kGoodLead) --slot.SlotComponentCount;
}

}  // namespace

void DowngradeTouchingSlots(int lead) {
  LeadSlots& slots = LeadWaveSlots[lead];
  WaveSlot& chosen = slots.Chosen();
  if (chosen.SlotComponentCount != kCleanLead) return;

  if (slots.ChosenSlot > 1) {
    WaveSlot& before = slots.Slots[slots.ChosenSlot - 1];
    if (Touch(before, chosen) && LiesBehindTWave(lead, before)) {
      if (before.SlotComponentCount == kSwingLead) return;
      LowerTowardsGood(chosen);
      LowerTowardsGood(before);
    }
  }

  if (slots.ChosenSlot >= slots.SlotCount) return;
  WaveSlot& behind = slots.Slots[slots.ChosenSlot + 1];
  if (!Touch(chosen, behind)) return;
  const int code = behind.SlotComponentCount;
  const bool is_second_half =
      behind.QrsEnd() - chosen.QrsEnd() < Dur175 && code != kDoubtfulLead && code != kUnsteadyLead;
  if (is_second_half) {
    if (code == kSwingLead) return;
    LowerTowardsGood(chosen);
    LowerTowardsGood(behind);
  } else if (code > kGoodLead && LiesBehindTWave(lead, chosen)) {
    // It is the T wave of the chosen slot.
    behind.SlotComponentCount = kGoodLead;
  }
}

}  // namespace ecg::detection
