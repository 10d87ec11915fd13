#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/atrial_activity/atrial_activity.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

bool HasPCandidate(int lead) { return LeadPCandidate[lead] > 0 && MainWaveFirst[lead] > 0; }

/// A single flat hump right behind the T wave and far from the QRS.
bool LooksLikeUWave(int lead, const LeadWave& wave) {
  const bool at_place_of_u = LeadPQ[lead] > Dur500 && wave.WaveOnset < SegmentOrigin + Dur80;
  if (!at_place_of_u || wave.WavePolarity <= 0 || MainWaveLast[lead] != 0) return false;

  const int size = std::abs(wave.WaveAmplitude);
  const float slope = SlopePer5Ms(size, wave.WaveEnd - wave.WaveOnset);
  const int usual_p = CurrentPReference().RefPositive[lead];
  const int usual_u = FormTable[CurrentForm].SetA[lead][kUElement];
  return (slope < 0.5 && (size < 0.7 * usual_p || size <= 2 * usual_u)) || (slope < 0.3 && size < 1.5 * usual_p);
}

/// A long wave, or one in a restless lead, of three times the size of a known P wave.
bool IsOversized(int lead, const LeadWave& wave) {
  const int size = std::abs(wave.WaveAmplitude);
  const bool suspect = LeadPDuration[lead] > Dur150 || CurrentComplex().ComplexLargestDeflection[lead] > 10;
  if (size <= 30 || !suspect || wave.WavePolarity == 0) return false;
  return size > 3 * PReferenceTable[wave.WavePolarity > 0 ? kSinusP : kOtherAtrialP].RefPositive[lead];
}

/// For how long the lead's P wave and that of the type last together.
int OverlapInTime(int lead, const PReference& type) {
  if (LeadPQ[lead] <= 0 || type.RefPQ <= 0) return 0;
  return std::max(std::min<int>(LeadPDuration[lead], type.RefPDuration) - std::abs(type.RefPQ - LeadPQ[lead]), 0);
}

/// The less the two waves overlap in time, the more alike their phases have to be.
bool MatchesType(int lead, const PReference& type) {
  if (type.RefLeadValid[lead] <= 0) return false;
  const int positive = LeadPPositiveAmplitude[lead];
  const int negative = LeadPNegativeAmplitude[lead];
  const int usual_positive = type.RefPositive[lead];
  const int usual_negative = type.RefNegative[lead];
  const int overlap = OverlapInTime(lead, type);

  // A P wave at its usual place grows taller with the heart rate.
  int positive_mismatch = std::abs(positive - usual_positive);
  if (overlap > Dur60 && positive > usual_positive) {
    positive_mismatch = std::max(positive - RoundHalfEven(1.7 * usual_positive), 0);
  }
  const int mismatch = positive_mismatch + std::abs(negative - usual_negative);
  const int common = std::min(positive, usual_positive) + std::min(negative, usual_negative);
  if (common < 5) return false;
  const bool roughly_alike = 1.2 * common > mismatch;
  const bool alike = common >= mismatch;
  const bool much_alike = common > 1.5 * mismatch;
  const bool nearly_equal = common > 2 * mismatch && common > 6;
  return (overlap > Dur60 && roughly_alike) || (overlap > Dur50 && alike) || (overlap > Dur35 && much_alike) ||
         (overlap > Dur20 && nearly_equal);
}

bool HasDurationOfType(int lead, const PReference& type) {
  const int duration = LeadPDuration[lead];
  const bool comparable = HasPCandidate(lead) && LeadPQ[lead] > 0 && type.RefLeadValid[lead] > 0 && type.RefPQ > 0;
  return comparable && duration > 0 && duration > 0.7 * type.RefPDuration && 0.7 * duration < type.RefPDuration;
}

}  // namespace

void MatchLeadPToReference() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!HasPCandidate(lead)) continue;
    const LeadWave& wave = LeadWaveLists[lead][MainWaveFirst[lead]];
    if (LooksLikeUWave(lead, wave) || IsOversized(lead, wave)) {
      LeadPQ[lead] = 0;
      LeadPPositiveAmplitude[lead] = 0;
      LeadPAmplitude[lead] = 0;
    }
    LeadPRefMatch[lead] = MatchesType(lead, CurrentPReference()) ? 1 : 0;
  }
}

int ChooseBestLeadPDuration() {
  int duration = 0;
  int largest = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPRefMatch[lead] <= 0 || LeadPAmplitude[lead] <= largest) continue;
    largest = LeadPAmplitude[lead];
    duration = LeadPDuration[lead];
  }
  if (duration != 0) return duration;

  // No lead matches: what a lead of about the right duration has in common with the type.
  const PReference& type = CurrentPReference();
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int common = std::min<int>(LeadPAmplitude[lead], type.RefSwing[lead]);
    if (!HasDurationOfType(lead, type) || common <= largest) continue;
    largest = common;
    duration = std::min<int>(LeadPDuration[lead], type.RefPDuration);
  }
  return duration;
}

}  // namespace ecg::atrial
