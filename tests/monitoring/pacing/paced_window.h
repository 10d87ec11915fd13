#pragma once

#include "monitoring/driver/steady_window.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_state.h"
#include "monitoring/pacing/stimulus_phases.h"
#include "recording/beat_tables.h"

namespace ecg::pacing {

inline Phases MakePhases(int first, int second = 0, int third = 0) {
  return {SmallInt(first), SmallInt(second), SmallInt(third)};
}

/// A patient's own steady rhythm with a QRS of 22 samples, and a pacemaker of the same interval that keeps still. The
/// beat under analysis starts at 1400.
inline void StartPacemakerWindow(int lead_count) {
  driver::StartSteadyWindow(lead_count);
  PacemakerFlag = 1;
  PacedRR = 200;
  PacingLimit4 = Dur300;
}

/// Gives a complex a stimulus that is the same in all leads.
inline void PlaceStimulus(int complex, int stimulus, int distance, const Phases& phases = MakePhases(60, -20)) {
  ComplexWindow[complex].PCandidateDistance[stimulus] = distance;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    ComplexWindow[complex].PCandidateComponents[lead][stimulus] = phases;
    ComplexWindow[complex].PCandidateWidth[lead][stimulus] = 4;
  }
}

inline void PlaceTemplate(int stimulus, int distance, const Phases& phases) {
  PTemplates.PTemplatePosition[stimulus] = distance;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    PTemplates.PTemplateAmplitudes[lead][stimulus] = phases;
    PTemplates.PTemplateComponentCount[lead][stimulus] = PhaseCount(phases);
    PTemplates.PTemplatePeak[lead][stimulus] = phases[LargestPhase(phases)];
  }
}

}  // namespace ecg::pacing
