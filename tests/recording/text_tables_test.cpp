/*
 * Checks that the text tables are filled only between LoadTextTables and ClearTextTables; entries
 * far down a table, such as message 99, would also reveal a row lost before them.
 */
#include "recording/text_tables.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(TextTables, AreEmptyUntilTheyAreLoaded) {
  ResetRecordedData();
  EXPECT_EQ(AnalysisMessages[2], "");
  LoadTextTables();
  EXPECT_EQ(AnalysisMessages[99], "На основании ЭКГ впервые с таким проведением");
  EXPECT_EQ(RuleTextFragments[59], " Отмечается появление - не регистрируется ");
  EXPECT_EQ(CodeNames[49], " N:1 ");
  EXPECT_EQ(FindingGroupNames[42], " N:1");
  EXPECT_EQ(RhythmFindingNames[9], "Мерц.аритм.");
  ClearTextTables();
  EXPECT_EQ(AnalysisMessages[99], "");
  EXPECT_EQ(PacingNames[1], "");
}

}  // namespace
}  // namespace ecg
