/*
 * Checks the two ways in which the window goes on: the current beat is withdrawn and its number
 * passes to the next one, or the window advances and the candidate becomes the latest complex.
 * Tests change intervals, classes or slots of a steady rhythm, run the stages in their order and
 * check that beat tables, complexes and slots have moved together.
 */
#include "monitoring/data_blocks.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/driver/analysed_beat.h"

namespace ecg::driver::analysed_beat {
namespace {

TEST(Withdrawal, NextBeatTakesNumberAndInterval) {
  StartSteadyRhythm();
  // Beat 9 starts 80 after beat 8, and the next one follows 120 later, so withdrawing it joins the
  // two into one interval of 200.
  SetIntervals({200, 200, 80, 120, 200});
  SetClasses({kArtefactBeat});
  CurrentComplex().TWaveLikeness = 2;
  TrackedQt = 70;
  MonitorExpectedQt = 95;
  // These entries belong to the withdrawn beat, and the next one mustn't inherit them with the
  // number.
  BeatPQ[9] = 40;
  BeatAtrialTrain[9] = 4;

  EXPECT_EQ(WithdrawCurrentBeat(), Stage::kPromoteCandidate);
  EXPECT_EQ(BeatCount, 9);
  EXPECT_EQ(CurrentBeat, 8);
  EXPECT_EQ(DataBlockTable[1].last, 9);
  EXPECT_EQ(BeatOnset[9], kOnset + 120);
  EXPECT_EQ(BeatRR[9], 200);
  EXPECT_EQ(BeatClasses[9], kNormalBeat);
  EXPECT_EQ(BeatPQ[9], 0);
  EXPECT_EQ(BeatAtrialTrain[9], 0);
  EXPECT_EQ(CurrentComplex().Onset, kOnset + 120);
  EXPECT_EQ(PreviousComplex().TEnd, kOnset + 20);
  EXPECT_EQ(TrackedQt, 100);
}

// In the first rows the interval behind beat 8 becomes 100 + 140 = 240. Its own interval of 149 is
// premature against 200, one of 150 isn't. Noise of 61 in the following complex leaves a
// ventricular beat uncertain.
TEST(Withdrawal, PreviousBeatIsJudgedByTheJoinedInterval) {
  const struct {
    FiveIntervals rr;
    int class_before_it, beat_class, noise, class_after;
  } cases[]{{{200, 149, 100, 140, 200}, kNormalBeat, kNormalBeat, 0, kSupraventricularBeat},
            {{200, 150, 100, 140, 200}, kNormalBeat, kNormalBeat, 0, kNormalBeat},
            {{200, 149, 100, 140, 200}, kNormalBeat, kUncertainVentricularBeat, 0, kVentricularBeat},
            {{200, 149, 100, 140, 200}, kNormalBeat, kVentricularBeat, 61, kUncertainVentricularBeat},
            {{100, 120, 100, 100, 200}, kVentricularBeat, kSupraventricularBeat, 0, kNormalBeat},
            {{200, 200, 40, 40, 200}, kNormalBeat, kNormalBeat, 61, kArtefactBeat}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    SetIntervals(c.rr);
    SetClasses({c.class_before_it, c.beat_class, kArtefactBeat});
    CurrentComplex().TWaveLikeness = 2;
    LatestComplex().ComplexNoiseMaxMid.Fill(c.noise);
    WithdrawCurrentBeat();
    EXPECT_EQ(BeatClasses[8], c.class_after) << c.beat_class << " " << c.rr.samples[1];
  }
}

TEST(WindowAdvance, CandidateIsPromotedAndItsSlotsAreUsedUp) {
  StartSteadyRhythm();
  const int onset = NewComplex().AbsoluteOnset;
  // Intervals are taken between reference points, so 3 more here make 203, although the onsets are
  // 200 apart.
  NewComplex().AbsoluteReference += 3;
  for (const int lead : {1, 2}) {
    LeadSlots& slots = LeadWaveSlots[lead];
    // Lead 1, whose slot was chosen, loses the slots up to 19 samples behind the onset and keeps
    // one. Lead 2 loses just the slot at the onset and keeps two.
    for (const int delay : {0, 19, 20}) slots.Slots[++slots.SlotCount].SlotAbsoluteOnset = onset + delay;
  }
  LeadWaveSlots[1].ChosenSlot = 1;

  EXPECT_EQ(AdvanceWindow(), Stage::kPromoteCandidate);
  EXPECT_EQ(PromoteCandidate(), Stage::kClearCandidate);
  EXPECT_EQ(ClearCandidate(), Stage::kEndOfPass);

  EXPECT_EQ(PreviousComplex().Onset, kOnset);
  EXPECT_EQ(LatestComplex().Onset, onset);
  EXPECT_EQ(LatestComplex().RR, 203);
  EXPECT_FALSE(IsPosition(NewComplex().Onset));
  EXPECT_EQ(NewComplex().LeadCodes[1], kMissingLead);
  EXPECT_EQ(NewComplex().MatchStatus, kCurrentFormMatch);
  EXPECT_EQ(LeadWaveSlots[1].SlotCount, 1);
  EXPECT_EQ(LeadWaveSlots[2].SlotCount, 2);
}

}  // namespace
}  // namespace ecg::driver::analysed_beat
