/*
 * Checks the P wave from its shape to its measures, along with the border between P and QRS. Some
 * tests draw a beat, run the whole delineation and read landmarks, codes and measures. Others
 * enter the search midway: they draw the signal, set the left landmarks by hand and call single
 * steps such as Complete, ReviseBoundary, Classify or DecideShape, checking which step each asks
 * for next. SetUpDrawnBeat has to come first in a test, since the values set afterwards adjust the
 * beat it lays out. A last test feeds in random signals.
 */
#include "record_analysis/landmarks/p_wave/p_wave.h"

#include <gtest/gtest.h>

#include <random>

#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/landmarks/p_wave/bifid_p_wave.h"
#include "record_analysis/landmarks/p_wave/p_delineation.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "support/drawn_beat.h"

namespace ecg::p_landmarks {
namespace {

constexpr int kLead = DrawnBeat::kLead;
constexpr int kCycle = DrawnBeat::kCycle;
const std::vector<Corner> kUprightP = {{453, 0}, {468, 18}, {483, 0}};

float Measure(int parameter) { return LandmarkLevel[parameter]; }

/// A search that has come so far.
struct SearchUnderWay {
  explicit SearchUnderWay(int sign) { search.wave_sign = sign; }
  // Has to stay ahead of search, whose initialiser uses it: members are initialised in the order
  // of their declaration.
  int vertex = 1;
  PDelineation search{.pass = 1, .lead = kLead, .cycle = kCycle, .vertex = vertex};
};

TEST(PWaveLandmarks, KindsOfP) {
  // Where there are two phases or two humps, the apex expected is the later one, 473. Duration and
  // PQ are the same for all shapes, since each runs from 453 to 483 with the QRS at 500: 30 and
  // 47.
  const struct {
    const char* name;
    std::vector<Corner> wave;
    int kind, apex, height, depth;
    bool is_notched = false;
  } cases[] = {
      {"upright", kUprightP, WaveCode::kUprightP, 468, 16, 0},
      {"inverted", {{453, 0}, {468, -18}, {483, 0}}, WaveCode::kInvertedP, 468, 0, 16},
      {"up and down", {{453, 0}, {463, 12}, {473, -12}, {483, 0}}, WaveCode::kBiphasicP, 473, 12, 12},
      {"down and up", {{453, 0}, {463, -12}, {473, 12}, {483, 0}}, WaveCode::kBiphasicP, 473, 12, 12},
      {"two humps", {{453, 0}, {463, 18}, {468, 10}, {473, 20}, {483, 0}}, WaveCode::kUprightP, 473, 18, 0, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetUpDrawnBeat({.waves = c.wave});
    ASSERT_TRUE(DelineateDrawnBeat());
    EXPECT_EQ(WaveKindCodes[EcgLeadCode::kPShape], c.kind);
    EXPECT_EQ(LandmarkVector[Landmark::kPOnset], 453);
    EXPECT_EQ(LandmarkVector[Landmark::kPApex], c.apex);
    EXPECT_NEAR(Measure(EcgParameter::kPositiveP), c.height, 1);
    EXPECT_NEAR(Measure(EcgParameter::kNegativeP), c.depth, 1);
    EXPECT_NEAR(Measure(EcgParameter::kPDuration), 30, 3);
    EXPECT_NEAR(Measure(EcgParameter::kPq), 47, 2);
    EXPECT_EQ(WaveKindCodes[EcgLeadCode::kNotchedP] == WaveCode::kTwoHumps, c.is_notched);
  }
}

TEST(PWaveLandmarks, FlatLineHasNoP) {
  SetUpDrawnBeat({});
  ASSERT_TRUE(DelineateDrawnBeat());
  // The onset slot is filled even without a P, so its absence shows in the empty apex and end and
  // in a PQ of 0, not in the onset.
  EXPECT_EQ(LandmarkPositions(Landmark::kPOnset, Landmark::kPEnd), (std::vector{403, 0, 0, 0, 0}));
  EXPECT_EQ(Measure(EcgParameter::kPq), 0.0F);
}

TEST(PWaveLandmarks, StepBeforeTheQrsLeavesItsHeightsInRange) {
  for (const int side : {1, -1}) {
    SetUpDrawnBeat({.window_start = 493});
    // A step of 1800 within five samples is 360 a sample. Carried on over the 150 samples from 498
    // to R at 648, that makes 54000, more than 16 bits hold, so the height has to stop at 32767 in
    // either direction.
    DelineationSignal[kLead][493] = side * 1800;
    SetLeftLandmarks({0, 0, 0, 0, 0, 498, 0, 498, 648});
    SearchUnderWay under_way(1);
    Complete(under_way.search);
    EXPECT_EQ(LandmarkAmplitude[Landmark::kRApex], side * 32'767);
  }
}

TEST(PWaveLandmarks, LargerWaveBeforeARippleIsP) {
  SetUpDrawnBeat({.waves = {{423, 0}, {438, 20}, {453, 0}, {473, 0}, {481, 4}, {489, 0}}});
  ASSERT_TRUE(DelineateDrawnBeat());
  EXPECT_EQ(LandmarkVector[Landmark::kPApex], 438);
  // PQ counts from the foot of the larger wave, 500 - 423 = 77. From the ripple it would be 27.
  EXPECT_NEAR(Measure(EcgParameter::kPq), 77, 2);
}

TEST(PWaveLandmarks, NoiseOfTheTpSegmentIsTakenOff) {
  // A swing of 10 leaves 9 of the wave. One of 40 exceeds the wave's height of 18, and the size
  // then stops at 0 instead of turning negative, taking PQ with it.
  for (const auto& [swing, size] : {std::pair{10, 9.0F}, {40, 0.0F}}) {
    SetUpDrawnBeat({.waves = kUprightP});
    TpSwing[kLead][kCycle] = swing;
    ASSERT_TRUE(DelineateDrawnBeat());
    EXPECT_EQ(Measure(EcgParameter::kP), size);
    EXPECT_EQ(Measure(EcgParameter::kPq) > 0, size > 0);
  }
}

TEST(PWaveLandmarks, BroadWaveRightBehindALargeTIsItsU) {
  SetUpDrawnBeat({.waves = {{423, 0}, {448, 18}, {473, 0}}});
  // The wave starts three samples behind this T end. Its height goes to the previous cycle as 17,
  // and the present beat is left without a PQ.
  CycleTEnd[1][kCycle - 1] = 420;
  CycleParameters[kLead][kCycle - 1][EcgParameter::kPositiveT] = 9.0F;
  ASSERT_TRUE(DelineateDrawnBeat());
  EXPECT_EQ(CycleLandmark19Level[kLead][kCycle - 1], 17);
  EXPECT_EQ(Measure(EcgParameter::kPq), 0.0F);
}

TEST(PWaveLandmarks, WhichHumpsBelongToP) {
  const struct {
    const char* name;
    int earlier, dip, main;
    std::vector<int> landmarks;
    // The sign expected is that of the wave that ends up in the apex slot. For the earlier hump
    // with the dip this is the -10 at 473, hence -1, although the hump of 14 is larger.
    int sign;
  } cases[] = {
      {"only the earlier one", 30, 0, 4, {453, 0, 0, 463, 473}, 1},
      {"only the main one", 3, 0, 30, {473, 0, 0, 483, 493}, 1},
      {"only the dip", 2, -30, 2, {463, 0, 0, 473, 483}, -1},
      {"both, with a notch", 20, 17, 18, {453, 0, 0, 463, 493}, 1},
      {"dip and main one", 6, -8, 10, {463, 0, 473, 483, 493}, 1},
      {"earlier one and dip", 14, -10, 6, {453, 0, 463, 473, 483}, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetUpDrawnBeat({});
    // The slots between P onset and P apex hold the earlier hump at 463 and the dip at 473; the
    // main hump at 483 is in the apex slot. Dropping a hump also moves a limit: if only the
    // earlier one stays, the dip at 473 becomes the P end.
    SetLeftLandmarks({453, 463, 473, 483, 493, 500});
    DelineationSignal[kLead][463] = c.earlier;
    DelineationSignal[kLead][473] = c.dip;
    DelineationSignal[kLead][483] = c.main;
    SearchUnderWay under_way(1);
    under_way.search.onset_is_final = true;
    EXPECT_EQ(DecideShape(under_way.search), PStep::kFinishWalk);
    EXPECT_EQ(LandmarkPositions(Landmark::kPOnset, Landmark::kPEnd), c.landmarks);
    EXPECT_EQ(under_way.search.wave_sign, c.sign);
  }
}

TEST(PWaveLandmarks, WavesOnTheWrongSideOfTheQrsOnset) {
  const struct {
    const char* name;
    std::vector<Corner> signal;
    // The common onset decides on which side a wave belongs. The negative wave at 495 lies behind
    // an onset of 490 and turns from P into Q, whereas the one at 480 lies ahead of 500 and turns
    // from Q into P.
    int common_onset, sign;
    std::vector<int> before, after;  // P onset to R'
  } cases[] = {
      {"first R is P",
       {{470, 0}, {482, 14}, {496, 0}, {500, -3}, {508, 100}},
       498,
       0,
       {0, 0, 0, 0, 0, 470, 0, 470, 482, 500, 508},
       {470, 0, 0, 482, 0, 496, 500, 500, 508, 0, 0}},
      {"inverted P is Q",
       {{470, 0}, {490, 0}, {495, -15}, {500, 0}, {508, 100}},
       490,
       -1,
       {490, 0, 0, 495, 0, 500, 0, 500, 508, 0, 0},
       {0, 0, 0, 0, 0, 490, 495, 490, 508, 0, 0}},
      {"Q is inverted P",
       {{470, 0}, {480, -10}, {490, 0}, {500, 0}, {508, 100}},
       500,
       0,
       {0, 0, 0, 0, 0, 470, 480, 0, 508, 0, 0},
       {0, 0, 0, 480, 0, 490, 0, 490, 508, 0, 0}},
      {"P falls into Q",
       {{470, 0}, {482, 20}, {494, 12}, {500, -24}, {508, 100}},
       496,
       1,
       {470, 0, 0, 482, 0, 494, 500, 0, 508, 0, 0},
       {470, 0, 0, 482, 0, 496, 500, 0, 508, 0, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetUpDrawnBeat({.qrs = c.signal});
    // Set after SetUpDrawnBeat, which gives this global a value of its own.
    CurrentQrsOnset = c.common_onset;
    SetLeftLandmarks(c.before);
    SearchUnderWay under_way(c.sign);
    ASSERT_EQ(Complete(under_way.search), PStep::kReviseBoundary);
    ReviseBoundary(under_way.search);
    EXPECT_EQ(LandmarkPositions(Landmark::kPOnset, Landmark::kSecondRApex), c.after);
    EXPECT_TRUE(under_way.search.boundary_revised);
  }
}

TEST(PWaveLandmarks, QrsWavesAreMeasuredWhenPIsGivenUp) {
  SetUpDrawnBeat({.qrs = {{500, 0}, {504, -20}, {512, 100}, {522, 0}}});
  // P onset and P apex coincide at 468, so there is no wave between them and the P is dropped.
  SetLeftLandmarks({468, 0, 0, 468, 0, 500, 504, 0, 512});
  // A value that no wave here has makes a slot that was not written stand out. The missing R' must
  // come back as 0, not as -77.
  LandmarkAmplitude.Fill(-77);
  SearchUnderWay under_way(1);
  EXPECT_EQ(Complete(under_way.search), PStep::kDone);
  EXPECT_EQ(LandmarkVector[Landmark::kPApex], 0);
  EXPECT_EQ(LandmarkAmplitude[Landmark::kQApex], -20);
  EXPECT_EQ(LandmarkAmplitude[Landmark::kSecondRApex], 0);
}

TEST(PWaveLandmarks, OnsetOnTheTWaveIsTriedAsAFirstPhaseOnlyOnce) {
  SetUpDrawnBeat({.waves = {{433, 40}, {453, 20}, {463, 0}, {468, 2}, {473, 0}}, .window_start = 443});
  RRInterval[1].Fill(120);
  CyclePoint[Landmark::kTEnd][1][kCycle - 1] = 450;
  CommonQrsOnset[1][kCycle - 1] = 380;
  SetLeftLandmarks({453, 0, 0, 468, 0, 500, 0, 500, 508});
  SearchUnderWay under_way(1);
  // Both rounds use the same search. The first time, Classify sends it back to Complete; the
  // second time it must go on to the duration, or the steps would go round in a circle.
  for (const bool is_first_time : {true, false}) {
    ASSERT_EQ(Complete(under_way.search), PStep::kReviseBoundary);
    ASSERT_EQ(ReviseBoundary(under_way.search), PStep::kClassify);
    EXPECT_EQ(Classify(under_way.search), is_first_time ? PStep::kComplete : PStep::kMeasureDuration);
  }
}

TEST(PWaveLandmarks, TwoHumpsMustBeHighAndApart) {
  const struct {
    int second_hump, second_height;
    // The first hump is 14 high at 460. The second has to be at least 9 samples behind it, so 469
    // passes and 468 does not, and at a sufficient distance a height of 10 passes where 9 fails.
    bool is_bifid;
  } cases[] = {{469, 14, true}, {468, 14, false}, {472, 9, false}, {472, 10, true}};
  for (const auto& c : cases) {
    SetUpDrawnBeat({.waves = {{450, 0}, {460, 14}, {464, 4}, {c.second_hump, c.second_height}, {480, 0}}});
    SetLeftLandmarks({450, 0, 0, 460, 480});
    // Set by hand because DetectBifidPWave is called here without the step that measures the P
    // height.
    LandmarkLevel[EcgParameter::kPositiveP] = 14.0F;
    DetectBifidPWave(kLead);
    EXPECT_EQ(WaveKindCodes[EcgLeadCode::kNotchedP] != 0, c.is_bifid) << c.second_hump << ' ' << c.second_height;
  }
}

TEST(PWaveLandmarks, AnySignalEndsInAWaveOrARejection) {
  // A fixed seed brings the same beats on each run, so a round reported as failing can be
  // repeated.
  std::mt19937 random(7);
  // Both bounds are included: between(0, 1) yields 0 or 1.
  const auto between = [&](int low, int high) { return low + static_cast<int>(random() % unsigned(high - low + 1)); };
  for (int round = 0; round < 300; ++round) {
    DrawnBeat beat{.qrs = {{500, 0}}, .window_start = 3 + 5 * between(60, 96)};
    const int size = between(3, 40);
    for (int i = 290; i < 500; i += between(3, 25)) beat.waves.push_back({i, between(-size, size)});
    for (int i = 503; i < 530; i += between(2, 9)) beat.qrs.push_back({i, between(-3 * size, 3 * size)});
    // From 503 on, steps of at most 9 give at least three corners before 530, so the indices 0 to
    // 2 exist in any round.
    beat.r_peak = beat.qrs[static_cast<std::size_t>(between(0, 2))].sample;
    SetUpDrawnBeat(beat);
    CurrentQrsOnset += between(-15, 15);
    ExpectedLandmark[Landmark::kPOnset] = between(0, 1) * between(420, 480);
    CyclePOnT[1][kCycle] = between(0, 1);
    RRInterval[1].Fill(between(100, 260));
    CyclePoint[Landmark::kTEnd][1][kCycle - 1] = between(400, 480);
    CommonQrsOnset[1][kCycle - 1] = 280;
    // A rejection is a valid outcome for a random signal; only accepted beats have to meet the
    // conditions below.
    if (!DelineateDrawnBeat()) continue;
    EXPECT_NE(DelineationSample(kLead, LandmarkVector[Landmark::kQrsOnset]), kMissingSample) << round;
    EXPECT_LT(std::abs(Measure(EcgParameter::kP)), 1000.0F) << round;
  }
}

}  // namespace
}  // namespace ecg::p_landmarks
