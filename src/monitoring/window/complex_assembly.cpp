/*
 * Builds complex 0 from the wave slots chosen for the leads, and repairs the window when complex 1
 * turns out to belong to complex 2. Assembly copies the lead data first, because the realignment
 * and the common onset read it from the complex, and then derives the positions that depend on the
 * onset. Merging measures complex 2 again where its T wave was cut off, and afterwards lets
 * complex 1 stand in for it.
 */
#include "monitoring/window/complex_assembly.h"

#include "base/saturation.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/measurement/complex_measurement.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "monitoring/window/common_onset.h"
#include "monitoring/window/repeated_search.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

void TakeOverLead(int lead) {
  QrsComplex& complex = NewComplex();
  // A reference: the change to kDroppedLead below also goes into ChosenComponentCount, not just
  // into the complex.
  SmallInt& code = ChosenComponentCount[lead];
  if (DroppedLeadFlags[lead] > 0 && code == kMissingLead) code = kDroppedLead;
  complex.SlotSelectionFlags[lead] = DroppedLeadFlags[lead];
  complex.LeadCodes[lead] = code;

  // A dropped lead still has waves if a slot was chosen for it. Without waves the function leaves
  // the lead's points and sets as they are.
  const bool has_waves = code > kMissingLead || (code == kDroppedLead && LeadWaveSlots[lead].ChosenSlot > 0);
  if (!has_waves) return;
  const WaveSlot& slot = LeadWaveSlots[lead].Chosen();
  complex.WavePoints[lead] = slot.SlotWavePoints;
  complex.SetA[lead] = slot.SlotSetA;
  complex.SetB[lead] = slot.SlotSetB;
  complex.SetC[lead] = slot.SlotSetC;
}

/// Paced and blocked complexes begin slowly, and some leads miss that. Close behind the previous beat a slow beginning
/// would rather be its T wave.
bool MayBeginSlowly() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (NewComplex().LeadCodes[lead] == kSwingLead) return false;
  }
  const bool has_wide_beats =
      PacemakerFlag > 0 || QrsWidthOfForm(kMainForm) > Dur110 || QrsWidthOfForm(kChangedForm) > Dur100;
  // The common onset isn't determined yet, so that of the reference lead serves here. With the
  // previous onset at 1000, one at 1080 is still too close and one at 1081 is far enough.
  const int onset = WindowOffset + NewComplex().WavePoints[ComplexReferenceLead][kOnsetPoint];
  return has_wide_beats && onset - LatestComplex().AbsoluteOnset > 80;
}

void ForgetMatches(QrsComplex& complex) {
  complex.EarlyPairFlag = 0;
  complex.MatchStatus = kNoFormMatch;
  complex.SameAsPrevious = 0;
  complex.TWaveLikeness = 0;
  for (FormMatchRecord& match : complex.FormMatches) match.ClearResult();
}

/// Complex 1 has cut off the T wave of complex 2, which may now reach up to the candidate.
void MeasureCurrentComplexAgain() {
  QrsComplex& complex = CurrentComplex();
  for (int lead = 1; lead <= LeadCount; ++lead) complex.RemeasureLead[lead] = 1;
  // Complex 1 lends its place: with the candidate's onset it marks how far the T wave may reach.
  // MergeOverlappingComplexes overwrites this value afterwards.
  LatestComplex().Onset = NewComplex().Onset;
  MeasureComplexLeads(kCurrentComplex, kMissingLead);
  MatchComplexToForms(kCurrentComplex, kUnsteadyLead);
  for (int lead = 1; lead <= LeadCount; ++lead) complex.RemeasureLead[lead] = 0;
  complex.ComplexChangedFlag = 0;
}

}  // namespace

void AssembleNewComplex() {
  QrsComplex& complex = NewComplex();
  complex.DroppedLeadCount = DroppedLeadCount;
  for (int lead = 1; lead <= LeadCount; ++lead) TakeOverLead(lead);
  if (MayBeginSlowly()) beat_window::RealignLeadOnsets();
  beat_window::DetermineComplexOnset();

  const WavePointTable& reference = LeadWaveSlots[ComplexReferenceLead].Chosen().SlotWavePoints;
  // No lead could be trusted and there was no earlier onset to keep: the reference lead decides.
  // AbsoluteOnset is derived from the result, so it has to come after this.
  if (!IsPosition(complex.Onset)) complex.Onset = reference[kOnsetPoint];
  complex.QrsEnd = reference[kQrsEndPoint];
  complex.AbsoluteOnset = WindowOffset + complex.Onset;
  complex.TEnd = kNoPosition;
  ForgetMatches(complex);
}

void MergeOverlappingComplexes() {
  QrsComplex& dropped = LatestComplex();
  const QrsComplex& kept = CurrentComplex();
  // Tested before anything is overwritten, as it needs the real onset of complex 1. Behind the
  // usual QT of the form plus Dur50 the T wave was complete, and complex 2 keeps its measurements.
  const bool lay_on_t_wave = dropped.Onset < kept.Onset + FormTable[CurrentForm].Measures[kQtMeasure] + Dur50;
  if (lay_on_t_wave) MeasureCurrentComplexAgain();

  // The noise before the candidate is measured from complex 1: that stands in for complex 2.
  dropped.Onset = kept.Onset;
  dropped.QrsEnd = kept.QrsEnd;
  for (int lead = 1; lead <= LeadCount; ++lead)
    dropped.WavePoints[lead][kTEndPoint] = kept.WavePoints[lead][kTEndPoint];
  MeasureInterbeatActivity(kNewComplex);
  // The candidate's interval began at complex 1 and now begins at complex 2: 90 and 40 become 130.
  NewComplex().RR = Saturated16(NewComplex().RR + dropped.RR);  // false complexes can go on for minutes
}

}  // namespace ecg
