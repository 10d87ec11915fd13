/*
 * Checks how fired rules become numbered lines of the conclusion. Resolve marks the given rules as
 * fired, starts an empty record at block 100 and has AddAlarmLines fill it. The tests then look at
 * the lines, at the blocks noted as last reported and at the limits left behind.
 */
#include "record_passes/reports/alarm_lines.h"

#include "record_passes/conclusion_fixture.h"
#include "record_passes/st_episodes/st_alarms.h"

namespace ecg::conclusion_test {
namespace {

using AlarmLines = ConclusionFixture;

void Resolve(const Numbers& fired) {
  PassEndBlock = 100;
  ClearConclusionRecord();
  for (const int rule : fired) {
    RuleState[rule] = kRuleFired;
    RuleDetail[rule] = "!";
  }
  AddAlarmLines();
}

TEST_F(AlarmLines, GraverEventsHideOthers) {
  // Rule 13 reported at block 98 still hides rule 2 at block 100, but at block 97 it no longer
  // does. Seven fired rules leave six lines.
  const struct {
    Numbers fired;
    int earlier_rule, earlier_block, quiet;
    Numbers reported;
  } cases[] = {
      {{1, 10, 36}, 19, 0, 0, {36}}, {{2}, 13, 98, 0, {}},
      {{2}, 13, 97, 0, {2}},         {{21}, 19, 0, 0, {}},
      {{21}, 19, 0, 1, {21}},        {{3, 5, 7, 18, 21, 22, 25}, 19, 0, 0, {3, 5, 7, 18, 21, 22}},
  };
  for (const auto& c : cases) {
    StartAnew();
    QuietMode = c.quiet;
    RuleLastBlock[c.earlier_rule] = c.earlier_block;
    Resolve(c.fired);
    Numbers reported;
    for (const std::string& line : LinesSoFar()) reported.push_back(std::stoi(line));
    EXPECT_EQ(reported, c.reported) << &c - cases;
    // Rule 25 gets no line as the seventh, yet its detail is cleared; where nothing is reported
    // the detail stays.
    EXPECT_EQ(RuleDetail[c.fired.back()].empty(), !reported.empty()) << &c - cases;
  }
}

TEST_F(AlarmLines, ALineHasTheTimeOfItsEvent) {
  Dur1000 = 200;  // the signal has 250 samples a second all the same
  // 989999 samples / 250 = 3959.996 s, cut down to 1:5:59. At 200 samples a second it would read
  // 1:22:29.
  RuleEventSample[10] = 250 * (3600 + 5 * 60 + 59) + 249;
  Resolve({10, 33});
  EXPECT_EQ(LinesSoFar(), (Lines{"10= 1:5:59   Внезапная Желудочковая тахикардия более 30 сек, !",
                                 "33= 0:0:0   Ишемическая элевация ST более 1 мм более 2 минут!"}));
  EXPECT_EQ((Numbers{RuleLastBlock[10], LastStAlarmBlock, LastStAlarmRule}), (Numbers{100, 100, 33}));
}

TEST_F(AlarmLines, LimitsAdapt) {
  // For rule 2 the value 190 gives 195 and 199 stops at 200, but a limit already at 200 still
  // moves to 205.
  const struct {
    int rule, limit, value, adapted;
  } cases[] = {
      {2, 180, 190, 195}, {2, 180, 199, 200},       {2, 200, 250, 205}, {9, 40, 39, 37},
      {9, 40, 20, 35},    {9, 35, 20, 33},          {22, 10, 11, 13},   {22, 20, 40, 23},
      {25, 6, 0, 7},      {22, 32'000, 40, 32'767}, {25, 8, 0, 9},      {16, 90, 150, 90},
  };
  for (const auto& c : cases) {
    StartAnew();
    AdaptThresholds = 1;
    RuleLimit[c.rule] = c.limit;
    RuleValue[c.rule] = c.value;
    RulePauseSeconds[25] = 6.5F;
    Resolve({c.rule});
    EXPECT_EQ(RuleLimit[c.rule], c.adapted) << c.rule << " " << c.limit;
  }
}

}  // namespace
}  // namespace ecg::conclusion_test
