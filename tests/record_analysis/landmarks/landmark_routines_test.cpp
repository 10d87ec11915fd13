/*
 * Checks the small landmark helpers one at a time. A test first resets or redraws the shared
 * record, then fills the global landmark, height or polyline tables by hand, calls a helper, and
 * reads the answer from its return value or from those tables. The reset has to come before the
 * values a test sets, because the state is global.
 */
#include "record_analysis/landmarks/landmark_routines.h"

#include <gtest/gtest.h>

#include "support/drawn_beat.h"

namespace ecg {
namespace {

constexpr int kLead = DrawnBeat::kLead;

TEST(LandmarkRoutines, WhatLiesBeyondThePolylineReadsAsZero) {
  ResetRecordedData();
  Polyline.jk = 2;
  Polyline.B = {Integer(500), Integer(490), Integer(480)};
  Polyline.Bwer[2] = 492;
  EXPECT_EQ(VertexSample(3), 0);
  EXPECT_EQ(SegmentAngle(kMaxVertices + 1), 0);
  SetLandmarkAtApex(Landmark::kPApex, 2);
  SetLandmarkAtKink(Landmark::kPEnd, 2);
  EXPECT_EQ(LandmarkPositions(Landmark::kPApex, Landmark::kPEnd), (std::vector{492, 490}));
}

TEST(LandmarkRoutines, CrossingOfTheBaselineComesFromTheSignalOrElseFromTheHeights) {
  SetUpDrawnBeat({.qrs = {{500, 0}, {504, -20}, {510, 40}, {520, 0}}});
  const auto crossing = [](int from, int from_height, int to, int to_height) {
    LandmarkVector[Landmark::kQApex] = from;
    LandmarkAmplitude[Landmark::kQApex] = from_height;
    LandmarkVector[Landmark::kRApex] = to;
    LandmarkAmplitude[Landmark::kRApex] = to_height;
    return InterpolateToBaseline(kLead, Landmark::kQApex, Landmark::kRApex);
  };
  // The two heights alone would put the crossing at 504 + 6 * 50 / 60 = 509. The signal climbs
  // from -20 by 10 a sample and reaches zero at 506, and it takes precedence.
  EXPECT_EQ(crossing(504, -50, 510, 10), 506);
  EXPECT_EQ(crossing(506, -10, 510, 10), 508);  // the first step is above the baseline already
  EXPECT_EQ(crossing(504, 7, 510, 7), 504);
  EXPECT_EQ(crossing(0, 0, 510, 40), 510);
}

TEST(LandmarkRoutines, SymmetryIsTheDifferenceOfTheLimbs) {
  SetUpDrawnBeat({.qrs = {{500, 0}, {520, 40}, {525, 0}}});
  SetLeftLandmarks({500, 520, 525});
  SideAngleDifference(kLead, 2, 1, 3);
  EXPECT_EQ(LandmarkLevel[EcgParameter::kTSymmetry], 0.0F);
  SideAngleDifference(kLead, 1, 2, 3);
  // The limbs are 40 high over 5 and over 20 samples. Half of each ratio is the tangent, 4 and 1,
  // which gives 75.96 and 45 degrees.
  EXPECT_NEAR(LandmarkLevel[EcgParameter::kTSymmetry], 75.96 - 45.0, 0.01);
}

TEST(LandmarkRoutines, WidthIsThatOfTheHigherR) {
  SetUpDrawnBeat({.qrs = {{500, 0}, {503, 30}, {506, 0}, {516, 100}, {526, 0}}});
  MeasureRWaveWidth(kLead);
  EXPECT_EQ(LandmarkLevel[EcgParameter::kRWidth], 0.0F);
  SetLeftLandmarks({0, 0, 0, 0, 0, 500, 0, 500, 503, 506, 516, 0, 526});
  MeasureRWaveWidth(kLead);
  // The first R is only 6 samples wide at its foot, so 13 can only come from the second, which
  // spans 20 there.
  EXPECT_EQ(LandmarkLevel[EcgParameter::kRWidth], 13.0F);
}

TEST(LandmarkRoutines, ExtremesAndSharpnessOfAFlatTop) {
  SetUpDrawnBeat({.waves = {{1, 0}, {4, 9}, {7, 0}, {440, 0}, {450, 30}, {452, 30}, {462, 0}}});
  EXPECT_EQ(RecordMaxNear(kLead, 452), 450);
  // The signal falls on until 462, so a minimum at 455 shows that the search stops three samples
  // to the right.
  EXPECT_EQ(RecordMinNear(kLead, 452), 455);
  EXPECT_NEAR(SlopeAngleChange(kLead, 449), 2 * 68.2, 0.1);
  EXPECT_EQ(SlopeAngleChange(kLead, 4), 0.0F);
}

TEST(LandmarkRoutines, NothingOfAnotherLeadIsLeftInTheClearedRecord) {
  SetUpDrawnBeat({});
  PacingStimulusDistance[kVentricularStimulus] = 3;
  PacingStimulusLeadValue[kAtrialStimulus] = 4;
  ExtraPApex = 300;
  RejectCycle(kLead, 2);
  ClearLandmarkRecord(kLead, 2);
  EXPECT_EQ(PacingStimulusDistance[kVentricularStimulus] + PacingStimulusLeadValue[kAtrialStimulus] + ExtraPApex, 0);
  EXPECT_EQ(CycleRejected[kLead][2], kCycleAccepted);
}

}  // namespace
}  // namespace ecg
