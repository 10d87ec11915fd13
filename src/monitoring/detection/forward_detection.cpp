// The look-ahead of the monitoring: each lead is scanned once, as far as its slots have room.

#include <algorithm>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/detection/steep_falls.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace detection {
namespace {

/// The level of the baseline, taken at the latest onset that the lead knows.
int BaseLevel(int lead, int left_limit) {
  LeadSlots& slots = LeadWaveSlots[lead];
  if (slots.SlotCount > 0) return WindowSample(lead, slots.Last().Onset());
  const int latest_onset = LatestComplex().WavePoints[lead][kOnsetPoint];
  return WindowSample(lead, IsPosition(latest_onset) ? latest_onset : left_limit);
}

/// Tells whether a stimulus right before a complex can be taken for a ventricular one: not when the pacemaker is known
/// to stimulate the atrium, or when the recorder lists the stimuli.
bool ExpectsVentricularStimuli() {
  const auto& paced_beats = PacingStatistics.StimulusBeatCount;
  return PacemakerFlag != 0 && PacingFileOpen == 0 && PacingChamber != kAtrialPacing &&
         paced_beats[kAtrialPacing] < 10 && paced_beats[kDualPacing] < 10;
}

/// Tells whether the slot holds only the stimulus of the complex that has just been found.
bool IsStimulusOfResult(const WaveSlot& slot) {
  const int onset = WaveSearchResult.Points[kOnsetPoint];
  const bool follows_at_once = onset - slot.QrsEnd() < Dur50;
  const bool is_complex_itself = slot.QrsDuration() >= Dur50 && onset - slot.Onset() > Dur80;
  return follows_at_once && !is_complex_itself;
}

/// Makes one paced complex of the stimulus in the slot and of the waves just found. It begins with the stimulus.
void MergeResultInto(WaveSlot& slot) {
  const int shift = WaveSearchResult.Points[kOnsetPoint] - slot.Onset();
  slot.SlotStimulusValues[1] = slot.SlotSetA[kTopElement];
  slot.SlotStimulusValues[2] = -slot.SlotSetA[kBottomElement] - slot.SlotSetA[kTopElement];
  slot.SlotStimulusPosition = slot.Onset();
  for (int element = kQElement; element <= kNotchElement; ++element) {
    slot.SlotWavePoints[element] = WaveSearchResult.Points[element];
    slot.SlotSetA[element] = WaveSearchResult.SetA[element];
    if (WaveSearchResult.SetB[element] > 0) slot.SlotSetB[element] = WaveSearchResult.SetB[element] + shift;
    slot.SlotSetC[element] = WaveSearchResult.SetC[element];
  }
  slot.SlotComponentCount = WaveSearchResult.Grade;
}

void KeepResult(int lead) {
  LeadSlots& slots = LeadWaveSlots[lead];
  if (slots.SlotCount > 0 && ExpectsVentricularStimuli() && IsStimulusOfResult(slots.Last())) {
    MergeResultInto(slots.Last());
  } else {
    StoreWaveSlot(lead, ++slots.SlotCount);
  }
}

/// Scans the lead behind `position`; returns how far it has come.
int ScanLead(int lead, int position) {
  LeadSlots& slots = LeadWaveSlots[lead];
  int left_limit = std::min(slots.SlotCount > 0 ? slots.Last().End() : 0, position);
  SetLeadThresholds(lead);

  while (slots.SlotCount < kMaxWaveSlots && position <= PortionSearchLimit) {
    const std::optional<Fall> fall = FindSteepFall(lead, position + 1, PortionSearchLimit + 1);
    if (!fall) return PortionSearchLimit + 1;

    const int fall_end = SearchAroundFall(lead, *fall, left_limit, BaseLevel(lead, left_limit));
    if (WaveSearchResult.Grade > kMissingLead && IsPosition(WaveSearchResult.Points[kOnsetPoint])) {
      KeepResult(lead);
      left_limit = slots.Last().End();
    }
    // What the search took for the wave behind the QRS may hold the next complex: only a short stretch is skipped.
    position = SearchBegin > fall_end && SearchBegin <= fall_end + Dur50 ? int{SearchBegin} : fall_end;
  }
  return position;
}

/// A search can walk back over the complex before it: then the later find is the whole one.
void RemoveOvertakenSlots(int lead) {
  const LeadSlots& slots = LeadWaveSlots[lead];
  for (int slot = 1; slot < slots.SlotCount;) {
    if (slots.Slots[slot + 1].SlotAbsoluteOnset > slots.Slots[slot].SlotAbsoluteOnset) {
      ++slot;
    } else {
      ShiftWaveSlots(lead, SlotShift::kRemove, slot, 1);
      slot = 1;
    }
  }
}

}  // namespace
}  // namespace detection

void DetectLeadComplexes() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    LeadSlots& slots = LeadWaveSlots[lead];
    if (slots.SlotCount >= kMaxWaveSlots) continue;

    slots.ResumePosition = std::max<int>(slots.ResumePosition, LatestComplex().AbsoluteOnset + Dur60);
    const int resume = slots.ResumePosition - WindowOffset;
    if (resume <= PortionSearchLimit) {
      // With a racing heart the window can move before a lead has been scanned as far as its new position 0.
      slots.ResumePosition = WindowOffset + detection::ScanLead(lead, std::max(resume, kFirstKeptPosition));
    }
    detection::RemoveOvertakenSlots(lead);
  }
}

}  // namespace ecg
