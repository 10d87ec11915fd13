/*
 * Checks that tiny waves at the edge of a QRS complex are removed and its points moved to match.
 * Each case writes a short signal and the nine points of one complex, calls PruneQrsEdgeWaves for
 * the onset or the end side, and compares the nine points afterwards, so a change to a point that
 * should stay is noticed too.
 */
#include "record_analysis/qrs/qrs_edge_waves.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg {
namespace {

struct Case {
  const char* what;
  QrsSide side;
  std::vector<int> signal;  // from sample 100 on
  int noise;
  // In the order of the point numbers: the first is the onset, the fifth the R peak and the last
  // the end, and 0 means that the complex has no such wave.
  std::vector<int> before;  // the points of the complex
  std::vector<int> after;
};

TEST(PruneQrsEdgeWaves, TakesOffWavesOfOneSample) {
  // A wave of one sample goes if it is 3 deep; one of 4 stays at noise 1 but goes at noise 2, and
  // two samples of 3 stay. Removing an outer wave moves the edge inwards, as from 100 to 101 or
  // from 107 to 106. A peak between two troughs only merges them: the deeper one remains, -6 at
  // 103 or -20 at 103, and the edge keeps its place.
  const Case cases[] = {
      {"a Q wave of one sample",
       QrsSide::kOnset,
       {0, -3, 0, 30, 60, 0},
       0,
       {100, 101, 0, 0, 104, 105, 0, 0, 105},
       {101, 101, 0, 0, 104, 105, 0, 0, 105}},
      {"a deeper one is real",
       QrsSide::kOnset,
       {0, -4, 0, 30, 60, 0},
       1,
       {100, 101, 0, 0, 104, 105, 0, 0, 105},
       {100, 101, 0, 0, 104, 105, 0, 0, 105}},
      {"unless the lead is noisy",
       QrsSide::kOnset,
       {0, -4, 0, 30, 60, 0},
       2,
       {100, 101, 0, 0, 104, 105, 0, 0, 105},
       {101, 101, 0, 0, 104, 105, 0, 0, 105}},
      {"a wider one is real",
       QrsSide::kOnset,
       {0, -3, -3, 30, 60, 0},
       0,
       {100, 102, 0, 0, 104, 105, 0, 0, 105},
       {100, 102, 0, 0, 104, 105, 0, 0, 105}},
      {"a peak before R",
       QrsSide::kOnset,
       {0, 3, 0, 20, 40, 60, 0},
       0,
       {100, 100, 101, 102, 105, 106, 0, 0, 106},
       {102, 102, 0, 0, 105, 106, 0, 0, 106}},
      {"a peak in the descent to the foot of R",
       QrsSide::kOnset,
       {20, -5, -3, -6, 30, 60, 0},
       0,
       {100, 101, 102, 103, 105, 106, 0, 0, 106},
       {100, 103, 0, 0, 105, 106, 0, 0, 106}},
      {"a trough at the end",
       QrsSide::kEnd,
       {0, 50, 0, -50, 0, 20, -3, 0},
       0,
       {100, 100, 0, 0, 101, 103, 105, 106, 107},
       {100, 100, 0, 0, 101, 103, 105, 0, 106}},
      {"a peak in S",
       QrsSide::kEnd,
       {0, 50, 0, -20, -17, -19, 0},
       0,
       {100, 100, 0, 0, 101, 103, 104, 105, 106},
       {100, 100, 0, 0, 101, 103, 0, 0, 106}},
  };
  for (const Case& c : cases) {
    ResetRecordedData();
    RecordLength = 2'500;
    AtrialActivityLevel[3] = c.noise;
    // Sample 100 is the first of the list, so a point of 104 means the fifth value.
    for (std::size_t i = 0; i < c.signal.size(); ++i) RecordSignal[3][100 + i] = c.signal[i];
    for (int point = 1; point <= 9; ++point) QrsPointTable[point][3][5] = c.before[point - 1];

    PruneQrsEdgeWaves(3, 5, c.side);

    std::vector<int> points;
    for (int point = 1; point <= 9; ++point) points.push_back(QrsPointTable[point][3][5]);
    EXPECT_EQ(points, c.after) << c.what;
  }
}

}  // namespace
}  // namespace ecg
