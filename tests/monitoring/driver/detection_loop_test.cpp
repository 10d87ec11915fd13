// The driver together with the real searches of the leads.

#include <gtest/gtest.h>

#include <string>

#include "monitoring/beat_numbers.h"
#include "monitoring/detection/drawn_window.h"
#include "monitoring/driver/portion_driver.h"
#include "monitoring/driver/stages.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"
#include "support/synthetic_ecg.h"
#include "support/test_host.h"

namespace ecg::drawn_window {
namespace {

TEST(DetectionLoop, CallGivesUpOnAnEndlessRowOfRefusedSlots) {
  // One lead shows 148 teeth of a saw. The others have just enough noise to be alive.
  constexpr int kFirstTooth = 1100;
  constexpr int kTooth = 40;
  StartWindow(12);
  OnlineMode = 2;
  WindowWriteIndex = 7400;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    Flatten(lead, 0, WindowWriteIndex);
    // Adds a square wave of 0 and 4 that changes every 3 samples.
    for (int i = 0; i <= WindowWriteIndex; ++i) Add(lead, i, i / 3 % 2 * 4);
  }
  // Each tooth climbs to 200 in 34 samples and falls back in 6, where the next one begins.
  for (int at = kFirstTooth; at <= 7000; at += kTooth) Draw(1, {{at, 0}, {at + kTooth - 6, 200}, {at + kTooth, 0}});

  RRst();
  ASSERT_TRUE(HasWaitingWaveSlot());
  // The first call stops after about 61 teeth, near 1100 + 61 * 40 = 3540, and leaves the next
  // slot waiting. At this pace 148 teeth are used up within three calls.
  EXPECT_NEAR(LeadWaveSlots[1].Slots[1].Onset(), kFirstTooth + 61 * kTooth, kTooth);
  RRst();
  RRst();
  EXPECT_FALSE(HasWaitingWaveSlot()) << "the next calls go on";
  // No tooth has become a complex, so the latest complex is still the one of the start.
  EXPECT_EQ(LatestComplex().Onset, kLatestOnset);
}

TEST(DetectionLoop, OverlookedComplexInALongIntervalReplacesTheCandidate) {
  StartWindow(3);
  OnlineMode = 2;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    DrawQrs(lead, kDueOnset);
    DrawQrs(lead, 1400);
    AddSlots(lead, {{1400}});
    // The searches have already gone on to 2500 and only the complex at 1400 has slots. The one at
    // kDueOnset can be found only by looking back.
    LeadWaveSlots[lead].ResumePosition = 2500;
  }
  LatestComplex().AbsoluteReference = LatestComplex().ReferencePoint = kLatestOnset + 7;

  using driver::Stage;
  ASSERT_EQ(driver::DetectCandidate(), Stage::kAssembleCandidate);
  ASSERT_EQ(driver::AssembleCandidate(), Stage::kSettleCandidate);
  // Settling sends the work back to assembling, because the overlooked complex takes the place of
  // the one at 1400. The second round settles it.
  ASSERT_EQ(driver::SettleCandidate(), Stage::kAssembleCandidate);
  ASSERT_EQ(driver::AssembleCandidate(), Stage::kSettleCandidate);
  EXPECT_EQ(driver::SettleCandidate(), Stage::kCheckLeadRelations);
  EXPECT_NEAR(NewComplex().Onset, kDueOnset, 3);
  EXPECT_EQ(driver::RematchCandidate(), Stage::kTrimSingleLeadOnset);
}

TEST(DetectionLoop, FindsTheBeatsOfARecordingThatListsFragments) {
  TestHost host(3);
  // The size of the file gives the number of fragments: two empty entries make the FragmentCount
  // of 2.
  host.Directory().Write("Fragments.dta", std::string(2 * sizeof(FragmentTable[1]), '\0'));
  ASSERT_TRUE(host.Play(EcgSignal({.seconds = 30, .beats = RegularBeats(30, 0.8), .leads = {8, 11, 6}, .noise = 10})));
  ASSERT_EQ(FragmentCount, 2);
  // 30 seconds with a beat every 0.8 seconds hold about 37 beats, so more than half of them have
  // to be found.
  EXPECT_GE(BeatCount, 20);
  EXPECT_EQ(host.Errors(), "");
}

}  // namespace
}  // namespace ecg::drawn_window
