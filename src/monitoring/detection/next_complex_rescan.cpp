// An interval that is far too long may hide a complex that was too low for the forward detection.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_rescan.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/detection/slot_choice.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace detection {
namespace {

/// Numbers of leads.
struct RescanVotes {
  int found = 0;
  int empty = 0;
  /// Those among the empty ones whose baseline is too steep to show a small complex.
  int steep = 0;
};

/// The slot of a good complex behind `start`, up to where the next beat is due; 0 = none.
int FindOverlookedSlot(int lead, int start) {
  const int limit = LatestComplex().Onset + MeanRR + Dur100;
  const int slot = RescanLead(lead, start, limit, RelaxedFallTest::Thresholds::kLowered);
  if (slot == 0) return 0;

  const auto& slots = LeadWaveSlots[lead].Slots;
  const auto lies_behind_start = [&](const WaveSlot& find) { return find.SlotAbsoluteOnset > WindowOffset + start; };
  const WaveSlot& find = slots[slot];
  if (find.SlotComponentCount < kGoodLead || !lies_behind_start(find)) return 0;
  if (slot == 1) return slot;

  // The latest find may be the T wave of the one before it.
  const WaveSlot& earlier = slots[slot - 1];
  const bool earlier_is_better = lies_behind_start(earlier) && earlier.SlotComponentCount >= find.SlotComponentCount &&
                                 earlier.SwingAmplitude() > find.SwingAmplitude();
  return earlier_is_better ? slot - 1 : slot;
}

bool HasSteepBaseline(int lead, int start) {
  return std::abs(BaselineSlopeBetween(lead, start, LatestComplex().Onset)) > 1.5 ||
         std::abs(BaselineSlopeBetween(lead, start, NewComplex().Onset)) > 1.5;
}

RescanVotes ChooseOverlookedSlots() {
  const int behind_t_wave = LatestComplex().Onset + CurrentQt + Dur25;
  RescanVotes votes;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    LeadSlots& slots = LeadWaveSlots[lead];
    slots.ChosenSlot = FindOverlookedSlot(lead, behind_t_wave);
    if (slots.ChosenSlot == 0) {
      ChosenComponentCount[lead] = kMissingLead;
      ++votes.empty;
      if (HasSteepBaseline(lead, behind_t_wave)) ++votes.steep;
      continue;
    }
    ChosenComponentCount[lead] = slots.Chosen().SlotComponentCount;
    ComplexReferenceLead = lead;
    ++votes.found;
    // A single clear complex weighs as much as three leads.
    if (ChosenComponentCount[lead] >= kVeryGoodLead) votes.found = std::max(votes.found, 3);
  }
  return votes;
}

bool ProvesComplex(const RescanVotes& votes) {
  const bool has_enough_leads =
      votes.found > RescanQuorum || (votes.found > LeadQuorumMin && votes.steep > LeadQuorumMin);
  return has_enough_leads && static_cast<float>(votes.empty) < LeadFactor10;
}

void ClearLeadsOf(QrsComplex& complex) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    complex.WavePoints[lead].Fill(kNoPosition);
    complex.SetA[lead].Fill(0);
    complex.SetB[lead].Fill(0);
    complex.SetC[lead].Fill(0);
    complex.LeadCodes[lead] = kMissingLead;
    if (PacemakerFlag == 0) continue;
    complex.PCandidateComponents[lead].Fill(0);
    complex.PCandidateWidth[lead].Fill(0);
  }
  if (PacemakerFlag == 0) return;
  complex.PCandidateDistance.Fill(0);
}

/// The onset that fits the rhythm best becomes that of the new complex.
void TakeOnsetNearestToRhythm() {
  const auto deviation = [](int onset) { return std::abs(onset - LatestComplex().Onset - MeanRR); };
  ComplexReferenceLead = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadWaveSlots[lead].ChosenSlot == 0) continue;
    const int onset = ChosenSlotOf(lead).Onset();
    if (ComplexReferenceLead != 0 && deviation(onset) > deviation(NewComplex().Onset)) continue;
    ComplexReferenceLead = lead;
    NewComplex().Onset = onset;
  }
}

}  // namespace
}  // namespace detection

void RescanForNextComplex() {
  Table<int, 1, kMaxLeads> former_choice{};
  for (int lead = 1; lead <= LeadCount; ++lead) former_choice[lead] = LeadWaveSlots[lead].ChosenSlot;

  const detection::RescanVotes votes = detection::ChooseOverlookedSlots();
  if (detection::ProvesComplex(votes)) {
    detection::ClearLeadsOf(NewComplex());
    detection::TakeOnsetNearestToRhythm();
    NextComplexRescanFlag = kReplacedByRescan;
    return;
  }
  if (votes.steep > RescanQuorum) NextComplexRescanFlag = kRescanOnSteepBaseline;
  for (int lead = 1; lead <= LeadCount; ++lead) LeadWaveSlots[lead].ChosenSlot = former_choice[lead];
}

}  // namespace ecg
