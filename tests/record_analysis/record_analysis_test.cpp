/*
 * Checks what is left behind when the analysis of a record gives up: cleared results, the abort
 * flag and the lines of the conclusion. Analyze prepares a synthetic record and fills the results
 * with foreign values before it runs the analysis, so that anything not cleared shows.
 */
#include "record_analysis/record_analysis.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "conclusions/conclusion_codes.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/record_setup.h"
#include "recording/conclusion_text.h"
#include "recording/ecg_result.h"
#include "recording/processing_options.h"
#include "recording/text_tables.h"
#include "support/synthetic_ecg.h"

namespace ecg {
namespace {

void Analyze(const SyntheticEcg& ecg, int work_mode) {
  ResetRecordedData();
  AnalysisMessages[1] = "failed";
  AnalysisMessages[2] = "too few complexes";
  UseAsRecord(ecg);
  WorkMode = work_mode;
  SetupRecordAnalysis();
  // Filled after the setup and right before the run, so that clearing them can only be the work of
  // AnalyzeRecord.
  EcgResult.Parameters.Fill(1.0F);
  EcgResult.RecordCodes.Fill(7);
  ConclusionCodes.Fill(7);
  AreaUrgency.Fill(7);
  AnalyzeRecord();
}

TEST(AnalyzeRecord, LeavesNothingOfAnEarlierEcgWhenItGivesUp) {
  Analyze({.beats = {{2.0}, {4.0}}}, 4);

  EXPECT_EQ(AbortFlag, 1);
  for (const auto& row : EcgResult.Parameters) {
    for (const float value : row) EXPECT_EQ(value, 0.0F);
  }
  // Cleared doesn't mean zero for these codes: 7, 9, 11 to 14 and 17 to 34 rest at 1. The
  // filled-in 7 must be gone from all 34.
  const std::vector<int> expected = {0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 1, 1, 1, 1, 0, 0, 1,
                                     1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
  for (int code = 1; code <= 34; ++code) EXPECT_EQ(EcgResult.RecordCodes[code], expected[code - 1]) << code;
  EXPECT_EQ(ConclusionCodes[0], 0);
  EXPECT_EQ(AreaUrgency[16], 0);
}

TEST(AnalyzeRecord, ReportsTheFailureOutsideMonitoringOnly) {
  const SyntheticEcg no_beats;
  Analyze(no_beats, 4);
  EXPECT_EQ(AbortFlag, 1);
  EXPECT_EQ(ConclLists[ONEECG], (std::vector<std::string>{"", "1", ""}));

  Analyze(no_beats, 1);
  // Outside monitoring the line "2" and the first message are added to what mode 4 writes.
  EXPECT_EQ(ConclLists[ONEECG], (std::vector<std::string>{"", "1", "2", "failed", ""}));

  // No other lead confirms the beats: that search has words of its own, in any mode.
  Analyze({.beats = RegularBeats(10.0, 0.8), .leads = {1, 2, 3}, .missing_leads = {2, 3}}, 4);
  EXPECT_EQ(AbortFlag, 1);
  // The second message appears although this is mode 4, and without the line "2" before it.
  EXPECT_EQ(ConclLists[ONEECG], (std::vector<std::string>{"", "1", "too few complexes", ""}));
}

}  // namespace
}  // namespace ecg
