/*
 * Checks how a histogram of ten bins moves and widens its range as values arrive, and how it is
 * rebinned and merged. AddToHistogram adjusts the range before a value that does not fit is
 * counted, so the order of the values shapes the path but every value seen has to stay between Low
 * and High. The last test holds random histograms to the same rules.
 */
#include "monitoring/forms/element_histogram.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>
#include <vector>

namespace ecg {
namespace {

constexpr HistogramSign kSigned = HistogramSign::kSigned;
constexpr HistogramSign kUnsigned = HistogramSign::kUnsigned;

ElementHistogram HistogramOf(const std::vector<int>& values, HistogramSign sign) {
  ElementHistogram histogram{};
  for (const int value : values) AddToHistogram(histogram, value, sign);
  return histogram;
}

std::vector<int> BinsOf(const ElementHistogram& histogram) { return {histogram.Bins.begin(), histogram.Bins.end()}; }

TEST(ElementHistogram, RangeFollowsTheValues) {
  struct Case {
    const char* what;
    HistogramSign sign;
    std::vector<int> values;
    int low;
    int width;
    std::vector<int> bins;
  };
  // A first value of 7 puts Low at 7 - 4 = 3; unsigned ranges stop at 0. The values 3 to 12 still
  // fit ten bins of width 1, but 2 to 12 need width 2. For -5 and 10 the range of 20 leaves 20 -
  // 15 = 5 to spare, so Low is -5 - 2 = -7. From 0 to 50 the width is 6, as ten bins of 5 would
  // end at 49.
  const Case cases[] = {
      {"the first value lies in the middle", kUnsigned, {7}, 3, 1, {0, 0, 0, 0, 1, 0, 0, 0, 0, 0}},
      {"also below 0", kSigned, {-20}, -24, 1, {0, 0, 0, 0, 1, 0, 0, 0, 0, 0}},
      {"unsigned: nothing lies below 0", kUnsigned, {2, -5}, 0, 1, {1, 0, 1, 0, 0, 0, 0, 0, 0, 0}},
      {"moves up", kUnsigned, {3, 5, 12}, 3, 1, {1, 0, 1, 0, 0, 0, 0, 0, 0, 1}},
      {"moves down", kUnsigned, {20, 11}, 11, 1, {1, 0, 0, 0, 0, 0, 0, 0, 0, 1}},
      {"widens upwards", kUnsigned, {2, 5, 12}, 0, 2, {0, 1, 1, 0, 0, 0, 1, 0, 0, 0}},
      {"widens downwards; half of 5 to spare is 2", kSigned, {10, -5}, -7, 2, {0, 1, 0, 0, 0, 0, 0, 0, 1, 0}},
      {"an absent wave stays at 0 when one appears", kUnsigned, {0, 0, 0, 50}, 0, 6, {3, 0, 0, 0, 0, 0, 0, 0, 1, 0}},
  };
  for (const Case& c : cases) {
    const ElementHistogram histogram = HistogramOf(c.values, c.sign);
    EXPECT_EQ(histogram.Low, c.low) << c.what;
    EXPECT_EQ(histogram.Width, c.width) << c.what;
    EXPECT_EQ(histogram.High, c.low + 10 * c.width) << c.what;
    EXPECT_EQ(BinsOf(histogram), c.bins) << c.what;
  }
}

// The new bins start at 3, 6 and 9. The first receives 5 + 1 = 6, and the 7 is split into 4 and 3
// so that none is lost, while the 9 below the range is dropped.
TEST(ElementHistogram, RebinningDividesBinsInProportion) {
  ElementHistogram histogram{};
  histogram.Width = 2;
  histogram.Bins[1] = 9;  // 0..1: outside the new range
  histogram.Bins[2] = 5;  // 2..3: begins below the new range, and counts wholly in its first bin
  histogram.Bins[3] = 1;
  histogram.Bins[5] = 7;  // 8..9: half in the second bin, half in the third

  RebinHistogram(histogram, 3, 3);

  EXPECT_EQ(BinsOf(histogram), (std::vector{6, 4, 3, 0, 0, 0, 0, 0, 0, 0}));
  EXPECT_EQ(histogram.High, 33);
}

// 14 to 21 fits ten bins of width 1. 20 to 47 needs width 3: from 18 on, 20 falls in the first
// bin, 21 in the second and 47 in the last.
TEST(ElementHistogram, MergesIntoARangeThatHoldsBoth) {
  ElementHistogram near = HistogramOf({20, 21}, kUnsigned);
  MergeHistogram(HistogramOf({14, 14}, kUnsigned), near, kUnsigned);
  EXPECT_EQ(near.Low, 14);
  EXPECT_EQ(near.Min, 14);
  EXPECT_EQ(BinsOf(near), (std::vector{2, 0, 0, 0, 0, 0, 1, 1, 0, 0}));
  EXPECT_EQ(near.Count, 2) << "is left to the caller";

  ElementHistogram far = HistogramOf({20, 21}, kUnsigned);
  MergeHistogram(HistogramOf({47}, kUnsigned), far, kUnsigned);
  EXPECT_EQ(far.Low, 18);
  EXPECT_EQ(far.Max, 47);
  EXPECT_EQ(BinsOf(far), (std::vector{1, 1, 0, 0, 0, 0, 0, 0, 0, 1}));
}

TEST(ElementHistogram, HoldsWhateverComes) {
  // The fixed seed repeats the same values in each run.
  std::mt19937 random(1);
  for (int round = 0; round < 500; ++round) {
    const HistogramSign sign = round % 2 == 0 ? kSigned : kUnsigned;
    const auto random_histogram = [&] {
      const int spread = 1 << random() % 12;
      const int lowest = static_cast<int>(random() % 600) - 300;
      std::vector<int> values(random() % 30);
      for (int& value : values) value = lowest + static_cast<int>(random() % spread);
      return HistogramOf(values, sign);
    };
    const ElementHistogram source = random_histogram();
    ElementHistogram histogram = random_histogram();
    MergeHistogram(source, histogram, sign);
    // MergeHistogram leaves Count alone, so the caller adds it, as here. Without this the bins
    // could hold more than Count.
    histogram.Count += source.Count;
    AddToHistogram(histogram, 100, sign);

    EXPECT_LE(histogram.Low, histogram.Min);
    EXPECT_LT(histogram.Max, histogram.High);
    // Not an equality, because rebinning may drop counts that fall outside the new range.
    EXPECT_LE(std::accumulate(histogram.Bins.begin(), histogram.Bins.end(), 0), histogram.Count);
    for (const int count : BinsOf(histogram)) EXPECT_GE(count, 0);
  }
}

}  // namespace
}  // namespace ecg
