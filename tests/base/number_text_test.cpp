/*
 * Checks rounding, the sign of zero and very large values in fixed decimal text.
 */
#include "base/number_text.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(FixedText, HasAFixedCountOfDecimals) {
  EXPECT_EQ(FixedText(40 * 0.004, 3), "0.160");
  EXPECT_EQ(FixedText(-120 * 0.1, 1), "-12.0");
  EXPECT_EQ(FixedText(0.96F, 1), "1.0");
  EXPECT_EQ(FixedText(0.0, 1), "0.0");
  EXPECT_EQ(FixedText(-0.04, 1), "0.0") << "zero has no sign";
  EXPECT_EQ(FixedText(-0.4, 0), "0");
  // 301 digits, the sign, the point and one decimal make 304.
  EXPECT_EQ(FixedText(-1e300, 1).size(), 304U) << "as many digits as the value needs";
}

}  // namespace
}  // namespace ecg
