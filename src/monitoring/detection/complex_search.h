#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// The search for the next complex. Each lead is scanned for steep falls on its own, and what the wave search makes of
// them waits in LeadWaveSlots. The slot choice then tells which slots of the leads are one complex, and leaves that for
// AssembleNewComplex. Where an interval is too long, or a beat an artefact, the leads are searched once more.
//
// Leads are positions in LeadList.

/// Position in the signal window up to which the leads are searched: a heartbeat needs its T wave behind it.
RECORDED(Integer) PortionSearchLimit;
/// The lead that gave the latest complex its onset; 0 = none yet.
RECORDED(Byte) LastReferenceLead;

/// Where a lead shows a train of regular swings instead of single complexes, its slots are built from the swings. 1 =
/// the present choice works with such slots; 1 = such a train was found before; and the number of leads that show one
/// now.
RECORDED(SmallInt) SwingSlotMode;
RECORDED(SmallInt) SwingTrainSeen;
RECORDED(SmallInt) SwingLeadCount;

// ---- What the slot choice leaves, besides ChosenSlot of each lead

/// The lead whose chosen slot gives the new complex its bounds; 0 = there is no complex.
RECORDED(Byte) ComplexReferenceLead;
/// No counts, but the lead codes of the new complex (complex_window.h).
RECORDED(Table<SmallInt, 1, kMaxLeads>) ChosenComponentCount;
/// 1 = the signal of the lead is dead; and the number of such leads.
RECORDED(Table<SmallInt, 1, kMaxLeads>) DroppedLeadFlags;
RECORDED(SmallInt) DroppedLeadCount;

// Values of NextComplexRescanFlag.
inline constexpr int kNotRescanned = 0;  ///< or without any result
inline constexpr int kReplacedByRescan = 1;
inline constexpr int kRescanOnSteepBaseline = 2;  ///< not replaced

/// What RescanForNextComplex has done with the present candidate.
RECORDED(Byte) NextComplexRescanFlag;

/// Scans each lead from its ResumePosition towards PortionSearchLimit and fills its free slots.
void DetectLeadComplexes();

/// Chooses the slots of the next complex. When it finds none it removes slots, so that the next call gets further.
void SelectComplexSlots();

/// The interval before complex 0 is too long: searches behind the T wave of complex 1 with lower thresholds, and may
/// choose what it finds there instead.
void RescanForNextComplex();

/// The beat under analysis is an artefact: looks for its true complex between its neighbours, and moves complex 2, the
/// beat and the intervals on both sides there.
void FindMissedComplex();

}  // namespace ecg
