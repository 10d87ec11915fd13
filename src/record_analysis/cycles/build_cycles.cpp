#include "record_analysis/cycles/build_cycles.h"

#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/baseline_slopes.h"
#include "record_analysis/cycles/cycle_remeasurement.h"
#include "record_analysis/cycles/cycle_validation.h"
#include "record_analysis/cycles/delete_cycle.h"
#include "record_analysis/cycles/first_cycles.h"
#include "record_analysis/cycles/lead_ranking.h"
#include "record_analysis/cycles/missed_cycles.h"
#include "record_analysis/cycles/pass_mean_rr.h"
#include "record_analysis/cycles/pass_rhythm.h"
#include "record_analysis/cycles/record_heart_rates.h"
#include "record_analysis/cycles/reference_cycles.h"
#include "record_analysis/r_peaks/single_lead_artefacts.h"
#include "record_analysis/r_peaks/spike_blanking.h"
#include "record_analysis/record_setup.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

void ClearCycleTables() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    Cikl[pass] = 0;
    PassMeanRR[pass] = 0;
    RRInterval[pass].Fill(0);
    CycleType[pass].Fill(0);
    RRPatternCode[pass].Fill(0);
    CommonQrsOnset[pass].Fill(0);
    CommonQrsEnd[pass].Fill(0);
    LeadProcessingOrder[pass].Fill(0);
  }
  QrsPointTable.Fill(0);
  CycleLeadStatus.Fill(0);
  IsolinePoint.Fill(0);
  IsolineLength.Fill(0);
  IsolineSlope.Fill(kNoSlope);
  OnsetOffIsoline.Fill(0);

  RecordMeanRR = 0;
  RegularMeanRR = 0;
  RecordHeartRate = 0;
  InitialHeartRate = 0;
  LowestHeartRate = 0;
  HighestHeartRate = 0;
  IrregularRRFlag = 0;
  EctopyState = 0;
}

/// Validates the ordinary cycles of a pass. The first stage also deletes spurious ones on the way.
void ValidateCycles(int pass) {
  int cycle = 1;
  while (cycle <= Cikl[pass]) {
    if (CycleType[pass][cycle] == kOrdinaryCycle) ValidateCycle(pass, cycle);
    if (ValidationStage == 1 && IsSpuriousCycle(pass, cycle)) {
      DeleteCycle(pass, cycle);
    } else {
      ++cycle;
    }
  }
}

/// Validates the cycles of all passes and forms the mean intervals again. Result: whether that has to be repeated,
/// because complexes of another form turned up; it is repeated once at most.
bool ValidateRound() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    ValidateCycles(pass);
    RefinePassMeanRR(pass);
  }
  RecordMeanRR = MeanOverPasses(PassMeanRR);
  return ValidationRound == 0 && EctopyState != 0;
}

/// Lets every cycle of another form be an ordinary one again, to be judged by references that are free of them.
void ReconsiderOtherForms(int pass) {
  ChooseReferenceCycles(pass);
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] == kOtherFormCycle) CycleType[pass][cycle] = kOrdinaryCycle;
  }
}

void ValidateFirstCycles() {
  ValidationRound = 0;
  ValidationStage = 1;
  if (!ValidateRound()) return;
  for (int pass = 1; pass <= PassCount; ++pass) ReconsiderOtherForms(pass);
  ValidationRound = 1;
  ValidateRound();
}

void ValidateRemeasuredCycles() {
  ValidationStage = 2;
  if (!ValidateRound()) return;
  ValidationRound = 1;
  ValidateRound();
}

bool HasEnoughOrdinaryCycles(int pass) {
  int ordinary = 0;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) ordinary += CycleType[pass][cycle] == kOrdinaryCycle;
  return ordinary >= 2.0F * RecordTenSecondUnits;
}

/// What the cycles of a pass still need once it is clear which of them are ordinary.
void SettleCycles(int pass, IntervalExtremes& extremes) {
  SettleLeadStatus(pass);
  if (!HasEnoughOrdinaryCycles(pass)) {
    AbortFlag = 1;
    return;
  }
  RankLeads(pass);
  RemeasureStrayRPeaks(pass);
  ClassifyPassRhythm(pass, extremes);
  DropRhythmOfArtefacts(pass);
  FillPauses(pass);
}

}  // namespace

void BuildCycles() {
  ClearCycleTables();
  if (PacemakerFlag != 0 && PacingFileOpen != 0) BlankSpikes();
  for (int pass = 1; pass <= PassCount; ++pass) {
    ListCycles(pass);
    if (AbortFlag != 0) return;
  }
  RecordMeanRR = MeanOverPasses(PassMeanRR);
  ValidateFirstCycles();

  MeasureBaselineSlopes();
  for (int pass = 1; pass <= PassCount; ++pass) RemeasureCycles(pass);
  ValidateRemeasuredCycles();

  IntervalExtremes extremes;
  for (int pass = 1; pass <= PassCount; ++pass) {
    SettleCycles(pass, extremes);
    if (AbortFlag != 0) return;
  }
  MeasureHeartRates(extremes);
  if (AbortFlag != 0) return;
  MarkDriftingLeads();
}

}  // namespace ecg
