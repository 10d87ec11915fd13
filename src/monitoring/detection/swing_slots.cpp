// A swing as a complex: its upper turn stands for the R wave, its lower turn for the S wave.

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/detection/swing_train.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"

namespace ecg::detection {
namespace {

/// The last slot, from `slot` on, that begins before a position; `slot` when the next one doesn't.
int LastSlotBefore(const LeadSlots& slots, int slot, int position) {
  while (slot < slots.SlotCount && slots.Slots[slot + 1].Onset() < position) ++slot;
  return slot;
}

/// Width of a wave of the slot at half its amplitude. `direction` is 1 for a peak, -1 for a trough.
int HalfAmplitudeWidth(WindowLead signal, const WaveSlot& slot, int wave, int direction) {
  const int peak = slot.SlotWavePoints[wave];
  const int half = RoundHalfEven(0.5 * slot.SlotSetA[wave]);
  const auto is_near_peak = [&](int position) { return direction * (signal[peak] - signal[position]) < half; };
  int left = peak;
  while (left > slot.Onset() && is_near_peak(left)) --left;
  int right = peak;
  while (right < slot.QrsEnd() && is_near_peak(right)) ++right;
  return right - left;
}

/// The pacing stimulus of the slot stays.
void BuildSlot(WindowLead signal, const SwingLandmarks& swing, int onset, WaveSlot& slot) {
  slot.SlotWavePoints.Fill(kNoPosition);
  slot.SlotSetA.Fill(0);
  slot.SlotSetB.Fill(0);
  slot.SlotSetC.Fill(0);
  slot.SlotWavePoints[kOnsetPoint] = onset;
  slot.SlotAbsoluteOnset = WindowOffset + onset;
  slot.SlotComponentCount = kSwingLead;

  const auto put = [&](int element, int position, int amplitude) {
    slot.SlotWavePoints[element] = position;
    slot.SlotSetA[element] = amplitude;
    slot.SlotSetB[element] = position - onset;
  };
  const int height = std::max(signal[swing.upper_turn] - signal[onset], 0);
  const int depth = std::max(signal[onset] - signal[swing.lower_turn], 0);
  put(kRElement, swing.upper_turn, height);
  put(kTopElement, swing.upper_turn, height);
  put(kSElement, swing.lower_turn, depth);
  put(kBottomElement, swing.lower_turn, depth);
  put(kQrsEndElement, swing.end, signal[swing.end] - signal[onset]);
  slot.SlotSetA[kSwingElement] = signal[swing.upper_turn] - signal[swing.lower_turn];
  slot.SlotSetC[kSwingElement] = swing.lower_turn - swing.upper_turn;

  // R gives way to S where the fall passes the level of the start.
  int crossing = swing.lower_turn;
  while (crossing > swing.upper_turn + 1 && signal[crossing] < signal[swing.start]) --crossing;
  slot.SlotSetC[kRElement] = crossing - swing.start;
  slot.SlotSetC[kSElement] = swing.end - crossing;
  // A swing has no T wave: its duration comes out below 0.
  slot.SlotSetC[kFirstTElement] = kNoPosition - swing.end;
  slot.SlotSetC[kTopElement] = height > 0 ? HalfAmplitudeWidth(signal, slot, kRElement, 1) : 0;
  slot.SlotSetC[kBottomElement] = depth > 0 ? HalfAmplitudeWidth(signal, slot, kSElement, -1) : 0;
}

}  // namespace

void RebuildSlotsFromSwings(int lead, const SwingTrain& train) {
  LeadSlots& slots = LeadWaveSlots[lead];
  const int before = LastSlotBefore(slots, 0, train.swings[1].start - Dur150);
  const int inside = LastSlotBefore(slots, before, train.swings[train.count].end + Dur75) - before;
  if (inside < train.count) ShiftWaveSlots(lead, SlotShift::kInsert, before + inside + 1, train.count - inside);
  if (inside > train.count) ShiftWaveSlots(lead, SlotShift::kRemove, before + 1, inside - train.count);

  for (int index = 1; index <= train.count && before + index <= kMaxWaveSlots; ++index) {
    const SwingLandmarks& swing = train.swings[index];
    WaveSlot& slot = slots.Slots[before + index];
    // The very first swing of a run leaves the baseline, and there the wave search knows its onset better.
    const bool keeps_onset =
        index == 1 && SwingSlotMode == 0 && slot.Onset() > swing.start && slot.Onset() < swing.upper_turn;
    BuildSlot(WindowLead(lead), swing, keeps_onset ? slot.Onset() : swing.start, slot);
  }
}

}  // namespace ecg::detection
