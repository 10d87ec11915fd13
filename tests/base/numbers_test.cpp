/*
 * Checks that stored numbers refuse values out of range and that zeroed memory reads as the start
 * value.
 */
#include "base/numbers.h"

#include <gtest/gtest.h>

#include <cstring>

namespace ecg {
namespace {

TEST(StoredNumber, ChecksItsRangeWhereItIsStored) {
  SmallInt number(30'000);
  EXPECT_EQ(number + 10'000, 40'000) << "sums are wider than what is stored";
  EXPECT_THROW(number = 32'768, RangeError);
  // Gives 32'768, one more than fits.
  EXPECT_THROW(number += 2'768, RangeError);
  EXPECT_THROW(number *= 2, RangeError);
  EXPECT_EQ(number, 30'000) << "a refused value changes nothing";

  Byte byte(0);
  EXPECT_THROW(--byte, RangeError);
  EXPECT_THROW(byte = -1, RangeError);
  // Its low byte is 0, so a check after narrowing would miss it.
  EXPECT_THROW(byte = 1ULL << 40, RangeError);
  byte = 255;
  EXPECT_EQ(byte--, 255);
  EXPECT_EQ(byte, 254);
}

TEST(StoredNumber, ClearedMemoryIsTheStartValue) {
  struct Record {
    Byte first;
    Packed<StartsAt<Integer, -7'500>> position;
    Packed<Word> last;
  };
  // 1 + 4 + 2 bytes: the packed fields leave no padding.
  static_assert(sizeof(Record) == 7);

  Record record;
  std::memset(&record, 0, sizeof record);
  EXPECT_EQ(record.position, -7'500);
  record.position = 123'456;
  EXPECT_EQ(record.position, 123'456);
  EXPECT_EQ(record.last, 0);
}

}  // namespace
}  // namespace ecg
