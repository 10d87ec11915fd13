/*
 * Checks the steps that surround the search in the single leads: clearing the state of the last
 * beat, placing the segment between T wave and QRS, searching the usable leads, comparing the limb
 * leads and screening out unlikely waves. StartBeatAfter sets up a beat at a given distance from
 * the previous one, and each test then changes the globals its step reads. Distances are in
 * samples, and limits are mostly tested by a pair of values on either side.
 */
#include <gtest/gtest.h>

#include "monitoring/classification/pauses.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/listed_beat.h"
#include "recording/working_files.h"

namespace ecg::atrial::listed_beat {
namespace {

TEST(PBeatStart, ForgetsTheBeatBeforeAndSumsUpWhatIsKnown) {
  StartBeatAfter(200);
  ListWaves(2, {{40, 24, 12}});
  SavedAmplitudeSum[2] = SavedAmplitudeCount[2] = SavedMaxAmplitude[2] = 3;
  KnowSinusP({40, 24, 10});
  PReference& inverted = PReferenceTable[kLowAtrialP];
  inverted.RefPQ = 130;
  inverted.RefSwing[1] = inverted.RefNegative[1] = 30;
  inverted.RefSwing[2] = inverted.RefNegative[2] = 15;
  for (int beat = 1; beat <= 5; ++beat) BeatLeadActivity[beat][1] = beat;

  BeatFindings findings;
  StartBeat(findings);

  EXPECT_EQ(WaveCount[2] + LeadPAmplitude[2] + LeadPExcess[2], 0);
  EXPECT_EQ(SavedAmplitudeSum[2] + SavedAmplitudeCount[2] + SavedMaxAmplitude[2], 0);
  // The inverted reference has a PQ of 130, which is capped here at Dur500.
  EXPECT_EQ(MaxReferencePQ, Dur500);
  EXPECT_EQ(findings.LeadRefPAmplitude[1], 10);
  EXPECT_EQ(findings.LeadRefPAmplitude[2], 15);
  EXPECT_FLOAT_EQ(findings.LeadRowDistanceRatio[1], 1.6F);
  EXPECT_FLOAT_EQ(findings.LeadRowDistanceRatio[3], 0.4F);
  // Each beat's activity equals its number, so the sum tells which beats were taken: 2, 3 and 4,
  // but neither 1 nor 5.
  EXPECT_EQ(findings.LeadRecentWaveActivity[1], 2 + 3 + 4);
}

TEST(PBeatStart, SegmentBeginsAtACredibleEndOfT) {
  const struct {
    int t_end;
    int beat_class;
    int origin;
  } cases[] = {{85, kNormalBeat, 85},  {84, kNormalBeat, 90},        {108, kNormalBeat, 108},
               {110, kNormalBeat, 90}, {133, kVentricularBeat, 133}, {134, kVentricularBeat, 90}};
  for (const auto& [t_end, beat_class, origin] : cases) {
    StartBeatAfter(200);
    PreviousComplex().TEnd = PreviousComplex().Onset + t_end;
    BeatClasses[PreviousBeat] = beat_class;
    ASSERT_TRUE(PlaceSearchSegment());
    EXPECT_EQ(SegmentOrigin - PreviousComplex().Onset, origin) << t_end;
  }
}

TEST(PBeatStart, NeedsRoomBehindThePreviousBeat) {
  StartBeatAfter(102);
  EXPECT_TRUE(PlaceSearchSegment());
  // The previous beat now counts as one of the changed form, whose QT of 91 leaves too little of
  // the 102 samples.
  PreviousComplex().MatchStatus = kOtherMainFormMatch;
  FormTable[kChangedForm].Measures[kQtMeasure] = 91;
  EXPECT_FALSE(PlaceSearchSegment());

  StartBeatAfter(200);
  PreviousComplex().TEnd = kNoPosition;
  EXPECT_FALSE(PlaceSearchSegment());
}

TEST(PBeatStart, ExpectsAnAtrialWaveOnlyInALongerInterval) {
  StartBeatAfter(400);
  BeatPQ[PreviousBeat] = 40;
  ExtraPMeanInterval = 200;
  ASSERT_TRUE(PlaceSearchSegment());
  // The previous P wave lay 40 before its QRS, so the next is due at -40 + 200 = 160. With an
  // interval of 400 it would be due at 360, just where the P wave of the current beat itself
  // belongs, and none is expected in between.
  EXPECT_EQ(ExpectedPPosition, PreviousComplex().Onset + 160);
  ExtraPMeanInterval = 400;
  ASSERT_TRUE(PlaceSearchSegment());
  EXPECT_FALSE(IsPosition(ExpectedPPosition));
}

TEST(PSegments, OnlyCleanAndLevelLeadsAreSearched) {
  StartBeatAfter(200, 6);
  MaxReferencePQ = 40;
  CurrentComplex().LeadCodes[2] = kUnsteadyLead;
  CurrentComplex().ComplexLargestDeflection[3] = 50;
  DrawIntoWindow(4, {{SegmentOrigin, 0}, {SegmentEnd, 108}});
  DrawIntoWindow(5, {{SegmentOrigin, 108}, {SegmentEnd, 0}});
  // The last of a T wave.
  DrawIntoWindow(6, {{SegmentOrigin - 10, 220}, {SegmentOrigin + 10, 20}, {SegmentOrigin + 11, 0}});

  SearchWavesOfAllLeads();

  for (int lead = 1; lead <= 6; ++lead) EXPECT_EQ(LeadPValid[lead], lead == 1 || lead == 6) << lead;
  EXPECT_FLOAT_EQ(SegmentBaselineSlope[5], -1.25F);
  // The start moves ten samples behind the origin, to where the T wave in lead 6 has come down to
  // 20, while the origin stays.
  EXPECT_EQ(SegmentStart, SegmentOrigin + 10);
}

/// What a twitch of the right arm does to the leads, in some of the chest leads.
void DrawArmArtefact(int chest_leads) {
  StartBeatAfter(200, 12);
  LeadPValid.Fill(1);
  ListWaves(kLeadI, {{60, 20, 30}});
  ListWaves(kLeadII, {{60, 20, 30}});
  for (int lead = kLeadV1; lead < kLeadV1 + chest_leads; ++lead) Draw(lead, {60, 20, 10});
}

TEST(PLimbLeads, ArtefactOfAnElectrodeEndsTheAnalysis) {
  DrawArmArtefact(5);
  EXPECT_FALSE(CheckLimbLeads());
  LeadCount = 11;  // without V6
  EXPECT_FALSE(CheckLimbLeads());
  DrawArmArtefact(4);
  EXPECT_TRUE(CheckLimbLeads());
}

TEST(PLimbLeads, ALimbLeadThatIsOffMovesTheChestLeads) {
  DrawArmArtefact(4);
  // Without aVR the chest leads move down one place in the list, so V1 is now read at place 6.
  // Together with the four leads drawn already this makes five, enough to end the analysis.
  Draw(6, {60, 20, 10});
  BadLeadFlags[kLeadAvr] = 1;
  ExcludeBadLeads();
  EXPECT_FALSE(CheckLimbLeads()) << "V1 to V5 show it";
}

TEST(PLimbLeads, TheDerivedLeadsDependOnIAndII) {
  DrawArmArtefact(0);
  LeadPValid[kLeadIII] = 0;
  EXPECT_TRUE(CheckLimbLeads());
  EXPECT_EQ(LeadPValid[kLeadAvf], 1);

  LeadPValid[kLeadI] = 0;
  EXPECT_FALSE(CheckLimbLeads()) << "two of three are missing";
  LeadList[3] = kLeadAvr;  // III is unusable
  EXPECT_TRUE(CheckLimbLeads());

  DrawArmArtefact(0);
  LeadPValid[kLeadI] = 0;
  EXPECT_TRUE(CheckLimbLeads());
  // aVF equals II minus half of I, so it can't be trusted without I. The loss of III alone, above,
  // didn't touch it.
  EXPECT_EQ(LeadPValid[kLeadAvf], 0);
  EXPECT_EQ(LeadPValid[kLeadV1], 1) << "it has an electrode of its own";
}

TEST(PScreening, UnlikelyWavesAreDropped) {
  const struct {
    Hump p;
    bool kept;
    bool usable;
  } cases[] = {{{40, 24, 2}, true, true},   {{40, 24, 1}, false, true}, {{11, 8, 3}, false, true},
               {{12, 8, 3}, true, true},    {{12, 8, -4}, false, true}, {{126, 10, 9}, false, true},
               {{126, 30, 5}, false, true}, {{126, 28, 5}, true, true}, {{80, 57, 4}, false, true},
               {{80, 57, 5}, true, false}};
  for (const auto& [p, kept, usable] : cases) {
    SCOPED_TRACE(testing::Message() << p.distance << " " << p.duration << " " << p.amplitude);
    StartBeatAfter(300);
    ListWaves(1, {p});
    ScreenLeadPWaves();
    EXPECT_EQ(LeadPQ[1] > 0, kept);
    EXPECT_EQ(LeadPUsable[1], usable);
    EXPECT_EQ(LeadPCandidate[1], 1);
  }
}

TEST(PScreening, WaveOnASteepBaselineIsNoCandidate) {
  StartBeatAfter(200);
  for (const int lead : {1, 2}) ListWaves(lead, {{52, 24, 10}});
  // The end of the segment sets the slope of the baseline. If -48 gives -1.2, then -47 gives
  // -1.175, so the two leads lie on either side of the limit.
  PortionSignalWindow[1][SegmentEnd] = -47;
  PortionSignalWindow[2][SegmentEnd] = -48;  // -1.2 in single precision
  ScreenLeadPWaves();
  EXPECT_EQ(LeadPCandidate[1], 1);
  EXPECT_EQ(LeadPCandidate[2], 0);
}

}  // namespace
}  // namespace ecg::atrial::listed_beat
