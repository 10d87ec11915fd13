/*
 * Checks that one reset returns recorded numbers, structures, texts and tables to their start
 * values. The macro must be defined before the header is included, or the header can't see it.
 */
#define DEFINE_RECORDED_DATA

#include "base/recorded.h"

#include <gtest/gtest.h>

#include <string>

#include "base/numbers.h"
#include "base/table.h"

namespace ecg {
namespace {

struct Measures {
  SmallInt count;
  StartsAt<Integer, -1> position;
};

RECORDED(SmallInt) counter;
RECORDED(StartsAt<Single, -100>) slope;
RECORDED(Measures) measures;
RECORDED(std::string) text;
RECORDED(Table<StartsAt<ShortInt, -125>, 1, 100'000, 1, 12>) large_table;

TEST(Recorded, ReturnsToItsStartValues) {
  // The second round finds the start values only if the reset undid the changes of the first.
  for (int recording = 0; recording < 2; ++recording) {
    EXPECT_EQ(counter, 0);
    EXPECT_EQ(slope, -100.0F);
    EXPECT_EQ(measures.count, 0);
    EXPECT_EQ(measures.position, -1);
    EXPECT_EQ(text, "");
    // Samples both ends and the middle of 1.2 million elements.
    for (const int beat : {1, 2, 50'000, 100'000}) {
      EXPECT_EQ(large_table[beat][1], -125);
      EXPECT_EQ(large_table[beat][12], -125);
    }

    counter = 5;
    slope = 0.5F;
    measures.count = 3;
    measures.position = 70'000;
    text = "ЭКГ";
    large_table.Fill(7);
    ResetRecordedData();
  }
}

}  // namespace
}  // namespace ecg
