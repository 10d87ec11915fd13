/*
 * Checks how ReceivePortion stores raw signal and when it runs the analysis, and how ReadStLevel
 * reads the ST level from the settings. The fixture puts the global state of a started recording
 * in place; a test then changes a few globals, hands over bytes, and reads the signal windows and
 * WindowWriteIndex afterwards. The analysis is a callback, so counting its calls shows when
 * portions trigger it.
 */
#include "host/portion_intake.h"

#include <gtest/gtest.h>

#include <string>

#include "base/errors.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/measurement/st_tracking.h"
#include "recording/lead_list.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "support/synthetic_ecg.h"
#include "support/test_log.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

/// A started recording of three leads.
class PortionIntake : public testing::Test {
 protected:
  PortionIntake() {
    // The globals outlast a test, so they are cleared before the values of this recording go in.
    ResetRecordedData();
    PacientInfo.LeadsCount = 3;
    LeadCount = 3;
    for (int i = 1; i <= kMaxLeads; ++i) LeadIndexMap[i] = i;
    PortionLength = 7500;
    Dur4000 = 1000;
    WindowNumber = 1;
    ComplexWindow[1].Onset = 0;
    MonitoringReady = 1;
  }

  /// Takes a portion of empty frames; the analysis only counts its calls.
  void TakeFrames(int count) {
    // A frame has one 16-bit sample for each of the three leads, hence 6 bytes.
    ReceivePortion(std::string(6 * count, '\0'), 0, [this] { ++analyses_; });
  }

  int analyses_ = 0;
};

// The value is cut, not rounded: 25.59 gives 255. 25.6 would be 256 and gives 0, like negative,
// infinite or unreadable values.
TEST(ReadStLevel, GivesTenthsOfAMillimetre) {
  const struct {
    const char* settings;
    int expected;
  } cases[] = {
      {R"({"stLevel": 0.6})", 6},     {R"({"stLevel": "1.5"})", 15},
      {R"({"stLevel": "+1.5"})", 15}, {R"({"stLevel": "+-0.5"})", 0},
      {R"({"stLevel": 1})", 10},      {R"({"stLevel": 25.59})", 255},
      {R"({"stLevel": 25.6})", 0},    {R"({"stLevel": -1})", 0},
      {R"({"stLevel": "null"})", 0},  {R"({"stLevel": "0.6mm"})", 0},
      {R"({"stLevel": "nan"})", 0},   {R"({"stLevel": "1e999"})", 0},
      {R"({"stLevel": true})", 0},    {R"({"a": [], "stLevel": 2})", 20},
      {R"({"stLevel": 0.6)", 0},      {"no JSON", 0},
      {"{\"stLevel\": \"\xFF\"}", 0}, {R"({"stLevel": 1e999})", 0},
  };
  for (const auto& c : cases) EXPECT_EQ(ReadStLevel(c.settings), c.expected) << c.settings;

  // Valid JSON whose stLevel is absent, null or a list throws, while text that doesn't parse gives
  // 0 above.
  for (const char* settings : {"{}", "5", "null", "[1]", R"({"stLevel": null})", R"({"stLevel": [1]})"}) {
    EXPECT_THROW(ReadStLevel(settings), Error) << settings;
  }
}

TEST_F(PortionIntake, StoresFramesBehindEachOther) {
  // Four samples fill frame 1 and begin frame 2. Microvolts become tens of microvolts, cut towards
  // zero: -25 gives -2 and 19 gives 1. The next portion starts frame 3, although frame 2 has only
  // its first lead.
  ReceivePortion(SampleBytes({-25, 25, 19, 100}), 11);
  EXPECT_EQ(StLevelMode, 2);
  ReceivePortion(SampleBytes({320}) + "\x7F", 10);  // half a sample is none
  EXPECT_EQ(StLevelMode, 1);

  EXPECT_EQ(WindowWriteIndex, 3);
  for (const auto* window : {&PortionSignalWindow, &ReceivedSignalWindow}) {
    EXPECT_EQ((*window)[1][1], -2);
    EXPECT_EQ((*window)[2][1], 2);
    EXPECT_EQ((*window)[3][1], 1);
    EXPECT_EQ((*window)[1][2], 10);
    EXPECT_EQ((*window)[1][3], 32) << "every portion starts with the first lead";
  }
}

TEST_F(PortionIntake, DropsUnusableLeads) {
  LeadCount = 2;
  // The signal still carries three leads. The map gives the place in the frame that a kept lead is
  // read from, so 30 lands in row 2 as 3.
  LeadIndexMap[2] = 3;  // lead 2 was taken out

  ReceivePortion(SampleBytes({10, 20, 30}), 0);

  EXPECT_EQ(PortionSignalWindow[1][1], 1);
  EXPECT_EQ(PortionSignalWindow[2][1], 3);
  EXPECT_EQ(PortionSignalWindow[3][1], 0);
}

TEST_F(PortionIntake, AnalysesEveryHundredFramesOfACall) {
  TakeFrames(750);
  EXPECT_EQ(analyses_, 7);
  // The 50 frames left over from the first call aren't added to these 99, or an eighth analysis
  // would run.
  TakeFrames(99);
  EXPECT_EQ(analyses_, 7);
}

