/*
 * Checks how the right side of the QRS is closed, with S, R', last S and J point, and how pacing
 * stimuli are told from the waves of the complex. PrepareRightSide lays out a drawn cycle, a test
 * then changes single globals, and EndOfQrs runs the delineation and returns the four positions.
 * The stimulus tests go the same way with the pacemaker settings switched on, because the stimuli
 * are found during that same run. Codes, stimulus values and moved landmarks may therefore be read
 * only after EndOfQrs.
 */
#include "record_analysis/landmarks/qrs_end.h"

#include <gtest/gtest.h>

#include "recording/pacing_windows.h"
#include "recording/rest_ecg.h"
#include "recording/start_references.h"
#include "recording/working_files.h"
#include "support/drawn_cycle.h"

namespace ecg {
namespace {

using Positions = std::vector<int>;

/// The complex with a flat ST segment and a T wave behind it.
DrawnCycle Complex(std::vector<Corner> corners, int lead = kLeadI) {
  // Read before the ST segment and T wave are appended; afterwards the last corner would be 1158.
  const int qrs_end = corners.back().sample;
  corners.insert(corners.end(), {{1093, 0}, {1118, 30}, {1138, 0}, {1158, 0}});
  return {corners, qrs_end, lead};
}
const DrawnCycle kRs = Complex({{1000, 0}, {1008, 100}, {1016, -40}, {1023, 0}});

/// S, R', last S and J point.
Positions EndOfQrs(int lead = kLeadI) {
  int vertex = 0;
  DelineateQrsEnd(vertex, lead, 1);
  return LandmarkPositions(Landmark::kSApex, Landmark::kJPoint);
}

TEST(QrsEnd, FindsTheLastWavesAndTheJPoint) {
  const struct {
    const char* name;
    DrawnCycle cycle;
    // An S that ends the complex is expected in the third slot, as 1016 in RS. The first slot is
    // filled only if an R' follows, as with 1012 before 1020 in rSR'.
    Positions expected;
    int code;
    int value;
  } cases[] = {
      {"R", Complex({{1000, 0}, {1008, 100}, {1018, 0}}), {0, 0, 0, 1018}, EcgLeadCode::kS, WaveCode::kEndAtOnce},
      {"RS", kRs, {0, 0, 1016, 1023}, EcgLeadCode::kS, WaveCode::kEndBehindS},
      {"QS", Complex({{1000, 0}, {1012, -120}, {1023, 0}}), {0, 0, 1012, 1023}, EcgLeadCode::kS, WaveCode::kEndBehindS},
      {"rSR'",
       Complex({{1000, 0}, {1005, 30}, {1012, -40}, {1020, 60}, {1028, 0}}),
       {1012, 1020, 0, 1028},
       EcgLeadCode::kR,
       WaveCode::kRsr},
      {"notched R",
       Complex({{1000, 0}, {1008, 100}, {1012, 50}, {1016, 48}, {1023, 0}}),
       {0, 0, 0, 1023},
       EcgLeadCode::kRs,
       WaveCode::kNotchedQrs},
      {"notched S",
       Complex({{1000, 0}, {1006, 60}, {1014, -60}, {1018, -30}, {1021, -33}, {1028, 0}}),
       {0, 0, 1014, 1028},
       EcgLeadCode::kRs,
       WaveCode::kNotchedQrs},
      {"slur",
       Complex({{1000, 0}, {1008, 100}, {1016, 10}, {1023, 0}}),
       {0, 0, 0, 1023},
       EcgLeadCode::kSyndrome,
       WaveCode::kJWave},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PrepareRightSide(c.cycle);
    EXPECT_EQ(EndOfQrs(), c.expected);
    EXPECT_EQ(WaveKindCodes[c.code], c.value);
  }
}

TEST(QrsEnd, RejectsAPolylineThatEndsWithinTheComplex) {
  // Drawn without Complex, so the signal stops at 1048, 25 samples behind the QRS, and has no T
  // wave.
  PrepareRightSide({{{1000, 0}, {1008, 100}, {1016, -40}, {1023, 0}, {1048, 0}}, 1023});
  EndOfQrs();
  EXPECT_EQ(CycleRejected[kLeadI][1], kCycleRejected);
}

TEST(QrsEnd, AssumesAnEndWhenNoneIsExpected) {
  PrepareRightSide(Complex({{1000, 0}, {1008, 100}, {1016, -15}, {1028, 0}}));
  // Zero means that no J point is expected. The end must still be placed at 1028, where the S is
  // back at the baseline.
  ExpectedLandmark[Landmark::kJPoint] = 0;
  EXPECT_EQ(EndOfQrs(), (Positions{0, 0, 1016, 1028}));
}

TEST(QrsEnd, ASlowlyFallingSecondRIsStSegmentInTheRightChestLeads) {
  for (const int lead : {kLeadV1, kLeadV4}) {
    // R' takes 23 samples to fall from 1020 to 1043. In V1 this fall counts as ST segment, so R'
    // is dropped and its peak becomes the J point; in V4 the same drawing keeps R' and ends at
    // 1043.
    PrepareRightSide(Complex({{1000, 0}, {1005, 30}, {1012, -40}, {1020, 40}, {1043, 0}}, lead));
    EXPECT_EQ(EndOfQrs(lead), lead == kLeadV1 ? (Positions{1012, 0, 0, 1020}) : (Positions{1012, 1020, 0, 1043}));
    EXPECT_EQ(WaveKindCodes[EcgLeadCode::kSyndrome], lead == kLeadV1 ? WaveCode::kLateRFallsLevel : 0);
  }
}

TEST(QrsEnd, ALateLowSecondRIsTheTWave) {
  // The first R is 100 high. A wave at 1053 of the same height is left to the T wave and the QRS
  // ends at 1023, but one of 250 is taken as R' and moves the end to 1078.
  for (const int height : {100, 250}) {
    PrepareRightSide({{{1000, 0}, {1008, 100}, {1016, -60}, {1023, 0}, {1053, height}, {1078, 10}, {1128, 0}}, 1023});
    ExpectedLandmark[Landmark::kJPoint] = 1080;
    // The leftover is the height of the opposite case, 250 for 100 and 100 for 250, so a decision
    // based on the old value would swap the two results.
    LandmarkAmplitude[Landmark::kSecondRApex] = 350 - height;  // left by another lead
    EXPECT_EQ(EndOfQrs(), height == 100 ? (Positions{0, 0, 1016, 1023}) : (Positions{1016, 1053, 0, 1078}));
  }
}

TEST(QrsEnd, AHighJPointGoesBackToTheBendBetweenBlockMeans) {
  PrepareRightSide(
      {{{1000, 0}, {1008, 100}, {1016, -60}, {1028, 5}, {1043, 65}, {1073, 80}, {1103, 0}, {1128, 0}}, 1020});
  // The signal climbs from 5 at 1028 to 65 at 1043; the J point has to be the bend at the foot of
  // that climb.
  EXPECT_EQ(EndOfQrs(), (Positions{0, 0, 1016, 1028}));
}

TEST(QrsEnd, ASmallLateComplexBeginsWithTheOtherLeads) {
  // The lead's own onset is 1000. A common onset 12 samples earlier is adopted, and the P at 983,
  // now only 5 ahead of it, is cleared. At 10 samples earlier both stay as they were.
  for (const int common_onset : {988, 990}) {
    PrepareRightSide(Complex({{1000, 0}, {1006, 25}, {1013, 0}}));
    CurrentQrsOnset = common_onset;
    LandmarkVector[Landmark::kPApex] = 983;
    EndOfQrs();
    EXPECT_EQ(LandmarkPositions(Landmark::kPApex, Landmark::kQrsOnset),
              common_onset == 988 ? (Positions{0, 0, 988}) : (Positions{983, 0, 1000}));
  }
}

void PreparePaced(const DrawnCycle& cycle) {
  PrepareRightSide(cycle);
  PacemakerFlag = 1;
  PacingIntervalMin = 17;
  PacingIntervalMax = 112;
}

TEST(CycleStimuli, TakesThemFromTheRecordersList) {
  // Positions count back from the onset at 1000. In dual pacing, 21 ahead is ventricular and 22
  // atrial, while 883 is 117 ahead, beyond the maximum of 112, and is ignored. With single-chamber
  // pacing, only the matching one of two stimuli is kept.
  const struct {
    Positions stimuli;
    int chamber;
    int code;
  } cases[] = {
      {{979}, kDualPacing, kVentricularStimulus},
      {{978}, kDualPacing, kAtrialStimulus},
      {{883}, kDualPacing, 0},
      {{950, 995}, kDualPacing, kBothStimuli},
      {{950, 995}, kAtrialPacing, kAtrialStimulus},
      {{950, 995}, kVentricularPacing, kVentricularStimulus},
  };
  for (const auto& c : cases) {
    PreparePaced(kRs);
    PacingFileOpen = 1;
    PacingChamber = c.chamber;
    int entry = 0;
    for (const int position : c.stimuli) {
      // The list is filled from entry 1, not 0.
      RestStimulusPositions[++entry] = position;
      RestStimulusValues[entry][1][1] = 70;
    }
    EndOfQrs();
    EXPECT_EQ(PacingStimulusCode, c.code) << c.stimuli.front();
    // The codes are bits, so this also holds for kBothStimuli. The atrial stimulus is the earlier
    // one and thus at the front.
    if ((c.code & kAtrialStimulus) != 0) {
      EXPECT_EQ(PacingStimulusDistance[kAtrialStimulus], 1000 - c.stimuli.front());
    }
  }
}

TEST(CycleStimuli, SearchesALeadThatTheRecorderDoesntMeasure) {
  PreparePaced(kRs);
  PacingFileOpen = 1;
  LeadIndexMap[1] = 4;  // the three before it are switched off
  // The recorder's list gets no entry here, so a value of 60 can only have been found in the
  // signal.
  RecordSignal[kLeadI][950] = 60;
  EndOfQrs();
  EXPECT_EQ(PacingStimulusValues[kAtrialStimulus][1], 60);
}

TEST(CycleStimuli, ASpikeMustBeSharpAndAlone) {
  const struct {
    int height;
    int rival;
    // A spike has to exceed 20, and a rival must stay below four tenths of it: beside 60, 23 is
    // tolerated and 24 is not. The value found is the magnitude, so -60 is reported as 60.
    int found;
  } cases[] = {{21, 0, 21}, {20, 0, 0}, {-60, 23, 60}, {60, 24, 0}};
  for (const auto& c : cases) {
    PreparePaced(kRs);
    RecordSignal[kLeadI][950] = c.height;
    RecordSignal[kLeadI][920] = c.rival;
    EndOfQrs();
    EXPECT_EQ(PacingStimulusValues[kAtrialStimulus][1], c.found);
    EXPECT_EQ(PacingStimulusDistance[kAtrialStimulus], c.found != 0 ? 50 : 0);
  }
}

TEST(CycleStimuli, ADeepQIsTheStimulusEvenBeforeAHigherR) {
  for (const int depth : {35, 36}) {
    PreparePaced(Complex({{1000, 0}, {1012, 100}, {1023, 0}}));
    LandmarkVector[Landmark::kQApex] = 1002;
    // The drawing has no Q, so its landmark and its sample are both put in by hand. At a depth of
    // 36 it becomes the stimulus and its slot is emptied; at 35 it remains a Q.
    DelineationSignal[kLeadI][1002] = -depth;
    EndOfQrs();
    EXPECT_EQ(PacingStimulusValues[kVentricularStimulus][1], depth == 36 ? -36 : 0);
    EXPECT_EQ(LandmarkVector[Landmark::kQApex], depth == 36 ? 0 : 1002);
  }
}

TEST(CycleStimuli, AStimulusOfTwoPhasesLeavesTheSecondRAsR) {
  PreparePaced(Complex({{1000, 0}, {1002, 80}, {1004, -40}, {1018, 120}, {1033, 0}}));
  EXPECT_EQ(EndOfQrs(), (Positions{0, 0, 0, 1033}));
  EXPECT_EQ(LandmarkVector[Landmark::kRApex], 1018);
  EXPECT_EQ(PacingStimulusValues[kVentricularStimulus][1], 80);
  // The two phases are stored side by side with their signs, 80 and then -40.
  EXPECT_EQ(PacingStimulusValues[kVentricularStimulus][2], -40);
}

TEST(CycleStimuli, ANarrowFirstRIsTheStimulus) {
  PreparePaced(Complex({{1000, 0}, {1002, 80}, {1022, -720}, {1038, 0}}));
  // The signal drops 800 in 20 samples, 40 a sample, so from 80 at 1002 it reaches zero at 1004.
  DelineationSignal[kLeadI][1004] = kMissingSample;  // where it is back at the baseline
  DelineationSignal[kLeadI][1000] = kMissingSample;
  EndOfQrs();
  EXPECT_EQ(PacingStimulusCode, kVentricularStimulus);
  EXPECT_EQ(PacingStimulusValues[kVentricularStimulus][1], 80);
  EXPECT_EQ(PacingStimulusDistance[kVentricularStimulus], 4);
  // R must not stay on the spike at 1002 once that counts as the stimulus.
  EXPECT_EQ(LandmarkVector[Landmark::kRApex], 1003);
}

}  // namespace
}  // namespace ecg
