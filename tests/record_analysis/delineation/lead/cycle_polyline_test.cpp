/*
 * Traces a drawn cycle as straight segments, leftwards from 518 or rightwards from 503, and checks
 * where they meet. StartCycle draws the waves, sets the QRS points, condenses the lead and then
 * puts the complex back in, because block means alone would blur its corners. ApproximatePolyline
 * leaves its result in the shared Polyline, which the next call overwrites, and reports a failure
 * through CycleRejected.
 */
#include "record_analysis/delineation/lead/cycle_polyline.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/delineation/signal_condensing.h"
#include "record_analysis/delineation_signal.h"
#include "record_analysis/qrs/qrs_point_search.h"
#include "support/pulses.h"

namespace ecg {
namespace {

/// P peaks at 463, Q at 503, R at 510, S at 518 and T at 578.
void StartCycle() {
  StartFlatRecord(1);
  DrawLines(RecordSignal[1], {{448, 0}, {463, 24}, {478, 0}});
  DrawLines(RecordSignal[1], {{499, 0}, {503, -20}, {510, 120}, {518, -40}, {523, 0}});
  DrawLines(RecordSignal[1], {{548, 0}, {578, 48}, {598, 0}});
  Cikl[1] = 1;
  QrsPointTable[kQrsOnset][1][1] = CommonQrsOnset[1][1] = 499;
  QrsPointTable[kFootOfRise][1][1] = 503;
  QrsPointTable[kRPeak][1][1] = 510;
  QrsPointTable[kTroughAfterR][1][1] = 518;
  QrsPointTable[kQrsEnd][1][1] = CommonQrsEnd[1][1] = 523;
  CondenseLead(1);
  InsertQrsComplexes(1, 1);
  D1 = 403;
  D2 = 623;
  BaselineOrigin = 499;
}

std::vector<int> Vertices() { return {Polyline.B.begin(), Polyline.B.begin() + Polyline.jk}; }

TEST(ApproximatePolyline, HasAVertexAtEveryCornerOfTheCycle) {
  StartCycle();

  ApproximatePolyline(1, 1, kLeftwards);
  EXPECT_EQ(Vertices(), (std::vector{518, 510, 503, 499, 483, 478, 463, 448}))
      << "the means round off the feet of P and T";
  EXPECT_EQ(Polyline.Bwer[2], 510);
  EXPECT_EQ(Polyline.H[2], 120);
  // From 510 to 503 the signal drops by 140, or 20 a sample; the arctangent of half that slope is
  // 84 degrees.
  EXPECT_EQ(Polyline.A[2], -84);
  EXPECT_EQ(Polyline.Biz[5], 483);
  EXPECT_EQ(Polyline.D[8], 45) << "the last segment runs to the end of the window";

  ApproximatePolyline(1, 1, kRightwards);
  EXPECT_EQ(Vertices(), (std::vector{503, 510, 518, 523, 548, 578, 598, 603}));
  EXPECT_EQ(Polyline.Bwer[6], 578);
  EXPECT_EQ(CycleRejected[1][1], kCycleAccepted);
}

TEST(ApproximatePolyline, MeasuresAgainstTheBaseline) {
  StartCycle();
  BaselineSlope = 0.2F;
  SetBaselineAngle(kLeftwards);

  ApproximatePolyline(1, 1, kLeftwards);

  EXPECT_EQ(Polyline.A[Polyline.jk], 5);
  // The vertex 448 lies 51 samples before the origin 499, where the baseline is 10.2 lower; with
  // the mean of 1 at 448 this makes 11.
  EXPECT_EQ(Polyline.H[Polyline.jk], 11);

  BaselineSlope = 3000.0F;
  EXPECT_NO_THROW(ApproximatePolyline(1, 1, kLeftwards));
}

TEST(ApproximatePolyline, TakesTheRPeakOfAnAveragedCycleFromTheLastSearch) {
  StartCycle();
  AveragedCyclePass = 1;
  QrsSearchPoints[kRPeak] = 510;
  QrsPointTable[kRPeak][1][1] = 0;

  ApproximatePolyline(1, 1, kRightwards);

  EXPECT_EQ(Polyline.B[1], 509);
  EXPECT_EQ(Polyline.B[2], 510);
}

TEST(ApproximatePolyline, StopsWhenItIsFullAndRejectsAStartWithoutValue) {
  StartCycle();
  D2 = 1200;
  // Blocks are 5 samples long, so i is even and odd in turn and the means jump between 0 and 30,
  // with a corner at each.
  for (int i = 528; i < D2; i += kBlockLength) DelineationSignal[1][i] = i % 2 * 30;
  ApproximatePolyline(1, 1, kRightwards);
  EXPECT_EQ(Polyline.jk, kMaxVertices);
  EXPECT_EQ(CycleRejected[1][1], kCycleAccepted);

  // The walk to the left starts here, so the full polyline of the call before has to shrink to a
  // single 0.
  DelineationSignal[1][518] = kMissingSample;
  ApproximatePolyline(1, 1, kLeftwards);
  EXPECT_EQ(Vertices(), std::vector{0});
  EXPECT_EQ(CycleRejected[1][1], kCycleRejected);
}

TEST(ApproximatePolyline, RejectsAnRPeakWithoutValue) {
  for (const int direction : {kLeftwards, kRightwards}) {
    // A fresh cycle for each direction, or the rejection from the first pass could hide a failure
    // in the second.
    StartCycle();
    DelineationSignal[1][510] = kMissingSample;
    ApproximatePolyline(1, 1, direction);
    EXPECT_EQ(CycleRejected[1][1], kCycleRejected) << direction;
  }
}

}  // namespace
}  // namespace ecg
