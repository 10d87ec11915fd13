#pragma once

namespace ecg::rhythm {

// The phases of AnalyzeRhythm in their order, and what they tell each other.

/// Cycles as ScreenArrhythmia leaves them.
struct CycleCounts {
  int ectopic = 0;  ///< premature or of another form
  int premature = 0;
  /// Ordinary cycles with two neighbours. When premature cycles were weighed as signs of irregularity: all intervals.
  int ordinary = 0;
  /// Ordinary cycles with two neighbours, the one before being ordinary too.
  int ordinary_pairs = 0;
};

/// The leads in which most cycles have the same P wave at the same PQ.
struct SteadyPWaves {
  int Amerc = 0;        ///< number of these leads
  float AmercPSum = 0;  ///< their P amplitudes (EcgParameter::kP), summed
};

/// What the single cycles say for and against fibrillation.
struct FibrillationEvidence {
  /// Heights of the P waves that are missing or changed, and of those that are in their place; weighted sums.
  float FibrillationScore = 0;
  float SinusScore = 0;
  /// Cycles in which the one or the other prevails; behind a long interval a cycle may count several times.
  int FibrillationCycleWeight = 0;
  int SinusCycleWeight = 0;
  /// Cycles that show fibrillation waves.
  int WaveCycleCount = 0;
};

/// Decides from the intervals whether the rhythm is irregular (ArrhythmiaScore, IrregularRRFlag), counts sinoatrial
/// Wenckebach periods, takes back premature cycles that lie within the usual spread, and measures the mean intervals
/// without the ectopic cycles.
CycleCounts ScreenArrhythmia();

/// A fast record may consist mostly of premature beats. When only the cycles behind long intervals have the usual P
/// wave, those intervals give the heart rate and the others become premature.
void CorrectFastRate();

SteadyPWaves PRRStatistics();

/// Flutter, fibrillation or atrial tachycardia, where the atrial waves outweigh the P waves.
void JudgeAtrialWaves(const CycleCounts& counts, const SteadyPWaves& steady);

/// False for children, and for records that are plainly regular, in sinus rhythm or explained by a block.
bool MayFibrillate(const CycleCounts& counts, const SteadyPWaves& steady);
/// Replaces the PChangeMarks of the cycles and leads that it examines.
FibrillationEvidence GatherFibrillationEvidence(const SteadyPWaves& steady);
void DecideFibrillation(const CycleCounts& counts, const SteadyPWaves& steady, const FibrillationEvidence& evidence);

/// Completes PQ and P duration in EcgResult. Without visible P waves the extra P waves give the PQ. Returns false when
/// that PQ is impossible: the findings that rest on P waves are withdrawn then, and no block can be judged.
bool SettleRecordPq(const SteadyPWaves& steady);

/// Blocks and escape beats at the long intervals, and AV blocks behind a slow rate.
void ScanForBlocks(const FibrillationEvidence& evidence);

/// Measures MeanAtrialInterval. Atria that beat regularly while the PQ jumps have the long intervals checked again.
void JudgeAtrialBeat(const SteadyPWaves& steady);

/// Condenses the findings into EcgRecordCode::kRhythm, and writes the rates of atria and ventricles into EcgResult.
void NameRhythm();

}  // namespace ecg::rhythm
