/*
 * Checks the search for the wave points of a single complex. A test writes samples into
 * LeadWorkSignal, may describe an isoline in the tables, and calls FindQrsPoints with a window.
 * The results come back through globals: QrsSearchPoints, QrsFallAmplitude and IsolineLevel. They
 * outlive a call, so some tests run several searches in a row to see what a later one leaves
 * behind. The last test feeds random signals and checks just the order and limits of the points.
 */
#include "record_analysis/qrs/qrs_point_search.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

constexpr int kLead = 2;
constexpr int kCycle = 3;

void SetIsoline(int point) {
  IsolinePoint[kLead][kCycle] = point;
  IsolineLength[kLead][kCycle] = 10;
  IsolineSlope[kLead][kCycle] = 0.0F;
}

/// Makes a lead of 300 samples: 0 up to sample `start`, then the given ones; the last of them stays.
void MakeLead(int start, const std::vector<int>& samples) {
  for (int i = 1; i <= 300; ++i) {
    // Sample `start` gets samples[0], and places past the end repeat the last value. The explicit
    // int keeps the unsigned size from clashing with i - start, which is negative ahead of the
    // wave and must stay so for the test below.
    const int place = std::min<int>(i - start, samples.size() - 1);
    LeadWorkSignal[i] = place < 0 ? 0 : samples[place];
  }
}

std::vector<int> FoundPoints() { return {QrsSearchPoints.begin(), QrsSearchPoints.end()}; }

enum Isoline { kWith, kWithout, kBoth };

struct Case {
  const char* what;
  int start;
  std::vector<int> samples;
  // Says with which isoline setting the expected points hold. kBoth means that the search must
  // give the same result with and without one.
  Isoline isoline;
  std::vector<int> points;
  // The drop from the R peak to the trough behind it. In "qRs" R reaches 140 and the trough -30,
  // which gives 170. In "QS" R is the onset at 0, so the trough of -80 gives 80.
  int fall;
};

TEST(FindQrsPoints, MarksTheWavesOfAComplex) {
  // P wave and QRS complex without a pause between them.
  std::vector<int> p_and_qrs;
  // The P wave climbs by 3 a sample to 30 and returns to 0, then R climbs by 15 a sample to 150
  // and falls to -30. With a start of 181 the P wave fills samples 181 to 200, so the expected
  // onset of 200 is its last sample.
  for (int i = 1; i <= 10; ++i) p_and_qrs.push_back(3 * i);
  for (int i = 1; i <= 10; ++i) p_and_qrs.push_back(30 - 3 * i);
  for (int i = 1; i <= 10; ++i) p_and_qrs.push_back(15 * i);
  for (int i = 1; i <= 12; ++i) p_and_qrs.push_back(150 - 15 * i);
  p_and_qrs.insert(p_and_qrs.end(), {-20, -10, 0});

  const Case cases[] = {
      {"R alone",
       195,
       {25, 40, 55, 70, 85, 100, 85, 70, 55, 40, 25, 0},
       kBoth,
       {194, 194, 0, 0, 200, 206, 0, 0, 206},
       100},
      {"qRs",
       191,
       {-5, -10, -15, -20, 20, 60, 100, 140, 90, 40, -10, -30, -20, -10, 0},
       kBoth,
       {190, 194, 0, 0, 198, 202, 0, 0, 205},
       170},
      {"a wave before a deep Q",
       189,
       {10, 20, 30, 40, 20, 0, -20, -40, 0, 40, 80, 120, 150, 100, 50, 0, -50, -100, -80, -60, -40, -20, 0},
       kBoth,
       {188, 188, 192, 196, 201, 206, 0, 0, 211},
       250},
      {"QS: R is the onset",
       195,
       {-20, -40, -60, -80, -60, -40, -20, 0},
       kBoth,
       {194, 194, 0, 0, 194, 198, 0, 0, 202},
       80},
      {"rSr'",
       198,
       {20, 40, 60, 20, -20, -60, -30, 0, 30, 40, 20, 0},
       kBoth,
       {197, 197, 0, 0, 200, 203, 207, 0, 209},
       120},
      {"rSr's'",
       198,
       {20, 40, 60, 20, -20, -60, -30, 0, 30, 40, 5, -30, -10, 0},
       kWith,
       {197, 197, 0, 0, 200, 203, 207, 209, 211},
       120},
      {"a P wave is left out", 181, p_and_qrs, kBoth, {200, 0, 0, 0, 210, 222, 0, 0, 225}, 180},
      {"a raised ST segment begins above the isoline",
       198,
       {20, 40, 60, 80, 100, 60, 20, -20, -60, -30, 0, 30, 60, 80},
       kWith,
       {197, 197, 0, 0, 202, 206, 0, 0, 209},
       160},
      {"without an isoline only the rise counts",
       198,
       {20, 40, 60, 80, 100, 60, 20, -20, -60, -30, 0, 30, 60, 80},
       kWithout,
       {197, 197, 0, 0, 202, 206, 0, 0, 211},
       160},
  };
  for (const Case& c : cases) {
    for (const Isoline isoline : {kWith, kWithout}) {
      if (c.isoline != kBoth && c.isoline != isoline) continue;
      // Clears the isoline of the round before. Otherwise the kWithout round would still find the
      // one set for kWith.
      ResetRecordedData();
      MakeLead(c.start, c.samples);
      if (isoline == kWith) SetIsoline(174);

      FindQrsPoints(170, 260, 0, kLead, kCycle);

      EXPECT_EQ(FoundPoints(), c.points) << c.what;
      EXPECT_EQ(QrsFallAmplitude, c.fall) << c.what;
    }
  }
}

