#pragma once

namespace ecg::pacing {

// The templates (PTemplates) follow the stimuli of the beat under analysis. `stimulus` is kAtrialSpike or
// kVentricularSpike: each feeds the template of its own number.

/// Makes the stimulus the template. Widths and PTemplate2PeakSum only come with the first update.
void CreatePTemplate(int stimulus);

/// Blends the stimulus into its template, which has to exist. Phases that no longer occur fade away.
void UpdatePTemplate(int stimulus);

}  // namespace ecg::pacing
