/*
 * Checks that a table maps its own bounds to elements counted from 0 and refuses indices outside
 * them.
 */
#include "base/table.h"

#include <gtest/gtest.h>

#include <cstdint>

namespace ecg {
namespace {

TEST(Table, HasTheBoundsOfItsDescription) {
  Table<int, -1, 13, 1, 12> table{};
  table[-1][1] = 5;
  table[13][12] = 6;
  EXPECT_EQ(table.elements[0].elements[0], 5);
  // Row 13 is element 13 - (-1) = 14.
  EXPECT_EQ(table.elements[14].elements[11], 6);

  EXPECT_THROW(table[-2], RangeError);
  EXPECT_THROW(table[14], RangeError);
  EXPECT_THROW(table[0][0], RangeError);
  EXPECT_THROW(table[0][13], RangeError);
  // Cut to 32 bits it would be 0, a valid row.
  EXPECT_THROW(table[std::int64_t{1} << 32], RangeError) << "a wide index isn't cut to one that fits";

  // Slices include both ends; one whose end lies just before its start is empty, even out of
  // bounds.
  EXPECT_EQ(table[13].Slice(11, 12).back(), 6);
  EXPECT_TRUE(table[13].Slice(14, 13).empty());
  EXPECT_THROW(table[13].Slice(0, 12), RangeError);
  EXPECT_THROW(table[13].Slice(1, 13), RangeError);

  table.Fill(7);
  EXPECT_EQ(table[-1][1], 7);
  EXPECT_EQ(table[13][12], 7);
}

}  // namespace
}  // namespace ecg
