/*
 * Runs made-up signals through the smoothing and filtering of the trend leads and compares the
 * samples with values worked out by hand. The signals are a triangular complex with mains hum on
 * top, and a flat line with a single spike. Filtering is tried with and without a pacemaker,
 * because a spike may then be a stimulus.
 */
#include "record_passes/trends/trend_signal.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "recording/patient_info.h"
#include "recording/record_signal.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

void Record(const std::function<int(int position)>& signal) {
  ResetRecordedData();
  Recorder250Hz = 1;
  PacientInfo.LeadsCount = 1;
  SetupAnalysisConstants();
  for (int i = kFirstWindowPosition; i <= kLastWindowPosition; ++i) PortionSignalWindow[1][i] = signal(i);
}

int Hum(int i) {
  // One period is five samples, 50 Hz at 250 samples a second, and its values add up to 0, so a
  // mean over five samples cancels it.
  constexpr Table<int, 0, 4> kPeriod{0, 6, 4, -4, -6};
  return kPeriod[(i - kFirstWindowPosition) % 5];
}

int RWave(int i) { return std::max(0, 160 - 20 * std::abs(i - 1000)); }

TEST(TrendSignal, SmoothingRemovesHumAndBluntsTheComplex) {
  Record([](int i) { return RWave(i) + Hum(i); });
  SmoothSignalWindow();
  EXPECT_EQ(SmoothedSignalWindow[1][501], 0);
  // The mean of the five samples around the peak: (120 + 140 + 160 + 140 + 120) / 5 = 136.
  EXPECT_EQ(SmoothedSignalWindow[1][1000], 136);
}

TEST(TrendSignal, FilteringRemovesHumAndKeepsTheComplex) {
  for (const int paced : {0, 1}) {
    Record([](int i) { return RWave(i) + Hum(i); });
    PacemakerFlag = paced;
    FilterTrendLeads(PortionLength);
    for (int i = 1; i <= PortionLength; ++i) ASSERT_EQ(SmoothedSignalWindow[1][i], RWave(i)) << i << " " << paced;
  }
}

TEST(TrendSignal, ASpikeIsFlattenedUnlessItCanBeAStimulus) {
  for (const int paced : {0, 1}) {
    // What lies around a short record is none of its signal.
    Record([](int i) { return i < 1 || i > 800 ? -32000 : i == 400 ? 150 : 50; });
    PacemakerFlag = paced;
    FilterTrendLeads(800);
    // Without a pacemaker the spike shrinks to the mean of five samples, (150 + 4 * 50) / 5 = 70;
    // with one it keeps 75 of its 100 above the line.
    EXPECT_EQ(RecordSignal[1][400], paced != 0 ? 125 : 70);
    EXPECT_EQ(RecordSignal[1][1], 50);
    EXPECT_EQ(RecordSignal[1][800], 50);
  }
}

}  // namespace
}  // namespace ecg
