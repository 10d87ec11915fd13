/*
 * Checks how the P wave of one lead is found, chosen among its neighbours and judged. Signals are
 * drawn as straight lines into the shared window; some tests run the whole of SearchLeadWaves on
 * them, others list the waves by hand and enter at a single step such as ChooseMainWaves. Waves
 * are numbered from 1 backwards in time, so the latest is number 1. Results are read from tables
 * indexed by lead, which DrawSegment resets for the next case.
 */
#include <gtest/gtest.h>

#include <random>

#include "drawn_segment.h"

namespace ecg::atrial::lead_search {
namespace {

using Numbers = std::vector<int>;

// PQ counts from the onset to the QRS at 200, so an onset at 160 gives 40. A height of 50 is still
// measured; at 51 the height stays on record, but PQ, duration and amplitude are 0. The lead
// remains valid even when no wave is found.
TEST(LeadPSearch, MeasuresDrawnPWaves) {
  const struct {
    const char* what;
    std::vector<Corner> corners;
    Numbers pq_duration_height_depth_amplitude;
    int composite = 0;
  } cases[]{
      {"none", {{0, 0}}, {0, 0, 0, 0, 0}},
      {"upright", {{160, 0}, {172, 12}, {184, 0}}, {40, 24, 12, 0, 12}},
      {"inverted", {{160, 0}, {172, -12}, {184, 0}}, {40, 24, 0, 12, 12}},
      {"two phases", {{156, 0}, {164, 8}, {178, -6}, {184, 0}}, {44, 28, 8, 6, 14}},
      {"notched", {{156, 0}, {166, 10}, {170, 6}, {174, 10}, {177, 0}}, {44, 21, 10, 0, 10}, 1},
      {"behind a T wave", {{50, 0}, {80, 30}, {95, 0}, {130, 0}, {142, 12}, {154, 0}}, {70, 24, 12, 0, 12}},
      {"only a T wave", {{50, 0}, {80, 30}, {95, 0}}, {0, 0, 0, 0, 0}},
      {"one unit", {{164, 0}, {165, 1}, {174, 1}, {175, 0}}, {37, 12, 1, 0, 1}},
      {"largest", {{156, 0}, {173, 50}, {190, 0}}, {44, 34, 50, 0, 50}},
      {"too large", {{160, 0}, {175, 51}, {190, 0}}, {0, 0, 51, 0, 0}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.what);
    DrawSegment(test.corners);
    SearchLeadWaves(kLead);
    EXPECT_EQ((Numbers{LeadPQ[kLead], LeadPDuration[kLead], LeadPPositiveAmplitude[kLead],
                       LeadPNegativeAmplitude[kLead], LeadPAmplitude[kLead]}),
              test.pq_duration_height_depth_amplitude);
    EXPECT_EQ(LeadPComposite[kLead], test.composite);
    EXPECT_EQ(LeadPValid[kLead], 1);
  }
}

TEST(LeadPSearch, AWaveThatBeginsBeforeTheSegmentIsCutOrLeftOut) {
  const struct {
    int segment_start;
    int longest_pq;
    int waves_in_segment;
  } cases[]{{122, 40, 1}, {129, 40, 0}, {129, 80, 1}};
  // The signal rises slowly from 118 and steeply from 130. With a longest PQ of 40 the onset is
  // put at 119: three samples before a start at 122 the wave still belongs to the segment, ten
  // before 129 it doesn't, yet it stays in the list. With 80 the onset is cut to the bend at 130.
  for (const auto& test : cases) {
    const SearchedLead searched = DrawSegment({{118, 0}, {130, 6}, {134, 18}, {146, 0}});
    SegmentStart = test.segment_start;
    MaxReferencePQ = test.longest_pq;
    SearchLeadWaves(kLead);
    EXPECT_EQ(searched.segment_wave_count, test.waves_in_segment);
    EXPECT_EQ(searched.waves[1].WaveOnset, test.longest_pq == 80 ? 130 : 119);
  }
}

TEST(LeadPSearch, RemovalKeepsTheSegmentOnItsWavesAndTheFlagsAtTheirNumbers) {
  const struct {
    int first;
    int count;
    int in_segment;
    int third_amplitude;
  } cases[]{{3, 2, 2, 5}, {1, 2, 1, 5}, {5, 1, 3, 3}};
  // Each wave's amplitude equals its original number, so the third amplitude tells which wave has
  // moved there. Removing 3 and 4 leaves 1, 2 and 5; of the three waves in the segment one is
  // lost, which leaves two.
  for (const auto& test : cases) {
    const SearchedLead searched = DrawListedWaves(
        {{180, 184, 188, 1}, {170, 174, 178, 2}, {160, 164, 168, 3}, {150, 154, 158, 4}, {140, 144, 148, 5}});
    searched.segment_wave_count = 3;
    // The flag belongs to the place and not to the wave: it must still be at number 3 after other
    // waves have moved up.
    searched.waves[3].WaveMergedFlag = 1;
    searched.RemoveLeadWaves(test.first, test.count);
    EXPECT_EQ(searched.wave_count, 5 - test.count);
    EXPECT_EQ(searched.segment_wave_count, test.in_segment);
    EXPECT_EQ(searched.waves[3].WaveAmplitude, test.third_amplitude);
    EXPECT_EQ(searched.waves[3].WaveMergedFlag, 1);
    // The place freed at the end of the list must be cleared, so that no stale copy of a wave
    // stays behind the count.
    EXPECT_EQ(searched.waves[5].WavePolarity, 0);
  }
}

TEST(LeadPSearch, OnlyTheSecondNotchIsSavedAsNoise) {
  DrawSegment({{153, 0}, {160, 7}, {163, 4}, {166, 10}, {169, 7}, {172, 10}, {175, 0}});
  SearchLeadWaves(kLead);
  EXPECT_EQ(WaveCount[kLead], 1);
  EXPECT_EQ(LeadPQ[kLead], 47);
  // Both notches are 3 units deep, from 7 to 4 and from 10 to 7. Saving both would give a sum of 6
  // and a count of 2.
  EXPECT_EQ((Numbers{SavedAmplitudeSum[kLead], SavedAmplitudeCount[kLead], SavedMaxAmplitude[kLead]}),
            (Numbers{3, 1, 3}));
}

TEST(LeadPSearch, ChoosesTheWavesThatBelongTogether) {
  const struct {
    const char* what;
    std::vector<ListedWave> waves;
    Numbers first_last_polarity;
  } cases[]{
      {"two humps", {{172, 178, 184, 10}, {158, 164, 170, 7}}, {2, 1, 1}},
      {"tiny hump", {{172, 178, 184, 10}, {158, 164, 170, 2}}, {1, 0, 1}},
      {"hump that the PQ doesn't need", {{160, 166, 172, 10}, {146, 152, 158, 4}}, {1, 0, 1}},
      {"far apart: the later one", {{174, 180, 186, 15}, {146, 152, 158, 20}}, {1, 0, 1}},
      {"far and no larger", {{160, 170, 180, 10}, {122, 130, 138, 12}}, {1, 0, 1}},
      {"far but much larger", {{170, 176, 182, 4}, {122, 130, 138, 12}}, {2, 0, 1}},
      {"steep leading dip", {{166, 174, 182, 7}, {154, 160, 166, -10}}, {2, 1, 1}},
      {"shallow leading dip", {{166, 174, 182, 10}, {154, 160, 166, -5}}, {1, 0, 1}},
      {"trailing dip", {{184, 190, 196, -5}, {166, 175, 184, 10}}, {2, 1, 1}},
      {"dip at the QRS", {{184, 191, 196, -5}, {166, 175, 184, 10}}, {2, 0, 1}},
      {"inverted", {{170, 178, 186, -13}, {158, 164, 170, 3}}, {1, 0, -1}},
  };
  for (const auto& test : cases) {
    const SearchedLead searched = DrawListedWaves(test.waves);
    // The choice also depends on the usual P wave, so its height in this lead is fixed at 10 for
    // every case.
    PReferenceTable[kSinusP].RefPositive[kLead] = 10;
    ChooseMainWaves(kLead, RankCandidates(searched));
    EXPECT_EQ((Numbers{MainWaveFirst[kLead], MainWaveLast[kLead], MainPolarity}), test.first_last_polarity)
        << test.what;
  }
}

TEST(LeadPSearch, OtherWavesMakeThePWaveDoubtful) {
  constexpr ListedWave kP{160, 172, 184, 10};
  const struct {
    const char* what;
    std::vector<ListedWave> waves;
    int valid;
    int excess;
    int usual_duration = 0;
  } cases[]{
      {"smaller waves", {kP, {140, 144, 148, 10}, {130, 134, 138, 10}}, 1, 0},
      {"larger wave nearby", {kP, {140, 144, 148, 11}}, 0, -1},
      {"larger wave far away", {kP, {110, 114, 118, 11}}, 1, -1},
      {"sum of 40", {kP, {120, 123, 126, 20}, {110, 113, 116, 20}}, 1, 10},
      {"sum of 41", {kP, {120, 123, 126, 20}, {110, 113, 116, 21}}, 0, 10},
      {"sum of 41, known P", {kP, {120, 123, 126, 20}, {110, 113, 116, 21}}, 1, 10, 24},
      {"one early wave is excused", {kP, {80, 88, 96, 20}, {60, 68, 76, 4}}, 1, 6},
      {"P is a spike", {{170, 171, 173, 5}}, 0, 5},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.what);
    DrawListedWaves(test.waves);
    PReferenceTable[kSinusP].RefLeadPDuration[kLead] = test.usual_duration;
    // The ranking is given by hand, with wave 1 as the P, so that only the judgement of the other
    // waves is tested.
    ChooseMainWaves(kLead, {.BestPositiveWave = 1, .BestPositiveAmplitude = test.waves[0].amplitude});
    EXPECT_EQ(LeadPValid[kLead], test.valid);
    EXPECT_EQ(LeadPExcess[kLead], test.excess);
  }
}

TEST(LeadPSearch, CountsAWaveByItsPlace) {
  const struct {
    int onset;
    int amplitude;
    Numbers all_counted_near_p;
  } cases[]{
      {125, 9, {0, 0, 0}},
      {135, 9, {9, 0, 0}},
      {141, -4, {4, 4, 0}},
      {142, 3, {0, 3, 3}},
  };
  // Each case starts from cleared sums. They take sizes without sign, so -4 adds 4. Moving the
  // onset from 141 to 142 brings a wave into the zone near the P.
  for (const auto& test : cases) {
    DrawSegment();
    LeadPAmplitude[kLead] = 10;
    LeadWindowAmplitudes(kLead, test.onset, test.onset + 10, test.amplitude);
    EXPECT_EQ((Numbers{AllWaveAmplitudeSum[kLead], WaveAmplitudeSum[kLead], PZoneAmplitudeSum[kLead]}),
              test.all_counted_near_p)
        << test.onset;
  }
}

TEST(LeadPSearch, SumsOfHugeWavesStayInRange) {
  DrawSegment();
  // Ten times 6000 is 60,000, more than 16 bits with a sign can hold. The sums must stop at 32,767
  // and not wrap to a negative number.
  for (int wave = 0; wave < 10; ++wave) LeadWindowAmplitudes(kLead, 160, 170, 6000);
  EXPECT_EQ(WaveAmplitudeSum[kLead], 32'767);
  EXPECT_EQ(PZoneAmplitudeSum[kLead], 32'767);
}

TEST(LeadPSearch, SurvivesNoiseOfAnySizeAtTheStartOfTheWindow) {
  // The fixed seed repeats the same noise in each run, so a failing round can be reproduced by its
  // number.
  std::mt19937 random(1);
  for (int round = 0; round < 200; ++round) {
    DrawSegment({{0, 0}}, round % 2 == 0);
    // The stretch grows by 4 samples a round and begins right at the edge of the window, where a
    // walk backwards soon runs out of samples. The noise range goes from 2 to 4096 values.
    const int onset = kFirstWindowPosition + 40 + 4 * round;
    PreviousComplex().Onset = PreviousComplex().QrsEnd = SegmentStart = kFirstWindowPosition + 1;
    CurrentComplex().Onset = onset;
    SegmentEnd = onset - 2;
    SegmentBaselineSlope[kLead] = 0.2F * static_cast<float>(round % 3 - 1);
    const unsigned range = 2U << (round % 12);
    for (int i = kFirstWindowPosition; i < onset; ++i) PortionSignalWindow[kLead][i] = random() % range;
    ASSERT_NO_THROW(SearchLeadWaves(kLead)) << round;
    for (int wave = 2; wave <= WaveCount[kLead]; ++wave) {
      // Peaks must run strictly backwards in time; equal ones would mean that a wave was listed
      // twice.
      ASSERT_LT(LeadWaveLists[kLead][wave].WavePeak, LeadWaveLists[kLead][wave - 1].WavePeak) << round;
    }
  }
}

}  // namespace
}  // namespace ecg::atrial::lead_search
