// Stimuli that the recorder has measured and listed itself, so that the signal needn't be searched. The host delivers
// no such list: during the monitoring nothing here runs.

#include "monitoring/pacing/listed_stimuli.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_terms.h"
#include "monitoring/pacing/stimulus_phases.h"
#include "recording/lead_limits.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"
#include "recording/rest_ecg.h"

namespace ecg::pacing {
namespace {

int LastListedLead() { return std::min<int>(LeadCount, kStimulusLeads); }

void TakePlace(QrsComplex& complex, int stimulus, int entry) {
  complex.PCandidateDistance[stimulus] = complex.Onset - StimulusLists.Position[entry];
}

void TakeShape(QrsComplex& complex, int stimulus, int entry) {
  for (int lead = 1; lead <= LastListedLead(); ++lead) {
    complex.PCandidateComponents[lead][stimulus] = StimulusLists.Shape[entry][lead];
    complex.PCandidateWidth[lead][stimulus] = StimulusLists.Width[entry][lead];
  }
}

// ---- Stimuli before the complex

/// Up to here stimuli belong to the complex before. When the atrial stimulus fell into that one, the ventricular one
/// is still to come.
int EndOfEarlierStimuli(int complex) {
  const QrsComplex& before = ComplexWindow[complex + 1];
  const int qrs_end = before.QrsEnd + Dur25;
  const bool stimulus_is_due =
      complex == kCurrentComplex && HasClass(PreviousBeat, kPseudofusionBeat) && HasSubtype(PreviousBeat, kDualPacing);
  if (!stimulus_is_due) return qrs_end;
  const int stimulus = before.Onset - before.PCandidateDistance[kVentricularSpike];
  return std::max(qrs_end, stimulus + PTemplates.PTemplatePosition[kDelayBetweenStimuli] + Dur50);
}

/// A complex of no known form shortly before may itself be no more than this stimulus.
bool BelongsToEarlierComplex(int complex, int position) {
  const QrsComplex& before = ComplexWindow[complex + 1];
  const bool may_be_false = before.MatchStatus == kNoFormMatch && position > ComplexWindow[complex].Onset - Dur300 &&
                            position > before.Onset + Dur100;
  return position <= EndOfEarlierStimuli(complex) && !may_be_false;
}

bool PrecedesVentricularStimulus(const QrsComplex& complex, int distance) {
  const int ventricular = complex.PCandidateDistance[kVentricularSpike];
  return distance > 0 && (ventricular != 0 ? distance > ventricular : distance >= PacingIntervalMin);
}

void TakeAtrialStimulus(QrsComplex& complex, int entry) {
  for (int lead = 1; lead <= LastListedLead(); ++lead) {
    if (complex.LeadCodes[lead] < kUsableLead) continue;
    complex.PCandidateWidth[lead][kAtrialSpike] = StimulusLists.Width[entry][lead];
    if (LargestPhaseSize(StimulusLists.Shape[entry][lead]) <= 4) continue;
    complex.PCandidateComponents[lead][kAtrialSpike] = StimulusLists.Shape[entry][lead];
    ++PCandidateLeadCount;
  }
  if (PCandidateLeadCount > 0) TakePlace(complex, kAtrialSpike, entry);
}

/// It has about the size of the template's peak, in that direction; or it is too deep to be anything else.
bool LooksLikeStimulus(const Phases& phases, int peak) {
  const auto [lowest, highest] = std::minmax<int>({0, phases[1], phases[2], phases[3]});
  const int size = peak > 0 ? highest : -lowest;
  return (size > 35 && 2.5 * size > std::abs(peak) && size < 2.5 * std::abs(peak)) || lowest < -100;
}

/// A stimulus without a complex behind it needs the less proof, the longer the interval is that it lies in.
void TakeFarStimulus(QrsComplex& complex, int entry, int template_number) {
  int like_template = 0;
  int with_width = 0;
  for (int lead = 1; lead <= LastListedLead(); ++lead) {
    if (complex.LeadCodes[lead] < kUsableLead || !IsQuietBefore(complex, lead)) continue;
    complex.PCandidateWidth[lead][kFarSpike] = StimulusLists.Width[entry][lead];
    if (StimulusLists.Width[entry][lead] > 0) ++with_width;
    if (!LooksLikeStimulus(StimulusLists.Shape[entry][lead], PTemplates.PTemplatePeak[lead][template_number])) continue;
    complex.PCandidateComponents[lead][kFarSpike] = StimulusLists.Shape[entry][lead];
    ++like_template;
  }
  const bool late = complex.RR > 1.3 * PacedRR || complex.RR > PacedRR + Dur200;
  if (like_template > LeadQuorum || (like_template > 0 && late) ||
      (with_width > LeadQuorumMajor && complex.RR > Dur1500)) {
    TakePlace(complex, kFarSpike, entry);
  }
}

// ---- The stimulus at the QRS onset

void CompleteVentricularStimulus(QrsComplex& complex) {
  const int position = complex.Onset - complex.PCandidateDistance[kVentricularSpike];
  int entry = StimulusLists.Count;
  while (entry > 0 && StimulusLists.Position[entry] > position + Dur50) --entry;
  if (entry > 0 && StimulusLists.Position[entry] >= position - Dur50) TakeShape(complex, kVentricularSpike, entry);
}

/// It has the shape of the atrial stimulus, and the patient's own QRS follows after a PQ interval.
bool VentricularStimulusIsAtrial(const QrsComplex& complex) {
  const bool has_own_form = (CurrentForm == kMainForm && complex.MatchStatus == kCurrentFormMatch) ||
                            (CurrentForm == kChangedForm && complex.MatchStatus == kOtherMainFormMatch);
  return complex.PCandidateDistance[kAtrialSpike] == 0 && PacingChamber != kVentricularPacing &&
         complex.PTemplateChoice[kVentricularSpike] == kAtrialSpike && has_own_form &&
         complex.PCandidateDistance[kVentricularSpike] > PacingIntervalMin;
}

void TakeStimulusNearestToOnset(QrsComplex& complex) {
  for (int entry = StimulusLists.Count; entry > 0; --entry) {
    const int distance = complex.Onset - StimulusLists.Position[entry];
    if (distance >= complex.PCandidateDistance[kAtrialSpike]) return;
    const int nearest = complex.PCandidateDistance[kVentricularSpike];
    if (distance < -Dur75 || (nearest != 0 && std::abs(distance) >= std::abs(nearest))) continue;
    TakePlace(complex, kVentricularSpike, entry);
    TakeShape(complex, kVentricularSpike, entry);
  }
}

}  // namespace

void TakeListedStimuli(int complex) {
  QrsComplex& own = ComplexWindow[complex];
  for (int entry = StimulusLists.Count; entry > 0; --entry) {
    if (BelongsToEarlierComplex(complex, StimulusLists.Position[entry])) return;
    const int distance = own.Onset - StimulusLists.Position[entry];
    if (!PrecedesVentricularStimulus(own, distance)) continue;

    if (distance < PacingIntervalMax && PacingChamber != kVentricularPacing) {
      TakeAtrialStimulus(own, entry);
      continue;
    }
    for (const int template_number : {kAtrialSpike, kVentricularSpike}) {
      if (PTemplates.PTemplatePosition[template_number] != 0) TakeFarStimulus(own, entry, template_number);
    }
  }
}

}  // namespace ecg::pacing

namespace ecg {

void ReassignStimulusCandidates(int complex) {
  QrsComplex& own = ComplexWindow[complex];
  pacing::CompleteVentricularStimulus(own);
  if (!pacing::VentricularStimulusIsAtrial(own)) return;
  pacing::MoveStimulus(own, kVentricularSpike, kAtrialSpike);
  pacing::TakeStimulusNearestToOnset(own);
}

}  // namespace ecg
