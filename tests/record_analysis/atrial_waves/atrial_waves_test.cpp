/*
 * Tests the search for atrial waves between the QRS complexes, from the whole analysis down to its
 * steps: blanking complexes, walking to peaks and troughs, finding the dominant wave and merging
 * notches. The fixture draws an artificial record of triangular pulses into the global signal
 * tables and enters matching QRS points, because the analysis relies on those points to know what
 * to blank. `Start` has to come before further waves are added, since it begins again from a flat
 * record. Results are read from global amplitudes and the rate.
 */
#include "record_analysis/atrial_waves/atrial_waves.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>

#include "record_analysis/atrial_waves/dominant_wave.h"
#include "record_analysis/atrial_waves/qrs_blanking.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "support/pulses.h"

namespace ecg::atrial_waves {
namespace {

class AtrialWavesTest : public testing::Test {
 protected:
  /// Narrow complexes at a steady interval in all leads.
  static void Start(int lead_count, int interval = 240) {
    StartFlatRecord(lead_count);
    RecordedLeadCount = lead_count;
    RecordMeanRR = interval;
    ExpectedQt = 100;
    for (int lead = 1; lead <= lead_count; ++lead) PassLeadOrder[1][lead] = lead;
    // An interval of 240 gives ten complexes, at 150, 390 and so on up to 2310. The cycle count,
    // the common onset and the points of every lead are filled together so that they agree.
    for (int peak = 150; peak < 2450; peak += interval) {
      const int cycle = ++Cikl[1];
      CommonQrsOnset[1][cycle] = peak - 6;
      for (int lead = 1; lead <= lead_count; ++lead) {
        AddWave(RecordSignal[lead], peak, 100, 6);
        SetPoints(lead, cycle, {peak - 6, 0, 0, 0, peak, peak + 6, 0, 0, peak + 6});
      }
    }
  }

  // Points are numbered from 1; a 0 means that the point was not found in this lead.
  static void SetPoints(int lead, int cycle, const Table<int, 1, 9>& points) {
    for (int point = 1; point <= 9; ++point) QrsPointTable[point][lead][cycle] = points[point];
  }

