#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/qrs_descriptor.h"
#include "recording/lead_list.h"

namespace ecg {

// Each lead is searched for complexes on its own. What is found waits in the lead's slots until the leads agree on the
// next complex of ComplexWindow.

inline constexpr int kMaxWaveSlots = 5;

/// A complex that was found in one lead. Elements of the sets as in QrsDescriptor.
struct WaveSlot {
  WavePointTable SlotWavePoints;
  Table<SmallInt, 0, 15> SlotSetA;
  Table<SmallInt, 0, 15> SlotSetB;
  Table<SmallInt, 0, 15> SlotSetC;
  /// Quality of the find: becomes the LeadCode. 8 = it was rebuilt from a swing of the signal.
  Byte SlotComponentCount;
  /// Absolute position of wave point 0; the slots of a lead are in this order.
  Integer SlotAbsoluteOnset;

  // The pacing stimulus that belongs to it (patients with a pacemaker): position, value from the recorder's list and
  // amplitudes of its phases; 0 = none.
  SmallInt SlotStimulusPosition;
  Integer SlotStimulusMark;
  Table<SmallInt, 1, 3> SlotStimulusValues;
};

struct LeadSlots {
  /// Slots 1..SlotCount are in use.
  Table<WaveSlot, 1, kMaxWaveSlots> Slots;
  SmallInt SlotCount;
  /// The slot that belongs to the next complex; 0 = none.
  SmallInt ChosenSlot;
  /// Absolute position at which the search of the lead goes on.
  StartsAt<Integer, 60> ResumePosition;
  /// Next entry of the recorder's stimulus list that concerns the lead.
  StartsAt<SmallInt, 1> StimulusMarkCursor;
};

/// The slots of each lead, by its position in LeadList.
RECORDED(Table<LeadSlots, 1, kMaxLeads>) LeadWaveSlots;

/// Tells whether a lead has found a complex that is still to be taken into the window.
bool HasWaitingWaveSlot();

}  // namespace ecg
