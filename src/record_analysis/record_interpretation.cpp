/*
 * Drives the last analysis stage as a fixed chain of steps that hand their results on through
 * shared tables, chiefly EcgResult, RhythmFindings and the types of the cycles. InterpretRecord
 * clears the findings, then goes from leads and QT to P waves, rhythm, beat types and the values
 * of the record. The steps return nothing, so only the order of the calls says what builds on
 * what. AbortFlag is asked at a few early points; once the P waves are being settled, the chain
 * runs to its end.
 */
#include "record_analysis/record_interpretation.h"

#include "base/rounding.h"
#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/cycle_retyping.h"
#include "record_analysis/beat_types/ectopy_classification.h"
#include "record_analysis/measurement/agreed_p_waves.h"
#include "record_analysis/measurement/leads/averaged_cycle_delineation.h"
#include "record_analysis/measurement/leads/interference_correction.h"
#include "record_analysis/measurement/leads/lead_results.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/measurement/record/norm_bands.h"
#include "record_analysis/measurement/record/record_qt.h"
#include "record_analysis/measurement/record/record_values.h"
#include "record_analysis/measurement/record/single_lead.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/measurement/result_codes.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/p_waves/similar_cycles.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "record_analysis/rhythm/rhythm_screens.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/ecg_result.h"
#include "recording/processing_options.h"
#include "recording/record_signal.h"
#include "recording/st_limits.h"

namespace ecg {
namespace {

void StoreStNorms() {
  // Fills the rows of all kMaxLeads leads, whatever number the record has.
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    EcgResult.Parameters[lead][EcgParameter::kElevationNorm] = ElevationLimits[lead];
    // The sign is turned for depression only: a limit of 10 is stored as -10.
    EcgResult.Parameters[lead][EcgParameter::kDepressionNorm] = -DepressionLimits[lead];
  }
}

// Later steps raise findings and count some of them upwards, so what an earlier record left here
// would pass for a finding of this one.
void ClearFindings() {
  TpLength.Fill(0);
  CycleExtraPWave.Fill(0);
  CycleExtraPWaveWeight.Fill(0);
  CycleTWaveMark.Fill(0);
  CycleTWaveMarkWeight.Fill(0);
  SupraventricularState = 0;
  RhythmFindings.Fill(0);
  EpisodeKindFlags.Fill(0);
}

void FillLeadRows() {
  // Any value but 0 takes the representative cycles, while CheckNormTables in CompleteResult asks
  // for exactly 1.
  if (NormCheckSwitch == 0) {
    DelineateAveragedCycles(AveragedCycleUse::kAllWaves);
  } else {
    for (int lead = 1; lead <= kMaxLeads; ++lead) CopyRepresentativeCycle(lead);
  }
}

/// Two leads may stand at right angles to the heart's axis; a third one without a clear QRS speaks of a bad record.
/// Only monitoring goes on with it.
void ReportUnclearComplexes() {
  int unclear_leads = 0;
  for (const int lead : LeadsOfRecord()) {
    // The count rises only for an unclear lead, because the left side is tested first. The first
    // two are passed over; the third makes it 3 and is reported, and so is each later one in
    // monitoring.
    if (EcgResult.LeadCodes[lead][EcgLeadCode::kComplex] != ComplexForm::kUnclear || ++unclear_leads <= 2) continue;
    ReportLeadWithoutQrs(lead);
    if (WorkMode != kMonitoringMode) {
      AbortFlag = 1;
      return;
    }
  }
}

void MeasureLeads() {
  FillLeadRows();
  ReportUnclearComplexes();
  if (AbortFlag != 0) return;

  if (LeadCount == 1) MeasureSingleLeadNoise();
  AgreeOnExtraPWaves();
  MarkPrematureByIntervals();
  BuildLeadResults();
}

/// From here on the end of T is expected where this patient has it.
void LearnQt() {
  ComputeRecordQt();
  // RecordQt is in seconds, ExpectedQt in samples: 0.4 s become 100 at 250 samples a second.
  // Without a measured QT the expectation of before stays.
  if (RecordQt > 0) ExpectedQt = RoundHalfEven(RecordQt * kSamplesPerSecond);
}

void SettlePWaves() {
  An_pq();
  SelectSimilarCycles();
  // Unlike the first pass in FillLeadRows, this one doesn't depend on NormCheckSwitch.
  DelineateAveragedCycles(AveragedCycleUse::kPWaveCorrection);
  SummarizePP();
}

// A mean of 0 counts as missing and is taken from the lead's result. Both phases are completed
// separately, so a lead may keep one mean and borrow the other. AnalyzeMigration runs after this.
void CompleteMeanPWaves() {
  for (const int lead : LeadsOfRecord()) {
    if (MeanAp1[lead] == 0) MeanAp1[lead] = EcgResult.Parameters[lead][EcgParameter::kPositiveP];
    if (MeanAp2[lead] == 0) MeanAp2[lead] = EcgResult.Parameters[lead][EcgParameter::kNegativeP];
  }
}

void DecideRhythm() {
  ScreenFlutterWaves();
  CompleteMeanPWaves();
  AnalyzeMigration();
  MarkPrematureByPWaves();
  ScreenConductionBlocks();
  AnalyzeRhythm();
}

void SortBeats() {
  RetypeCyclesAfterRhythm();
  ClassifyEctopy();
  MeasureFinalHeartRate();
}

void CompleteResult() {
  ComputeRecordValues();
  ComputeRecordQt();  // over the cycles as they are sorted now; QTc stays
  RoundResultDurations();
  if (LeadCount == 1) CorrectSingleLeadResults();
  CorrectForAtrialWaves();
  ClassifyHeartRate();
  if (NormCheckSwitch == 1) CheckNormTables();
}

}  // namespace

void InterpretRecord() {
  StoreStNorms();
  ClearFindings();
  MeasureLeads();
  if (AbortFlag != 0) return;
  LearnQt();
  FindCharacteristicPWaves();
  // When the stage ends here, lead results and ExpectedQt are already set, but the steps for
  // rhythm, beat types and record values haven't run.
  if (AbortFlag != 0) return;

  // A record without a PQ may still set AbortFlag here. It is interpreted to the end, but monitoring won't start.
  SettlePWaves();
  DecideRhythm();
  SortBeats();
  CompleteResult();
}

}  // namespace ecg
