/*
 * Checks how one complex is chosen from the slots waiting in all leads. ChooseSlotWithinLead picks
 * a slot in each lead, RateChosenSlots scores these picks with the support of the other leads, and
 * ChooseReferenceLead takes the lead to go by. SelectComplexSlots does the whole choice, including
 * the search for the complex in leads without a fitting slot and the test for dead leads. The
 * final test repeats detection, choice and removal as a loop until no slot is left.
 */
#include "monitoring/detection/slot_choice.h"

#include <gtest/gtest.h>

#include <random>

#include "drawn_window.h"
#include "monitoring/measurement/complex_measurement.h"
#include "recording/working_files.h"

namespace ecg::drawn_window {
namespace {

using Leads = std::vector<std::vector<SlotSketch>>;

// Each inner list is one lead, beginning with lead 1; an empty list gives a lead without slots.
void StartWithSlots(const Leads& leads) {
  StartWindow(static_cast<int>(leads.size()));
  for (int lead = 1; lead <= LeadCount; ++lead) AddSlots(lead, leads[lead - 1]);
}

// A second slot is considered when it follows closely: 60 samples are close, 70 are another beat.
// Steepness is the swing over a third of the duration. 120 / 6 against 100 / 12 wins because the
// slot is narrower too, while 190 / 6 against 100 / 6 does not.
TEST(FirstSlotChoice, PrefersTheFirstSlotUnlessABetterOneFollowsClosely) {
  const struct {
    const char* what;
    std::vector<SlotSketch> slots;
    int chosen;
  } cases[] = {
      {"none", {}, 0},
      {"two beats", {{1200, 3, 30}, {1270, 7}}, 1},
      {"P wave and QRS", {{1160, 5, 30}, {1200}}, 2},
      {"noise and a clean QRS", {{1140, 3, 70}, {1200, 7}}, 2},
      {"a good QRS and higher noise", {{1160, 6, 60}, {1200, 4}}, 1},
      {"the usual QRS on time", {{1200}, {1260, 6, 300, 12}}, 1},
      {"steeper and narrower", {{1140, 6, 100, 36}, {1200, 6, 120}}, 2},
      {"steeper alone", {{1140, 6, 100}, {1200, 6, 190}}, 1},
      {"a swing", {{1160, 8, 30}, {1200}}, 1},
  };
  for (const auto& c : cases) {
    StartWithSlots({c.slots, {}});
    detection::ChooseSlotWithinLead(1);
    EXPECT_EQ(LeadWaveSlots[1].ChosenSlot, c.chosen) << c.what;
  }
}

void AddTWave(int height) {
  Draw(1, {{1050, 0}, {1070, height}, {1090, 0}});
  AddSlots(1, {{.onset = 1050, .swing = height, .duration = 40}});
  // AddSlots would put the top at 1063 and the bottom at 1076; these are the corners of the drawn
  // triangle.
  LeadWaveSlots[1].Last().SlotWavePoints[kTopPoint] = 1070;
  LeadWaveSlots[1].Last().SlotWavePoints[kBottomPoint] = 1090;
}

// The wave ends at 1090, within the tracked QT of 95 samples after the latest onset at 1000. At a
// height of 40 it is passed over, but at 200 it is too high for that and stays the choice.
TEST(FirstSlotChoice, SkipsASmoothWaveInsideTheQt) {
  for (const int height : {40, 200}) {
    StartWindow(1);
    AddTWave(height);
    AddSlots(1, {{kDueOnset}});
    detection::ChooseSlotWithinLead(1);
    EXPECT_EQ(LeadWaveSlots[1].ChosenSlot, height == 40 ? 2 : 1);
  }
}

TEST(SlotChoice, UsesUpALoneTWave) {
  StartWindow(1);
  AddTWave(40);
  AddSlots(1, {{800}});
  LeadWaveSlots[1].SlotCount = 1;  // slot 2 holds what is left of an old complex
  SelectComplexSlots();
  EXPECT_EQ(ComplexReferenceLead, 0);
  // The refused slot has to go, or the next pass would meet it again.
  EXPECT_FALSE(HasWaitingWaveSlot());
}

// With durations of 20, a gap of 9 samples touches and a gap of 10 does not. The middle slot loses
// one for each side, from 7 to 5. Nothing is lowered in the row with a swing, code 8, nor in the
// row where the T end of 1181 lies inside the first slot and the third is poor.
TEST(TouchingSlots, AreNotClean) {
  const struct {
    std::vector<SlotSketch> slots;
    int t_end;
    std::vector<int> codes;
  } cases[] = {
      {{{1171, 7}, {1200, 7}, {1229, 7}}, 0, {6, 5, 6}},          {{{1170, 7}, {1200, 7}, {1230, 7}}, 0, {7, 7, 7}},
      {{{1171, 7}, {1200, 7}, {1229, 4}}, 1181, {7, 7, 4}},       {{{1171, 8}, {1200, 7}, {1229, 7}}, 0, {8, 7, 7}},
      {{{1171, 5}, {1200, 7}, {1229, 7, 160, 35}}, 0, {5, 6, 5}},
  };
  for (const auto& c : cases) {
    StartWithSlots({c.slots});
    LeadTEndEstimate[1] = c.t_end;
    LeadWaveSlots[1].ChosenSlot = 2;
    detection::DowngradeTouchingSlots(1);
    const auto code = [](int slot) -> int { return LeadWaveSlots[1].Slots[slot].SlotComponentCount; };
    EXPECT_EQ((std::vector{code(1), code(2), code(3)}), c.codes);
  }
}

// The rating reads each lead's chosen slot, so the choice within the leads has to come first.
detection::LeadRatings Rate(const Leads& leads) {
  StartWithSlots(leads);
  for (int lead = 1; lead <= LeadCount; ++lead) detection::ChooseSlotWithinLead(lead);
  return detection::RateChosenSlots();
}

TEST(LeadRatings, AddTheSupportOfOtherLeadsToTheOwnScore) {
  const auto ratings = Rate({{{1200, 6, 300}}, {{1205, 4, 90}}, {{1501}}});
  // Lead 1 has 690 of its own and gets 115.2 from lead 2; lead 2 has 180 and gets 223.2 from lead
  // 1.
  EXPECT_FLOAT_EQ(ratings[1].score, 6 * 115 + 4 * 0.8F * 60 * 0.6F);
  EXPECT_FLOAT_EQ(ratings[2].score, 4 * 90 * 0.5F + 6 * 0.8F * 77.5F * 0.6F);
  EXPECT_EQ(ratings[1].support, 1);
  EXPECT_EQ(ratings[3].score, 0) << "it has missed a beat";
  EXPECT_EQ(DroppedLeadCount, 1);
}

// Index 7 is lead 8. It is late together with lead 1 and keeps its score among twelve leads, but
// the same slots among eleven leave it at 0.
TEST(LeadRatings, DropNoneOfTwelveLeadsWhenLeadIIsLate) {
  Leads leads(12, {{1200}});
  leads[0] = leads[7] = {{1600}};
  EXPECT_GT(Rate(leads)[8].score, 0);
  leads.pop_back();
  EXPECT_EQ(Rate(leads)[8].score, 0);
}

// An early slot in a single lead loses at 1110 but wins at 1130 if it is good. At 1110 it also
// wins when a second lead shares it. With all scores at 0, the first lead that has a slot is
// taken.
TEST(ReferenceLeadChoice, WeighsRhythmAgainstSupport) {
  const struct {
    const char* what;
    Leads leads;
    int reference;
  } cases[] = {
      {"the best on time", {{{1200, 5}}, {{1200}}, {{1200}}}, 2},
      {"early noise in one lead", {{{1110}}, {{1200}}, {{1200}}}, 2},
      {"an extrasystole in two leads", {{{1200}}, {{1110, 5}}, {{1110}}}, 3},
      {"a strong one in one lead, late enough", {{{1130}}, {{1200, 5}}, {{1200, 5}}}, 1},
      {"a weak one", {{{1130, 5, 70}}, {{1200}}, {{1200}}}, 2},
      {"a pause: the earliest good one", {{{1500}}, {{1400, 5}}, {{1500}}}, 2},
      {"a QRS behind a broad wave", {{{1190, 5, 60, 55}}, {{1245}}, {{1245}}}, 2},
      {"no scores", {{}, {{1200, 5, 0}}, {{1200, 5, 0}}}, 2},
      {"a swing goes first", {{{1200}}, {{1200}}, {{1300, 8}}}, 3},
  };
  for (const auto& c : cases) EXPECT_EQ(detection::ChooseReferenceLead(Rate(c.leads)), c.reference) << c.what;
}

TEST(SlotChoice, FindsTheComplexInEveryLeadThatShowsIt) {
  // Lead 2 has an earlier slot, lead 3 only noise so far, lead 4 a very low complex, and lead 5 none.
  StartWithSlots({{{1200, 7}}, {{1100, 3, 30}, {1202, 7, 100}}, {{1040, 1}, {1100, 1}}, {}, {}});
  // Neither complex has a slot, and lead 4 is marked as searched up to 1300, so both must be found
  // by looking again around the onset in the reference lead. In lead 3 the noise slots before it
  // disappear.
  DrawQrs(3, 1200, 80);
  DrawQrs(4, 1200, 30);
  LeadWaveSlots[4].ResumePosition = 1300;
  SelectComplexSlots();
  EXPECT_EQ(ComplexReferenceLead, 1);
  EXPECT_EQ(ChosenComponentCount[1], kCleanLead);
  EXPECT_EQ(LeadWaveSlots[2].ChosenSlot, 2);
  EXPECT_EQ(ChosenComponentCount[2], kVeryGoodLead);
  EXPECT_EQ(SlotOnsets(3), std::vector{1200});
  EXPECT_EQ(SlotOnsets(4), std::vector{1200});
  EXPECT_GT(ChosenComponentCount[4], kMissingLead);
  EXPECT_EQ(ChosenComponentCount[5], kMissingLead);
}

// A complex in one lead needs at least code 5 and an onset more than 100 samples, half the mean
// interval, after the latest beat. A refused slot is removed at once, leaving the one at 1400; a
// chosen one stays for the caller to remove.
TEST(SlotChoice, RefusesWhatOneLeadShowsPoorlyOrEarly) {
  const struct {
    SlotSketch slot;
    bool stands;
  } cases[] = {{{1200, 4}, false}, {{1200, 5}, true}, {{1100, 6}, false}, {{1101, 6}, true}};
  for (const auto& c : cases) {
    StartWithSlots({{c.slot, {1400}}, {}, {}});
    SelectComplexSlots();
    EXPECT_EQ(ComplexReferenceLead, c.stands ? 1 : 0) << c.slot.onset;
    EXPECT_EQ(LeadWaveSlots[1].SlotCount, c.stands ? 2 : 1);
  }
}

// The noise next to the stretch may be 0 as well, so a bump at either end keeps the flat run from
// being longer than asked.
void FlattenExactly(int samples) {
  Flatten(2, 1100, 1099 + samples);
  Add(2, 1099, 5);
  Add(2, 1100 + samples, 5);
}

/// Replaces the pause of lead 2 by two lines without noise.
void DrawRamp(int middle, int end) {
  // A climb of 35 over 350 samples becomes steps of ten equal samples through integer division,
  // while 1050 over 350 is exactly 3 a sample.
  Flatten(2, 1000, 1700);
  Draw(2, {{1000, 0}, {1350, middle}, {1700, end}});
}

// A run of 101 flat samples counts as dead, 100 do not. The slot of 20 samples shows that the lead
// is back: it keeps its code, although the lead is still counted as dropped.
TEST(SlotChoice, DropsDeadLeadsAndMarksUnsteadyOnes) {
  const struct {
    const char* what;
    void (*draw)();
    int duration;
    int code;
    int dropped;
  } cases[] = {
      {"alive", [] {}, 10, kVeryGoodLead, 0},
      {"flat", [] { FlattenExactly(101); }, 10, kDroppedLead, 1},
      {"flat, but back in time", [] { FlattenExactly(101); }, 20, kVeryGoodLead, 1},
      {"not flat for long", [] { FlattenExactly(100); }, 10, kVeryGoodLead, 0},
      {"flat on both sides", [] { Flatten(2, 1555, 1645); }, 20, kDroppedLead, 1},
      {"flat for long and on both sides", [] { Flatten(2, 1450, 1645); }, 20, kDroppedLead, 1},
      {"a staircase", [] { DrawRamp(35, 200); }, 10, kDroppedLead, 1},
      {"a straight line", [] { DrawRamp(1050, 2100); }, 10, kDroppedLead, 1},
      {"steep",
       [] {
         Draw(2, {{1000, 0}, {1300, 1400}, {1700, 1600}});
       },
       20, kUnsteadyLead, 0},
  };
  for (const auto& c : cases) {
    StartWithSlots({{{1600}}, {{1600, 6, 100, c.duration}}});
    // A noise that no line fits.
    for (int i = 1002; i < 1700; i += 10) Add(i % 20 == 2 ? 2 : 1, i, 3);
    // Drawing comes after the noise, because the flat stretches and ramps have to wipe it out.
    c.draw();
    SelectComplexSlots();
    EXPECT_EQ(ChosenCodes(), (std::vector{kVeryGoodLead, c.code})) << c.what;
    EXPECT_EQ(DroppedLeadCount, c.dropped) << c.what;
  }
}

TEST(SlotChoice, TakesNoLeadForDeadBecauseAPauseHasLeftTheWindow) {
  StartWithSlots({{{300}}});
  // The pause starts 1700 samples before the slot, and the part that is no longer kept must not
  // pass for a flat line.
  LatestComplex().AbsoluteOnset = LatestComplex().Onset = -1400;
  for (int i = -990; i < 300; i += 20) Add(1, i, 3);
  SelectComplexSlots();
  EXPECT_EQ(ComplexReferenceLead, 1);
  EXPECT_EQ(DroppedLeadCount, 0);
}

TEST(SlotChoice, GetsThroughAnySignal) {
  // A fixed seed gives the same signals on each run, so a failing round can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 60; ++round) {
    StartWindow(round % 2 == 0 ? 3 : 12);
    PacemakerFlag = round % 3 == 0 ? 1 : 0;
    // Rounds 2 and 3 of every four begin as if a swing train had been seen.
    SwingTrainSeen = SwingLeadCount = round % 4 / 2;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      const int span = 1 + static_cast<int>(random() % 30);
      const int height = 20 << (random() % 6);
      std::vector<Corner> corners{{900, 0}};
      while (corners.back().sample < 2500) {
        const int level = height + static_cast<int>(random() % height) / 2;
        corners.push_back(
            {corners.back().sample + span + static_cast<int>(random() % 6), corners.size() % 2 ? level : 0});
      }
      Draw(lead, corners);
    }

    int passes = 0;
    for (DetectLeadComplexes(); HasWaitingWaveSlot(); DetectLeadComplexes()) {
      // Each pass has to use up slots; the limit turns an endless loop into a failure.
      ASSERT_LT(++passes, 1500) << round;
      SelectComplexSlots();
      // Without a reference lead, SelectComplexSlots has to clear the refused slots itself.
      if (ComplexReferenceLead == 0) continue;
      const WaveSlot& slot = detection::ChosenSlotOf(ComplexReferenceLead);
      LatestComplex().AbsoluteOnset = LatestComplex().Onset = slot.Onset();
      LatestComplex().QrsEnd = slot.QrsEnd();
      for (int lead = 1; lead <= LeadCount; ++lead) {
        // This removes the chosen slot and those before it; a lead without a choice has 0 and
        // loses none.
        ShiftWaveSlots(lead, SlotShift::kRemove, 1, LeadWaveSlots[lead].ChosenSlot);
      }
    }
  }
}

}  // namespace
}  // namespace ecg::drawn_window
