/*
 * LevelDrop must hold 65,535, too much for 16 signed bits, and give 0 for rises.
 */
#include "monitoring/level_drop.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(LevelDrop, HoldsAFullScaleFallAndIgnoresARise) {
  EXPECT_EQ(LevelDrop(32'767, -32'768), 65'535);
  EXPECT_EQ(LevelDrop(-32'768, 32'767), 0);
  EXPECT_EQ(LevelDrop(3, -4), 7);
}

}  // namespace
}  // namespace ecg
