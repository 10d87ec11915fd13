/*
 * Checks the steps that prepare monitoring after the ECG at rest: counters, P references, the
 * start of the session, the beat window and the first answers. They pass their results on through
 * globals, so the fixture resets these and sets up twelve leads before each test. Tests call a
 * step twice with one input changed in between, to show which global it depends on. StartSession
 * also writes to the disk and therefore needs a working directory with hol.dta in it.
 */
#include "start/monitoring_start.h"

#include <gtest/gtest.h>

#include <vector>

#include "monitoring/beat_pass.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/lead_thresholds.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/measurement/st_tracking.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/pacing_state.h"
#include "record_analysis/cycle_tables.h"
#include "recording/answer_state.h"
#include "recording/beat_tables.h"
#include "recording/ecg_result.h"
#include "recording/monitoring_events.h"
#include "recording/monitoring_result.h"
#include "recording/pacing_windows.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/rest_ecg.h"
#include "recording/start_references.h"
#include "recording/working_files.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

class MonitoringStart : public testing::Test {
 protected:
  MonitoringStart() {
    ResetRecordedData();
    OnlineMode = 2;
    UseLeads({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12});
  }

  static void UseLeads(const std::vector<int>& leads) {
    RecordedLeadCount = 12;
    LeadCount = leads.size();
    // LeadList counts from one, the vector from zero. The entries behind the last lead aren't
    // cleared, so LeadCount limits what is valid.
    for (std::size_t i = 0; i < leads.size(); ++i) LeadList[i + 1] = leads[i];
  }
};

TEST_F(MonitoringStart, CountsThePacingStateOfTheEcgAtRest) {
  Dur125 = 31;
  Dur450 = 112;
  CurrentForm = kChangedForm;
  CandidateAtrialState = 2;
  ResetPortionCounters();
  EXPECT_EQ(PacingIntervalMin, 0) << "only with a pacemaker";

  PacemakerFlag = 1;
  ResetPortionCounters();
  // The limits are Dur125 and Dur450 as set above, so the constants must exist before the counters
  // are reset. The state found at rest counts as the first change.
  EXPECT_EQ(PacingIntervalMin, 31);
  EXPECT_EQ(PacingIntervalMax, 112);
  EXPECT_EQ(PacingStatistics.StateChangeCount[2], 1);
}

TEST_F(MonitoringStart, KeepsTheStartOfThePReference) {
  PReference& type = PReferenceTable[kLowAtrialP];
  // A PQ other than zero marks the type as known; without it the type is passed over and its
  // extremes stay 0, as the one below shows.
  type.RefPQ = 40;
  type.RefPositive.Fill(3);
  type.RefNegative.Fill(12);
  type.RefLeadValid[1] = type.RefLeadValid[2] = 1;
  PReferenceTable[kOtherAtrialP].RefPositive.Fill(9);  // not known: no PQ

  CopyStartTemplates();

  EXPECT_EQ(type.RefNegativeExtreme[12], 12);
  EXPECT_EQ(type.RefPositiveMid[12], 3);
  // The sums run over the two valid leads only, 2 * 3 and 2 * 12, while the starting extremes are
  // set for lead 12 as well. The copy must be taken after the sums, or it would lack them.
  EXPECT_EQ(type.RefPositiveSum, 6);
  EXPECT_EQ(type.RefNegativeSum, 24);
  EXPECT_EQ(PReferenceTable[kOtherAtrialP].RefPositiveExtreme[1], 0);
  EXPECT_EQ(PReferenceCopy[kLowAtrialP].RefNegativeSum, 24);
}

