/*
 * Weighs the atrial waves against the P waves and raises the rhythm finding that fits their
 * strength and rate. JudgeAtrialWaves first compares leads with repeated P waves to those with
 * steady ones, then judges the summed amplitudes; the two parts are independent, so one call can
 * raise two findings. Amplitudes, rate and irregularity come from globals that must be measured
 * before.
 */
#include "record_analysis/rhythm/atrial_wave_verdict.h"

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "recording/working_files.h"

// Atrial waves are measured in signal units, P waves in tens of them: hence the factors of 10.

namespace ecg::rhythm {
namespace {

/// Leads whose P wave is one of several like waves, against those with a steady P wave.
bool RepeatedPWavesPrevail(const SteadyPWaves& steady) {
  int leads = 0;
  float tallest = 0;
  float sum = 0;
  for (const int lead : LeadsOfRecord()) {
    if (!ShowsAtria(lead) || EcgResult.LeadCodes[lead][EcgLeadCode::kFibrillation] != WaveCode::kRegularLargeWaves) {
      continue;
    }
    ++leads;
    tallest = std::max(tallest, LeadResultValue(lead, EcgParameter::kPositiveP));
    sum += LeadResultValue(lead, EcgParameter::kP);
  }
  // A single lead counts only if its P wave is taller than 1.1. The leads must also outnumber the
  // steady ones and exceed their P sum; a tie isn't enough.
  return (leads > 1 || (leads == 1 && tallest > 1.1)) && steady.Amerc < leads && sum > steady.AmercPSum;
}

bool AreWavesStrong() {
  const int sum = AtrialWaveAmplitudeSum;
  const bool irregular = IrregularRRFlag != 0;
  if (LargestAtrialWaveAmplitude > 15) {
    // With the limits for 12 leads, a sum of 30 lies between 25 and 35 and needs irregular
    // intervals or a rate above 110. If this fails, the comparison with the P waves below still
    // decides.
    if (sum > AtrialWaveLimit3 || (sum > AtrialWaveLimit2 && (irregular || RecordHeartRate > 110))) return true;
  }
  const bool visible = sum > AtrialWaveLimit1 || LargestAtrialWaveAmplitude >= 9;
  // Irregular intervals make the second test easier. With P sums of 6 and 3, waves of 16 pass the
  // first (64 > 60); the second gives 20 against 30 when regular, but 32 when irregular.
  const bool outweigh_p_waves =
      4 * sum > 10 * PAmplitudeSum && (irregular ? 2.0F : 1.25F) * sum > 10 * NonFlutterPAmplitudeSum;
  return visible && outweigh_p_waves;
}

bool AreWavesSuspicious() {
  const bool faint_p_waves = PAmplitudeSum < (RecordLeadCount == 12 ? 5.0F : 3.0F);
  return faint_p_waves || (AtrialWaveAmplitudeSum > AtrialWaveLimit1 && RecordLeadCount >= 6) ||
         AtrialWaveAmplitudeSum > AtrialWaveLimit3;
}

}  // namespace

// For adults a rate of 340 passes only with waves of 15 or more, and above 360 nothing does. Up to
// kOldestChild such high waves have no upper rate.
bool HasFlutterRate() {
  return (PatientAge <= kOldestChild || AtrialWaveRate <= kFastestFlutter) &&
         (LargestAtrialWaveAmplitude >= 15 || AtrialWaveRate <= 330);
}

void RaiseFlutter(const CycleCounts& counts) {
  const bool irregular = IrregularRRFlag != 0 || counts.premature > 0;
  Raise(irregular ? RhythmFinding::kIrregularFlutter : RhythmFinding::kRegularFlutter);
}

void RaiseDoubtfulAtrialWaves() {
  const bool slow = AtrialWaveRate <= kFastestAtrialTachycardia;
  Raise(slow ? RhythmFinding::kAtrialTachycardia : RhythmFinding::kDoubtfulFlutter);
}

void JudgeAtrialWaves(const CycleCounts& counts, const SteadyPWaves& steady) {
  if (RepeatedPWavesPrevail(steady)) RaiseDoubtfulAtrialWaves();

  // In equal units the waves must exceed half the steady P sum: with AmercPSum 4 the sum has to be
  // above 20. A finding raised above stays.
  if (AtrialWaveAmplitudeSum <= 4 || 2 * AtrialWaveAmplitudeSum <= 10 * steady.AmercPSum) return;
  if (AtrialWaveRate <= kFastestAtrialTachycardia) {
    Raise(RhythmFinding::kAtrialTachycardia);
  } else if (!AreWavesStrong()) {
    // Waves that are neither strong nor suspicious raise nothing.
    if (AreWavesSuspicious()) Raise(RhythmFinding::kDoubtfulFlutter);
  } else if (LargestAtrialWaveAmplitude > 9 && HasFlutterRate()) {
    RaiseFlutter(counts);
  } else {
    // Reached by strong waves that are too low or too fast for flutter: an adult's waves of 12 are
    // flutter at a rate of 300 and fibrillation at 340.
    Raise(RhythmFinding::kFibrillation);
  }
}

}  // namespace ecg::rhythm
