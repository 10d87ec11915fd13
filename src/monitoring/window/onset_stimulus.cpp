#include "monitoring/window/onset_stimulus.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::beat_window {
namespace {

/// The chosen slot of the lead, or the nearest one before it that was searched for a stimulus.
const WaveSlot& StimulusSlot(int lead) {
  const LeadSlots& slots = LeadWaveSlots[lead];
  int slot = slots.ChosenSlot;
  while (slot > 1 && slots.Slots[slot].SlotStimulusPosition == 0) --slot;
  return slots.Slots[slot];
}

/// Gives complex 0 the stimulus phases of the slot, and tells whether there are any.
bool TakePhases(int lead, const WaveSlot& slot) {
  NewComplex().PCandidateComponents[lead][kVentricularSpike] = slot.SlotStimulusValues;
  return slot.SlotStimulusValues[1] != 0;
}

void SetStimulusDistance(int stimulus) {
  const int distance = NewComplex().Onset - stimulus;
  NewComplex().PCandidateDistance[kVentricularSpike] = distance == 0 ? 1 : distance;  // 0 would be no stimulus
}

/// Takes the phases of each rated lead, and returns the position of the earliest stimulus.
std::optional<int> CollectStimuli(const OnsetRatings& ratings) {
  int earliest = PortionLength2;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (ratings[lead].total <= 0) continue;
    const WaveSlot& slot = StimulusSlot(lead);
    if (TakePhases(lead, slot)) earliest = std::min<int>(earliest, slot.SlotStimulusPosition);
  }
  if (earliest == PortionLength2) return std::nullopt;
  return earliest;
}

bool StimuliAreVentricular() {
  const auto& beats = PacingStatistics.StimulusBeatCount;
  return beats[kAtrialPacing] < 0.05 * (beats[kVentricularPacing] + beats[kDualPacing]);
}

/// A paced QRS begins at its stimulus: of the leads with a fair rating the one that begins nearest to it wins.
void PullOnsetTo(int stimulus, const OnsetRatings& ratings, OnsetLead& best) {
  QrsComplex& complex = NewComplex();
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int total = ratings[lead].total;
    if (complex.LeadCodes[lead] < kGoodLead || total <= 0.2 * best.value) continue;
    const int delay = OwnOnset(lead) - stimulus;
    if (std::abs(delay) < std::abs(complex.Onset - stimulus) && (total > 0.25 * best.value || delay > 0)) {
      complex.Onset = OwnOnset(lead);
      best = {lead, ratings[lead].score};
    }
  }
}

std::optional<int> LatestOnsetOutOfReach(int stimulus, const OnsetRatings& ratings) {
  std::optional<int> latest;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (ChosenComponentCount[lead] <= kMissingLead || ratings[lead].total <= 0) continue;
    if (OwnOnset(lead) > latest.value_or(stimulus + PacingIntervalMin)) latest = OwnOnset(lead);
  }
  return latest;
}

/// The complex begins at `onset`, and only a stimulus shortly before that is its ventricular one.
void RestartAt(int onset, const OnsetRatings& ratings) {
  QrsComplex& complex = NewComplex();
  complex.Onset = onset;
  complex.PCandidateDistance[kVentricularSpike] = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] < kUsableLead || ratings[lead].total <= 0) continue;
    const WaveSlot& slot = StimulusSlot(lead);
    if (onset - slot.SlotStimulusPosition >= PacingIntervalMin) continue;
    if (TakePhases(lead, slot)) SetStimulusDistance(slot.SlotStimulusPosition);
  }
}

}  // namespace

StimulusOutcome AttachStimulus(const OnsetRatings& ratings, OnsetLead& best) {
  const std::optional<int> stimulus = CollectStimuli(ratings);
  if (!stimulus) return StimulusOutcome::kNone;
  if (StimuliAreVentricular()) PullOnsetTo(*stimulus, ratings, best);
  if (NewComplex().Onset - *stimulus > PacingIntervalMin) return StimulusOutcome::kTooEarly;
  SetStimulusDistance(*stimulus);

  // When a lead begins long after the stimulus, the others may have begun with an atrial stimulus and its P wave.
  if (const std::optional<int> late_onset = LatestOnsetOutOfReach(*stimulus, ratings)) {
    MatchPWaveTemplate(kNewComplex, kVentricularSpike);
    if (NewComplex().PTemplateChoice[kVentricularSpike] == kAtrialSpike) RestartAt(*late_onset, ratings);
  }
  return StimulusOutcome::kAttached;
}

}  // namespace ecg::beat_window
