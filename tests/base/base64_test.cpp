/*
 * Checks Base64 padding and bytes beyond ASCII.
 */
#include "base/base64.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(StringToBase64, PadsTheLastGroup) {
  EXPECT_EQ(StringToBase64(""), "");
  EXPECT_EQ(StringToBase64("f"), "Zg==");
  EXPECT_EQ(StringToBase64("fo"), "Zm8=");
  EXPECT_EQ(StringToBase64("foo"), "Zm9v");
  EXPECT_EQ(StringToBase64("Ошибка"), "0J7RiNC40LHQutCw");
  // The bits split into 62, 63, 62, 63, the two symbols that aren't alphanumeric.
  EXPECT_EQ(StringToBase64("\xFB\xFF\xBF"), "+/+/");
}

}  // namespace
}  // namespace ecg
