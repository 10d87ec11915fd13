#include "monitoring/complex_window.h"
#include "monitoring/p_waves/atrial_activity/lead_activity.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

bool IsAsStrong(const ExtraCandidate& one, const ExtraCandidate& other) {
  return one.Amplitude >= other.Amplitude && one.Steepness >= other.Steepness && one.SmallerSide >= other.SmallerSide;
}

bool Dominates(const ExtraCandidate& one, const ExtraCandidate& other) {
  return IsAsStrong(one, other) && !IsAsStrong(other, one);
}

}  // namespace

/// A wave like the P wave and at least 400 ms before it, in a long interval, that stands out from the other waves.
bool LeadActivity::QualifiesAsExtraCandidate() const {
  const int rr = CurrentRR();
  const int amplitude = test_.amplitude;
  const int p_amplitude = p_wave_.MainAmplitude;

  // Beside this wave a tiny P wave may be none at all: then the distance from the QRS counts.
  const bool p_is_doubtful = p_amplitude <= 4 && amplitude > 4 * p_amplitude;
  const int before_p = waves_.OnsetDistance(test_.wave) - (p_is_doubtful ? 0 : int{LeadPQ[lead_]});
  const bool long_interval = rr > 1.25 * ReferenceRR || rr > Dur1000;

  const bool stands_out = amplitude > 0.2 * AllWaveAmplitudeSum[lead_] && amplitude > AllWaveMaxAmplitude[lead_] &&
                          amplitude > 1.5 * ranking_.Second();
  const bool far_too_large =
      amplitude >= 2.2 * p_amplitude && amplitude >= 1.8 * CurrentPReference().RefPositive[lead_] && amplitude >= 25;
  const bool atrial_slope = HasSlopeOfP() || (test_.slope > 0.25 && test_.slope < 1.5) || MayHaveTwoParts();
  return long_interval && before_p > Dur400 && stands_out && !IsFarTooSmall() && !far_too_large && atrial_slope;
}

void LeadActivity::OfferCandidate() {
  chain_wave_ = test_.wave;
  if (!MakeRoomForCandidate()) return RememberWave();
  findings_.ExtraCandidates[lead_][++findings_.ExtraCandidateCount[lead_]] = AsCandidate();

  // From here on a composite goes by its earliest wave. It may also be one of a row of atrial waves of its size.
  test_.wave += test_.EarlierWaves();
  if (IsFarFromPreviousWave(Dur250) || test_.amplitude > 1.7 * ranking_.First()) return RememberWave();
  RankWave();
}

/// Tells whether the test wave gets a slot; the last one is free then.
bool LeadActivity::MakeRoomForCandidate() {
  const int count = findings_.ExtraCandidateCount[lead_];
  if (count == 0) return true;
  ExtraCandidate& neighbour = findings_.ExtraCandidates[lead_][count];
  const int distance = neighbour.Start - test_.start;
  const bool same_atrial_cycle = distance < 0.8 * ReferenceRR && distance < Dur400;
  if (same_atrial_cycle) return DisplaceNeighbour(neighbour);
  return count < kMaxExtraCandidates || DisplaceStrongest();
}

/// Only one of the two can be a P wave. The other is noise, unless they lie so close that they are parts of one wave.
bool LeadActivity::DisplaceNeighbour(ExtraCandidate& neighbour) {
  const int neighbour_fall = waves_.Swing(waves_.Peak(neighbour.Wave), neighbour.End);
  if (neighbour.Start < test_.end && neighbour_fall > waves_.Swing(test_.start, test_.peak)) {
    neighbour.Start = test_.start;
    return false;
  }

  const bool apart = neighbour.Start - test_.end > Dur60;
  if (!Dominates(AsCandidate(), neighbour)) {
    if (apart) CountAsNoise();
    return false;
  }
  if (apart) CountAsNoise(neighbour);
  --findings_.ExtraCandidateCount[lead_];
  return true;
}

/// A full list only takes a wave that is as strong as its strongest, in that one's stead.
bool LeadActivity::DisplaceStrongest() {
  auto& slots = findings_.ExtraCandidates[lead_];
  int strongest = 1;
  for (int slot = 2; slot <= kMaxExtraCandidates; ++slot) {
    if (Dominates(slots[slot], slots[strongest])) strongest = slot;
  }
  if (!IsAsStrong(AsCandidate(), slots[strongest])) {
    CountAsNoise();
    return false;
  }
  CountAsNoise(slots[strongest]);
  for (int slot = strongest; slot < kMaxExtraCandidates; ++slot) slots[slot] = slots[slot + 1];
  --findings_.ExtraCandidateCount[lead_];
  return true;
}

ExtraCandidate LeadActivity::AsCandidate() const {
  const bool upright_sinus_p = CurrentPType == kSinusP && p_wave_.polarity > 0 && p_wave_.MainAmplitude > 3;
  return {.Amplitude = test_.amplitude,
          .Steepness = SteepnessOf(waves_, test_),
          .SmallerSide = test_.smaller_side,
          .Start = test_.start,
          .End = test_.end,
          .Wave = test_.wave,
          .Inverted = upright_sinus_p && waves_.Polarity(test_.wave) < 0};
}

void LeadActivity::CountAsNoise(const ExtraCandidate& candidate) const {
  LeadWindowAmplitudes(lead_, waves_.Onset(candidate.Wave), waves_.End(candidate.Wave), candidate.Amplitude);
}

}  // namespace ecg::atrial
