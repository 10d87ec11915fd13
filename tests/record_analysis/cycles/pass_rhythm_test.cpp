/*
 * Checks how the intervals of one pass turn into rhythm codes, a typical interval, a mean,
 * extremes and an irregularity flag. SetIntervals resets the shared tables and writes the
 * intervals, Classify runs the classification, and the tests then read the returned extremes or
 * the globals it has changed. Other cycle types and intervals at the edges have to be set between
 * the two calls, because SetIntervals starts with a reset.
 */
#include "record_analysis/cycles/pass_rhythm.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/record_setup.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

IntervalExtremes Classify() {
  IntervalExtremes extremes;
  ClassifyPassRhythm(1, extremes);
  return extremes;
}

/// Ordinary cycles with these intervals between them, in a record of ten seconds.
void SetIntervals(const std::vector<int>& intervals) {
  ResetRecordedData();
  RecordTenSecondUnits = 1.0F;
  RecordMeanRR = 200;
  PassMeanRR[1] = 200;
  // Intervals lie between cycles, so there is one cycle more than intervals. Entry 0 and that of
  // the last cycle reach to the edges of the record and aren't filled here.
  Cikl[1] = intervals.size() + 1;
  for (std::size_t i = 0; i < intervals.size(); ++i) RRInterval[1][i + 1] = intervals[i];
}

// The mean is 200 throughout. An early beat is judged together with the interval behind it: 100 +
// 160 = 260 is exactly 1.3 intervals and still counts as having no pause, while 140 + 260 = 400
// makes up for the early beat and counts as a pause.
TEST(ClassifyPassRhythm, CodesWhatDiffersFromARegularRhythm) {
  constexpr int kRegular = 4;  // intervals of 200 samples before and behind those of the case
  constexpr int kNone = 0;
  const struct {
    const char* what;
    std::vector<int> intervals;
    std::vector<int> codes;  // of the cycles at their ends
    int other_form = 0;      // 1 = the first of these cycles
  } cases[] = {
      {"regular", {200}, {kNone}},
      {"a little late", {225}, {kNone}},
      {"late", {230}, {kAfterLongIntervalPattern}},
      {"a pause", {310}, {kAfterPausePattern}},
      {"a long pause", {400}, {kAfterPausePattern}},
      {"early", {170}, {kEarlyPattern}},
      {"premature with a pause", {140, 260}, {kPrematureWithPausePattern, kAfterLongIntervalPattern}},
      {"premature with a longer pause", {140, 310}, {kPrematureWithPausePattern, kAfterLongIntervalPattern}},
      {"premature, then a missing beat", {140, 370}, {kPrematureWithPausePattern, kAfterPausePattern}},
      {"slightly early between long intervals",
       {221, 180, 222},
       {kNone, kPrematureWithPausePattern, kAfterLongIntervalPattern}},
      {"between two beats", {100, 100}, {kPrematureWithoutPausePattern, kPrematureWithPausePattern}},
      {"with exactly 1.3 intervals around it", {100, 160}, {kPrematureWithoutPausePattern, kEarlyPattern}},
      {"too short for heartbeats", {50, 50}, {kNone, kNone}},
      {"another form with a pause", {120, 280}, {kNone, kNone}, 1},
      {"another form without a pause", {70, 90}, {kNone, kPrematureWithoutPausePattern}, 1},
      {"another form and two early beats",
       {70, 90, 80},
       {kNone, kPrematureWithoutPausePattern, kPrematureWithoutPausePattern},
       1},
  };
  for (const auto& c : cases) {
    std::vector<int> intervals(kRegular, 200);
    intervals.insert(intervals.end(), c.intervals.begin(), c.intervals.end());
    intervals.insert(intervals.end(), kRegular, 200);
    SetIntervals(intervals);
    // The four regular intervals lead from cycle 1 to cycle 5, so the first interval of the case
    // ends at cycle 6.
    const int first = kRegular + 2;
    if (c.other_form != 0) CycleType[1][first] = kOtherFormCycle;

    Classify();

    EXPECT_EQ(RecordMeanRR, 200) << c.what;
    std::vector<int> codes(first - 1, kNone);
    codes.insert(codes.end(), c.codes.begin(), c.codes.end());
    codes.resize(Cikl[1], kNone);
    for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
      EXPECT_EQ(RRPatternCode[1][cycle], codes[cycle - 1]) << c.what << ", cycle " << cycle;
    }
    // An interval of 50 can't separate two heartbeats, so the cycles at both its ends are
    // excluded.
    const bool impossible = c.intervals[0] == 50;
    EXPECT_EQ(CycleType[1][first - 1] == kExcludedCycle, impossible) << c.what;
    EXPECT_EQ(CycleType[1][first] == kExcludedCycle, impossible) << c.what;
  }
}

