// Which known stimulus a new one looks like: one of the two templates, and one of those of the complex before it.

#include "monitoring/complex_window.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_state.h"
#include "monitoring/pacing/stimulus_phases.h"
#include "recording/patient_info.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

/// By how much the stimulus is rather like than unlike the reference; 0 unless the leads also vote for it.
/// `references` holds the phases as [lead][reference].
int MatchMargin(const QrsComplex& complex, int stimulus, const auto& references, int reference) {
  int votes = 0;
  int margin = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] <= kNoisyLead) continue;
    const pacing::PhaseComparison comparison =
        pacing::ComparePComponents(complex.PCandidateComponents[lead][stimulus], references[lead][reference]);
    if (comparison.overlap >= comparison.mismatch) {
      ++votes;
    } else if (2 * comparison.overlap < comparison.mismatch) {
      --votes;
    }
    margin += comparison.Margin();
  }
  return votes > 0 ? margin : 0;
}

/// The atrial or the ventricular reference, whichever matches better; 0 = neither does. One at distance 0 is absent.
int BestReference(const QrsComplex& complex, int stimulus, const auto& references, const auto& distances) {
  int best = 0;
  int best_margin = 0;
  for (const int reference : {kAtrialSpike, kVentricularSpike}) {
    if (distances[reference] == 0) continue;
    const int margin = MatchMargin(complex, stimulus, references, reference);
    if (margin > best_margin) {
      best = reference;
      best_margin = margin;
    }
  }
  return best;
}

}  // namespace

void MatchPWaveTemplate(int complex, int stimulus) {
  QrsComplex& own = ComplexWindow[complex];
  if (VelmoFlag == 1) {  // no shapes are compared: a pacemaker for one chamber has only one kind of stimulus
    own.PTemplateChoice[stimulus] = 0;
    if (PacingChamber == kAtrialPacing) own.PPreviousMatch[stimulus] = kAtrialSpike;
    if (PacingChamber == kVentricularPacing) own.PPreviousMatch[stimulus] = kVentricularSpike;
    return;
  }
  const QrsComplex& before = ComplexWindow[complex + 1];
  own.PTemplateChoice[stimulus] =
      BestReference(own, stimulus, PTemplates.PTemplateAmplitudes, PTemplates.PTemplatePosition);
  own.PPreviousMatch[stimulus] = BestReference(own, stimulus, before.PCandidateComponents, before.PCandidateDistance);
}

}  // namespace ecg