  static void AddWaves(int lead, int first, int interval, int height, int half_width) {
    for (int peak = first; peak < 2470; peak += interval) AddWave(RecordSignal[lead], peak, height, half_width);
  }
};

TEST_F(AtrialWavesTest, FindsASawtoothInTheLeadsThatAreSearched) {
  Start(12, 200);
  // Waves 50 samples apart with a half width of 25 touch each other and form a sawtooth without
  // flat pieces. At 4 ms per sample the rate is 15000 / 50 = 300 per minute.
  for (int lead = 1; lead <= 12; ++lead) AddWaves(lead, 25, 50, lead == kLeadV1 ? 30 : 14, 25);
  AnalyzeAtrialWaves(1);
  for (int lead = 1; lead <= 12; ++lead) {
    // Lead aVR and V3 to V5 must stay at zero although they carry the same sawtooth.
    const bool searched = lead != kLeadAvr && (lead < kLeadV3 || lead > kLeadV5);
    EXPECT_EQ(LeadAtrialWaveAmplitude[lead] > 0, searched) << lead;
  }
  EXPECT_EQ(LargestAtrialWaveAmplitude, 30);
  EXPECT_EQ(AtrialWaveRate, 300);
}

TEST_F(AtrialWavesTest, PAndTWavesAreNoTrain) {
  // The P wave at 110 and the T wave at 205 are 95 samples apart, while the next P wave follows
  // after 35, 65 or 145 samples. The distances alternate at each of these intervals, so no regular
  // train may be seen.
  for (const int interval : {130, 160, 240}) {
    Start(1, interval);
    AddWaves(1, 110, interval, 15, 12);
    AddWaves(1, 205, interval, 18, 20);
    AnalyzeAtrialWaves(1);
    EXPECT_EQ(AtrialWaveAmplitudeSum, 0) << interval;
  }
}

TEST_F(AtrialWavesTest, SharpWavesCountByTheirPolarity) {
  // Upright waves of 20 count in the sum but give the lead no amplitude of its own, inverted ones
  // give both, and waves of 40 are too high to count. A spacing of 80 samples gives 15000 / 80 =
  // 187.5, rounded to 188.
  const struct {
    int height;
    int sum;
    int of_lead;
  } cases[] = {{20, 20, 0}, {-20, 20, 20}, {40, 0, 0}};
  for (const auto& c : cases) {
    Start(1, 320);
    AddWaves(1, 30, 80, c.height, 5);  // too slow for a train
    AnalyzeAtrialWaves(1);
    EXPECT_EQ(AtrialWaveAmplitudeSum, c.sum) << c.height;
    EXPECT_EQ(LeadAtrialWaveAmplitude[1], c.of_lead) << c.height;
    EXPECT_EQ(AtrialWaveRate, c.sum > 0 ? 188 : 0) << c.height;
  }
}

TEST_F(AtrialWavesTest, BlanksTheSteepPartOfAComplex) {
  // The blank starts at the onset if that is 16 samples before the R peak, but at the second point
  // if it is 20 before. At the other end, a last trough of depth 14 ends the blank at 160, and one
  // of 15 extends it to the end of the complex. A tail of 10 samples behind the trough is blanked
  // too, one of 11 is not.
  const struct {
    const char* what;
    Table<int, 1, 9> points;
    int depth;  // of a trough at sample 160
    int first;
    int last;
  } cases[] = {
      {"slow beginning", {130, 144, 0, 0, 150, 156, 0, 0, 156}, 0, 144, 156},
      {"short beginning", {134, 144, 0, 0, 150, 156, 0, 0, 156}, 0, 134, 156},
      {"no onset", {0, 144, 0, 0, 150, 156, 0, 0, 156}, 0, 144, 156},
      {"shallow last trough", {144, 0, 0, 0, 150, 156, 158, 160, 175}, 14, 144, 160},
      {"deep last trough", {144, 0, 0, 0, 150, 156, 158, 160, 175}, 15, 144, 175},
      {"gentle late peak", {144, 0, 0, 0, 150, 160, 170, 0, 175}, 10, 144, 160},
      {"long gentle tail", {144, 0, 0, 0, 150, 160, 0, 0, 171}, 5, 144, 160},
      {"short tail", {144, 0, 0, 0, 150, 160, 0, 0, 170}, 5, 144, 170},
      {"no trough", {144, 0, 0, 0, 150, 0, 0, 0, 170}, 0, 144, 170},
      {"no R peak: as in the other lead", {}, 0, 144, 156},
  };
  const auto work = std::make_unique<LeadSignal>();
  for (const auto& c : cases) {
    // Lead 2 keeps the regular points 144 to 156, which the case without an R peak in lead 1 must
    // borrow.
    Start(2);
    SetPoints(1, 1, c.points);
    AddWave(RecordSignal[1], 160, -c.depth, 4);
    BlankQrsComplexes(1, 1, *work);
    for (int i = 120; i < 190; ++i) ASSERT_EQ(IsBlanked((*work)[i]), i >= c.first && i <= c.last) << c.what << i;
  }
}

TEST_F(AtrialWavesTest, BehindABlankOnlyASteepDescentMovesTheTrough) {
  // Behind the blank from 111 to 130 the signal falls to -3 or to -30 within nine samples. The
  // small fall leaves the trough at 110, the large one moves it to 140. The end of the blank is
  // reported in both cases, even when the position stays in front of it.
  for (const auto& [level, trough] : {std::pair{-3, 110}, {-30, 140}}) {
    StartFlatRecord(1);
    LeadSignal& work = RecordSignal[1];
    DrawLines(work,
              {{100, 20}, {110, 0}, {111, kMissingSample}, {130, kMissingSample}, {131, 0}, {140, level}, {150, 30}});
    EXPECT_EQ(WalkToTrough(work, 100).position, trough);
    EXPECT_EQ(WalkToTrough(work, 100).last_blank, 130);
    EXPECT_EQ(WalkToPeak(work, 110).position, 110);
    work[131] = 1;  // any higher sample moves the peak
    EXPECT_EQ(WalkToPeak(work, 110).last_blank, 130);
  }
}

TEST_F(AtrialWavesTest, TheDominantValueHasTheMostNeighbours) {
  // 14 lies 4 away from both other values and so wins over 10 and 18. Values 14 apart still
  // support each other, and the first is taken; at 15 apart there is no dominant value. A lone
  // value has no neighbour, and waves of length 30 are outside the length limits, so both give 0.
  const struct {
    std::vector<int> values;
    int length;
    int dominant;
  } cases[] = {{{10, 14, 18}, 50, 14}, {{10, 24}, 50, 10}, {{10, 25}, 50, 0}, {{10}, 50, 0}, {{10, 10}, 30, 0}};
  for (const auto& c : cases) {
    AtrialWaveList waves;
    for (const int value : c.values) waves.push_back({.WaveLength = c.length, .RiseSlope = value});
    EXPECT_EQ(FindDominantWave(waves, &Wave::RiseSlope, {5, 15}, {30, 90}), c.dominant);
  }
}

TEST_F(AtrialWavesTest, NotchesBecomePartOfTheNextWave) {
  Start(1);
  const Wave wave{500, 20, 40, 50, 20, 20, 15, 15, 70, 70, 10};
  const Wave notch{500, 5, 10, 10, 5, 5, 3, 3, 70, 70, 1};
  AtrialWaveList waves;
  for (int i = 0; i < 20; ++i) waves.insert(waves.end(), {notch, wave});
  const auto dominant = SettleDominantWave(1, 1, waves);
  ASSERT_TRUE(dominant);
  EXPECT_EQ(waves.size(), 20U);
  // A notch of 10 and a wave of 50 join to an interval of 60, while the dominant length remains
  // that of the wave itself.
  EXPECT_EQ(dominant->Interval, 60);
  EXPECT_EQ(dominant->Length, 50);
}

TEST_F(AtrialWavesTest, NeverReadsBeforeTheRecord) {
  Start(1);
  // The flank of a wave at sample 26 reaches back to the first sample.
  DrawLines(RecordSignal[1], {{1, -20}, {26, 30}, {30, 26}, {31, 0}});
  // The line rises by 2 per sample and would be 28 here; 23 makes the last step before the peak 7,
  // much steeper than the flank leading up to it.
  RecordSignal[1][25] = 23;
  EXPECT_NO_THROW(AnalyzeAtrialWaves(1));

  // The first wave rises from a blank that begins with the record.
  DrawLines(RecordSignal[1], {{1, kMissingSample}, {29, kMissingSample}, {30, 0}, {31, kMissingSample}, {32, 15}});
  EXPECT_NO_THROW(AnalyzeAtrialWaves(1));
}

TEST_F(AtrialWavesTest, SurvivesNoiseAndGaps) {
  // The generator keeps its default seed, so a failing round can be repeated.
  std::minstd_rand random;
  for (int round = 1; round <= 20; ++round) {
    Start(1);
    for (int i = 1; i <= RecordLength; ++i) {
      // Up to 3 in 40 samples are gaps, and none in every fourth round. The noise grows from at
      // most 2 in the first round to at most 59 in the last.
      RecordSignal[1][i] = random() % 40 < round % 4U ? kMissingSample : static_cast<int>(random() % (3 * round));
    }
    EXPECT_NO_THROW(AnalyzeAtrialWaves(1));
  }
}

}  // namespace
}  // namespace ecg::atrial_waves
