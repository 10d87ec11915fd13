#pragma once

#include "base/table.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/wave_search/wave_search.h"
#include "recording/lead_list.h"

namespace ecg::detection {

// The stages of SelectComplexSlots, in their order, and what they share.

/// Looks for trains of swings where the slots don't hold ordinary complexes, and rebuilds the slots there.
class SwingStage {
 public:
  /// Sets SwingSlotMode, and compares the slots of the leads with the present QRS form.
  SwingStage();

  /// Leaves the number of leads with a train in SwingLeadCount.
  void Run();
  /// The same when the slots have changed: now each lead is traced from its first slot.
  void RunAgain();

 private:
  void ScreenLead(int lead);

  /// The slot at whose onset the trace of a lead starts, and the position where all traces end.
  Table<int, 1, kMaxLeads> trace_slots_{};
  int trace_end_ = 0;
  /// Numbers of leads with a high complex of the present form, and with a fast run of other complexes.
  int steep_form_leads_ = 0;
  int fast_formless_leads_ = 0;
};

/// Sets ChosenSlot of a lead to the slot that, seen from this lead alone, holds the next complex.
void ChooseSlotWithinLead(int lead);

/// How much speaks for the chosen slot of a lead.
struct LeadRating {
  /// Its own quality, and that of the slots of other leads at the same time; 0 = it takes no part.
  float score = 0;
  /// Number of other leads that clearly show the same complex.
  int support = 0;
};
using LeadRatings = Table<LeadRating, 1, kMaxLeads>;

/// Takes the choice from leads that have none of use or are a beat ahead (DroppedLeadCount), and rates the others.
LeadRatings RateChosenSlots();

/// The lead whose chosen slot is the next complex; 0 = no lead has a chosen slot.
int ChooseReferenceLead(const LeadRatings& ratings);

/// The chosen slot of ComplexReferenceLead, as it was when that was named.
struct ReferenceComplex {
  int onset;
  int absolute_onset;
  /// The other leads have to show the complex by about this position.
  int rescan_limit;
};

/// Gives each lead the slot that belongs to the reference complex, and its ChosenComponentCount. Returns the number of
/// leads, besides the reference lead, that have one.
int AssignSlotsToReference(const ReferenceComplex& reference);

/// Sets DroppedLeadFlags and DroppedLeadCount to the leads whose signal is dead around the new complex. Returns the
/// number of those that lose a slot by it.
int DropDeadLeads(int onset);

/// Also drops the leads that are flat on both sides of the onset: their "complex" is a jump of the signal.
void DropLeadsFlatAroundOnset(int onset);

// ---- Shared by the stages

inline WaveSlot& ChosenSlotOf(int lead) { return LeadWaveSlots[lead].Chosen(); }

/// A clean complex stands alone: lowers the codes of the chosen slot, if it is kCleanLead, and of slots that touch it.
void DowngradeTouchingSlots(int lead);

/// The time that two QRS complexes have in common, as a share of the time that they cover together.
float OverlapRatio(const WaveSlot& a, const WaveSlot& b);

/// Searches a lead again around the fall from R to S of a slot, and stores the complex there if one is found.
void SearchSlotAgain(int lead, int slot, int left_limit, int base_level, WaveSearchMode mode = {});

}  // namespace ecg::detection
