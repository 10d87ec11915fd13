// Which slots of the leads are the next complex. Each lead proposes one; the proposal that fits the rhythm and has most
// support names the reference lead; then all other leads look for their part of that complex.

#include "monitoring/detection/slot_choice.h"

#include <algorithm>
#include <cmath>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace detection {
namespace {

/// Rebuilding slots from swings can set the scan of a lead back, so that it finds the same complexes again and again.
/// No choice that gets on needs nearly as many new starts.
constexpr int kMaxSwingRestarts = 100;

ReferenceComplex ReferenceOf(const WaveSlot& slot) {
  return {slot.Onset(), slot.SlotAbsoluteOnset, std::min<int>(slot.SlotWavePoints[kTopPoint], slot.Onset() + Dur50)};
}

/// A lead with nothing but earlier slots (noise, mostly) hasn't been scanned as far as the reference complex: empties
/// it and lets it catch up. Tells whether that gave any lead new slots.
bool CatchUpWithReference(const ReferenceComplex& reference) {
  bool has_empty_lead = false;
  Table<int, 1, kMaxLeads> counts{};
  for (int lead = 1; lead <= LeadCount; ++lead) {
    LeadSlots& slots = LeadWaveSlots[lead];
    const bool lags = slots.SlotCount == 0 || slots.Last().SlotAbsoluteOnset < reference.absolute_onset;
    if (lags && lead != ComplexReferenceLead) {
      ShiftWaveSlots(lead, SlotShift::kRemove, 1, slots.SlotCount);
      has_empty_lead = true;
    }
    counts[lead] = slots.SlotCount;
  }
  if (!has_empty_lead) return false;

  DetectLeadComplexes();
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadWaveSlots[lead].SlotCount > counts[lead]) return true;
  }
  return false;
}

/// A complex needs other leads that show it or can't. On its own it has to be good, and must not come early behind a
/// beat of a known form.
bool ComplexStands(const ReferenceComplex& reference, int assigned_leads) {
  const int code = ChosenComponentCount[ComplexReferenceLead];
  if (DroppedLeadCount + assigned_leads >= LeadQuorum || code == kSwingLead) return true;
  if (code < kGoodLead && PacemakerFlag == 0) return false;

  const int interval = reference.onset - LatestComplex().Onset;
  // Complex 0 isn't assembled yet: its status is that of the candidate before.
  return interval > MeanRR - Dur125 || interval > Dur400 || NewComplex().MatchStatus == kNoFormMatch;
}

void RemoveSlotsUpTo(const ReferenceComplex& reference) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const LeadSlots& slots = LeadWaveSlots[lead];
    int last = slots.ChosenSlot;
    while (last < slots.SlotCount && slots.Slots[last + 1].SlotAbsoluteOnset < reference.absolute_onset + Dur50) ++last;
    ShiftWaveSlots(lead, SlotShift::kRemove, 1, last);
  }
}

void MarkLeadsWithSteepBaseline() {
  const int latest_onset = LatestComplex().Onset;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    SmallInt& code = ChosenComponentCount[lead];
    if (LeadWaveSlots[lead].ChosenSlot == 0 || (code != kVeryGoodLead && code != kCleanLead)) continue;
    const int onset = ChosenSlotOf(lead).Onset();
    if (onset > latest_onset && std::abs(BaselineSlopeBetween(lead, latest_onset, onset)) > 3.0) code = kUnsteadyLead;
  }
}

void CompleteChoice(const ReferenceComplex& reference) {
  int assigned_leads = AssignSlotsToReference(reference);
  assigned_leads -= DropDeadLeads(reference.onset);
  if (!ComplexStands(reference, assigned_leads)) {
    RemoveSlotsUpTo(reference);
    ComplexReferenceLead = 0;
    return;
  }
  if (!IsPosition(LatestComplex().Onset)) return;
  DropLeadsFlatAroundOnset(reference.onset);
  if (reference.absolute_onset - LatestComplex().AbsoluteOnset < Dur5000) MarkLeadsWithSteepBaseline();
}

}  // namespace

float OverlapRatio(const WaveSlot& a, const WaveSlot& b) {
  if (a.QrsEnd() <= b.Onset() || a.Onset() >= b.QrsEnd()) return 0;
  const double common = std::min(a.QrsEnd(), b.QrsEnd()) - std::max(a.Onset(), b.Onset());
  return static_cast<float>(common / (std::max(a.QrsEnd(), b.QrsEnd()) - std::min(a.Onset(), b.Onset())));
}

void SearchSlotAgain(int lead, int slot, int left_limit, int base_level, WaveSearchMode mode) {
  const WavePointTable& points = LeadWaveSlots[lead].Slots[slot].SlotWavePoints;
  SearchBegin = points[kRPoint];
  SearchEnd = points[kSPoint];
  FindWaveComponents(lead, left_limit, base_level, mode);
  if (WaveSearchResult.Grade > kMissingLead) StoreWaveSlot(lead, slot);
}

}  // namespace detection

void SelectComplexSlots() {
  using namespace detection;
  SwingStage swing_stage;
  swing_stage.Run();

  for (int swing_restarts = 0;;) {
    for (int lead = 1; lead <= LeadCount; ++lead) ChooseSlotWithinLead(lead);
    ComplexReferenceLead = ChooseReferenceLead(RateChosenSlots());
    if (ComplexReferenceLead == 0) {
      // Every lead has refused its first slot.
      for (int lead = 1; lead <= LeadCount; ++lead) ShiftWaveSlots(lead, SlotShift::kRemove, 1, 1);
      return;
    }

    const ReferenceComplex reference = ReferenceOf(ChosenSlotOf(ComplexReferenceLead));
    if (swing_restarts == kMaxSwingRestarts || !CatchUpWithReference(reference)) return CompleteChoice(reference);
    if (SwingSlotMode == 1) {
      ++swing_restarts;
      swing_stage.RunAgain();
    }
  }
}

}  // namespace ecg
