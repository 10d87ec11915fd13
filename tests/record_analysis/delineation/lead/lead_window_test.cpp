/*
 * Checks the stretch before a QRS complex in which a lead is searched, and the baseline on either
 * side. StartSecondCycle provides the end of T before and the onset after; SetLeftWindow turns
 * them into a start and an origin on block means, and SetRightBaseline sets the slope to the
 * right. Both can reject the cycle through the same flag.
 */
#include "record_analysis/delineation/lead/lead_window.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/delineation/lead/cycle_polyline.h"
#include "record_analysis/delineation/signal_condensing.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "support/pulses.h"

namespace ecg {
namespace {

/// The T wave of cycle 1 ends at 403, cycle 2 lasts from 499 to 598.
void StartSecondCycle(const std::vector<Corner>& signal = {}) {
  StartFlatRecord(1);
  DrawLines(RecordSignal[1], signal);
  CondenseLead(1);
  Cikl[1] = 2;
  CommonQrsOnset[1][1] = 300;
  RRInterval[1][1] = 200;
  CycleTEnd[1][1] = 403;
  CycleTEnd[1][2] = 598;
  CurrentQrsOnset = 499;
}

TEST(SetLeftWindow, BeginsBehindTheWavesOfTheCycleBefore) {
  struct Case {
    const char* what;
    int t_end, u_end, p_onset, own_end;
    int start;
  };
  // Block means lie 5 samples apart, so 412 and 411 both go to 413. A U end at 458, behind the
  // expected P onset 448, gives way to the mean before P, 443. The lead's own end 411 beats the
  // later common end 433.
  for (const Case& c : {
           Case{"no landmarks", 0, 0, 0, 0, 403},
           Case{"a later end of T", 412, 0, 0, 0, 413},
           Case{"a U wave", 403, 433, 450, 0, 433},
           Case{"a U wave that reaches into P", 403, 458, 448, 0, 443},
           Case{"the lead's own end", 398, 0, 0, 418, 418},
           Case{"its own end between two means, which is no level", 403, 433, 0, 411, 413},
       }) {
    StartSecondCycle();
    CyclePoint[Landmark::kTEnd][1][1] = c.t_end;
    CyclePoint[Landmark::kUEnd][1][1] = c.u_end;
    CycleLandmarkTable[1][1][Landmark::kUEnd] = c.own_end;
    ExpectedLandmark[Landmark::kPOnset] = c.p_onset;

    SetLeftWindow(1, 1, 2, true, 1);

    EXPECT_EQ(D1, c.start) << c.what;
    EXPECT_EQ(BaselineOrigin, 498) << c.what;
    EXPECT_EQ(CycleRejected[1][2], kCycleAccepted) << c.what;
  }
}

TEST(SetLeftWindow, MovesTheStartOfAShortWindowOffTheTWave) {
  StartSecondCycle({{440, 0}, {463, 40}, {483, 0}});
  // Halfway down the wave, where the signal still stands at 20; the window has to start at the
  // foot, 483.
  CycleTEnd[1][1] = 473;
  SetLeftWindow(1, 1, 2, true, 1);
  EXPECT_EQ(D1, 483);
}

TEST(LeadWindow, RejectsASteepBaselineUnlessTheLeadIsWeak) {
  for (const int tolerance : {1, 2}) {
    // The rise is 0.7 a sample, and the arctangent of half of that is 19.3 degrees.
    StartSecondCycle({{400, 0}, {700, 210}});  // 19 degrees
    const int expected = tolerance == 1 ? kCycleRejected : kCycleAccepted;

    SetLeftWindow(1, 1, 2, false, tolerance);
    EXPECT_NEAR(B0, -19.3, 0.3);
    EXPECT_EQ(CycleRejected[1][2], expected);

    // Cleared, so that the next check sees the verdict of SetRightBaseline and not the one before.
    CycleRejected[1][2] = kCycleAccepted;
    SetRightBaseline(1, 2, tolerance);
    EXPECT_NEAR(B0, 19.3, 0.3);
    EXPECT_EQ(CycleRejected[1][2], expected);
  }
  // The signal from the loop's last pass still rises by 0.7 a sample, so a slope of 0.25 has to
  // come from here.
  IsolineSlope[1][2] = 0.25F;
  SetRightBaseline(1, 2, 1);
  EXPECT_EQ(BaselineSlope, 0.25F) << "the drift up to the next cycle is more likely";
}

TEST(SetLeftWindow, RejectsACycleWithoutRoom) {
  StartSecondCycle();
  CurrentQrsOnset = 0;
  SetLeftWindow(1, 1, 2, false, 1);
  EXPECT_EQ(CycleRejected[1][2], kCycleRejected);
}

}  // namespace
}  // namespace ecg
