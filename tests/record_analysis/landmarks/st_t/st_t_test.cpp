/*
 * Checks the delineation of ST, T and U on heart cycles drawn as corner points, so that expected
 * positions and heights can be read off the drawing. Prepare joins a QRS and an ST-T part into one
 * cycle and sets the expected QT. A test may then change global state, such as Cikl or
 * LandmarkVector, before Delineate runs the QRS end step and the ST-T step. Results come back in
 * global tables, read directly or through ExpectMeasures, so each drawn case starts with its own
 * Prepare.
 */
#include "record_analysis/landmarks/st_t/st_t.h"

#include <gtest/gtest.h>

#include <map>

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/landmarks/qrs_end.h"
#include "record_analysis/measurement/qt_interval.h"
#include "support/drawn_cycle.h"

namespace ecg {
namespace {

using Corners = std::vector<Corner>;
using Positions = std::vector<int>;
using Values = std::map<int, int>;
using P = EcgParameter;

// Each corner is a sample and a height. This QRS lasts from 1000 to 1023, with the R top at 1008
// and the S bottom at 1016.
const Corners kRs = {{1000, 0}, {1008, 100}, {1016, -40}, {1023, 0}};
const Corners kUprightT = {{1053, 0}, {1078, 40}, {1098, 0}, {1128, 0}};
const Corners kBiphasicT = {{1043, 0}, {1063, 30}, {1088, -20}, {1103, 0}, {1128, 0}};

void Prepare(Corners qrs, const Corners& st_t) {
  // Read before the insert, because afterwards back() would be the last corner of the ST-T part.
  // The QRS must have at least one corner.
  const int qrs_end = qrs.back().sample;
  qrs.insert(qrs.end(), st_t.begin(), st_t.end());
  PrepareRightSide({qrs, qrs_end});
  ExpectedQt = 100;
  // Samples, ten to either side of the expected QT of 100.
  QtWindow.lower = 90;
  QtWindow.upper = 110;
}

void Delineate(int pass = 1, int cycle = 1) {
  int vertex = 0;
  // The QRS end comes first, and the same vertex variable then goes on to the ST-T step.
  DelineateQrsEnd(vertex, kLeadI, cycle);
  DelineateStT(vertex, pass, kLeadI, cycle);
}

void ExpectMeasures(const Values& expected) {
  for (const auto& [parameter, value] : expected) {
    // Levels are rounded to whole units, with halves going to the even number, so the tables can
    // list plain integers. Only the listed parameters are checked.
    EXPECT_EQ(RoundHalfEven(LandmarkLevel[parameter]), value) << "parameter " << parameter;
  }
}

// A zero position means that the landmark is absent. Without a U wave its end coincides with the
// end of T, as in the upright case with 1098 twice. Small swings next to a large wave are not
// phases of T: the 3 units before the inverted wave move the T onset to 1063, and the 6 units
// behind the other inverted wave become the top of U at 1098.
TEST(StT, PlacesAndMeasuresTheTWave) {
  const struct {
    const char* name;
    Corners st_t;
    Positions expected;  // from the T onset to the end of U
    Values measures;
    int polarity = 0;
    int u_height = 0;
  } cases[] = {
      {"upright", kUprightT, {1053, 1078, 0, 1098, 0, 1098}, {{P::kPositiveT, 40}, {P::kTAboveSt, 40}, {P::kQt, 97}}},
      {"inverted",
       {{1053, 0}, {1078, -40}, {1098, 0}, {1128, 0}},
       {1053, 1078, 0, 1098, 0, 1098},
       {{P::kPositiveT, 0}, {P::kNegativeT, 40}, {P::kQt, 97}}},
      {"biphasic",
       kBiphasicT,
       {1043, 1063, 1088, 1128, 0, 1128},
       {{P::kPositiveT, 30}, {P::kNegativeT, 20}, {P::kQt, 102}},
       1},
      {"slight second phase",
       {{1053, 0}, {1078, 60}, {1098, -4}, {1128, 0}},
       {1053, 1078, 0, 1098, 1128, 1128},
       {{P::kPositiveT, 63}, {P::kNegativeT, 0}}},
      {"slight first phase",
       {{1043, 0}, {1063, 3}, {1088, -30}, {1103, 0}, {1128, 0}},
       {1063, 1088, 0, 1128, 0, 1128},
       {{P::kPositiveT, 0}, {P::kNegativeT, 30}}},
      {"inverted, running into U",
       {{1053, 0}, {1078, -60}, {1098, 6}, {1113, 0}, {1128, 0}},
       {1053, 1078, 0, 1098, 1098, 1128},
       {{P::kPositiveT, 0}, {P::kNegativeT, 60}}},
      {"early dome",
       {{1033, 12}, {1043, 17}, {1048, 18}, {1068, -40}, {1098, 0}, {1128, 0}},
       {0, 1068, 0, 1128, 0, 1128},
       {{P::kPositiveT, 0}, {P::kNegativeT, 40}}},
      {"with U",
       {{1053, 0}, {1078, 40}, {1098, 0}, {1113, 7}, {1128, 0}, {1148, 0}},
       {1053, 1078, 0, 1098, 1113, 1128},
       {{P::kQt, 97}},
       0,
       7},
      {"none", {{1123, 0}, {1128, 0}}, {0, 0, 0, 1128, 0, 1128}, {{P::kPositiveT, 0}, {P::kQt, 0}, {P::kR, 100}}},
  };
  for (const auto& c : cases) {
    // The ordinary and the representative cycle must give the same result from the same drawing;
    // the cycle number also serves as the pass.
    for (const int cycle : {1, kRepresentativeCycle}) {
      SCOPED_TRACE(c.name);
      Prepare(kRs, c.st_t);
      Delineate(cycle, cycle);
      EXPECT_EQ(LandmarkPositions(Landmark::kTOnset, Landmark::kUEnd), c.expected);
      ExpectMeasures(c.measures);
      EXPECT_EQ(BiphasicTPolarity, c.polarity);
      EXPECT_EQ(UWaveAmplitude, c.u_height);
    }
  }
}

// From the QRS start at 1000 to the end of T at 1098 are 98 samples, which is the QT expected at a
// mean RR of 295. At 250 and 400 the measured 97 stands. The slope at the end of T is 40 units
// over the 20 samples from 1078 to 1098, hence 2.0.
TEST(StT, ATooShortQtGivesWayToTheEndOfT) {
  for (const auto& [mean_rr, qt] : Values{{250, 97}, {295, 98}, {400, 97}}) {
    Prepare(kRs, kUprightT);
    RecordMeanRR = mean_rr;
    Delineate();
    ExpectMeasures({{P::kQt, qt}});
    EXPECT_FLOAT_EQ(TEndSlope[kLeadI][1], 2.0F);
  }
}

// The next complex starts 148 samples after this one. A level of 222 there is a drift of 1.5 units
// per sample and still passes, while 223 rejects the cycle. An onset of 0 means that the next
// complex is unknown, so even a level of 2000 does not count.
TEST(StT, TheNextComplexChecksTheBaselineOfAFastRhythmIfItIsKnown) {
  const struct {
    int next_onset;
    int level;
    int verdict;
  } cases[] = {
      {1148, 222, kCycleAccepted}, {1148, 223, kCycleRejected}, {1149, 0, kCycleAccepted}, {0, 2000, kCycleAccepted}};
  for (const auto& c : cases) {
    Prepare(kRs, kBiphasicT);
    // There must be a second cycle for the first one to have a next complex.
    Cikl[1] = 2;
    RRInterval[1][1] = 148;
    CycleLandmarkTable[kLeadI][2][Landmark::kQrsOnset] = c.next_onset;
    DelineationSignal[kLeadI][NearestValidSample(kLeadI, c.next_onset)] = c.level;
    Delineate();
    EXPECT_EQ(CycleRejected[kLeadI][1], c.verdict) << c.next_onset << ' ' << c.level;
  }
}

// The end of T stays at 1098 with the next onset at 1197, but moves to 1128 one sample later. An
// unknown onset, given as 0, also leads to 1128.
TEST(StT, OnlyAKnownNextComplexKeepsTheEndOfTEarly) {
  for (const auto& [next_onset, t_end] : Values{{0, 1128}, {1197, 1098}, {1198, 1128}}) {
    Prepare(kRs, {{1053, 0}, {1078, 40}, {1098, 2}, {1128, 8}});
    DelineationSignal[kLeadI][1128] = 0;  // the polyline rises behind T, the signal ends on the baseline
    Cikl[1] = 2;
    QrsPointTable[kQrsOnset][kLeadI][2] = next_onset;
    Delineate();
    EXPECT_EQ(LandmarkVector[Landmark::kTEnd], t_end) << next_onset;
  }
}

// The line climbs 200 units in the 75 samples from 1053 to 1128, and no next complex is set here,
// so the cycle's own drawing has to be enough for the rejection.
TEST(StT, RejectsASteepBaseline) {
  Prepare(kRs, {{1053, 0}, {1128, 200}});
  Delineate();
  EXPECT_EQ(CycleRejected[kLeadI][1], kCycleRejected);
}

// T above ST is counted from the ST level, not from zero: in the raised case the top of 60 less
// the ST of 20 gives 40. A corner only 5 units high before an inverted T is enough for the domed
// form.
TEST(StT, MeasuresTheStSegment) {
  const struct {
    const char* name;
    Corners qrs;
    Corners st_t;
    Values measures;
    int form;
  } cases[] = {
      {"raised",
       {{1000, 0}, {1008, 100}, {1018, 20}},
       {{1053, 20}, {1078, 60}, {1098, 0}, {1128, 0}},
       {{P::kSt, 20}, {P::kStAngle, 0}, {P::kTAboveSt, 40}},
       WaveCode::kPlainSt},
      {"rising",
       {{1000, 0}, {1008, 100}, {1016, -40}, {1023, -12}},
       {{1053, 0}, {1078, 60}, {1098, 0}, {1128, 0}},
       {{P::kSt, -12}, {P::kStAngle, 11}, {P::kStConvexity, 0}},
       WaveCode::kPlainSt},
      {"domed",
       kRs,
       {{1038, 5}, {1053, 0}, {1078, -40}, {1098, 0}, {1128, 0}},
       {{P::kNegativeT, 40}, {P::kStConvexity, 19}},
       WaveCode::kDomedSt},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Prepare(c.qrs, c.st_t);
    Delineate();
    ExpectMeasures(c.measures);
    EXPECT_EQ(WaveKindCodes[EcgLeadCode::kStForm], c.form);
  }
}

// Durations run between the crossings of the baseline. In the RS case the line from 100 at 1008 to
// -40 at 1016 crosses zero near 1014, and from there to 1023 are the 9 samples of S. A dip or rise
// that hardly reaches the baseline is a notch and makes no further wave: two tops of 80 and 90
// with 65 between them give one R of 90. A bump of 1 unit is no R either, so the QS complex starts
// at 1003 and lasts 20 samples.
TEST(StT, RevisesAndMeasuresTheQrs) {
  const struct {
    const char* name;
    Corners qrs;
    Values measures;
    int r_code;
    int notch_code;
  } cases[] = {
      {"RS",
       kRs,
       {{P::kR, 100}, {P::kS, 40}, {P::kQrs, 23}, {P::kSDuration, 9}, {P::kRMinusSWidth, 5}, {P::kSWidth, 5}},
       WaveCode::kHasR,
       0},
      {"QS",
       {{1000, 0}, {1003, 1}, {1012, -80}, {1023, 0}},
       {{P::kR, 0}, {P::kS, 80}, {P::kQrs, 20}, {P::kSDuration, 20}},
       WaveCode::kNoR,
       0},
      {"rSR'",
       {{1000, 0}, {1005, 30}, {1012, -40}, {1020, 60}, {1028, 0}},
       {{P::kFirstR, 30}, {P::kSecondR, 60}, {P::kR, 60}, {P::kFirstS, 40}, {P::kSDuration, 7}},
       WaveCode::kHasR,
       WaveCode::kSecondR},
      {"QR",
       {{1000, 0}, {1003, 1}, {1010, -30}, {1018, 80}, {1028, 0}},
       {{P::kQ, 30}, {P::kQDuration, 9}, {P::kFirstR, 80}, {P::kSecondR, 0}, {P::kS, 0}},
       WaveCode::kHasR,
       0},
      {"two tops",
       {{1000, 0}, {1008, 80}, {1012, 65}, {1016, 90}, {1028, 0}},
       {{P::kFirstR, 90}, {P::kSecondR, 0}},
       WaveCode::kHasR,
       WaveCode::kNotchedQrs},
      {"notch in S",
       {{1000, 0}, {1006, 60}, {1014, -50}, {1019, 2}, {1023, -20}, {1028, 0}},
       {{P::kSecondR, 0}, {P::kFirstS, 0}, {P::kS, 50}},
       WaveCode::kHasR,
       WaveCode::kNotchedQrs},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Prepare(c.qrs, kUprightT);
    Delineate();
    ExpectMeasures(c.measures);
    EXPECT_EQ(WaveKindCodes[EcgLeadCode::kR], c.r_code);
    EXPECT_EQ(WaveKindCodes[EcgLeadCode::kRs], c.notch_code);
  }
}

// The second R is 20 units high. It survives flutter waves of 10, half its height, and is dropped
// at 11.
TEST(StT, AFlutterWaveBehindTheComplexIsNoSecondR) {
  for (const auto& [flutter_height, second_r] : Values{{10, 20}, {11, 0}}) {
    Prepare({{1000, 0}, {1005, 60}, {1012, -40}, {1020, 20}, {1028, 0}}, kUprightT);
    ExpectedLandmark[Landmark::kJPoint] = 1025;
    AtrialWaveAmplitudeSum = LeadAtrialWaveAmplitude[kLeadI] = flutter_height;
    Delineate();
    ExpectMeasures({{P::kSecondR, second_r}});
  }
}

// The height of a hidden wave is taken above the line between its feet. In the shoulder case the
// line from 20 at 1083 to 0 at 1113 passes 1093 at about 13, which leaves 11 of the 24 units.
TEST(StT, FindsAnAtrialWaveHiddenInStOrT) {
  const struct {
    const char* name;
    Corners st_t;
    int peak;
    int start;
    int height;
  } cases[] = {
      {"none", {{1053, 0}, {1083, 40}, {1108, 0}, {1128, 0}}, 0, 0, 0},
      {"in ST", {{1033, 0}, {1043, 12}, {1053, 0}, {1058, 0}, {1083, 50}, {1108, 0}, {1128, 0}}, 1043, 1033, 12},
      {"shoulder", {{1043, 0}, {1068, 50}, {1083, 20}, {1093, 24}, {1113, 0}, {1128, 0}}, 1093, 1083, 11},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Prepare(kRs, c.st_t);
    Delineate();
    EXPECT_EQ(HiddenAtrialWavePeak, c.peak);
    EXPECT_EQ(HiddenAtrialWaveStart, c.start);
    // The sign of the height is left open here; only its size is compared.
    EXPECT_EQ(std::abs(HiddenAtrialWaveHeight), c.height);
  }
}

TEST(StT, FindsANarrowWaveThatTheBlockMeansHide) {
  Prepare(kRs, {{1043, 0}, {1068, 20}, {1108, 0}, {1128, 0}});
  // The wave goes into the record signal only and not into the drawn corners, so it cannot be
  // found from the polyline. It reaches 4 samples to either side of 1100, which puts its start at
  // 1096.
  AddWave(RecordSignal[kLeadI], 1100, 20, 4);
  Delineate();
  EXPECT_EQ(HiddenAtrialWavePeak, 1100);
  EXPECT_EQ(HiddenAtrialWaveStart, 1096);
  EXPECT_EQ(HiddenAtrialWaveHeight, 21);
}

// Half the mean RR of 136 is 68 samples, and counted from P at 973 this points to 1041, close to
// the bump of 6 units at 1038. The search takes place at a rate of 111 but not yet at 110.
TEST(StT, AFastRhythmIsSearchedHalfACycleBehindP) {
  for (const auto& [rate, peak] : Values{{110, 0}, {111, 1038}}) {
    Prepare(kRs, {{1063, 0}, {1088, 40}, {1108, 0}, {1128, 0}});
    RecordHeartRate = rate;
    RecordMeanRR = 136;
    LandmarkVector[Landmark::kPApex] = 973;
    LandmarkAmplitude[Landmark::kPApex] = 10;
    DelineationSignal[kLeadI][1038] = 6;
    Delineate();
    EXPECT_EQ(HiddenAtrialWavePeak, peak);
  }
}

// Half of an RR of 119 behind P at 999 lies near 1058, closer to the hump at 1068 than to the one
// at 1093. From an RR of 120 on the shoulder at 1093 is the atrial wave, as in the same drawing
// without P.
TEST(StT, OfTwoHumpsInAFastRhythmTheOneHalfACycleBehindPIsAtrial) {
  for (const auto& [rr, peak] : Values{{119, 1068}, {120, 1093}}) {
    Prepare(kRs, {{1043, 0}, {1068, 50}, {1083, 20}, {1093, 24}, {1113, 0}, {1128, 0}});
    Cikl[1] = 2;
    RRInterval[1][1] = rr;
    LandmarkVector[Landmark::kPApex] = 999;
    LandmarkAmplitude[Landmark::kPApex] = 10;
    Delineate();
    EXPECT_EQ(HiddenAtrialWavePeak, peak);
  }
}

// The spike rises 20 units within 5 samples to either side. T keeps the height of 30 at the foot
// of the spike, and its apex is the left foot at 1073.
TEST(StT, APointedWaveOnTopOfTIsNotItsApex) {
  Prepare(kRs, {{1043, 0}, {1073, 30}, {1078, 50}, {1083, 30}, {1113, 0}, {1128, 0}});
  Delineate();
  EXPECT_EQ(LandmarkVector[Landmark::kTApex], 1073);
  ExpectMeasures({{P::kPositiveT, 30}});
}

}  // namespace
}  // namespace ecg
