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
  LeadElements SlotSetA;
  LeadElements SlotSetB;
  LeadElements SlotSetC;
  /// No count, but a lead code (complex_window.h): how well the lead shows the complex.
  Byte SlotComponentCount;
  /// Absolute position of wave point 0; the slots of a lead are in this order.
  Integer SlotAbsoluteOnset;

  // The pacing stimulus that belongs to it (patients with a pacemaker): position and
  // amplitudes of its phases; 0 = none. A search that found no stimulus leaves kNoPosition until the window moves.
  SmallInt SlotStimulusPosition;
  Table<SmallInt, 1, 3> SlotStimulusValues;

  int Onset() const { return SlotWavePoints[kOnsetPoint]; }
  int QrsEnd() const { return SlotWavePoints[kQrsEndPoint]; }
  int QrsDuration() const { return SlotSetB[kQrsEndElement]; }
  /// The largest fall of the QRS.
  int SwingAmplitude() const { return SlotSetA[kSwingElement]; }
  /// The end of the wave behind the QRS or, without such a wave, the QRS end: in the window, and absolute.
  int End() const { return SlotWavePoints[IsPosition(SlotWavePoints[kTEndPoint]) ? kTEndPoint : kQrsEndPoint]; }
  int AbsoluteEnd() const {
    return SlotAbsoluteOnset + SlotSetB[SlotSetB[kTEndElement] >= 1 ? kTEndElement : kQrsEndElement];
  }
};

struct LeadSlots {
  /// Slots 1..SlotCount are in use.
  Table<WaveSlot, 1, kMaxWaveSlots> Slots;
  SmallInt SlotCount;
  /// The slot that belongs to the next complex; 0 = none.
  SmallInt ChosenSlot;
  /// Absolute position at which the search of the lead goes on.
  StartsAt<Integer, 60> ResumePosition;

  /// Both raise an error when there is no such slot.
  WaveSlot& Chosen() { return Slots[ChosenSlot]; }
  WaveSlot& Last() { return Slots[SlotCount]; }
};

/// The slots of each lead, by its position in LeadList.
RECORDED(Table<LeadSlots, 1, kMaxLeads>) LeadWaveSlots;

/// Tells whether a lead has found a complex that is still to be taken into the window.
bool HasWaitingWaveSlot();

/// Copies WaveSearchResult into a slot that the caller has opened; SlotCount stays.
void StoreWaveSlot(int lead, int slot);

enum class SlotShift { kInsert, kRemove };

/// Opens or removes `count` slots of a lead, from slot `from` on. What is pushed out of the last slot is lost, and the
/// search of the lead goes back to find it again.
void ShiftWaveSlots(int lead, SlotShift shift, int from, int count);

}  // namespace ecg
