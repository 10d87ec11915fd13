/*
 * Keeps the slots of a lead packed from 1 to SlotCount while complexes come and go. To insert one,
 * a caller first opens a gap with ShiftWaveSlots, which leaves the old content in it, and then
 * fills it with StoreWaveSlot from the latest wave search.
 */
#include "monitoring/detection/lead_wave_slots.h"

#include <algorithm>

#include "monitoring/wave_search/wave_search.h"
#include "recording/signal_window.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

void OpenSlots(LeadSlots& lead, int from, int count) {
  const bool overflows = lead.SlotCount + count > kMaxWaveSlots;
  lead.SlotCount = std::min(lead.SlotCount + count, kMaxWaveSlots);
  // Copies from the back, so that no slot is overwritten before it has moved. With 5 slots and one
  // opened at 3, 4 goes to 5 and 3 to 4; the old 5 is dropped.
  for (int slot = lead.SlotCount; slot >= from + count; --slot) lead.Slots[slot] = lead.Slots[slot - count];
  if (overflows) lead.ResumePosition = lead.Last().AbsoluteEnd();
}

void RemoveSlots(LeadSlots& lead, int from, int count) {
  for (int slot = from; slot <= lead.SlotCount - count; ++slot) lead.Slots[slot] = lead.Slots[slot + count];
  lead.SlotCount = std::max(lead.SlotCount - count, 0);
}

}  // namespace

bool HasWaitingWaveSlot() {
  return std::ranges::any_of(LeadWaveSlots, [](const LeadSlots& lead) { return lead.SlotCount > 0; });
}

void StoreWaveSlot(int lead, int slot) {
  WaveSlot& stored = LeadWaveSlots[lead].Slots[slot];
  stored.SlotWavePoints = WaveSearchResult.Points;
  stored.SlotSetA = WaveSearchResult.SetA;
  stored.SlotSetB = WaveSearchResult.SetB;
  stored.SlotSetC = WaveSearchResult.SetC;
  stored.SlotComponentCount = WaveSearchResult.Grade;
  // Onset() reads the wave points, so they must be copied first.
  stored.SlotAbsoluteOnset = WindowOffset + stored.Onset();
  if (PacemakerFlag == 0) return;

  stored.SlotStimulusValues = WaveSearchResult.SpikeAmplitudes;
  stored.SlotStimulusPosition = WaveSearchResult.StimulusPosition;
}

void ShiftWaveSlots(int lead, SlotShift shift, int from, int count) {
  if (shift == SlotShift::kInsert) {
    OpenSlots(LeadWaveSlots[lead], from, count);
  } else {
    RemoveSlots(LeadWaveSlots[lead], from, count);
  }
}

}  // namespace ecg
