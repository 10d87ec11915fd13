/*
 * Checks that the signal around a pacing stimulus is replaced by a straight line in both leads and
 * that nothing else is touched. The fixture fills the leads with parabolas, the tests enter
 * stimulus positions and widths, and ExpectLine compares sample by sample after BlankSpikes.
 */
#include "record_analysis/r_peaks/spike_blanking.h"

#include <gtest/gtest.h>

#include <array>

#include "recording/lead_list.h"
#include "recording/record_signal.h"
#include "recording/rest_ecg.h"

namespace ecg {
namespace {

constexpr int kLength = 100;

/// Two leads that are curved everywhere, so that every sample on a straight line shows.
class BlankSpikesTest : public testing::Test {
 protected:
  void SetUp() override {
    ResetRecordedData();
    RecordLength = kLength;
    LeadCount = 2;
    LeadList[1] = 2;
    LeadList[2] = 7;
    // The curve runs 20 samples past the record, so that writing behind its end would show.
    for (int i = 1; i <= kLength + 20; ++i) {
      RecordSignal[2][i] = i * i;
      RecordSignal[7][i] = -i * i;
    }
  }

  /// Expects a line between samples `from` and `to`, and the curve everywhere else.
  static void ExpectLine(int from, int to, const char* what) {
    for (int i = 1; i <= kLength + 20; ++i) {
      // The chord of a parabola has the whole-number slope `from` + `to`, so no rounding is
      // involved: between 36 and 43, sample 37 is 1296 + 79 = 1375 instead of 1369. With both ends
      // 0 no sample meets the condition and the plain curve is expected.
      const int expected = i > from && i < to ? from * from + (i - from) * (from + to) : i * i;
      ASSERT_EQ(RecordSignal[2][i], expected) << what << ", sample " << i;
      ASSERT_EQ(RecordSignal[7][i], -expected) << what << ", sample " << i;
    }
  }
};

TEST_F(BlankSpikesTest, DrawsALineAcrossEachStimulus) {
  // The line runs from 4 samples before the stimulus to 3 behind it plus the largest width, cut to
  // the record: position 99 with width 5 would end at 107 and stops at 100.
  const struct {
    const char* what;
    int position;
    std::array<int, 3> widths;
    int from;
    int to;
  } cases[] = {
      {"without a width", 40, {-1, 0, 0}, 36, 43},        {"the widest lead counts", 40, {2, 7, 3}, 36, 50},
      {"at the start of the record", 2, {0, 0, 0}, 1, 5}, {"at its end", 99, {0, 0, 5}, 95, 100},
      {"behind its end", 101, {0, 0, 0}, 0, 0},           {"far outside", 2'000'000'000, {0, 0, 0}, 0, 0},
  };
  for (const auto& c : cases) {
    // The leads still hold the line of the previous case and must be drawn anew.
    SetUp();
    RestStimulusPositions[1] = c.position;
    for (int lead = 1; lead <= kStimulusLeads; ++lead) RestStimulusLeadValues[1][lead] = c.widths[lead - 1];
    BlankSpikes();
    ExpectLine(c.from, c.to, c.what);
  }
}

TEST_F(BlankSpikesTest, ReadsTheListUpToItsFirstEmptyEntry) {
  // A position behind the record is passed over without ending the list, whereas the empty third
  // entry ends it before 70 is reached.
  RestStimulusPositions[1] = 101;
  RestStimulusPositions[2] = 40;
  RestStimulusPositions[4] = 70;
  BlankSpikes();
  ExpectLine(36, 43, "only the second entry");

  // Without an empty entry the search has to stop at the end of the table.
  RestStimulusPositions.Fill(40);
  EXPECT_NO_THROW(BlankSpikes());
}

}  // namespace
}  // namespace ecg
