/*
 * Checks the way between UTF-8 and code page 1251, and the buffers that keep a text with its
 * length. Texts that are too long are cut, while a length that can't be right throws.
 */
#include "base/text_1251.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(Text1251, BufferHoldsOneByteForEachCharacter) {
  TString20 buffer{};
  // The filler shows that the byte behind the text stays untouched.
  buffer.characters.Fill(0xAA);

  String_ToByteArray("Пауза", buffer);

  EXPECT_EQ(buffer.length, 5);
  const int expected[] = {0xCF, 0xE0, 0xF3, 0xE7, 0xE0, 0xAA};
  for (int i = 1; i <= 6; ++i) EXPECT_EQ(buffer.characters[i], expected[i - 1]) << i;
  EXPECT_EQ(BufferToString(buffer), "Пауза");
}

TEST(Text1251, BufferCutsLongTexts) {
  TextBuffer<300> large{};
  // The text ends at 255 characters though the buffer has room for 300.
  String_ToByteArray(std::string(300, 'x'), large);
  EXPECT_EQ(BufferToString(large), std::string(255, 'x'));

  TString20 small{};
  CopyBuffer1251(small, large);
  EXPECT_EQ(BufferToString(small), std::string(20, 'x'));
}

TEST(Text1251, DamagedLengthIsAnError) {
  TString20 buffer{};
  buffer.length = 21;
  EXPECT_THROW(BufferToString(buffer), RangeError);
}

TEST(Text1251, EveryByteSurvivesTheWayToUtf8AndBack) {
  std::string bytes;
  for (int code = 0; code < 256; ++code) bytes += static_cast<char>(code);
  EXPECT_EQ(Utf8ToCp1251(Cp1251ToUtf8(bytes)), bytes);
}

TEST(Text1251, WhatTheCodePageLacksBecomesAQuestionMark) {
  EXPECT_EQ(Utf8ToCp1251("a♥b"), "a?b");
  // Four bytes of UTF-8 are one character and give one question mark.
  EXPECT_EQ(Utf8ToCp1251("a😀b"), "a?b");
  // The stray byte and the unfinished sequence give one mark each.
  EXPECT_EQ(Utf8ToCp1251("a\xFF\xD0"), "a??") << "no valid UTF-8";
}

TEST(BytesToString, MayStartWithALength) {
  EXPECT_EQ(BytesToString("\3abcd", true, true), "abc");
  EXPECT_EQ(BytesToString("\4abcd", true, true), "abcd");
  EXPECT_EQ(BytesToString("\3abcd", false, true), "\3abcd");
  // The length 5 exceeds the four characters that follow.
  EXPECT_THROW(BytesToString("\5abcd", true, true), RangeError);
  EXPECT_THROW(BytesToString("", true, true), RangeError);
}

}  // namespace
}  // namespace ecg
