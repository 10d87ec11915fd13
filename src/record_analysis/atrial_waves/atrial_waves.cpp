/*
 * Searches the chosen leads of a pass for atrial waves, with the QRS complexes blanked out first.
 * Up to three trains per lead, one from the general search and one for each direction of sharp
 * waves, are added to totals for the whole record. The totals build up over the leads and are not
 * cleared here.
 */
#include "record_analysis/atrial_waves/atrial_waves.h"

#include <memory>

#include "record_analysis/atrial_waves/polar_waves.h"
#include "record_analysis/atrial_waves/qrs_blanking.h"
#include "record_analysis/atrial_waves/wave_train.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/record_heart_rates.h"
#include "record_analysis/measurement/qt_interval.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

/// Where there is a choice: aVR adds nothing to the other limb leads, and in V3 to V5 the ventricles drown the atria.
bool IsSearched(int lead) { return RecordedLeadCount < 6 || (lead <= kLeadV2 && lead != kLeadAvr) || lead == kLeadV6; }

// The rate belongs to the highest train, and the first one wins a tie. Trains of 12, 20 and 20
// give a sum of 52, a largest height of 20 and the rate of the second train.
void AddToRecord(const atrial_waves::WaveTrain& train) {
  AtrialWaveAmplitudeSum += train.amplitude;
  if (train.amplitude > LargestAtrialWaveAmplitude) {
    LargestAtrialWaveAmplitude = train.amplitude;
    AtrialWaveRate = RatePerMinute(train.interval);
  }
}

}  // namespace

void AnalyzeAtrialWaves(int pass) {
  // One buffer serves all leads; the blanking must come before the three searches that read it.
  const auto work = std::make_unique<LeadSignal>();
  for (const int lead : LeadsOfPass(pass)) {
    if (!IsSearched(lead)) continue;
    atrial_waves::BlankQrsComplexes(pass, lead, *work);
    CurrentQt = ExpectedQt;

    if (const auto train = atrial_waves::AnalyzeLeadAtrialWaves(pass, lead, *work)) {
      AddToRecord(*train);
      LeadAtrialWaveAmplitude[lead] = train->amplitude;
    }
    if (const auto upward = atrial_waves::AnalyzeLeadPolarWaves(pass, lead, *work, 1)) AddToRecord(*upward);
    if (const auto downward = atrial_waves::AnalyzeLeadPolarWaves(pass, lead, *work, -1)) {
      AddToRecord(*downward);
      // Replaces the height from the first search, even if that was larger.
      LeadAtrialWaveAmplitude[lead] = downward->amplitude;
    }
  }
}

}  // namespace ecg
