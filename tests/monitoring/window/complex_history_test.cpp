/*
 * Checks what RegisterComplex keeps of a complex in the history: its place among the latest ones,
 * a score and a count of doubtful chest leads. Some cases also look at the complex after it, which
 * takes over the dropped lead count and, from a complex that is a mere pacemaker stimulus, that
 * stimulus.
 */
#include "monitoring/window/complex_history.h"

#include <gtest/gtest.h>

#include "monitoring/p_waves/p_reference.h"
#include "recording/pacing_windows.h"
#include "support/hand_filled_window.h"

namespace ecg {
namespace {

TEST(ComplexHistoryEntry, KeepsTheTenLatestOnsetsInOrder) {
  StartEmptyWindow(1);
  WindowOffset = 7500;
  for (const int onset : {300, 100, 200, 400, 500, 600, 700, 800, 900, 1000, 50, 250}) {
    NewComplex().AbsoluteOnset = WindowOffset + onset;
    NewComplex().QrsEnd = onset + 20;
    RegisterComplex(kNewComplex);
  }
  std::vector<int> onsets;
  for (const RegisteredComplex& entry : ComplexHistory) onsets.push_back(entry.HistoryOnset - WindowOffset);
  // Twelve go in. The 50 is older than the ten already held and finds no place, and the 250 then
  // pushes out the 100.
  EXPECT_EQ(onsets, (std::vector{1000, 900, 800, 700, 600, 500, 400, 300, 250, 200}));
  EXPECT_EQ(ComplexHistory[10].HistoryEnd, 7720);
}

TEST(ComplexHistoryEntry, ScoresTheExcessOverAPWave) {
  // In the second case 100 exceeds the P wave's 20 by 80, the S of 40 exceeds its 10 by 30, and
  // the T wave adds 12, which makes 122. In the third a top of -10 adds nothing rather than a
  // negative amount: 30 + 20 = 50.
  const struct { int top, t_wave, score; } cases[] = {{100, -13, 153}, {100, 12, 122}, {-10, 20, 50}};
  for (const auto& c : cases) {
    StartEmptyWindow(2);
    CurrentPReference().RefPositive[1] = 20;
    CurrentPReference().RefNegative[1] = 10;
    DrawRs(LatestComplex(), 1, 100, 106, 112, 120);
    LatestComplex().SetA[1][kTopElement] = c.top;
    LatestComplex().SetA[1][kFirstTElement] = c.t_wave;
    LatestComplex().SetA[2][kTopElement] = 500;  // a missing lead
    LatestComplex().DroppedLeadCount = 1;
    RegisterComplex(kLatestComplex);
    EXPECT_EQ(ComplexHistory[1].HistoryScore, c.score) << c.top << ", " << c.t_wave;
    EXPECT_EQ(NewComplex().DroppedLeadCount, 1);
  }
}

TEST(ComplexHistoryEntry, CountsChestLeadsThatAreMissingLowOrAlike) {
  StartEmptyWindow(12);
  const Table<int, kLeadV1, kLeadV6> tops{15, 60, 69, 120, 150, 180};
  for (int lead = kLeadV1; lead <= kLeadV6; ++lead) {
    NewComplex().SetA[lead][kTopElement] = tops[lead];
    NewComplex().LeadCodes[lead] = lead == kLeadV6 ? kMissingLead : kGoodLead;
  }
  RegisterComplex(kNewComplex);
  EXPECT_EQ(ComplexHistory[1].HistoryCount, 4);
}

/// A patient with a pacemaker, and a complex 1 that is no more than its stimulus.
void StartWithAStimulus() {
  StartEmptyWindow(1);
  PacemakerFlag = 1;
  PacingIntervalMin = Dur125;
  PacingIntervalMax = Dur450;
  QrsComplex& spike = LatestComplex();
  DrawRs(spike, 1, 100, 101, 102, 103);
  spike.Onset = 100;
  spike.QrsEnd = 103;
}

TEST(ComplexHistoryEntry, HandsAMereStimulusToTheNextComplex) {
  // At 30 samples the stimulus still counts as ventricular, at 31 as atrial and at 113 as far.
  const struct { int distance, stimulus; } cases[] = {{30, kVentricularSpike}, {31, kAtrialSpike}, {113, kFarSpike}};
  for (const auto& c : cases) {
    StartWithAStimulus();
    NewComplex().RR = c.distance;

    RegisterComplex(kLatestComplex);

    EXPECT_EQ(NewComplex().PCandidateDistance[c.stimulus], c.distance);
    EXPECT_EQ(NewComplex().PCandidateComponents[1][c.stimulus][1], 100);
    EXPECT_EQ(NewComplex().PCandidateComponents[1][c.stimulus][2], -40);
  }
}

TEST(ComplexHistoryEntry, HandsAListedStimulusToTheFreePlace) {
  StartWithAStimulus();
  PacingFileOpen = 1;
  LatestComplex().PCandidateDistance[kVentricularSpike] = 2;
  NewComplex().RR = 20;
  NewComplex().PCandidateDistance[kVentricularSpike] = 10;
  RegisterComplex(kLatestComplex);
  EXPECT_EQ(NewComplex().PCandidateDistance[kVentricularSpike], 10);
  // 20 samples back to the stimulus complex plus 2 more to the stimulus listed for it. The
  // ventricular place is taken, so the atrial one gets it.
  EXPECT_EQ(NewComplex().PCandidateDistance[kAtrialSpike], 22);
}

}  // namespace
}  // namespace ecg
