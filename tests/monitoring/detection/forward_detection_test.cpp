/*
 * Checks the search that runs forward through each lead and enters its finds as slots. The tests
 * start with the parts, ShiftWaveSlots and FindSteepFall, and go on to DetectLeadComplexes, which
 * continues at a lead's ResumePosition and stops when the slots are full or the search limit is
 * reached. Slots and resume positions are shared state, so most tests prepare them by hand and
 * then look at what one more pass leaves.
 */
#include <gtest/gtest.h>

#include "drawn_window.h"
#include "monitoring/detection/steep_falls.h"
#include "recording/working_files.h"

namespace ecg::drawn_window {
namespace {

// A lead holds five slots, so opening one pushes out the last, here 1500. The opened slot 2 still
// holds its old content, which is why 1200 appears twice. The search goes back to 1420, the end of
// the slot at 1400. Removing more slots than there are simply leaves none.
TEST(WaveSlots, AreOpenedAndRemoved) {
  StartWindow(1);
  AddSlots(1, {{1100}, {1200}, {1300}, {1400}, {1500}});
  ShiftWaveSlots(1, SlotShift::kInsert, 2, 1);
  EXPECT_EQ(SlotOnsets(1), (std::vector{1100, 1200, 1200, 1300, 1400}));
  EXPECT_EQ(LeadWaveSlots[1].ResumePosition, 1420) << "the lost complex is to be found again";

  ShiftWaveSlots(1, SlotShift::kRemove, 1, 2);
  EXPECT_EQ(SlotOnsets(1), (std::vector{1200, 1300, 1400}));
  ShiftWaveSlots(1, SlotShift::kRemove, 1, 4);
  EXPECT_FALSE(HasWaitingWaveSlot());
}

// A fall of 22 in 8 samples is below the second threshold of 30 and is refused as "moderate", but
// the same 22 counts when it starts at a peak or ends in a notch.
TEST(SteepFalls, AreSteepOrLongOrStartAtAPeak) {
  const struct {
    const char* what;
    std::vector<Corner> corners;
    int distance;
  } cases[] = {
      {"short", {{0, 0}, {4, -20}, {60, -20}}, 4},
      {"main", {{0, 0}, {10, -30}, {60, -30}}, 8},
      {"long", {{0, 0}, {8, -16}, {10, -19}, {13, -56}, {60, -56}}, 13},
      {"from a peak", {{-8, 0}, {0, 24}, {8, 2}, {60, 2}}, 8},
      {"into a notch", {{0, 0}, {8, -22}, {16, 0}}, 8},
      {"moderate", {{0, 0}, {8, -22}, {60, -22}}, 0},
      {"a rise", {{0, 0}, {4, 200}, {60, 200}}, 0},
  };
  for (const auto& c : cases) {
    ResetRecordedData();
    LeadDetectionThresholds[1] = {SmallInt(20), SmallInt(30), SmallInt(56), SmallInt(4), SmallInt(8), SmallInt(13)};
    Draw(1, c.corners);
    // The search starts at position 0, so the end of the fall is also its length; 0 stands for no
    // fall.
    const auto fall = detection::FindSteepFall(1, 0, 0);
    EXPECT_EQ(fall ? fall->end : 0, c.distance) << c.what;
  }
}

// Reading past lead 1 would meet -500 and look like a steep fall. From last - 5, the longest
// distance of 17 reaches last + 12, so the final rounds ask for samples beyond the window.
TEST(SteepFalls, AreNotSeenBeyondTheEndOfTheWindow) {
  StartWindow(2);
  LeadDetectionThresholds[1] = {SmallInt(20), SmallInt(30), SmallInt(56), SmallInt(5), SmallInt(12), SmallInt(17)};
  // In memory, the start of lead 2 follows the end of lead 1.
  PortionSignalWindow[2].Fill(-500);
  for (int last = kLastWindowPosition - 60; last <= kLastWindowPosition + 1; ++last) {
    EXPECT_FALSE(detection::FindSteepFall(1, last - 5, last)) << last;
  }
}

TEST(ForwardDetection, FillsTheSlotsAndGoesOnWhereItStopped) {
  StartWindow(2);
  // The complex at 1000 is the latest beat and gets no slot; the one at 2200 finds the five slots
  // full and has to wait for the second pass.
  for (int onset = kLatestOnset; onset <= 2200; onset += 200) DrawQrs(1, onset);
  WindowOffset = 7500;
  LatestComplex().AbsoluteOnset += 7500;
  DetectLeadComplexes();
  EXPECT_EQ(SlotOnsets(1), (std::vector{1200, 1400, 1600, 1800, 2000}));
  EXPECT_EQ(LeadWaveSlots[1].Slots[1].SlotAbsoluteOnset, 7500 + LeadWaveSlots[1].Slots[1].Onset());
  EXPECT_EQ(LeadWaveSlots[2].SlotCount, 0);
  // Resume positions count from the start of the recording, and an empty lead is searched up to
  // the limit of 2400.
  EXPECT_EQ(LeadWaveSlots[2].ResumePosition, 7500 + 2401);

  ShiftWaveSlots(1, SlotShift::kRemove, 1, 3);
  DetectLeadComplexes();
  EXPECT_EQ(SlotOnsets(1), (std::vector{1800, 2000, 2200}));
}

TEST(ForwardDetection, ReachesTheEndOfTheWindow) {
  StartWindow(1);
  PortionSearchLimit = kLastWindowPosition;
  DetectLeadComplexes();
  EXPECT_EQ(LeadWaveSlots[1].ResumePosition, kLastWindowPosition + 1);
}

// The last slot, 1200, lies before the second and third, so those two go.
TEST(ForwardDetection, RemovesSlotsThatALaterFindHasOvertaken) {
  StartWindow(1);
  AddSlots(1, {{1100}, {1300}, {1400}, {1200}});
  DetectLeadComplexes();
  EXPECT_EQ(SlotOnsets(1), (std::vector{1100, 1200}));
}

// Only a short slot closely before the complex is joined, and only with ventricular pacing. At
// 1160 it is too far away, and with a duration of 24 too long.
TEST(ForwardDetection, JoinsAStimulusWithItsComplex) {
  const struct {
    int chamber;
    SlotSketch before;
    std::vector<int> onsets;
  } cases[] = {
      {kVentricularPacing, {.onset = 1190, .duration = 4}, {1190}},
      {kAtrialPacing, {.onset = 1190, .duration = 4}, {1190, 1200}},
      {kVentricularPacing, {.onset = 1160, .duration = 4}, {1160, 1200}},
      {kVentricularPacing, {.onset = 1170, .duration = 24}, {1170, 1200}},
  };
  for (const auto& c : cases) {
    StartWindow(1);
    PacemakerFlag = 1;
    PacingChamber = c.chamber;
    AddSlots(1, {c.before});
    // The search starts behind the stimulus and before the QRS.
    LeadWaveSlots[1].ResumePosition = 1195;
    DrawQrs(1, 1200);
    DetectLeadComplexes();
    ASSERT_EQ(SlotOnsets(1), c.onsets);
    if (c.onsets.size() > 1) continue;

    const WaveSlot& slot = LeadWaveSlots[1].Slots[1];
    EXPECT_EQ(slot.SlotStimulusPosition, 1190);
    EXPECT_EQ(slot.SlotStimulusValues[1], 120);
    EXPECT_EQ(slot.SlotStimulusValues[2], -160);
    // The joined slot starts at the stimulus, so its duration counts from there.
    EXPECT_EQ(slot.QrsDuration(), slot.QrsEnd() - 1190);
  }
}

}  // namespace
}  // namespace ecg::drawn_window
