/*
 * Checks three ways of looking again at signal that the forward search has already passed.
 * RescanLead searches a short span of one lead with the lowest thresholds, RescanForNextComplex
 * looks for a beat inside a long interval before the current candidate, and FindMissedComplex
 * corrects the beat between two others. The tests enter the earlier choice or beats by hand,
 * because each rescan either replaces them or must leave them as they were.
 */
#include <gtest/gtest.h>

#include "drawn_window.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/detection/lead_rescan.h"
#include "recording/beat_tables.h"

namespace ecg::drawn_window {
namespace {

// Returns the number of the slot that holds the find, or 0.
int Rescan(int begin, int limit) {
  return detection::RescanLead(1, begin, limit, detection::RelaxedFallTest::Thresholds::kLowest);
}

// In the last row all five slots are taken, so the find at 1200 replaces the one at 1140. The
// resume position moves past the span only if the find is the last slot; otherwise later slots
// still follow it.
TEST(LeadRescan, PutsItsFindAmongTheSlots) {
  const struct {
    std::vector<SlotSketch> known;
    int slot;
    std::vector<int> onsets;
  } cases[] = {
      {{}, 1, {1200}},
      {{{1100}, {1400}}, 2, {1100, 1200, 1400}},
      {{{1190}}, 1, {1190}},  // the same complex
      {{{1220}}, 0, {1220}},  // too close before the next one
      {{{1020}, {1050}, {1080}, {1110}, {1140}}, 5, {1020, 1050, 1080, 1110, 1200}},
  };
  for (const auto& c : cases) {
    StartWindow(1);
    DrawQrs(1, 1200, 60);
    AddSlots(1, c.known);
    EXPECT_EQ(Rescan(1192, 1210), c.slot);
    EXPECT_EQ(SlotOnsets(1), c.onsets);
    EXPECT_EQ(LeadWaveSlots[1].ResumePosition > 1210, c.onsets.back() == 1200);
  }
}

// An onset of 0 is a real position: the waiting slot there must rule out the QRS just before it.
TEST(LeadRescan, StopsBeforeASlotAtPositionZero) {
  StartWindow(1);
  DrawQrs(1, -20);
  AddSlots(1, {{0}});
  EXPECT_EQ(Rescan(-30, -10), 0);
}

/// The candidate comes two beats after the latest complex.
void StartLongInterval(int lead_count) {
  StartWindow(lead_count);
  NewComplex().Onset = 1400;
  for (int lead = 1; lead <= lead_count; ++lead) {
    AddSlots(lead, {{1400}});
    LeadWaveSlots[lead].ChosenSlot = 1;
    NewComplex().LeadCodes[lead] = kVeryGoodLead;
  }
}

// The others lie at 1190, but lead 5 is exactly on the due onset of 1200 and becomes the
// reference.
TEST(NextComplexRescan, TakesAComplexThatIsClearInEveryLead) {
  StartLongInterval(12);
  for (int lead = 1; lead <= 12; ++lead) DrawQrs(lead, lead == 5 ? 1200 : 1190);
  RescanForNextComplex();
  EXPECT_EQ(NextComplexRescanFlag, kReplacedByRescan);
  EXPECT_GE(ChosenComponentCount[12], kVeryGoodLead);
  EXPECT_EQ(ComplexReferenceLead, 5);
  EXPECT_NEAR(NewComplex().Onset, 1200, 3);
  EXPECT_EQ(NewComplex().LeadCodes[3], kMissingLead);
}

// A drift of 600 over 400 samples is reported as a steep baseline; in both rounds the candidate at
// 1400 stays.
TEST(NextComplexRescan, KeepsTheChoiceWhenItFindsNothing) {
  for (const int drift : {0, 600}) {
    StartLongInterval(3);
    for (int lead = 1; lead <= 3; ++lead) Draw(lead, {{1000, 0}, {1400, drift}});
    RescanForNextComplex();
    EXPECT_EQ(NextComplexRescanFlag, drift > 0 ? kRescanOnSteepBaseline : kNotRescanned);
    EXPECT_EQ(LeadWaveSlots[2].ChosenSlot, 1);
    EXPECT_EQ(NewComplex().Onset, 1400);
  }
}

/// Beat 5 lies between beats at 600 and 1000.
void StartArtefact(int onset, int peak, int end) {
  StartWindow(3);
  SetBeatCount(6);
  const auto place = [](QrsComplex& complex, int at, int reference) {
    complex.AbsoluteOnset = complex.Onset = at;
    complex.AbsoluteReference = complex.ReferencePoint = reference;
  };
  place(PreviousComplex(), 600, 607);
  place(CurrentComplex(), onset, peak);
  place(LatestComplex(), 1000, 1007);
  CurrentComplex().QrsEnd = end;
  // Both intervals add up to 400, so a beat in its proper place has 200 on either side.
  CurrentComplex().RR = peak - 607;
  LatestComplex().RR = 1007 - peak;
  BeatTEnd[5] = 900;
}

// One lead of three is not enough to move the beat, two are.
TEST(MissedComplex, MovesTheBeatWhereMostLeadsShowIt) {
  for (const int showing_leads : {1, 2}) {
    StartArtefact(720, 727, 740);
    for (int lead = 1; lead <= showing_leads; ++lead) DrawQrs(lead, 800);
    FindMissedComplex();
    EXPECT_EQ(CurrentComplex().ReferencePoint, showing_leads == 2 ? 807 : 727);
  }
  // These values come from the last round, with two leads: 807 - 607 and 1007 - 807 are both 200.
  // The T end of 900 belonged to the old place and is cleared.
  EXPECT_NEAR(BeatOnset[5], 800, 3);
  EXPECT_EQ(BeatRR[5], 200);
  EXPECT_EQ(BeatRR[6], 200);
  EXPECT_EQ(BeatTEnd[5], 0);
}

// The peak at 780 is 80 samples from the onset but 20 from the end, so the onset moves to 780 - 25
// = 755. With the peak at 710 the end is cut to 710 + 15 = 725. An interval of 1001 to the next
// beat leaves the complex alone.
TEST(MissedComplex, CutsTheLongerSideOfALopsidedComplex) {
  StartArtefact(700, 780, 800);
  FindMissedComplex();
  EXPECT_EQ(BeatOnset[5], 755);

  StartArtefact(700, 710, 800);
  FindMissedComplex();
  EXPECT_EQ(BeatQrsEnd[5], 725);

  StartArtefact(700, 710, 800);
  LatestComplex().RR = 1001;
  FindMissedComplex();
  EXPECT_EQ(CurrentComplex().QrsEnd, 800);
}

TEST(MissedComplex, LeavesTheFirstBeatAfterALongLossOfSignal) {
  StartArtefact(700, 780, 800);
  // The same complex was cut to 755 above; without a previous beat in the window it keeps its
  // onset.
  PreviousComplex().Onset = kNoPosition;
  PreviousComplex().ReferencePoint = kNoPosition;
  PreviousComplex().AbsoluteReference = -40'000;
  FindMissedComplex();
  EXPECT_EQ(CurrentComplex().Onset, 700);
}

}  // namespace
}  // namespace ecg::drawn_window
