#pragma once

#include <algorithm>
#include <initializer_list>

#include "monitoring/beat_numbers.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/lead_list.h"
#include "recording/monitoring_result.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::driver {

// Terms in which the rules of several stages speak. Leads are positions in LeadList.

/// The main form of the present beats.
inline const FormRecord& PresentForm() { return FormTable[CurrentForm]; }

/// Height of the largest swing of the QRS in a lead: the measure of its size.
inline int Swing(const QrsDescriptor& qrs, int lead) { return qrs.SetA[lead][kSwingElement]; }

/// The same, but from the Q wave to the top where that is more.
inline int SwingOrUpstroke(const QrsDescriptor& qrs, int lead) {
  return std::max(Swing(qrs, lead), qrs.SetA[lead][kQElement] + qrs.SetA[lead][kTopElement]);
}

/// Duration of the QRS in a lead.
inline int LeadQrsWidth(const QrsDescriptor& qrs, int lead) { return qrs.SetB[lead][kQrsEndElement]; }

inline bool HasAtrialSpike(const QrsComplex& complex) { return complex.PCandidateDistance[kAtrialSpike] != 0; }
inline bool HasVentricularSpike(const QrsComplex& complex) {
  return complex.PCandidateDistance[kVentricularSpike] != 0;
}

/// The small-lead score of a complex: the lowest that any form in use gives it. `lead_score(form, lead)` is 1 for a
/// lead that is much smaller than in the form. Without any form all leads count as small.
float LowestScoreOverForms(const auto& lead_score) {
  float lowest = kMaxLeads;
  for (int form = kFirstForm; form <= MonitoringResult.FormsInUse; ++form) {
    if (FormTable[form].ComplexCount <= 0) continue;
    lowest = std::min(lowest, SumOverLeads([&](int lead) { return lead_score(FormTable[form], lead); }));
  }
  return lowest;
}

/// Tells whether an interval differs by less than a quarter from those before each of the complexes.
inline bool FitsIntervalsOf(int interval, std::initializer_list<int> complexes) {
  return std::ranges::all_of(complexes, [interval](int complex) {
    const int other = ComplexWindow[complex].RR;
    return 0.75F * other < interval && interval < 1.25F * other;
  });
}

/// Tells whether the beat under analysis lies within the QT of the one before it, or between two beats of the rhythm.
inline bool IsSqueezedIn() { return TimingGrade == kWithinQtGrade || TimingGrade == kInterpolatedGrade; }

/// Tells whether a complex matches no form at all, or none but that of an extrasystole.
inline bool MatchesNoMainForm(const QrsComplex& complex) {
  return complex.MatchStatus == kNoFormMatch || complex.MatchStatus == kFurtherFormMatch;
}

/// The same, or the form of an extrasystole fits it better than the main form.
inline bool PrefersNoMainForm(const QrsComplex& complex) {
  return MatchesNoMainForm(complex) || complex.MatchStatus == kFurtherOverMainMatch;
}

/// Tells whether the onset of a complex can be judged by its neighbours. That of an extrasystole or of a paced beat
/// of unknown form can't: it differs from theirs for a reason.
inline bool HasOrdinaryOnset(const QrsComplex& complex) {
  const bool paced = PacemakerFlag != 0 && complex.MatchStatus != kCurrentFormMatch && HasVentricularSpike(complex);
  return complex.EarlyPairFlag == 0 && complex.MatchStatus != kFurtherFormMatch && !paced;
}

/// After a complex was measured and matched: nothing in it has changed since.
inline void ClearRemeasureRequests(QrsComplex& complex) {
  for (int lead = 1; lead <= LeadCount; ++lead) complex.RemeasureLead[lead] = 0;
  complex.ComplexChangedFlag = 0;
}

}  // namespace ecg::driver
