#include "record_analysis/record_analysis.h"

#include "conclusions/conclusion_codes.h"
#include "record_analysis/cycles/build_cycles.h"
#include "record_analysis/delineation/cycle_delineation.h"
#include "record_analysis/delineation/wave_delineation.h"
#include "record_analysis/record_interpretation.h"
#include "recording/conclusion_text.h"
#include "recording/ecg_result.h"
#include "recording/processing_options.h"
#include "recording/text_tables.h"

namespace ecg {
namespace {

/// Runs the stages in their order, each of them only when the one before could do its work.
void RunStages() {
  for (const auto stage : {BuildCycles, DelineateCycles, DelineateWaves, InterpretRecord}) {
    stage();
    if (AbortFlag != 0) return;
  }
}

}  // namespace

void AnalyzeRecord() {
  TConclLogger::ConclMarkOne(ONEECG);
  AbortFlag = 0;
  ClearEcgResult();
  ConclusionCodes.Fill(0);
  AreaUrgency.Fill(0);

  RunStages();

  if (AbortFlag == 0 || WorkMode == kMonitoringMode) return;
  TConclLogger::ConclWriteLn(ONEECG, "2");
  TConclLogger::ConclWriteLn(ONEECG, AnalysisMessages[1]);
  ConclusionCodes[0] = 0;
  TConclLogger::ConclSetDir();
}

}  // namespace ecg
