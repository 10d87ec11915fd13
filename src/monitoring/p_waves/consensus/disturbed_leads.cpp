// The last word on each lead: a P wave that is new has to lie in a quieter lead than one that repeats.

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

/// Tells whether the P wave differs from that of a recent beat whose P wave should be the usual one.
bool IsNewP(int lead) {
  constexpr CodeSet kWithoutUsualP{kArtefactBeat, kVentricularBeat, kSupraventricularBeat, kUncertainVentricularBeat,
                                   kPacedBeat};
  return (LeadPSimilar[1][lead] == 0 && HasOtherClass(PreviousBeat, kWithoutUsualP)) ||
         (LeadPSimilar[2][lead] == 0 && HasOtherClass(SecondPreviousBeat, kWithoutUsualP));
}

/// The T wave shortly before the P wave differs from the one behind it, and no odd QRS explains that.
bool FollowsUnsteadyTWave(int lead) {
  const bool is_far_from_t = Dur500 + BeatPQ[CurrentBeat] <= SegmentEnd - SegmentOrigin;
  if (is_far_from_t || HasClass(PreviousBeat, kVentricularGroup | kPacedBeat)) return false;

  const int difference = CurrentComplex().RepolarizationDifference[lead];
  const int reversals = CurrentComplex().RepolarizationReversals[lead];
  return (difference > 20 && reversals > 1) || difference > 35 || reversals > 2;
}

bool IsTooRestlessForNewP(int lead) {
  const int amplitude = LeadPAmplitude[lead];
  const int deflection = CurrentComplex().ComplexLargestDeflection[lead];
  const int atrial_waves = LeadNonPWaveAmplitude[lead];
  const bool noisy = deflection > 15 || (deflection > 10 && deflection > amplitude);
  const bool flutters = atrial_waves >= 20 || (atrial_waves >= 5 && atrial_waves >= 2 * amplitude);
  return noisy || flutters || FollowsUnsteadyTWave(lead);
}

bool IsTooRestlessForRepeatedP(int lead) {
  const int amplitude = LeadPAmplitude[lead];
  const int deflection = CurrentComplex().ComplexLargestDeflection[lead];
  const int atrial_waves = LeadNonPWaveAmplitude[lead];
  const bool noisy = deflection > 20 || (deflection > 10 && deflection > 2 * amplitude);
  const bool flutters = atrial_waves >= 25 || (atrial_waves >= 5 && atrial_waves >= 2.5 * amplitude);
  return noisy || flutters;
}

}  // namespace

void WithdrawDisturbedLeads() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPValid[lead] <= 0) continue;
    if (IsNewP(lead) ? IsTooRestlessForNewP(lead) : IsTooRestlessForRepeatedP(lead)) LeadPValid[lead] = 0;
  }
}

}  // namespace ecg::atrial
