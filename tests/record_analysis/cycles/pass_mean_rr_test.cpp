/*
 * Checks which intervals RefinePassMeanRR averages. Each case fills one pass with intervals and
 * cycle types around an old mean of 200 and compares the new mean; where too few intervals are
 * left, the old one must stay.
 */
#include "record_analysis/cycles/pass_mean_rr.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

struct Case {
  const char* what;
  std::vector<int> intervals;  // behind cycle 1, 2, ...; the last one reaches to the end margin
  std::vector<int> types;      // of the cycles; missing ones are ordinary
  int mean;                    // before: 200
};

TEST(RefinePassMeanRR, TakesRegularIntervalsOnly) {
  // The old mean sets the limit for pauses: 300 is 1.5 times 200 and stays, giving (200 + 300 +
  // 220) / 3 = 240, while 301 drops out and leaves (200 + 210) / 2 = 205.
  const Case cases[] = {
      {"all intervals between cycles count", {190, 200, 216, 90}, {}, 202},
      {"an early beat and its pause are left out", {200, 140, 260, 210, 90}, {}, 205},
      {"a slightly early beat with a pause is left out", {200, 170, 240, 210, 90}, {}, 205},
      {"a short interval before a normal one is regular", {200, 150, 200, 90}, {}, 183},
      {"the last interval before an early beat is left out", {200, 210, 150, 200}, {}, 205},
      {"a long pause is left out", {200, 301, 210, 90}, {}, 205},
      {"a shorter pause stays", {200, 300, 220, 90}, {}, 240},
      {"an interval without length is left out", {190, 0, 194, 90}, {}, 192},
      {"excluded cycles have no intervals", {190, 220, 220, 194, 90}, {0, 0, 3}, 192},
      {"premature cycles serve when there is nothing else", {190, 194, 90}, {1, 1, 2}, 192},
      {"one interval is too few", {190, 90}, {}, 200},
  };
  for (const Case& c : cases) {
    ResetRecordedData();
    Cikl[1] = c.intervals.size();
    PassMeanRR[1] = 200;
    // The tables count cycles from 1, so element 0 is the interval between cycles 1 and 2.
    for (std::size_t i = 0; i < c.intervals.size(); ++i) RRInterval[1][i + 1] = c.intervals[i];
    for (std::size_t i = 0; i < c.types.size(); ++i) CycleType[1][i + 1] = c.types[i];

    RefinePassMeanRR(1);

    EXPECT_EQ(PassMeanRR[1], c.mean) << c.what;
  }
}

}  // namespace
}  // namespace ecg