TEST_F(PortionIntake, ShortPortionsAddUpToAnAnalysis) {
  // Calls without an analysis do add up: the fourth reaches 100 frames, the last three leave 75,
  // and 90 more make 165 and one analysis. If the 65 beyond it counted, the next 99 would bring a
  // third.
  for (int i = 0; i < 7; ++i) TakeFrames(25);
  EXPECT_EQ(analyses_, 1);
  TakeFrames(90);
  EXPECT_EQ(analyses_, 2);
  TakeFrames(99);
  EXPECT_EQ(analyses_, 2) << "a call with an analysis hands nothing on";
}

TEST_F(PortionIntake, CatchesUpWithWaitingComplexes) {
  LeadWaveSlots[2].SlotCount = 5;
  // The latest complex begins at 0. At index 1000 it is exactly Dur4000 back and still recent; at
  // 1100 it isn't, and with slots waiting the regular call is followed by three more.
  WindowWriteIndex = 900;
  TakeFrames(100);
  EXPECT_EQ(analyses_, 1) << "the latest complex is recent";
  TakeFrames(100);
  EXPECT_EQ(analyses_, 5) << "at most three more calls";

  analyses_ = 0;
  ReceivePortion(std::string(600, '\0'), 0, [this] {
    if (++analyses_ == 2) LeadWaveSlots[2].SlotCount = 0;
  });
  EXPECT_EQ(analyses_, 2);
}

TEST_F(PortionIntake, AnErrorOfTheAnalysisEndsOnlyTheAnalysis) {
  const WorkingDirectory directory;
  const TestLog log(directory);
  LeadWaveSlots[1].SlotCount = 1;
  // The waiting slot and the old complex call for catching up, but the error ends that round, so
  // 200 frames give just two calls. The frames themselves are all stored.
  WindowWriteIndex = 2000;

  const std::string answer = ReceivePortion(std::string(1200, '\0'), 0, [this] {
    ++analyses_;
    RaiseRangeError();
  });

  EXPECT_EQ(analyses_, 2) << "once for each hundred frames";
  EXPECT_EQ(WindowWriteIndex, 2200);
  EXPECT_TRUE(answer.starts_with(R"({ "mainParameters" : { "heartRate")"));
  EXPECT_NE(log.Text().find(" Exception on RRst: Range check error\n"), std::string::npos);
}

TEST_F(PortionIntake, MovesAllLeadsWhenTheAnalysisAsksForIt) {
  WindowWriteIndex = 8200;
  WindowShiftFlag = 1;
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    for (auto* window : {&PortionSignalWindow, &ReceivedSignalWindow}) {
      (*window)[lead][6499] = 1;
      (*window)[lead][6500] = lead;
      (*window)[lead][8200] = 100 + lead;
    }
  }

  // The move by 7500 comes before the new frame is stored, so index 8200 becomes 700 and the frame
  // goes to 701. The value at 6500 is carried over to -1000, the one before it isn't, and leads
  // that aren't recorded move too.
  ReceivePortion(SampleBytes({70, 80, 90}), 0);

  EXPECT_EQ(WindowWriteIndex, 701);
  EXPECT_EQ(WindowNumber, 2);
  EXPECT_EQ(WindowOffset, 7500);
  EXPECT_EQ(WindowMovedFlag, 1);
  EXPECT_EQ(WindowShiftFlag, 0);
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    for (const auto* window : {&PortionSignalWindow, &ReceivedSignalWindow}) {
      EXPECT_EQ((*window)[lead][-1001], 0);
      EXPECT_EQ((*window)[lead][-1000], lead);
      EXPECT_EQ((*window)[lead][700], 100 + lead);
    }
  }
  EXPECT_EQ(PortionSignalWindow[3][701], 9);
}

TEST_F(PortionIntake, AFullWindowTakesNoMoreFrames) {
  WindowWriteIndex = 14'999;
  // The first frame still fits at 15,000. The second throws, and what was stored before it stays,
  // so a later call with the shift flag set can make room and carry on.
  EXPECT_THROW(ReceivePortion(SampleBytes({10, 20, 30, 40, 50, 60}), 0), RangeError);
  EXPECT_EQ(WindowWriteIndex, 15'000);
  EXPECT_EQ(PortionSignalWindow[3][15'000], 3);

  WindowShiftFlag = 1;
  ReceivePortion(SampleBytes({70, 80, 90}), 0);
  EXPECT_EQ(WindowWriteIndex, 7'501);
  EXPECT_EQ(PortionSignalWindow[3][7'500], 3);
}

TEST_F(PortionIntake, RefusesSignalWithoutAStartedRecording) {
  MonitoringReady = 0;
  EXPECT_THROW(TakeFrames(100), Error);
  MonitoringReady = 1;
  PacientInfo.LeadsCount = 0;
  EXPECT_THROW(TakeFrames(100), Error);
  EXPECT_EQ(WindowWriteIndex, 0);
  EXPECT_EQ(analyses_, 0);
}

}  // namespace
}  // namespace ecg
