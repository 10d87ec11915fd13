// A P wave that wasn't found may be hidden by noise. It is absent only where quiet leads should have shown it.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_wave_analysis.h"
#include "monitoring/p_waves/types/p_types.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

/// Amplitudes, summed over the leads.
struct PEvidence {
  /// The usual P waves of the leads that are quiet enough to show them.
  int absence = 0;
  /// What was seen, or could have been overlooked.
  int presence = 0;
  /// What looks like a P wave.
  int visible = 0;
};

bool HasCleanPAtUsualPlace(int lead) {
  const PReference& usual = CurrentPReference();
  const int amplitude = LeadPAmplitude[lead];
  return usual.RefPQ > 0 && std::abs(LeadPQ[lead] - usual.RefPQ) < Dur50 && amplitude > LeadNonPWaveAmplitude[lead] &&
         amplitude > 2 && amplitude * 3 > usual.RefSwing[lead];
}

void WeighSearchedLead(int lead, PEvidence& evidence) {
  const int amplitude = LeadPAmplitude[lead];
  if (HasCleanPAtUsualPlace(lead)) {
    evidence.visible += amplitude;
    evidence.presence += 3 * amplitude;
    return;
  }

  const int usual = CurrentPReference().RefSwing[lead];
  const int atrial_waves = LeadNonPWaveAmplitude[lead];
  const int other_waves = MaxWaveAmplitude[lead];
  if (amplitude > 2) evidence.visible += amplitude + atrial_waves;
  evidence.presence += std::max({amplitude, atrial_waves, other_waves});
  if (other_waves < 3 || (other_waves < 5 && other_waves < usual)) evidence.absence += usual;
}

}  // namespace

bool PWaveIsAbsent() {
  PEvidence evidence;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPCandidate[lead] > 0 && std::abs(float{SegmentBaselineSlope[lead]}) < AmplitudeLimit3) {
      WeighSearchedLead(lead, evidence);
    } else if (CurrentComplex().LeadCodes[lead] > kUsableLead) {
      // A lead that couldn't be searched gets the benefit of the doubt.
      evidence.presence += CurrentPReference().RefSwing[lead];
      evidence.visible += RoundHalfEven(0.5 * LeadPAmplitude[lead]);
    }
  }
  return evidence.absence > evidence.presence && evidence.visible < 4 && HiddenAtrialWaveAmplitude[CurrentBeat] < 4;
}

}  // namespace ecg::atrial