TEST(FindQrsPoints, ForgetsTheLastComplexWhenItFindsNone) {
  const std::vector<int> nothing(9, 0);
  const std::vector<int> r_wave{20, 40, 60, 80, 60, 40, 20, 0};
  const auto find = [&](int to) {
    FindQrsPoints(170, to, 0, kLead, kCycle);
    return FoundPoints();
  };
  // A successful search comes before each failing one, so that the globals hold old points. Only
  // then do the zeros prove that they were cleared.
  ResetRecordedData();
  MakeLead(195, r_wave);
  ASSERT_NE(find(260), nothing);
  EXPECT_EQ(find(175), nothing) << "a window without room for a complex";

  ASSERT_NE(find(260), nothing);
  // The complex ends at 202, so the gap lies well behind it. One missing sample anywhere between
  // 170 and 260 is expected to be enough to give up.
  LeadWorkSignal[250] = kMissingSample;
  EXPECT_EQ(find(260), nothing) << "a missing sample";

  MakeLead(195, r_wave);
  ASSERT_NE(find(260), nothing);
  MakeLead(195, {5, 0, 5, 0, 5, 0});
  EXPECT_EQ(find(260), nothing) << "noise";
  EXPECT_EQ(QrsFallAmplitude, 0);
}

TEST(FindQrsPoints, LeavesTheLevelOfTheIsoline) {
  ResetRecordedData();
  // Samples 172 to 176 get 1, 2, 3, 4 and 6. Their sum of 16 over five samples is 3.2, the mean
  // around the isoline point 174.
  MakeLead(172, {1, 2, 3, 4, 6, 0});
  SetIsoline(174);
  FindQrsPoints(170, 260, 0, kLead, kCycle);
  EXPECT_FLOAT_EQ(IsolineLevel, 3.2F);

  IsolineSlope[kLead][kCycle] = kNoSlope;
  FindQrsPoints(170, 260, 0, kLead, kCycle);
  EXPECT_EQ(IsolineLevel, 0.0F);
}

TEST(FindQrsPoints, BearsAStepAtTheStartOfTheRecord) {
  ResetRecordedData();
  MakeLead(27, {0, 20, 40, 60, 40, 20, 0});
  // The signal jumps from -60 to 5 just behind the start of the search at 7. The expected onset is
  // 10, the last low sample, and not the foot of R at 27.
  for (int i = 1; i <= 10; ++i) LeadWorkSignal[i] = -60;
  LeadWorkSignal[11] = 5;
  FindQrsPoints(7, 100, 0, kLead, kCycle);
  EXPECT_EQ(FoundPoints(), (std::vector<int>{10, 10, 0, 0, 30, 33, 0, 0, 33}));
}

TEST(FindQrsPoints, StaysInsideTheRecord) {
  ResetRecordedData();
  std::mt19937 random(1);
  // Both bounds are included. The cast comes before the addition because low can be negative.
  const auto between = [&](int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); };
  for (int round = 0; round < 20'000; ++round) {
    const int height = between(0, 3) == 0 ? 32'767 : between(1, 300);
    const int step = between(1, height);
    int level = 0;
    for (int i = 1; i <= 150; ++i) {
      level = std::clamp(level + between(-step, step), -height, height);
      LeadWorkSignal[i] = level;
    }
    SetIsoline(between(0, 40));
    const int from = between(1, 40);
    // The window ends at 144 at the latest, six samples before the last one written here. The end
    // of a complex may lie behind the window, but not behind sample 150.
    const int to = between(from, 144);

    FindQrsPoints(from, to, between(0, to), kLead, kCycle);

    // An R peak of 0 means that no complex was found, so there is no order to check. Where there
    // is one, the onset may equal the R peak, as in a QS complex, but the end must lie behind it.
    if (QrsSearchPoints[kRPeak] == 0) continue;
    ASSERT_GE(QrsSearchPoints[kQrsOnset], 1);
    ASSERT_LE(QrsSearchPoints[kQrsOnset], QrsSearchPoints[kRPeak]);
    ASSERT_LT(QrsSearchPoints[kRPeak], QrsSearchPoints[kQrsEnd]);
    ASSERT_LE(QrsSearchPoints[kQrsEnd], 150);
  }
}

}  // namespace
}  // namespace ecg
