/*
 * Draws artificial heart signals and the state around them, so that detection tests run on a trace
 * with known corners. StartWindow comes first: it puts the latest beat, the rhythm, the main form
 * and a faint noise in place. The drawing functions then add to that trace by sample position, and
 * AddSlots enters finds as if a search had made them. SlotOnsets and ChosenCodes turn the shared
 * tables back into plain vectors for comparison.
 */
#pragma once

#include <cstdlib>
#include <vector>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/forms/form_table.h"
#include "recording/lead_limits.h"
#include "recording/patient_info.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "support/monitored_leads.h"
#include "support/pulses.h"

namespace ecg::drawn_window {

inline constexpr int kLatestOnset = 1000;
/// Where the next beat is due.
inline constexpr int kDueOnset = 1200;

// Both windows get the same value, and shapes drawn over one another or over the noise sum up.
inline void Add(int lead, int position, int value) {
  PortionSignalWindow[lead][position] += value;
  ReceivedSignalWindow[lead][position] += value;
}

/// Adds straight lines between the corners to a lead.
inline void Draw(int lead, const std::vector<Corner>& corners) {
  for (std::size_t k = 1; k < corners.size(); ++k) {
    const auto [from, start] = corners[k - 1];
    const auto [to, end] = corners[k];
    // Starting at from + 1 counts a corner shared by two lines once. From {1200, 0} to {1207,
    // 120}, sample 1201 gets 120 * 1 / 7 = 17.
    for (int i = from + 1; i <= to; ++i) Add(lead, i, start + (end - start) * (i - from) / (to - from));
  }
}

/// R and S in 80 ms; the usual form has a height of 120.
inline void DrawQrs(int lead, int onset, int height = 120) {
  // The default height gives R 120 and S -40: a swing of 160 within 7 samples, as StartWindow
  // enters it in the main form.
  Draw(lead, {{onset, 0}, {onset + 7, height}, {onset + 14, -height / 3}, {onset + 20, 0}});
}

inline void Flatten(int lead, int from, int to) {
  for (int i = from; i <= to; ++i) PortionSignalWindow[lead][i] = ReceivedSignalWindow[lead][i] = 0;
}

/// A monitoring at 75 beats a minute whose latest beat is at kLatestOnset. The leads show only a trace of noise.
inline void StartWindow(int lead_count) {
  StartLeadsAt250Hz(lead_count);
  // 200 samples at 250 Hz are 800 ms, hence 75 beats a minute.
  MeanRR = ReferenceRR = kDueOnset - kLatestOnset;
  TrackedQt = CurrentQt = 95;
  ShortRRLimit = 119;
  WindowWriteIndex = 2500;
  PortionSearchLimit = 2400;

  FormRecord& form = FormTable[kMainForm];
  form.Measures[kQrsMeasure] = 20;
  for (int lead = 1; lead <= lead_count; ++lead) {
    form.SetA[lead][kSwingElement] = 160;
    form.SetA[lead][kTopElement] = 120;
    form.SetA[lead][kBottomElement] = 40;
    form.SetB[lead][kQrsEndElement] = 20;
    form.SetC[lead][kSwingElement] = 7;
    // Without abs, the remainder would be -1 at some negative positions.
    for (int i = kFirstKeptPosition; i <= WindowWriteIndex; ++i) Add(lead, i, std::abs(i) / 3 % 2);
  }
  QrsComplex& latest = LatestComplex();
  latest.AbsoluteOnset = latest.Onset = kLatestOnset;
  latest.QrsEnd = kLatestOnset + 20;
  latest.RR = MeanRR;
  NewComplex().MatchStatus = kCurrentFormMatch;
}

struct SlotSketch {
  int onset;
  int code = kVeryGoodLead;
  int swing = 160;
  int duration = 20;
};

/// Appends slots to a lead without drawing their signal.
inline void AddSlots(int lead, const std::vector<SlotSketch>& sketches) {
  LeadSlots& slots = LeadWaveSlots[lead];
  for (const auto& [onset, code, swing, duration] : sketches) {
    WaveSlot& slot = slots.Slots[++slots.SlotCount];
    // WindowOffset must have its final value before slots are added.
    slot.SlotAbsoluteOnset = WindowOffset + onset;
    slot.SlotComponentCount = code;
    slot.SlotWavePoints[kOnsetPoint] = onset;
    // A duration of 20 puts R 6 and S 13 samples after the onset.
    slot.SlotWavePoints[kRPoint] = slot.SlotWavePoints[kTopPoint] = onset + duration / 3;
    slot.SlotWavePoints[kSPoint] = slot.SlotWavePoints[kBottomPoint] = onset + 2 * duration / 3;
    slot.SlotWavePoints[kQrsEndPoint] = onset + duration;
    slot.SlotSetA[kSwingElement] = swing;
    slot.SlotSetA[kTopElement] = swing * 3 / 4;
    slot.SlotSetA[kBottomElement] = swing / 4;
    slot.SlotSetB[kQrsEndElement] = duration;
    slot.SlotSetC[kSwingElement] = duration / 3;
  }
}

/// The onsets of a lead's slots, to the nearest ten samples.
inline std::vector<int> SlotOnsets(int lead) {
  std::vector<int> onsets;
  const LeadSlots& slots = LeadWaveSlots[lead];
  // 1195 to 1204 all give 1200, so a find may lie a few samples off the drawn onset.
  for (int slot = 1; slot <= slots.SlotCount; ++slot) onsets.push_back((slots.Slots[slot].Onset() + 5) / 10 * 10);
  return onsets;
}

inline std::vector<int> ChosenCodes() {
  return {ChosenComponentCount.begin(), ChosenComponentCount.begin() + LeadCount};
}

}  // namespace ecg::drawn_window
