/*
 * Checks that a limit of 5 refuses a size of 5, leaving index -1, and that the first of two equal
 * minimums wins.
 */
#include "monitoring/measurement/first_smallest.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(FirstSmallestSizes, LieBelowTheLimitAndWinATie) {
  FirstSmallest smallest(5);
  smallest.Offer(5, 0);
  EXPECT_EQ(smallest.Index(), -1);
  smallest.Offer(4, 1);
  smallest.Offer(2, 2);
  smallest.Offer(2, 3);
  EXPECT_EQ(smallest.Index(), 2);
}

}  // namespace
}  // namespace ecg
