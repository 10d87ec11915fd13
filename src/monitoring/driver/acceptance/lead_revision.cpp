#include <cstdlib>

#include "monitoring/classification/beat_classification.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/acceptance/baseline_slopes.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/window/complex_bounds.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

/// Tells whether a good lead starts its QRS at quite another time than the leads together.
bool HasStrayOnset() {
  const QrsComplex& beat = CurrentComplex();
  return CountLeadsWhere([&](int lead) {
           return beat.LeadCodes[lead] >= kGoodLead &&
                  std::abs(beat.WavePoints[lead][kOnsetPoint] - beat.Onset) >= Dur30;
         }) > 0;
}

/// In a tachycardia of a known form the beats start on each other's T waves: there is no baseline to judge.
bool IsInKnownTachycardia() {
  const auto fast_and_alike = [](const QrsComplex& complex) {
    return complex.SameAsPrevious == 1 && complex.RR < ShortRRLimit;
  };
  const QrsComplex& beat = CurrentComplex();
  const bool known_form = beat.MatchStatus != kNoFormMatch && FormTable[beat.BestForm].ComplexCount > 5;
  return known_form && (fast_and_alike(beat) || fast_and_alike(LatestComplex())) && !IsSqueezedIn();
}

/// A drifting baseline demotes a good lead; a very level one clears a lead that the wave search had doubts about.
/// Tells whether the lead was demoted.
bool ReviseByBaseline(int lead, bool spare_good_leads) {
  ShortInt& code = CurrentComplex().LeadCodes[lead];
  const bool doubted = code == kDoubtfulLead || code == kUnsteadyLead;
  if (spare_good_leads && !doubted) return false;

  if (!LeadBaselineUnsteady(lead, 0.6F)) {
    if (doubted && !LeadBaselineUnsteady(lead, 0.3F)) code = kVeryGoodLead;
    return false;
  }
  if (code < kGoodLead) return false;
  code = kUnsteadyLead;
  return true;
}

/// Demotes a good lead with large deflections around the beat, and tells whether it did. The form of a known
/// extrasystole keeps a lead from being called noisy.
bool ReviseByDeflections(int lead) {
  QrsComplex& beat = CurrentComplex();
  ShortInt& code = beat.LeadCodes[lead];
  const int old_code = code;
  if (old_code < kGoodLead) return false;

  const bool may_be_noisy = beat.MatchStatus != kFurtherFormMatch;
  const int t_wave = std::abs(beat.SetA[lead][kFirstTElement]) + std::abs(beat.SetA[lead][kSecondTElement]);
  for (const int complex : {kCurrentComplex, kLatestComplex}) {
    const int deflection = ComplexWindow[complex].ComplexLargestDeflection[lead];
    if (ComplexWindow[complex].RR >= Dur600 || deflection <= 0.6 * Swing(beat, lead)) continue;
    // In so short an interval the deflection may be the T wave, as long as it is no larger.
    if (may_be_noisy && deflection > 0.6 * t_wave) {
      code = kNoisyLead;
    } else if (code > kGoodLead) {
      code = kGoodLead;
    }
  }
  if (may_be_noisy && (beat.ComplexNoiseMaxNear[lead] > 90 || beat.ComplexNoiseSumNear[lead] > 150)) code = kNoisyLead;
  return code != old_code;
}

}  // namespace

Stage ReviseLeadsByBaseline(Pass& pass) {
  const QrsComplex& beat = CurrentComplex();
  const bool stray_onset = HasStrayOnset();
  const bool spare_good_leads = !stray_onset && IsInKnownTachycardia();

  bool demoted = false;
  pass.good_leads = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    MeasureBaselineSlopes(lead);
    if (beat.LeadCodes[lead] != kSwingLead) {
      demoted |= ReviseByBaseline(lead, spare_good_leads);
      demoted |= ReviseByDeflections(lead);
    }
    if (IsPosition(beat.Onset) && beat.LeadCodes[lead] >= kGoodLead) ++pass.good_leads;
  }

  // A demoted lead may have been the one that gave the beat its onset and its reference point.
  if (demoted && HasOrdinaryOnset(beat)) {
    if (stray_onset) RedelineateComplex(kCurrentComplex);
    SetComplexReferencePoint(kCurrentComplex);
    UpdateReferenceRR();
  }
  return Stage::kVoteOnCurrentBeat;
}

}  // namespace ecg::driver