TEST_F(MonitoringStart, StartsTheSession) {
  const WorkingDirectory directory;
  WorkDirectory = directory.Path();
  PPolarity = 2;
  StartConductionCode = kPreExcitation;
  FormTable[kChangedForm].Measures[kQrsMeasure] = 28;
  // Form 13 and lead 12 show that the means are filled for other forms and leads too, and that
  // negative values pass unchanged into the real numbers.
  FormTable[13].SetC[12][kNotchElement] = -1;
  FormTable[0].SetA[12][kSwingElement] = 40;

  StartSession();

  EXPECT_EQ(LeadDetectionThresholds[12].SlopeThreshold3, 20);
  EXPECT_EQ(directory.Read("hol.dta").size(), 1610U);
  // The session saves the header with its last byte set, and the file keeps its full size.
  EXPECT_EQ(directory.Read("hol.dta").back(), 1) << "the recording is marked as processed";
  EXPECT_EQ(FormTable[kChangedForm].MeasureReal1, 28.0F);
  EXPECT_EQ(FormTable[13].MeanRealC[12][kNotchElement], -1.0F);
  EXPECT_EQ(PassStartRhythm, kAtrialRhythm);
  EXPECT_EQ(PassStartConduction, kPreExcitation);

  ExitCode = kRestEcgUnreadable;
  // This measure was 0 during the first call, so a mean of 25 could only come from the second one.
  // The exit code has to prevent that.
  FormTable[0].Measures[kQrsMeasure] = 25;
  StartSession();
  EXPECT_EQ(FormTable[0].MeasureReal1, 0.0F) << "without an ECG at rest there are no means";

  directory.Remove("hol.dta");
  // The header is required even when there was no readable ECG at rest, and its absence is thrown,
  // not reported in a flag.
  EXPECT_THROW(StartSession(), Error);
}

TEST_F(MonitoringStart, EmptiesTheStimulusListsOfThreeLeads) {
  const WorkingDirectory directory(3);
  WorkDirectory = directory.Path();
  PacemakerFlag = 1;
  StimulusLists.Count = 5;
  InitBeatWindow();
  // The pacemaker alone doesn't empty the lists: with twelve leads the count stays, and only the
  // change to three leads clears it.
  EXPECT_EQ(StimulusLists.Count, 5);

  LeadCount = 3;
  InitBeatWindow();
  EXPECT_EQ(StimulusLists.Count, 0);
}

TEST_F(MonitoringStart, SetsTheAlarmsOnlyForTheTextLog) {
  ResetPortionCounters();
  EXPECT_EQ(P_max_css, 0);
  TextLogOn = 1;
  ResetPortionCounters();
  EXPECT_EQ(P_max_css, 170);
}

TEST_F(MonitoringStart, AnswersBeginWithTheEcgAtRest) {
  RecordHeartRate = 71;
  PacingFileOpen = 1;
  MonitoringResult.StartStLevels[7] = 1.25F;
  // Each set of ST levels belongs to a form. The opposite signs show which was taken: the first
  // with normal conduction, this one with a bundle branch block.
  MonitoringResult.StartStLevelsChanged[7] = -1.25F;
  EcgResult.Parameters[12][7] = 9.5F;
  EcgResult.RecordCodes[31] = 2;

  ResetPortionResults();
  EXPECT_EQ(HeartRate, 71);
  EXPECT_EQ(HeartRateReference, 71);
  EXPECT_EQ(StartSt[7], 1.25F);
  EXPECT_EQ(PrevSt[7], 1.25F);
  // The level is kept tenfold as a whole number, so 1.25 gives 12.5 and is stored as 12. The
  // negative level below likewise ends at -12.
  EXPECT_EQ(StLevel[7], 12);
  // The first place of the window begins at position 0 as a real onset, so an empty place needs a
  // value of its own, kNoPosition.
  EXPECT_EQ(ComplexWindow[1].Onset, 0);
  EXPECT_EQ(ComplexWindow[2].Onset, kNoPosition);
  EXPECT_EQ(StStepCount, 0);
  // The flag is cleared here, so whoever still needs the pacing file has to look at it before this
  // call.
  EXPECT_EQ(PacingFileOpen, 0);
  // The result at rest becomes the previous one, so the first answer already has something to be
  // compared with.
  EXPECT_EQ(PreviousEcgResult.Parameters[12][7], 9.5F);
  EXPECT_EQ(PreviousEcgResult.RecordCodes[31], 2);

  StartConductionCode = kLeftBundleBranchBlock;
  ResetPortionResults();
  EXPECT_EQ(StartSt[7], -1.25F);
  EXPECT_EQ(StLevel[7], -12);
}

}  // namespace
}  // namespace ecg
