#pragma once

#include <algorithm>
#include <cstdlib>

#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/beat_tables.h"

namespace ecg::atrial {

/// With a deflection of this size between the beats, a lead says nothing about the shape of its P wave.
inline constexpr int kNoisyDeflection = 15;

/// The shape of a P wave in one lead: height of its positive phase and depth of its negative one, in signal units.
struct PPhases {
  int positive;
  int negative;

  int Swing() const { return positive + negative; }
};

/// Of the beat under analysis, of a beat that is stored, and of a P type.
inline PPhases PhasesOfLead(int lead) { return {LeadPPositiveAmplitude[lead], LeadPNegativeAmplitude[lead]}; }
inline PPhases PhasesOfBeat(int beat, int lead) {
  return {BeatLeadPPositive[beat][lead], BeatLeadPNegative[beat][lead]};
}
inline PPhases PhasesOfType(const PReference& type, int lead) {
  return {type.RefPositive[lead], type.RefNegative[lead]};
}

/// What two P waves have in common, and by how much they differ.
inline int CommonHeight(PPhases a, PPhases b) {
  return std::min(a.positive, b.positive) + std::min(a.negative, b.negative);
}
inline int HeightDifference(PPhases a, PPhases b) {
  return std::abs(a.positive - b.positive) + std::abs(a.negative - b.negative);
}

}  // namespace ecg::atrial
