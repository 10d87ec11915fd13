#include <algorithm>

#include "monitoring/complex_window.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/stages.h"
#include "monitoring/window/window_upkeep.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

// The end of a pass: the complexes move on, and there is room for the next candidate.

namespace ecg::driver {
namespace {

/// Samples from its onset on in which the candidate leaves no room for another complex; fewer in a tachycardia.
int SpanOfCandidate() {
  const QrsComplex& candidate = NewComplex();
  const int longest = MeanRR < Dur400 ? Dur125 : Dur150;
  const int qrs = candidate.Measures[kQrsMeasure];
  if (qrs < Dur50) return Dur50;
  if (qrs > longest || candidate.QrsEnd <= candidate.Onset) return longest;
  return candidate.QrsEnd - candidate.Onset;
}

/// A lead that has taken part loses all slots within the candidate's span, any other one only those at its onset.
void RemoveUsedSlots(int lead, int span) {
  const QrsComplex& candidate = NewComplex();
  const LeadSlots& slots = LeadWaveSlots[lead];
  const bool took_part = slots.ChosenSlot > 0 && candidate.LeadCodes[lead] != kMissingLead;
  const int limit = candidate.AbsoluteOnset + (took_part ? span : int{Dur50});
  int used = took_part ? int{slots.ChosenSlot} : 0;
  while (used < slots.SlotCount && slots.Slots[used + 1].SlotAbsoluteOnset < limit) ++used;
  if (used > 0) ShiftWaveSlots(lead, SlotShift::kRemove, 1, used);
}

/// Its matches and its noise stay: the choice of the next slots asks how the last candidate has fared.
void EmptyCandidate() {
  QrsComplex& candidate = NewComplex();
  static_cast<QrsDescriptor&>(candidate) = {};
  candidate.Onset = kNoPosition;
  candidate.ReferencePoint = kNoPosition;
  candidate.QrsEnd = kNoPosition;
  candidate.TEnd = kNoPosition;
  candidate.WavePoints = {};
  candidate.LeadCodes.Fill(kMissingLead);
  candidate.PCandidateDistance.Fill(0);
  candidate.PCandidateComponents.Fill(0);
  candidate.PCandidateWidth.Fill(0);
}

}  // namespace

Stage AdvanceWindow() {
  if (ComplexInserted != 0) return Stage::kTrimSingleLeadOnset;
  ShiftComplexEntries(kSecondPreviousComplex, kCurrentComplex);
  return Stage::kPromoteCandidate;
}

Stage PromoteCandidate() {
  ShiftComplexEntries(kLatestComplex, kLatestComplex);
  if (IsPosition(CurrentComplex().ReferencePoint)) {
    LatestComplex().RR =
        std::min<int>(LatestComplex().AbsoluteReference - CurrentComplex().AbsoluteReference, PortionLength);
  }
  return Stage::kClearCandidate;
}

Stage ClearCandidate() {
  const int span = SpanOfCandidate();
  for (int lead = 1; lead <= LeadCount; ++lead) RemoveUsedSlots(lead, span);
  EmptyCandidate();
  return Stage::kEndOfPass;
}

}  // namespace ecg::driver
