/*
 * Searches for conduction blocks in late beats, in a slow heart rate and in the beat of the atria,
 * and raises or withdraws rhythm findings by what it sees. ScanForBlocks examines the late cycles
 * unless flutter or fibrillation accounts for the pauses, then turns to slow records.
 * JudgeAtrialBeat measures the atrial interval, may go through the late cycles once more and
 * finally asks whether flutter hides behind a block. The steps communicate through RhythmFindings,
 * so a finding raised early steers the later tests.
 */
#include <cmath>

#include "base/rounding.h"
#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/atrial_wave_verdict.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/rhythm_phases.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "recording/record_signal.h"
#include "recording/working_files.h"

namespace ecg::rhythm {
namespace {

/// 1.4 s: long enough for a blocked beat at any rate.
constexpr int kLongPause = 350;

/// `strength` is the least weight of the cycle's P wave in units of LeadSumLimit.
bool HasStrongP(Cycle cycle, int strength) { return cycle.In(wes) > strength * LeadSumLimit; }
// PQ is in seconds here: with dpq0 at 0.16 it has to exceed 0.36.
bool HasFarLongerPq(Cycle cycle, int strength) { return cycle.In(Dpq) > dpq0 + 0.2 && HasStrongP(cycle, strength); }

// Compares with the mean of the cycle's own pass, not of the whole record.
bool IsLaterThan(Cycle cycle, double share_of_mean) {
  return cycle.RRBefore() > share_of_mean * PassMeanRR[cycle.pass];
}

// ---- Long intervals

/// Under flutter and clear fibrillation, pauses are no blocks.
bool ArePausesExplained(const FibrillationEvidence& evidence) {
  if (FoundAnyOf({RhythmFinding::kRegularFlutter, RhythmFinding::kIrregularFlutter})) return true;
  const bool prevails = evidence.FibrillationScore > 0.9 * evidence.SinusScore ||
                        evidence.FibrillationCycleWeight > evidence.SinusCycleWeight;
  // Fibrillation must be found, prevail by score or by weight, and show in enough cycles: a
  // SinusCycleWeight of 12 needs a WaveCycleCount of at least 4.
  return Found(RhythmFinding::kFibrillation) && prevails && 3 * evidence.WaveCycleCount >= evidence.SinusCycleWeight;
}

void ExamineLateCycle(Cycle cycle) {
  const bool adult = PatientAge > kOldestChild;
  // With a mean interval of 200 samples, an adult's cycle is examined from above 280, a child's
  // from above 340.
  if (IsLaterThan(cycle, adult ? 1.4 : 1.7)) {
    CheckConductionBlock(cycle.pass, cycle.number);
    const bool from_another_place = cycle.In(Mig10) > LeadLimit2 && !HasFarLongerPq(cycle, 4);
    if (cycle.IsOrdinary() && from_another_place) {
      // The last cycle that qualifies sets the code. Children get kAfterLongPause here, as they
      // have already passed 1.7.
      ResultCode(EcgRecordCode::kSupraventricularEscape) =
          IsLaterThan(cycle, 1.7) ? EscapeBeats::kAfterLongPause : EscapeBeats::kSingle;
    }
  }
  // Stands on its own beside the test above, so a cycle can pass both. It accepts a much smaller
  // delay, but asks for a stronger P wave and a far longer PQ.
  if (adult && IsLaterThan(cycle, 1.1) && !Found(RhythmFinding::kMigration) && HasFarLongerPq(cycle, 6)) {
    Raise(RhythmFinding::kTransientAvBlock);
    if (cycle.RRBefore() > kLongPause) CheckConductionBlock(cycle.pass, cycle.number);
  }
}

// Complete block and Mobitz 1 suffice by themselves, while Mobitz 2 has to hold its own against
// the scores: with a FibrillationScore of 10, a SinusScore of 9.5 is enough (10.45 > 10).
bool BlockExplainsIrregularity(const FibrillationEvidence& evidence) {
  return FoundAnyOf({RhythmFinding::kCompleteAvBlock, RhythmFinding::kMobitz1}) ||
         (Found(RhythmFinding::kMobitz2) && 1.1 * evidence.SinusScore > evidence.FibrillationScore);
}

// ---- A slow rate

bool IsSlowRateUnexplained() {
  bool explained = false;
  // Goes by the order of the findings: whatever stands from kTransientAvBlock on counts as an
  // explanation, including any finding added there.
  for (int finding = RhythmFinding::kTransientAvBlock; finding <= RhythmFindings.kLast; ++finding) {
    explained = explained || Found(finding);
  }
  // Even an explained slow rate is scanned when the intervals give no arrhythmia score but PQ
  // changes.
  return RecordHeartRate < 50 && (!explained || (ArrhythmiaScore == 0 && IzmPq != PqChange::kNone));
}

void ScanSlowRecord() {
  int blocked = 0;
  for (int pass = 1; pass <= PassCount; ++pass) blocked += CountBlockedCycles(pass);
  const bool lone_p_waves = blocked > 2 * RecordTenSecondUnits || dpq0 > 0.5;
  // The usual PQ must stay below 65% of the mean interval. With a mean of 300 samples the bound is
  // 195, so a PQ of 0.4 s, or 100 samples, passes.
  if (!lone_p_waves || dpq0 * double{kSamplesPerSecond} >= 0.65 * RecordMeanRR) return;

  if (IrregularRRFlag == 0) {
    // Relies on the order of the PqChange values, with kLengthening and those above it meaning
    // complete block.
    Raise(IzmPq >= PqChange::kLengthening ? RhythmFinding::kCompleteAvBlock : RhythmFinding::kMobitz2);
  } else if (IzmPq == PqChange::kLengthening) {
    Raise(RhythmFinding::kMobitz1);
  } else if (IzmPq == PqChange::kLarge || dpq0 == 0) {
    RhythmFindings[RhythmFinding::kCompleteAvBlock] = 2;
  } else {
    Raise(RhythmFinding::kMobitz2);
  }
}

// ---- The beat of the atria

/// From the extra P waves to the P waves behind them; without any, the shortest interval between P waves.
int MeasureAtrialInterval() {
  int sum = 0;
  int count = 0;
  for (const Cycle cycle : CyclesOfRecord(kWithPrevious)) {
    if (!HasStrongP(cycle, 7)) continue;
    // Each cycle gives at most one interval, from the first extra wave far enough away. With P at
    // 1000, an extra wave at 940 is too near (60), so one at 800 in the previous T wave gives 200.
    for (const int extra : {cycle.In(CycleExtraPWave), cycle.Previous().In(TWavePPosition)}) {
      const int interval = cycle.In(CyclePPosition) - extra;
      if (extra <= 0 || interval <= 80) continue;
      sum += interval;
      ++count;
      break;
    }
  }
  return count > 0 ? RoundedMean(sum, count) : P_P_min;
}

/// Whether most conducted P waves lie one, two or three atrial intervals apart.
bool AtriaBeatRegularly() {
  // Reads MeanAtrialInterval, so MeasureAtrialInterval has to run before.
  int pairs = 0;
  int regular = 0;
  for (const Cycle cycle : CyclesOfRecord(kWithPrevious)) {
    if (!HasStrongP(cycle.Previous(), 3) || !HasStrongP(cycle, 3)) continue;
    // The interval between the two P waves is kept with the earlier cycle of the pair.
    const int interval = cycle.Previous().In(PPInterval);
    const auto spans = [&](int beats) {
      return interval > 0.9 * beats * MeanAtrialInterval && interval < 1.1 * beats * MeanAtrialInterval;
    };
    ++pairs;
    // The ranges don't overlap, so a pair counts once at most: a mean of 150 gives 135 to 165, 270
    // to 330 and 405 to 495.
    regular += spans(1) || spans(2) || spans(3);
  }
  // Without any pair this holds too, as 0 >= 0.
  return regular >= 0.6 * pairs;
}

bool PqJumps() {
  int same = 0;
  int different = 0;
  for (const Cycle cycle : CyclesOfRecord(kWithPrevious)) {
    if (HasStrongP(cycle, 3)) ++(std::fabs(cycle.In(Dpq) - dpq0) > 0.07 ? different : same);
  }
  // Six steady cycles against four changed ones still count as jumping; seven against four don't.
  return same <= 1.5 * different;
}

void RecheckLateCycles() {
  for (const Cycle cycle : CyclesOfRecord(kWithPrevious)) {
    // A late cycle qualifies by its share of the mean or by its plain length, at any age, unlike
    // in ExamineLateCycle.
    if (!cycle.HasLatePattern() || (!IsLaterThan(cycle, 1.1) && cycle.RRBefore() <= kLongPause)) continue;
    CheckConductionBlock(cycle.pass, cycle.number);
    if (!Found(RhythmFinding::kMigration) && HasFarLongerPq(cycle, 7)) Raise(RhythmFinding::kTransientAvBlock);
  }
  if (ArrhythmiaScore != 0) Raise(RhythmFinding::kDoubtfulMigration);
}

/// Where atrial waves outweigh the P waves, the blocked P waves may be flutter waves.
void SuspectFlutterBehindBlock(const SteadyPWaves& steady) {
  const int waves = AtrialWaveAmplitudeSum;
  // Both comparisons must favour the waves: with a PAmplitudeSum of 3.5 they have to exceed 5,
  // with a NonFlutterPAmplitudeSum of 3.6 they have to exceed 6.
  if (7 * waves <= 10 * PAmplitudeSum || 6 * waves <= 10 * NonFlutterPAmplitudeSum) return;
  const bool block =
      FoundAnyOf({RhythmFinding::kCompleteAvBlock, RhythmFinding::kSinoatrialBlock, RhythmFinding::kMobitz2});
  if (waves > 6 && block && !Found(RhythmFinding::kFibrillation)) {
    Raise(RhythmFinding::kIrregularFlutter);
  } else if (RecordHeartRate <= 50 && waves > 4 && steady.Amerc == 0) {
    Raise(RhythmFinding::kDoubtfulFlutter);
  }
}

}  // namespace

void ScanForBlocks(const FibrillationEvidence& evidence) {
  if (!ArePausesExplained(evidence)) {
    for (const Cycle cycle : CyclesOfRecord(kWithPrevious)) {
      if (cycle.HasLatePattern()) ExamineLateCycle(cycle);
    }
    // Asked only after the late cycles, which may have raised the blocks it looks for. When the
    // pauses are explained, fibrillation stays as it is.
    if (BlockExplainsIrregularity(evidence)) Withdraw(RhythmFinding::kFibrillation);
  }
  if (SupraventricularState != 0) Raise(RhythmFinding::kArrhythmia);
  if (IsSlowRateUnexplained()) ScanSlowRecord();
}

void JudgeAtrialBeat(const SteadyPWaves& steady) {
  MeanAtrialInterval = MeasureAtrialInterval();
  // RecheckLateCycles needs a changing PQ while the atria keep their beat: that speaks for a fault
  // in conduction rather than in the atrial rhythm.
  if (IzmPq != PqChange::kNone && AtriaBeatRegularly() && PqJumps()) RecheckLateCycles();
  SuspectFlutterBehindBlock(steady);
}

}  // namespace ecg::rhythm
