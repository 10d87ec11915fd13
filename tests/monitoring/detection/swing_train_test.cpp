/*
 * Checks the recognition of fast, broad, regular swings that take the place of separate complexes.
 * TraceSwings follows them from a slot, PlaceSwingLandmarks turns the trace into a train, and
 * RebuildSlotsFromSwings gives the lead one slot for each swing. The last tests go through
 * SelectComplexSlots, which switches to swing slots only if enough leads show a train. Signal and
 * slots are prepared separately, so both must use the same onsets.
 */
#include "monitoring/detection/swing_train.h"

#include <gtest/gtest.h>

#include "drawn_window.h"

namespace ecg::drawn_window {
namespace {

constexpr int kStart = 1100;
// 60 samples at 250 Hz are 240 ms, which makes 250 swings a minute.
constexpr int kCycle = 60;

/// Eight swings at 250 a minute, with a flat stretch between their peaks.
void DrawSwings(int lead, int height, int drift = 0) {
  std::vector<Corner> corners;
  for (int i = 0; i < 8; ++i) {
    const int start = kStart + i * kCycle;
    const int level = i * drift;
    // Each swing rises for 22 samples, falls back to a tenth of its height by sample 46 and is
    // nearly level for the remaining 14.
    corners.insert(corners.end(), {{start, level}, {start + 22, level + height}, {start + 46, level + height / 10}});
  }
  Draw(lead, corners);
}

detection::SwingTrain TrainOfLead(int slot = 1) {
  return detection::PlaceSwingLandmarks(1, detection::TraceSwings(1, slot, kStart + Dur1500));
}

// Each refused row breaks one condition. A limit of 59 makes the cycle of 60 no faster than the
// rhythm, while the 119 from StartWindow lets it pass.
TEST(SwingTrains, NeedRegularBroadSwingsOnASteadyLevel) {
  const struct {
    const char* what;
    void (*draw)();
    int count;
  } cases[] = {
      {"upward", [] { DrawSwings(1, 200); }, 3},
      {"downward", [] { DrawSwings(1, -200); }, 3},
      {"as low as atrial waves", [] { DrawSwings(1, 50); }, 0},
      {"drifting", [] { DrawSwings(1, 300, 60); }, 0},
      {"narrow",
       [] {
         for (int i = 0; i < 8; ++i) DrawQrs(1, kStart + i * kCycle);
       },
       0},
      {"no faster than the rhythm",
       [] {
         DrawSwings(1, 200);
         ShortRRLimit = kCycle - 1;
       },
       0},
      {"drowned in noise",
       [] {
         DrawSwings(1, 200);
         LatestComplex().ComplexNoiseSumMid[1] = 300;
       },
       0},
  };
  for (const auto& c : cases) {
    StartWindow(1);
    AddSlots(1, {{kStart}});
    // Some rows change the limit or the noise as well, so they must run after StartWindow has set
    // its own values.
    c.draw();
    EXPECT_EQ(TrainOfLead().count, c.count) << c.what;
  }
}

// The QRS in slot 1 does not fit the swings, so the train begins with slot 2. There is no slot 3
// to start from.
TEST(SwingTrains, StartAnewAtTheSecondSlot) {
  StartWindow(1);
  DrawQrs(1, 1040);
  DrawSwings(1, 200);
  AddSlots(1, {{1040}, {kStart}});
  EXPECT_EQ(TrainOfLead().swings[1].start, kStart);
  EXPECT_EQ(TrainOfLead(3).count, 0);
}

// The slot at 1130 lies inside the first swing and goes, while 1030 and 1300 lie outside the train
// and stay. In the second half both swing slots are missing and have to be made from the signal.
TEST(SwingTrains, GetOneSlotForEachSwing) {
  StartWindow(1);
  const detection::SwingTrain train{2, {{{1100, 1120, 1140, 1150}, {1160, 1180, 1200, 1220}}}};
  AddSlots(1, {{1030}, {1100}, {1130}, {1160}, {1300}});
  SwingSlotMode = 1;
  RebuildSlotsFromSwings(1, train);
  EXPECT_EQ(SlotOnsets(1), (std::vector{1030, 1100, 1160, 1300}));

  // The noise is wiped out so that the elements below can be compared exactly.
  Flatten(1, 1100, 1160);
  Draw(1, {{1100, 0}, {1120, 100}, {1140, -100}, {1160, 0}});
  ShiftWaveSlots(1, SlotShift::kRemove, 2, 2);
  RebuildSlotsFromSwings(1, train);
  EXPECT_EQ(SlotOnsets(1), (std::vector{1030, 1100, 1160, 1300}));
  const WaveSlot& slot = LeadWaveSlots[1].Slots[2];
  EXPECT_EQ(slot.SlotComponentCount, kSwingLead);
  const auto elements = [](const LeadElements& set) { return std::vector<int>(set.begin(), set.end()); };
  // The top of 100 and the bottom of -100 make a swing of 200; the next set holds their distances
  // of 20 and 40 from the onset.
  EXPECT_EQ(elements(slot.SlotSetA), (std::vector{0, 0, 100, 100, 0, 0, -50, 0, 0, 0, 0, 0, 200, 100, 100, 0}));
  EXPECT_EQ(elements(slot.SlotSetB), (std::vector{0, 0, 20, 40, 0, 0, 50, 0, 0, 0, 0, 0, 0, 20, 40, 0}));
  EXPECT_EQ(elements(slot.SlotSetC), (std::vector{0, 0, 30, 20, 0, 0, 0, 0, -8650, 0, 0, 0, 20, 15, 15, 0}));
}

void StartFlutter(int swinging_leads, int lead_count = 3) {
  StartWindow(lead_count);
  for (int lead = 1; lead <= swinging_leads; ++lead) {
    DrawSwings(lead, 200);
    for (int i = 0; i < 4; ++i) AddSlots(lead, {{.onset = kStart + i * kCycle, .swing = 200, .duration = 50}});
  }
  PortionSearchLimit = 0;
}

// One lead of three is not enough. When all three show the same swings, the last reference lead,
// 2, is kept.
TEST(SwingTrains, BecomeComplexesWhenMostLeadsShowThem) {
  StartFlutter(1);
  SelectComplexSlots();
  EXPECT_EQ(SwingTrainSeen, 0);

  StartFlutter(3);
  LastReferenceLead = 2;
  SelectComplexSlots();
  EXPECT_EQ(SwingLeadCount, 3);
  EXPECT_EQ(SwingSlotMode, 1);
  EXPECT_EQ(ComplexReferenceLead, 2);
  EXPECT_EQ(ChosenCodes(), std::vector(3, kSwingLead));
}

TEST(SwingTrains, AreFoundByTheSmallestRecorders) {
  for (const int leads : {1, 2}) {
    StartFlutter(leads, leads);
    SelectComplexSlots();
    EXPECT_EQ(ChosenCodes(), std::vector(leads, kSwingLead));
  }
}

// Only one cycle counts as written. The swings drawn beyond it stand for old signal and must not
// be followed.
TEST(SwingTrains, AreNotTracedIntoOldSignal) {
  StartFlutter(3);
  WindowWriteIndex = kStart + kCycle;
  SelectComplexSlots();
  EXPECT_EQ(SwingTrainSeen, 0);
}

}  // namespace
}  // namespace ecg::drawn_window
