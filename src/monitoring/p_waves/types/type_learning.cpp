/*
 * Builds a reference P wave by averaging, lead by lead, the stored P waves of the current beat and
 * its two predecessors. A new type takes only quiet leads and fitting examples, then its
 * intervals, and last the values derived from its leads. Leads left out keep RefLeadValid at 0 and
 * can be filled later under looser conditions. The reference's own fields serve as running totals,
 * so whatever is to be learnt must start at zero.
 */
#include "monitoring/p_waves/types/type_learning.h"

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/types/p_phases.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

constexpr int kLearningComplexes[]{kCurrentComplex, kPreviousComplex, kSecondPreviousComplex};

// Judged on the current beat only. With a P amplitude of 12, an activity of 12 still passes, but
// atrial waves of 10 don't.
bool IsQuietEnoughToLearn(int lead) {
  const int amplitude = LeadPAmplitude[lead];
  const int activity = AllWaveAmplitudeSum[lead];
  const int atrial_waves = LeadNonPWaveAmplitude[lead];
  return activity <= amplitude && activity <= 15 && atrial_waves < amplitude && atrial_waves < 10;
}

/// The complex was quiet in the lead, and its PQ fits the wave that the lead shows now.
bool IsGoodExample(int complex, int lead) {
  const int deflection = ComplexWindow[complex].ComplexLargestDeflection[lead];
  // A deflection below 5 is accepted even where the P wave is smaller still.
  const bool quiet = deflection < kNoisyDeflection && (deflection <= LeadPAmplitude[lead] || deflection < 5);
  const int pq = BeatPQ[BeatOfComplex(complex)];
  return quiet && pq - Dur60 < LeadPQ[lead] && LeadPQ[lead] < pq + Dur35;
}

/// Averages the P waves of the complexes for which `accepts(complex, lead)`.
void LearnLead(PReference& type, int lead, const auto& accepts) {
  int count = 0;
  for (const int complex : kLearningComplexes) {
    const int beat = BeatOfComplex(complex);
    // Near the start of the recording, the earlier complexes may have no beat yet.
    if (beat < 1 || BeatLeadPValid[beat][lead] == 0 || !accepts(complex, lead)) continue;
    ++count;
    type.RefPositive[lead] += BeatLeadPPositive[beat][lead];
    type.RefNegative[lead] += BeatLeadPNegative[beat][lead];
    type.RefLeadPDuration[lead] += BeatLeadPDuration[beat][lead];
    VoteOnNotch(type, lead, BeatLeadPNotched[beat][lead] > 0);
  }
  // The lead stays invalid, so LearnMissingLeads can still fill it.
  if (count == 0) return;

  // The means have to be taken before the totals are overwritten by their rounded values: 10, 11
  // and 11 add up to 32, give a mean of 10.67 and are stored as 11.
  type.RefPositiveMean[lead] = static_cast<double>(type.RefPositive[lead]) / count;
  type.RefNegativeMean[lead] = static_cast<double>(type.RefNegative[lead]) / count;
  type.RefPositive[lead] = RoundHalfEven(type.RefPositiveMean[lead]);
  type.RefNegative[lead] = RoundHalfEven(type.RefNegativeMean[lead]);
  type.RefSwing[lead] = PhasesOfType(type, lead).Swing();
  type.RefLeadPDuration[lead] = RoundedMean(type.RefLeadPDuration[lead], count);
  type.RefLeadValid[lead] = 1;
}

/// False when no beat has a PQ.
bool LearnIntervals(PReference& type) {
  int pq_count = 0;
  int duration_count = 0;
  for (const int complex : kLearningComplexes) {
    const int beat = BeatOfComplex(complex);
    if (beat < 1 || BeatPQ[beat] == 0) continue;
    ++pq_count;
    type.RefPQ += BeatPQ[beat];
    // A beat without a P duration adds nothing to the total, so it must not count in the divisor
    // either.
    if (BeatPDuration[beat] > 0) ++duration_count;
    type.RefPDuration += BeatPDuration[beat];
  }
  if (pq_count == 0) return false;

  type.RefPQ = RoundedMean(type.RefPQ, pq_count);
  if (duration_count > 0) type.RefPDuration = RoundedMean(type.RefPDuration, duration_count);
  return true;
}

}  // namespace

bool LearnPType(PReference& type) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (IsQuietEnoughToLearn(lead)) LearnLead(type, lead, IsGoodExample);
  }
  if (!LearnIntervals(type)) return false;

  ++LearnedPTypeCount;
  // Extremes and midpoints start out equal to the learnt phases.
  type.RefPositiveExtreme = type.RefPositiveMid = type.RefPositive;
  type.RefNegativeExtreme = type.RefNegativeMid = type.RefNegative;
  SumUpPhases(type);
  return true;
}

void LearnMissingLeads(PReference& type) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // Any valid P wave will do here, without the tests for quiet and PQ.
    if (type.RefLeadValid[lead] == 0) LearnLead(type, lead, [](int, int) { return true; });
  }
}

void VoteOnNotch(PReference& type, int lead, bool notched) {
  // The floor at 0 makes the order matter: notched, plain, plain ends at 0, but plain, plain,
  // notched at 1.
  type.RefNotchVotes[lead] = std::clamp(type.RefNotchVotes[lead] + (notched ? 1 : -1), 0, kMaxNotchVotes);
}

void SumUpPhases(PReference& type) {
  type.RefPositiveSum = 0;
  type.RefNegativeSum = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (type.RefLeadValid[lead] <= 0) continue;
    type.RefPositiveSum += type.RefPositive[lead];
    type.RefNegativeSum += type.RefNegative[lead];
  }
}

int SwingSum(const PReference& type) {
  int sum = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) sum += type.RefSwing[lead];
  return sum;
}

}  // namespace ecg::atrial
