/*
 * Steps through a stretch of one lead until the relaxed test reports a fall, has SearchAroundFall
 * measure the waves there, and files an accepted result among the lead's slots. The search leaves
 * its result in the shared WaveSearchResult, which has to be stored before the next search. The
 * scan works with positions in the window; WindowOffset turns an onset into the absolute one by
 * which known complexes are recognised.
 */
#include "monitoring/detection/lead_rescan.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "recording/recorder_constants.h"

namespace ecg::detection {
namespace {

std::optional<int> FirstOnsetBehind(const LeadSlots& slots, int position) {
  for (int slot = 1; slot <= slots.SlotCount; ++slot) {
    if (slots.Slots[slot].Onset() > position) return slots.Slots[slot].Onset();
  }
  return {};
}

/// The slot that holds the complex with about this onset; 0 = none.
int SlotAt(const LeadSlots& slots, int absolute_onset) {
  for (int slot = 1; slot <= slots.SlotCount; ++slot) {
    const WaveSlot& known = slots.Slots[slot];
    if (IsPosition(known.Onset()) && std::abs(known.SlotAbsoluteOnset - absolute_onset) < Dur50) return slot;
  }
  return 0;
}

/// Gives the result of the wave search a slot of its own, and returns that.
int InsertResult(int lead, int absolute_onset) {
  LeadSlots& slots = LeadWaveSlots[lead];
  // A slot without an onset counts as not earlier, so the result goes in front of it.
  const auto is_earlier = [&](const WaveSlot& known) {
    return IsPosition(known.Onset()) && known.SlotAbsoluteOnset < absolute_onset;
  };
  int slot = 1;
  while (slot <= slots.SlotCount && slot < kMaxWaveSlots && is_earlier(slots.Slots[slot])) ++slot;
  ShiftWaveSlots(lead, SlotShift::kInsert, slot, 1);
  StoreWaveSlot(lead, slot);

  // The forward detection must not find it a second time.
  if (slot == slots.SlotCount) slots.ResumePosition = std::max<int>(slots.ResumePosition, slots.Last().AbsoluteEnd());
  return slot;
}

}  // namespace

int RescanLead(int lead, int begin, int limit, RelaxedFallTest::Thresholds thresholds) {
  const LeadSlots& slots = LeadWaveSlots[lead];
  const RelaxedFallTest test(lead, thresholds);
  // Read once, before anything is inserted: a find behind `begin` would otherwise become the next
  // onset and end the scan.
  const std::optional<int> next_onset = FirstOnsetBehind(slots, begin);
  const auto is_in_range = [&](int position) {
    return position <= limit + Dur125 && (!next_onset || position < *next_onset - Dur100);
  };

  int found_slot = 0;
  int left_limit = begin;
  int position = begin;
  // Without a find the scan may run to Dur125 behind `limit`, after one only to Dur75; a further
  // find replaces the slot to be returned.
  while (is_in_range(position) && (found_slot == 0 || position <= limit + Dur75)) {
    const auto [distance, needs_next_sample] = test.At(++position, next_onset);
    if (distance == 0) continue;

    const Fall fall{position, position + distance + (needs_next_sample ? 1 : 0)};
    position = SearchAroundFall(lead, fall, left_limit, WindowSample(lead, left_limit),
                                {.fixed_left_limit = true, .relaxed = true});
    const int onset = WaveSearchResult.Points[kOnsetPoint];
    if (WaveSearchResult.Grade <= kMissingLead || !is_in_range(onset)) continue;
    // An onset less than Dur50 from a stored one is the same complex: nothing is inserted, and the
    // scan ends.
    if (const int known_slot = SlotAt(slots, WindowOffset + onset)) return known_slot;

    found_slot = InsertResult(lead, WindowOffset + onset);
    left_limit = slots.Slots[found_slot].End();
    position = std::max<int>(position, SearchBegin);
  }
  return found_slot;
}

}  // namespace ecg::detection
