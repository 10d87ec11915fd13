#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "record_passes/reports/conclusion_record.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"
#include "support/hand_filled_beats.h"
#include "support/working_directory.h"

namespace ecg::conclusion_test {

using Numbers = std::vector<int>;
using Lines = std::vector<std::string>;

/// At this interval beat n lies at second n, so a step has five beats and a block thirty.
inline constexpr HandBeat kEverySecond{.rr = 250};

/// A recording of three leads that began at noon, with a working directory.
class ConclusionFixture : public testing::Test {
 protected:
  ConclusionFixture() { StartAnew(); }

  void StartAnew() const {
    StartEmptyBeatTables(3);
    WorkDirectory = directory_.Path();
    HolHeader.StartHour = 12;
    MonitoringResult.AverageQrsStTolerance = 12;
  }

  /// Lets the next pass begin with the block behind the beats so far.
  static void BeginNextPart() {
    PassStartBlock = PassEndBlock + 1;
    PassStartBeat = BeatCount + 1;
  }

  /// Gives beats an ST level in the first lead, with a weight of 24.
  static void SetSt(int first, int last, int level) {
    for (int beat = first; beat <= last; ++beat) {
      BeatStDeviation[beat][1] = level;
      BeatStAverage[beat][1] = level;
      BeatStSlope[beat][1] = 0;
    }
  }

  static Lines LinesSoFar() { return {ConclusionLines.begin(), ConclusionLines.begin() + ConclusionRecord.LineCount}; }

  const WorkingDirectory directory_;
};

}  // namespace ecg::conclusion_test