TEST(ClassifyPassRhythm, CodesLongIntervalsAtTheEdgesOfTheRecord) {
  for (const int edge : {222, 223}) {
    SetIntervals({200, 200, 200, 200, edge});
    // Entry 0 is the interval before the first cycle; the same length stands before cycle 6, the
    // last one.
    RRInterval[1][0] = edge;
    Classify();
    EXPECT_EQ(RRPatternCode[1][1], edge == 223 ? kAfterLongIntervalPattern : 0);
    EXPECT_EQ(RRPatternCode[1][6], edge == 223 ? kAfterLongIntervalPattern : 0);
  }
}

// Of the expected values, 192 is the mean of 172, 190 and 214, and 204 that of 203 and 205. The
// intervals 185, 195, 190, 195 and 190 have the mean 191, to which 190 is closest. Four intervals
// of 200 among twelve are enough to prefer 200 to 100, three among eleven are not.
TEST(ClassifyPassRhythm, FindsTheTypicalInterval) {
  const struct {
    const char* what;
    std::vector<int> intervals;
    int typical;
    int behind_last = 0;  // interval between the last cycle and the end of the record
  } cases[] = {
      {"too few intervals: as it was", {240}, 200},
      {"the one behind the last cycle counts", {150, 190}, 190, 230},
      {"no two alike: those around the middle", {150, 172, 190, 214, 236, 250}, 192},
      {"a narrower band, as long as two stay in it", {140, 150, 165, 181, 182, 203, 205, 235, 250, 260}, 204},
      {"most agree", {180, 180, 180, 180, 180, 90, 90}, 180},
      {"the closest to the mean of those that agree", {185, 195, 190, 195, 190}, 190},
      {"a difference of exactly a tenth is agreement", {200, 200, 200, 220, 220}, 200},
      {"the regular beats are twice as far apart", {100, 100, 200, 100, 100, 200, 100, 100, 200, 100, 100, 200}, 200},
      {"too few of them", {100, 100, 200, 100, 100, 200, 100, 100, 200, 100, 100}, 100},
  };
  for (const auto& c : cases) {
    SetIntervals(c.intervals);
    RRInterval[1][Cikl[1]] = c.behind_last;
    Classify();
    EXPECT_EQ(RecordMeanRR, c.typical) << c.what;
  }
}

// The tolerated difference depends on the length: next to 200 a difference of 62 passes and 63
// does not, next to 110 the limit lies between 45 and 46.
TEST(ClassifyPassRhythm, NoticesIrregularIntervals) {
  const struct {
    std::vector<int> intervals;
    bool irregular;
  } cases[] = {
      {{200, 262}, false}, {{200, 263}, true}, {{262, 200}, false}, {{263, 200}, true},
      {{110, 155}, false}, {{110, 156}, true}, {{120, 168}, false},
  };
  for (const auto& c : cases) {
    SetIntervals(c.intervals);
    Classify();
    EXPECT_EQ(IrregularRRFlag, c.irregular) << c.intervals[0] << ", " << c.intervals[1];
  }
}

TEST(ClassifyPassRhythm, FindsTheLongestAndTheShortestInterval) {
  for (const int none : {0, -19}) {  // in noise an onset can lie before the previous one
    SetIntervals({200, 190, 210, 200, 200, none});
    const IntervalExtremes extremes = Classify();
    EXPECT_EQ(extremes.longest, 210);
    EXPECT_EQ(extremes.shortest, 190);
  }

  // Every second beat is an early one of another form.
  SetIntervals({120, 280, 120, 280});
  // 120 and 280 together make two regular intervals of 200, so neither may appear as an extreme.
  CycleType[1][2] = CycleType[1][4] = kOtherFormCycle;
  const IntervalExtremes extremes = Classify();
  EXPECT_EQ(extremes.longest, 200);
  EXPECT_EQ(extremes.shortest, 200);
}

// Three intervals of 180 are too few to replace the old mean of 200; four close ones give (3 * 180
// + 184) / 4 = 181.
TEST(ClassifyPassRhythm, FormsTheMeanOfIntervalsCloseToTheTypicalOne) {
  const struct {
    std::vector<int> intervals;
    int mean;
  } cases[] = {
      {{180, 180, 180}, 200},  // too few
      {{180, 180, 180, 184}, 181},
      {{180, 180, 180, 120, 212, 180, 180}, 180},  // without the early beat and its pause
  };
  for (const auto& c : cases) {
    SetIntervals(c.intervals);
    Classify();
    EXPECT_EQ(PassMeanRR[1], c.mean);
  }
}

TEST(ClassifyPassRhythm, CountsTheFirstYearOfLifeAsOne) {
  SetIntervals({200, 200});
  Classify();
  EXPECT_EQ(PatientAge, 1);
}

}  // namespace
}  // namespace ecg
