/*
 * Checks how the conclusion lists grow line by line and how numbers are padded to a width.
 */
#include "recording/conclusion_text.h"

#include <gtest/gtest.h>

#include "base/errors.h"

namespace ecg {
namespace {

using Lines = std::vector<std::string>;

TEST(ConclusionText, CollectsLines) {
  ResetRecordedData();
  TConclLogger::ConclWrite(ONEECG, "a");
  TConclLogger::ConclWrite(ONEECG, "b");
  TConclLogger::ConclWriteLn(ONEECG, "c");
  TConclLogger::ConclMarkOne(ONEECG);
  TConclLogger::ConclMarkZero(DINECG);

  // ConclWrite extends the last line, and ConclWriteLn ends it and opens an empty one. A mark also
  // leaves the current line, even an empty one, then stands alone and opens another.
  EXPECT_EQ(ConclLists[ONEECG], (Lines{"abc", "", "1", ""}));
  EXPECT_EQ(ConclLists[DINECG], (Lines{"", "0", ""}));
  EXPECT_THROW(TConclLogger::ConclWrite(static_cast<TConclFileType>(3), "a"), RangeError);

  ResetRecordedData();
  EXPECT_TRUE(ConclLists[ONEECG].empty());
}

TEST(ConclusionText, PadsNumbers) {
  EXPECT_EQ(IntToPaddedStr(42, 5), "   42");
  EXPECT_EQ(IntToPaddedStr(-7, 1), "-7");
  EXPECT_EQ(IntToPaddedStr(123456, 3), "123456");
  EXPECT_EQ(FloatToPaddedStr(6, 2, 3.14159), "  3.14");
  EXPECT_EQ(FloatToPaddedStr(7, 1, -12.34), "  -12.3");
  EXPECT_EQ(FloatToPaddedStr(3, 1, -12.34), "-12.3");
  // A value that rounds to zero loses its minus sign. The width is a minimum, so longer numbers
  // are not cut.
  EXPECT_EQ(FloatToPaddedStr(4, 0, -0.3), "   0");
}

}  // namespace
}  // namespace ecg
