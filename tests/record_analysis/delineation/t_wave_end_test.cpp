/*
 * Checks where T ends, measured over the leads together. StartTwoCycles sets age and rate before
 * SetNormalLimits, which derives the expected QT window from them, then draws and condenses the
 * leads. FindTEnd writes the end and the QT of one cycle, and can also exclude the cycle or move
 * the next onset; FitTEndsToTypicalQt then compares the cycles of the record.
 */
#include "record_analysis/delineation/t_wave_end.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/delineation/normal_limits.h"
#include "record_analysis/delineation/signal_condensing.h"
#include "record_analysis/measurement/qt_interval.h"
#include "recording/working_files.h"
#include "support/pulses.h"

namespace ecg {
namespace {

/// Cycles begin at 500 and 750; T is expected to end between 590 and 610.
void StartTwoCycles(const std::vector<std::vector<Corner>>& leads) {
  StartFlatRecord(static_cast<int>(leads.size()));
  PatientAge = 40;
  RecordHeartRate = 60;
  SetNormalLimits();
  Cikl[1] = 2;
  CommonQrsOnset[1][1] = 500;
  CommonQrsEnd[1][1] = 522;
  CommonQrsOnset[1][2] = 750;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    DrawLines(RecordSignal[lead], leads[lead - 1]);
    CondenseLead(lead);
  }
}

std::vector<Corner> TWave(int height, int end) { return {{end - 50, 0}, {end - 20, height}, {end, 0}}; }

TEST(FindTEnd, FindsTheEndOverTheLeads) {
  struct Case {
    const char* what;
    std::vector<std::vector<Corner>> leads;
    int end;
  };
  // Heights of 80 and 20 fall by 4 and 1 a sample, and (4 * 593 + 603) / 5 is 595. An end at 583
  // lies before the expected 590 and is dropped instead of pulling 603 forward.
  for (const Case& c : {
           Case{"upright", {TWave(40, 598)}, 598},
           Case{"inverted", {TWave(-40, 598)}, 598},
           Case{"biphasic", {{{533, 0}, {553, -30}, {583, 40}, {603, 0}}}, 603},
           Case{"a dip behind T", {{{548, 0}, {573, 60}, {593, 0}, {598, -4}, {608, 0}}}, 598},
           Case{"the steeper lead weighs more", {TWave(80, 593), TWave(20, 603)}, 595},
           Case{"a late lead wins alone", {TWave(80, 598), TWave(40, 623)}, 623},
           Case{"an early lead is left out", {TWave(80, 583), TWave(40, 603)}, 603},
           Case{"a drifting lead is left out", {{{497, 0}, {578, 200}, {608, 130}, {760, 300}}, TWave(20, 598)}, 598},
       }) {
    StartTwoCycles(c.leads);
    FindTEnd(1, 1);
    EXPECT_EQ(CycleTEnd[1][1], c.end) << c.what;
    EXPECT_EQ(CycleQt[1][1], c.end - 500) << c.what;
  }
}

TEST(FindTEnd, AssumesTheEndOfAFlatTAndExcludesACutOne) {
  StartTwoCycles({{}});
  CommonQrsOnset[1][2] = 2360;
  FindTEnd(1, 1);
  FindTEnd(1, 2);

  // An assumed end, 118 samples behind the onset; the QT of 0 tells it from a measured one.
  EXPECT_EQ(CycleTEnd[1][1], 618);
  EXPECT_EQ(CycleQt[1][1], 0);
  EXPECT_EQ(CycleType[1][2], kExcludedCycle);
  EXPECT_EQ(CycleTEnd[1][2], 0);
}

TEST(FindTEnd, PartsTFromAVentricularBeatThatFallsIntoIt) {
  StartTwoCycles({{{540, 0}, {575, 50}, {588, 0}, {600, -120}}});
  // This onset lies inside the fall of T from 575 to 588, so FindTEnd moves it to the foot, where
  // T ends too.
  CommonQrsOnset[1][2] = 580;
  RRInterval[1][1] = 90;
  CycleType[1][2] = kOtherFormCycle;

  FindTEnd(1, 1);

  EXPECT_EQ(CycleTEnd[1][1], 588);
  EXPECT_EQ(CommonQrsOnset[1][2], 588);
}

TEST(FitTEndsToTypicalQt, MovesStrayEndsWhenTwoThirdsAgree) {
  struct Case {
    int interval;
    std::vector<int> found, fitted;
  };
  // 100, 101, 99 and 100 are four of six, so 111 and 84 move to 100; with 120 in place of 99 just
  // three agree and nothing moves. At an interval of 108, the 70 goes to 103, 5 samples before the
  // next onset.
  for (const Case& c : {
           Case{200, {100, 111, 101, 99, 84, 100}, {100, 100, 101, 99, 100, 100}},
           Case{200, {100, 111, 101, 120, 84, 100}, {100, 111, 101, 120, 84, 100}},
           Case{108, {100, 70, 100}, {100, 103, 100}},  // up to the next QRS
       }) {
    StartFlatRecord(1);
    Cikl[1] = c.found.size();
    for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
      CommonQrsOnset[1][cycle] = cycle * c.interval;
      CycleQt[1][cycle] = c.found[cycle - 1];
      CycleTEnd[1][cycle] = cycle * c.interval + c.found[cycle - 1];
    }

    FitTEndsToTypicalQt();

    for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
      EXPECT_EQ(CycleTEnd[1][cycle] - cycle * c.interval, c.fitted[cycle - 1]);
      // The fit moves the end but leaves the measured QT as found.
      EXPECT_EQ(CycleQt[1][cycle], c.found[cycle - 1]);
    }
  }
}

}  // namespace
}  // namespace ecg
