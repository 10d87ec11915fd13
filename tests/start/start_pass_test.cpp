#include "start/start_pass.h"

#include <gtest/gtest.h>

#include "record_analysis/cycle_tables.h"
#include "recording/processing_options.h"
#include "support/synthetic_ecg.h"

namespace ecg {
namespace {

TEST(StartPass, NeedsAnEcgWithAHeartRate) {
  ResetRecordedData();
  UseAsRecord({.beats = RegularBeats(10, 1.0)});
  Nac_hol(0, 0, 0);
  EXPECT_EQ(AbortFlag, 0);
  EXPECT_EQ(RecordHeartRate, 60);

  ResetRecordedData();
  UseAsRecord({.beats = {}});
  Nac_hol(0, 0, 0);
  EXPECT_EQ(AbortFlag, 1);
}

TEST(StartPass, RefusesAnUnknownRun) {
  ResetRecordedData();
  UseAsRecord({.beats = RegularBeats(10, 1.0)});
  Nac_hol(2, 0, 0);
  EXPECT_EQ(AbortFlag, 1);
  EXPECT_EQ(RecordHeartRate, 0);
}

}  // namespace
}  // namespace ecg
