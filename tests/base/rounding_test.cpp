/*
 * Checks rounding to the nearest integer with ties to even, its limits at the ends of int, and the
 * helpers for halves, quarters and means.
 */
#include "base/rounding.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "base/errors.h"

namespace ecg {
namespace {

// NaN gives 0. The largest double below 0.5 must give 0 too, though adding 0.5 and cutting would
// make it 1.
TEST(RoundHalfEven, TakesTheNearestAndOnATieTheEvenNumber) {
  constexpr int kMax = std::numeric_limits<int>::max();
  constexpr int kMin = std::numeric_limits<int>::min();
  const struct {
    double value;
    int expected;
  } cases[] = {
      {0.5, 0},   {1.5, 2},          {2.5, 2},           {-0.5, 0},          {-1.5, -2},
      {-2.5, -2}, {2.4999999, 2},    {2.5000001, 3},     {-2.5000001, -3},   {0.49999999999999994, 0},
      {0.0, 0},   {std::nan(""), 0}, {kMax + 0.4, kMax}, {kMin - 0.5, kMin},
  };
  for (const auto& c : cases) EXPECT_EQ(RoundHalfEven(c.value), c.expected) << c.value;

  // kMax is odd, so the tie at kMax + 0.5 goes up and out of range; kMin is even, so kMin - 0.5
  // still fits.
  for (const double value : {kMax + 0.5, kMax + 1.0, kMin - 0.6, kMin - 1.0, 1e300, -HUGE_VAL}) {
    EXPECT_THROW(RoundHalfEven(value), RangeError) << value;
  }
}

TEST(RoundedParts, AreRoundedLikeAnyValue) {
  for (int value = -17; value <= 17; ++value) {
    EXPECT_EQ(RoundedHalf(value), RoundHalfEven(0.5 * value)) << value;
    EXPECT_EQ(RoundedQuarter(value), RoundHalfEven(0.25 * value)) << value;
  }
}

TEST(RoundedMean, IsZeroWithoutValues) {
  EXPECT_EQ(RoundedMean(5, 2), 2);
  EXPECT_EQ(RoundedMean(-11, 3), -4);
  EXPECT_EQ(RoundedMean(0, 0), 0);
}

}  // namespace
}  // namespace ecg
