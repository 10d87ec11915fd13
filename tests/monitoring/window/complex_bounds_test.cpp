/*
 * Checks where a complex is said to begin, peak and end once its leads have been measured. The
 * tests draw R and S waves or plain corners into an otherwise empty window, set the bounds by
 * hand, often wrongly, and call one of the functions that correct them. Moving a bound also has to
 * carry along what hangs on it: the intervals on both sides, the distance to a stimulus, the
 * measures and the flags for another measurement. Several checks therefore look at the
 * neighbouring beat as well.
 */
#include "monitoring/window/complex_bounds.h"

#include <gtest/gtest.h>

#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window/lead_descriptor.h"
#include "monitoring/window_samples.h"
#include "support/hand_filled_window.h"

namespace ecg {
namespace {

TEST(ComplexReferencePoint, IsTheWeightedMeanOfTheMainPeaks) {
  StartEmptyWindow(3);
  WindowOffset = 7500;
  QrsComplex& complex = CurrentComplex();
  complex.Onset = 494;
  DrawRs(complex, 1, 494, 500, 508, 515);
  DrawRs(complex, 2, 494, 498, 504, 515);
  // Makes S the main peak of lead 2. The mean is then (500 x 100 + 504 x 300) / 400 = 503, and the
  // window offset of 7500 turns it into 8003.
  complex.SetA[2][kBottomElement] = 300;
  DrawRs(complex, 3, 494, 556, 560, 570);  // too far from the onset
  LatestComplex().QrsEnd = 720;
  LatestComplex().ReferencePoint = 700;
  LatestComplex().AbsoluteReference = 8200;
  PreviousComplex().ReferencePoint = 300;
  PreviousComplex().AbsoluteReference = 7800;

  SetComplexReferencePoint(kCurrentComplex);
  EXPECT_EQ(complex.AbsoluteReference, 8003);
  EXPECT_EQ(complex.RR, 203);
  EXPECT_EQ(LatestComplex().RR, 197);

  complex.LeadCodes.Fill(kUnsteadyLead);
  // The same as the new reference, 504 + 7500, so the interval would be 0 and the old 203 has to
  // stay.
  PreviousComplex().AbsoluteReference = 8004;
  SetComplexReferencePoint(kCurrentComplex);
  EXPECT_EQ(complex.ReferencePoint, 504);
  EXPECT_EQ(complex.RR, 203) << "no interval from a complex that isn't earlier";
}

TEST(LeadDescriptorRenewal, MeasuresTheWavesBetweenTheirPoints) {
  StartEmptyWindow(1);
  QrsComplex& complex = NewComplex();
  DrawIntoWindow(1, {{100, 0}, {102, -20}, {108, 100}, {115, -40}, {119, 0}, {139, 16}});
  WavePointTable& points = complex.WavePoints[1];
  points[kOnsetPoint] = 100;
  points[kQPoint] = 102;
  points[kRPoint] = points[kTopPoint] = 108;
  points[kSPoint] = points[kBottomPoint] = 115;
  points[kQrsEndPoint] = 119;
  points[kTOnsetPoint] = 139;
  // A leftover value. The lead has no second R point, so the new measurement must set it to 0.
  complex.SetA[1][kSecondRElement] = 30;

  beat_window::RecomputeLeadDescriptor(1);

  // In the second column, points count from the onset at 100: 139 gives 39 for ST and 115 gives 15
  // for the bottom. The widths 3, 10 and 6 of Q, R and S add up to the 19 of the QRS.
  const struct {
    int element;
    std::vector<int> values;
  } expected[] = {{kQElement, {20, 3, 3}},       {kRElement, {100, 10, 6}},     {kSElement, {40, 6, 5}},
                  {kSecondRElement, {0, 0, 0}},  {kQrsEndElement, {0, 19, 10}}, {kStElement, {16, 39, 20}},
                  {kSwingElement, {140, 25, 7}}, {kTopElement, {100, 8, 6}},    {kBottomElement, {40, 15, 5}}};
  for (const auto& [element, values] : expected) {
    EXPECT_EQ((std::vector<int>{complex.SetA[1][element], complex.SetB[1][element], complex.SetC[1][element]}), values)
        << element;
  }
  EXPECT_EQ(complex.RemeasureLead[1], 1);
}

/// Three leads that begin at 100, and a main form of 20 samples that the complex matches.
void DrawEnds(const std::vector<int>& ends) {
  StartEmptyWindow(3);
  FormTable[kMainForm].Measures[kQrsMeasure] = 20;
  NewComplex().Onset = 100;
  NewComplex().QrsEnd = 140;
  NewComplex().MatchStatus = kCurrentFormMatch;
  for (int lead = 1; lead <= 3; ++lead) DrawRs(NewComplex(), lead, 100, 106, 114, ends[lead - 1]);
}

TEST(CommonQrsEnd, IsThatOfTheFormUnlessALaterOneIsReal) {
  const struct {
    const char* name;
    std::vector<int> ends;
    // The form predicts 100 + 20 = 120. A single good lead at 131 doesn't change that, but a clean
    // lead at 124 does, and so do two leads at 126.
    int code, end, duration;
  } cases[] = {
      {"a blunt later end", {120, 120, 131}, kGoodLead, 120, 20},
      {"a clean lead that still moves", {120, 120, 124}, kCleanLead, 124, 24},
      {"a later end in two leads", {120, 126, 126}, kGoodLead, 126, 26},
      {"no good lead", {120, 120, 120}, kUnsteadyLead, 140, kNoPosition},
  };
  for (const auto& c : cases) {
    DrawEnds(c.ends);
    NewComplex().LeadCodes.Fill(c.code);
    DetermineComplexQrsEnd();
    EXPECT_EQ(NewComplex().QrsEnd, c.end) << c.name;
    EXPECT_EQ(NewComplex().Measures[kQrsMeasure], c.duration) << c.name;
  }
}

TEST(CommonQrsEnd, CutsBackALeadThatEndsFarLater) {
  DrawEnds({120, 120, 120});
  WavePointTable& points = NewComplex().WavePoints[3];
  // Top and bottom sit on the second pair of waves, which the cut at 120 removes. They have to go
  // back to R and S, or they would point outside the complex.
  points[kSecondRPoint] = points[kTopPoint] = 135;
  points[kSecondSPoint] = points[kBottomPoint] = 145;
  points[kQrsEndPoint] = 155;

  DetermineComplexQrsEnd();

  EXPECT_EQ(points[kQrsEndPoint], 120);
  EXPECT_EQ(points[kTopPoint], 106);
  EXPECT_EQ(points[kBottomPoint], 114);
  EXPECT_FALSE(IsPosition(points[kSecondRPoint]));
  EXPECT_EQ(NewComplex().LeadCodes[3], kGoodLead);
  EXPECT_EQ(NewComplex().SetB[3][kQrsEndElement], 20);
  EXPECT_EQ(NewComplex().RemeasureLead[3], 1);
}

/// Three leads of two beats 200 samples apart, in a rhythm of that interval; the common onset of the second one is off.
void DrawTwoBeats(int onset_error) {
  StartEmptyWindow(3);
  ReferenceRR = 200;
  for (int lead = 1; lead <= 3; ++lead) {
    FormTable[kMainForm].SetA[lead][kTopElement] = 100;
    DrawRs(PreviousComplex(), lead, 100, 106, 114, 120);
    DrawRs(CurrentComplex(), lead, 300, 306, 314, 320);
  }
  // What the error adds to one interval comes off the next, so the beats on either side stay 400
  // samples apart.
  SetIntervals({200, 200, 100, 200 + onset_error, 200 - onset_error, 200});
  PreviousComplex().Onset = 100;
  PreviousComplex().RR = 200;
  CurrentComplex().Onset = CurrentComplex().AbsoluteOnset = 300 + onset_error;
  CurrentComplex().QrsEnd = 320;
  LatestComplex().Onset = 500;
}

TEST(OnsetRedelineation, FollowsTheIntervalOfThePeaks) {
  const struct {
    const char* name;
    int error;
    std::vector<Corner> before_qrs;
    int onset;
    // With the onset at 288 the QRS lasts 32 samples. That passes for a form of 28 but not for one
    // of 20, where the onset goes to 300 in spite of the wave before it.
    int form_width = 28;
  } cases[] = {
      {"baseline before the QRS", -12, {}, 300},
      {"a wave before the QRS", -12, {{290, 0}, {294, 30}, {298, 0}}, 288},
      {"the same, too wide for the form", -12, {{290, 0}, {294, 30}, {298, 0}}, 300, 20},
      {"too small an error", -4, {}, 296},
      {"too large an error", -40, {}, 260},
      {"an onset that cuts off R", 11, {}, 300},
  };
  for (const auto& c : cases) {
    DrawTwoBeats(c.error);
    FormTable[kMainForm].Measures[kQrsMeasure] = c.form_width;
    for (int lead = 1; lead <= 3; ++lead) DrawIntoWindow(lead, c.before_qrs);
    if (c.error > 0) {
      for (int lead = 1; lead <= 3; ++lead) PortionSignalWindow[lead][300 + c.error] = 30;
    }
    // The stimulus stays at 280 whatever the onset, so its distance has to change with each
    // correction.
    CurrentComplex().PCandidateDistance[kVentricularSpike] = 20 + c.error;

    RedelineateComplex(kCurrentComplex);

    SCOPED_TRACE(c.name);
    EXPECT_EQ(CurrentComplex().Onset, c.onset);
    EXPECT_EQ(CurrentComplex().AbsoluteOnset, c.onset);
    EXPECT_EQ(CurrentComplex().RR, c.onset - 100);
    EXPECT_EQ(LatestComplex().RR, 500 - c.onset);
    EXPECT_EQ(CurrentComplex().PCandidateDistance[kVentricularSpike], c.onset - 280);
  }
}

TEST(OnsetRedelineation, LeavesAPWaveAndSearchesItsLeadAgain) {
  DrawTwoBeats(-20);
  ReferenceRR = 185;
  PReferenceTable[kSinusP].RefPQ = 30;
  PReferenceTable[kSinusP].RefPDuration = 25;
  DrawIntoWindow(1, {{268, 0}, {280, 12}, {296, 0}});
  // Lead 1 has its onset on the peak of the P wave, so it has to be found again. Lead 2 was right
  // and isn't flagged.
  CurrentComplex().WavePoints[1][kOnsetPoint] = 280;

  RedelineateComplex(kCurrentComplex);

  EXPECT_EQ(CurrentComplex().Onset, 298);
  EXPECT_EQ(CurrentComplex().Measures[kQrsMeasure], 22);
  EXPECT_NEAR(CurrentComplex().WavePoints[1][kOnsetPoint], 299, 3);
  EXPECT_EQ(CurrentComplex().RemeasureLead[1], 1);
  EXPECT_EQ(CurrentComplex().RemeasureLead[2], 0);
}

TEST(OnsetAdvance, FindsAWaveThatBeginsInThePqSegment) {
  // The line runs from 0 at 594 to this level at 600. A rise to 15 is enough to move the onset 6
  // samples earlier, but a fall to -15 isn't.
  const struct { int level_at_onset, advance; } cases[] = {{30, 6}, {-30, 6}, {15, 6}, {-15, 0}, {10, 0}};
  for (const auto& c : cases) {
    StartEmptyWindow(3);
    SetIntervals({200, 200, 200, 200, 200});
    BeatPQ[CurrentBeat] = 30;
    DrawRs(CurrentComplex(), 1, 600, 606, 614, 620);
    DrawIntoWindow(1, {{594, 0}, {600, c.level_at_onset}});

    AdvanceQrsOnset();

    SCOPED_TRACE(c.level_at_onset);
    EXPECT_EQ(CurrentComplex().Onset, 600 - c.advance);
    EXPECT_EQ(BeatOnset[CurrentBeat], 600 - c.advance);
    EXPECT_EQ(BeatRR[CurrentBeat], 200 - c.advance);
    // The beat begins 6 samples earlier, so its own interval shrinks to 194 and the following one
    // grows to 206. With only one of the changes, the next beat would seem to shift.
    EXPECT_EQ(BeatRR[BeatCount], 200 + c.advance);
  }
}

TEST(ComplexBounds, MayLookPastTheEndsOfTheWindow) {
  StartEmptyWindow(2);
  SetBeatCount(5);
  BeatPQ[CurrentBeat] = 40;
  CurrentComplex().Onset = kFirstWindowPosition + 1;
  NewComplex().Onset = kLastWindowPosition - 20;
  for (const int lead : {1, 2}) {
    DrawRs(CurrentComplex(), lead, -7499, -7495, -7490, -7485);
    DrawRs(NewComplex(), lead, 14'980, 14'986, 14'994, kLastWindowPosition);
  }
  // The complexes lie at the very ends of the window, so a look at the samples around them leaves
  // it. Neither call may throw for that, and the QRS end is held at the last position.
  EXPECT_NO_THROW(AdvanceQrsOnset());
  EXPECT_NO_THROW(DetermineComplexQrsEnd());
  EXPECT_EQ(NewComplex().QrsEnd, kLastWindowPosition);
}

}  // namespace
}  // namespace ecg
