/*
 * Adds the measurements of single beats to the sums of their step. AddBeatToStep counts
 * ventricular beats and takes the PQ first, then goes through the leads for beats with a
 * repolarization of their own. StWeight decides there whether a lead's ST level enters the sums
 * and how strongly, and the same verdict admits the complex to the averages in PassFindings.
 */
#include "record_passes/trends/step_sums.h"

#include <cstdlib>

#include "monitoring/beat_classes.h"
#include "monitoring/window_samples.h"
#include "record_passes/pass_position.h"
#include "record_passes/stored_beats.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

void AddPq(int beat, StepSums& step) {
  // Fibrillating atria have no P wave, and what passes for one tells nothing of the AV node.
  if (CurrentRhythm == kFibrillationRhythm) return;
  const int pq = BeatPQ[beat];
  const bool confirmed = BeatPConfirmed[beat] > 0;
  if (pq == 0 || (PWaveTypes[beat] == 0 && !confirmed)) return;
  step.pq.Add(pq);

  const bool on_time = HasClass(beat, kRhythmClassesOfAnyConduction);
  // The mean PQ also takes unconfirmed P waves that have a type, but the record value demands a
  // confirmed one in a beat of a suitable class.
  if (confirmed && on_time && pq > MonitoringResult.LongestPq) {
    MonitoringResult.LongestPq = pq;
    MonitoringResult.LongestPqPosition = BeatOnset[beat];
  }
}

/// How far the ST level of a beat can be trusted in a lead; 0 or less = not at all. A large shift may scatter more than
/// a small one.
int StWeight(int beat, int lead) {
  const int deviation = BeatStDeviation[beat][lead];
  if (deviation <= kNoStValue) return 0;
  const int tolerance = MonitoringResult.AverageQrsStTolerance;
  const int mismatch = BeatStCurveDeviation[beat][lead];
  const int spread = BeatStSpread[beat][lead];
  const double most_of_shift = 0.6 * std::abs(deviation);

  // With a tolerance of 10 and a deviation of 30, most_of_shift is 18: a mismatch of 12 passes,
  // while 15 fails whatever the shift.
  const bool unlike_recent_beats = 2 * mismatch >= 3 * tolerance || (mismatch > tolerance && mismatch >= most_of_shift);
  const bool unsteady = spread >= tolerance && spread >= most_of_shift;
  if (unlike_recent_beats || unsteady) return 0;
  // The product can still be negative after both tests: tolerance 10 with mismatch and spread of
  // 12 each gives a factor of -4. Mismatch 4, spread 6 and a compare count of 3 give 10 * 4 = 40.
  return (2 * tolerance - mismatch - spread) * (BeatStCompareCount[beat][lead] + 1);
}

/// 1 = horizontal, 2 = sloping, 3 = steep.
int SlopeClass(int degrees) {
  if (std::abs(degrees) < 6) return 1;
  return std::abs(degrees) < 12 ? 2 : 3;
}

void AddStLevel(int beat, int lead, int weight, LeadStepSums& sums) {
  sums.WeightSum += weight;
  ++sums.WeightedBeats;
  sums.WeightedStSum += weight * BeatStAverage[beat][lead];
  sums.WeightedSlopeClassSum += weight * SlopeClass(BeatStSlope[beat][lead]);
  if (BeatStMean[beat][lead] > kNoStValue) sums.mean_level.Add(BeatStMean[beat][lead]);
}

void AddComplex(int beat, int lead, PassFindings& findings) {
  const WindowLead signal(lead);
  const int onset = BeatOnset[beat] - WindowOffset;
  const int start = onset + WaveOffsets[kPStart];
  ComplexSums& complex = findings.complexes[lead];
  for (int point = 1; point <= findings.average_points; ++point) {
    // Taking the sample at the onset as zero keeps a shifted baseline out of the sum.
    complex.sums[point] += signal[start + point] - signal[onset];
  }
  ++complex.count;
}

}  // namespace

bool HasOwnRepolarization(int beat) {
  const bool paced = HasClass(beat, {kPacedBeat, kUnconfirmedPacedBeat, kPseudofusionBeat});
  return HasClass(beat, kConductedClasses) || (paced && HasSubtype(beat, kAtrialPacing));
}

void AddBeatToStep(int beat, int block, StepSums& step, PassFindings& findings) {
  if (HasClass(beat, kWideClasses | kParasystolicBeat)) ++step.StepVentricularBeats;
  AddPq(beat, step);
  if (VentricularRhythmFlag != 0 || !HasOwnRepolarization(beat)) return;

  constexpr int kDeepestT = 250;
  // The window must start exactly where the block does, at offset 0 for block 1; otherwise
  // AddComplex would index samples of another stretch.
  const bool signal_at_hand = (block - 1) * PortionLength == WindowOffset;
  const bool averaging = PassesTakeParts() && AlarmMode == 0 && signal_at_hand;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (const int weight = StWeight(beat, lead); weight > 0) {
      AddStLevel(beat, lead, weight, step.leads[lead]);
      if (averaging) AddComplex(beat, lead, findings);
    }
    // The T depth does not depend on the ST weight, so a lead whose ST level was refused can still
    // add one. A depth of 250 counts, 251 is dropped.
    if (const int depth = BeatNegativeTExcess[beat][lead]; depth <= kDeepestT) step.leads[lead].t_depth.Add(depth);
  }
  if (BeatQt[beat] > 0) step.qt.Add(BeatQt[beat]);
}

}  // namespace ecg
