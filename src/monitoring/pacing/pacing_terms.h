#pragma once

#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/beat_tables.h"
#include "recording/start_references.h"

namespace ecg::pacing {

// Terms in which the rules of this room speak. With a pacemaker the main form is that of the patient's own beats, and
// the changed form that of the ventricular paced ones.

/// QRS durations of these two forms; 0 until the form has been seen.
inline int OwnQrsWidth() { return QrsWidthOfForm(kMainForm); }
inline int PacedQrsWidth() { return QrsWidthOfForm(kChangedForm); }

/// Number of beats that have confirmed pacing of the ventricle, with or without the atrium: the more there are, the
/// surer the paced form is.
inline int VentricularPacedBeats() {
  return PacingStatistics.StateConfirmBeats[kVentricularPacing] + PacingStatistics.StateConfirmBeats[kDualPacing];
}

/// Tells whether the lead has no deflection before the complex that is large enough to be taken for a stimulus.
inline bool IsQuietBefore(const QrsComplex& complex, int lead) { return complex.ComplexLargestDeflection[lead] < 40; }

/// BeatSubtype of an artefact in which a stimulus is involved.
inline constexpr int kStimulusArtefactSubtype = 3;

/// Makes the beat under analysis such an artefact.
inline void MarkStimulusArtefact() {
  BeatClasses[CurrentBeat] = kArtefactBeat;
  BeatSubtype[CurrentBeat] = kStimulusArtefactSubtype;
}

/// Puts a stimulus of the complex into another slot, and empties its old one.
inline void MoveStimulus(QrsComplex& complex, int from, int to) {
  const auto move = [=](auto& slots) {
    slots[to] = slots[from];
    slots[from] = {};
  };
  move(complex.PCandidateDistance);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    move(complex.PCandidateComponents[lead]);
    move(complex.PCandidateWidth[lead]);
  }
}

}  // namespace ecg::pacing
