#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg::pacing {

// What form and leads of the beat under analysis say about pacing. Leads are positions in LeadList.

/// Size of the ventricular stimulus of that beat, 0 = it has none. A dead lead keeps the value of an earlier beat.
RECORDED(Table<SmallInt, 1, kMaxLeads>) PCandidate2Peak;

/// How a complex stands to the two main forms.
enum class FormRelation {
  kNarrow,  ///< about as narrow as the patient's own beats, and unlike the paced ones
  kUndecided,
  kEitherForm,  ///< it matches both
  kPacedForm,
};

struct PacedBeatEvidence {
  // ---- The form

  /// Margins of the comparisons with the form of the patient's own beats, and with the paced one.
  int own_margin = 0;
  int paced_margin = 0;
  /// The highest top or deepest bottom of the QRS in a good lead; lead 0 = none.
  int best_wave_lead = 0;
  int best_wave_element = 0;
  int best_wave_amplitude = 0;
  FormRelation relation = FormRelation::kUndecided;

  bool MatchesPacedForm() const {
    return relation == FormRelation::kEitherForm || relation == FormRelation::kPacedForm;
  }

  // ---- The leads

  /// Leads that can't tell whether there is a ventricular stimulus.
  int unusable_leads = 0;
  /// The others that show one; a very convincing lead counts twice.
  int stimulus_leads = 0;
  /// Leads with a large one, usable or not.
  int strong_stimulus_leads = 0;
};

/// The evidence of the form; no lead is counted yet.
PacedBeatEvidence JudgeForm();

/// Counts the leads, and renews PCandidate2Peak. Lowers the code of a lead that is coming off, or that the stimulus
/// overdrives.
void JudgeLeads(PacedBeatEvidence& evidence);

/// The largest deflection around the complex that a stimulus has to stand out from.
int LeadNoiseLevel(int lead);

/// Tells whether stimuli, or else width and timing, speak for a complex that the pacemaker has caused.
bool IsPacedComplex(const PacedBeatEvidence& evidence);

}  // namespace ecg::pacing
