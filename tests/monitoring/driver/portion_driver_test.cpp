/*
 * Checks how RRst and the stages inside it carry the analysis through a recording: following a
 * window move, searching for a candidate, assembling, settling and counting it. Tests start from
 * twenty counted beats, then call RRst, run a pass from a chosen stage, or call one stage and look
 * at the stage it names next. The last three deal with failed passes and check that beat numbers,
 * window and slots still agree, so that the next pass can go on.
 */
#include "monitoring/driver/portion_driver.h"

#include <gtest/gtest.h>

#include "base/errors.h"
#include "monitoring/data_blocks.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/driver/steady_window.h"
#include "recording/answer_state.h"
#include "recording/beat_tables.h"

namespace ecg::driver {
namespace {

/// A block without beats keeps the grade that it finds.
void CompleteBlock(int grade) {
  ++WindowNumber;
  WindowMovedFlag = 1;
  BlockIrregularityGrade = grade;
  RRst();
}

/// The leads have been searched up to the newest frame, and have found nothing.
void ExhaustLeads(int newest_frame) {
  WindowWriteIndex = newest_frame;
  for (LeadSlots& slots : LeadWaveSlots) slots.ResumePosition = newest_frame;
}

void ChooseSlotWithoutGrade() {
  NewComplex() = {};
  LeadWaveSlots[1].SlotCount = LeadWaveSlots[1].ChosenSlot = 1;
  WaveSlot& slot = LeadWaveSlots[1].Slots[1];
  slot.SlotWavePoints[kOnsetPoint] = slot.SlotAbsoluteOnset = 1800;
  slot.SlotWavePoints[kQrsEndPoint] = 1822;
  ComplexReferenceLead = 1;
}

TEST(PortionDriver, CallAfterAMoveOnlyFollowsIt) {
  StartSteadyWindow();
  CompleteBlock(kRegularBlock);
  EXPECT_EQ(WindowMovedFlag, 0);
  // A block is 7500 samples long, so onsets move back by that much. The search limit stays 0 and
  // no beat is added: this call does no searching.
  EXPECT_EQ(LatestComplex().Onset, 1600 - 7500);
  EXPECT_EQ(PortionSearchLimit, 0);
  EXPECT_EQ(BeatCount, 20);
}

TEST(PortionDriver, TellsFibrillationAgainOnlyAfterTwoRegularBlocks) {
  StartSteadyWindow();
  // The fifth block stays silent because a single regular block lies before it. Blocks six and
  // seven, with grades 2 and 1, are two in a row and let the eighth be told again.
  const struct { int grade, phrases; } blocks[] = {{3, 0}, {4, 1}, {4, 1}, {1, 1}, {4, 1}, {2, 1}, {1, 1}, {4, 2}};
  for (const auto& block : blocks) {
    CompleteBlock(block.grade);
    EXPECT_EQ(ConclusionLineCount, block.phrases) << "block " << WindowNumber - 1;
  }
  EXPECT_EQ(ConclusionLines[2], " - исключить фибрилляцию предсердий");
}

TEST(PortionDriver, GradesNoBlockAfterTheFirstDay) {
  StartSteadyWindow();
  WindowNumber = kMaxDataBlocks + 1;
  CompleteBlock(kFibrillationBlock);
  EXPECT_EQ(ConclusionLineCount, 0);
}

TEST(PortionDriver, AsksForAMoveTwoSecondsBehindTheBlock) {
  // The search ends 100 frames before the newest one. 8100 gives 8000, which is 500 behind the end
  // of the block at 7500, and that has to be exceeded.
  for (const int newest_frame : {8100, 8101}) {
    StartSteadyWindow();
    ExhaustLeads(newest_frame);
    RRst();
    EXPECT_EQ(PortionSearchLimit, newest_frame - 100);
    EXPECT_EQ(WindowShiftFlag, newest_frame - 8100);
  }
}

TEST(PortionDriver, WaitsForTwoSecondsOfSignalBehindTheLatestComplex) {
  StartSteadyWindow();
  ExhaustLeads(1600 + 499);
  LeadWaveSlots[1].SlotCount = 1;
  EXPECT_EQ(DetectCandidate(), Stage::kEndOfCall);
}

TEST(PortionDriver, WholeRecordingFlushesItsLastBeats) {
  StartSteadyWindow();
  OnlineMode = 0;
  ExhaustLeads(7000);
  EXPECT_EQ(DetectCandidate(), Stage::kTrimSingleLeadOnset);
  EXPECT_FALSE(IsPosition(NewComplex().Onset));

  LatestComplex().AbsoluteOnset = 7500;
  EXPECT_EQ(DetectCandidate(), Stage::kEndOfCall) << "it belongs to the next block";
}

TEST(PortionDriver, CandidateNeedsALeadThatShowsIt) {
  StartSteadyWindow();
  ChooseSlotWithoutGrade();
  EXPECT_EQ(AssembleCandidate(), Stage::kDropCandidate);
  EXPECT_EQ(NewComplex().WeakLeadCount, 3);

  LatestComplex().Onset = kNoPosition;
  LatestComplex().AbsoluteOnset = -20'000;
  EXPECT_EQ(AssembleCandidate(), Stage::kPromoteCandidate) << "after a long gap there is nothing to test it against";
  // The gap of 1800 + 20,000 = 21,800 samples is cut to 7500.
  EXPECT_EQ(NewComplex().RR, 7500);
}

TEST(PortionDriver, BaselineJumpTakesALeadOutOfTheCandidate) {
  StartSteadyWindow();
  // The signal is 0 at the candidate's onset, so the steps from the latest complex are 400 and
  // 401; the first is still tolerated.
  PortionSignalWindow[1][1600] = 400;
  PortionSignalWindow[2][1600] = 401;
  EXPECT_EQ(SettleCandidate(), Stage::kCheckLeadRelations);
  EXPECT_GT(NewComplex().LeadCodes[1], kMissingLead);
  EXPECT_EQ(NewComplex().LeadCodes[2], kJumpingLead);
}

TEST(PortionDriver, QtOfTheOtherConductionCountsAfterSuchABeat) {
  StartSteadyWindow();
  ConductionChangeEstablished = 1;
  FormTable[kChangedForm].Measures[kQtMeasure] = 120;
  SetMatch(kLatestComplex, kOtherMainFormMatch, 500, 100);
  // SetMatch has already stored the margin. Clearing it shows that the rematch works it out again
  // as 500 - 100 = 400.
  ComplexScoreMargins.Fill(0);
  NextComplexRescanFlag = kReplacedByRescan;
  EXPECT_EQ(RematchCandidate(), Stage::kTrimSingleLeadOnset);
  EXPECT_EQ(CurrentQt, 120);
  EXPECT_EQ(ComplexScoreMargins[kLatestComplex], 400);
}

TEST(PortionDriver, ErrorAfterTheCountingStillMovesTheWindowOn) {
  StartSteadyWindow();
  // This form number stops the pass after the beat has been counted. The window has to move on all
  // the same, or the next pass would meet a beat that already has its number.
  CurrentForm = 99;
  EXPECT_THROW(RunPass(Stage::kTrimSingleLeadOnset), RangeError);
  EXPECT_EQ(BeatCount, 21);
  EXPECT_EQ(CurrentComplex().Onset, 1600);
  EXPECT_EQ(LatestComplex().Onset, 1800);
  EXPECT_FALSE(IsPosition(NewComplex().Onset));
}

TEST(PortionDriver, ErrorBeforeTheCountingOnlyCostsTheCandidate) {
  StartSteadyWindow();
  ChooseSlotWithoutGrade();
  LatestComplex().AbsoluteOnset = 1'000'000;  // the candidate's interval doesn't fit its field
  EXPECT_THROW(RunPass(Stage::kAssembleCandidate), RangeError);
  EXPECT_EQ(BeatCount, 20);
  EXPECT_EQ(LatestComplex().Onset, 1600);
  // If the slot stayed, the next pass could take it up and fail once more.
  EXPECT_EQ(LeadWaveSlots[1].SlotCount, 0);
  EXPECT_FALSE(IsPosition(NewComplex().Onset));
}

TEST(PortionDriver, FailedPassNumbersAComplexThatARestoredOneHasDisplaced) {
  // Both states leave the complex at 1600 without a number: it has just been displaced, or the
  // restored one was counted in its place, which ComplexInserted tells. Moving on without
  // numbering it would lose a beat.
  for (const Progress progress : {Progress::kLatestCounted, Progress::kLatestDisplaced}) {
    StartSteadyWindow();
    ComplexInserted = progress == Progress::kLatestCounted;
    EndFailedPass(progress);
    EXPECT_EQ(BeatCount, 21);
    EXPECT_EQ(BeatOnset[21], 1600);
    EXPECT_EQ(LatestComplex().Onset, 1800);
  }
}

}  // namespace
}  // namespace ecg::driver
