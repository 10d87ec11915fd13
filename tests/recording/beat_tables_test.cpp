/*
 * Checks what the beat tables hold after a reset and after one beat is cleared. Several tables
 * mean "no value" by something other than 0, such as -1, -200 or 255, so clearing has to restore
 * those values and not just zeros.
 */
#include "recording/beat_tables.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(BeatTables, AnUntouchedBeatReadsAsReset) {
  ResetRecordedData();
  // The first and the last valid beat; the indices just outside them, 0 and MaxBeats + 1, must
  // throw.
  for (const int beat : {1, MaxBeats}) {
    EXPECT_EQ(BeatClasses[beat], kNormalBeat);
    EXPECT_EQ(RhythmMarks[beat], kNoRhythmMark);
    EXPECT_EQ(BeatConductionCodes[beat], -1);
    EXPECT_EQ(PauseRunMarks[beat], -1);
    EXPECT_EQ(BeatQtSpread[beat], -200);
    EXPECT_EQ(BeatRepolarizationChange[beat], -200);
    EXPECT_EQ(BeatStDeviation[beat][12], kNoStValue);
    EXPECT_EQ(BeatNegativeTExcess[beat][12], 255);
    EXPECT_EQ(BeatLeadPPositive[beat][12], -1);
  }
  EXPECT_THROW(BeatRR[0] = 1, RangeError);
  EXPECT_THROW(BeatRR[MaxBeats + 1] = 1, RangeError);
}

TEST(BeatTables, ClearingOneBeatLeavesItsNeighbours) {
  ResetRecordedData();
  for (int beat = 6; beat <= 8; ++beat) {
    BeatRR[beat] = 200;
    RhythmMarks[beat] = kSinusRhythm;
    BeatStDeviation[beat].Fill(12);
    BeatLeadPNegative[beat].Fill(3);
    BeatLeadTComponents[beat].Fill(40);
  }

  // The two calls together cover the beat's own values and its waves in the leads.
  ClearBeatData(7);
  ClearBeatWaveData(7);

  EXPECT_EQ(BeatRR[7], 0);
  EXPECT_EQ(RhythmMarks[7], kNoRhythmMark);
  EXPECT_EQ(BeatStDeviation[7][1], kNoStValue);
  EXPECT_EQ(BeatLeadPNegative[7][12], -1);
  EXPECT_EQ(BeatLeadTComponents[7][3][9], 0);
  // The neighbours are read at the edges of their rows, where clearing too much would show first.
  for (const int beat : {6, 8}) {
    EXPECT_EQ(BeatRR[beat], 200);
    EXPECT_EQ(BeatStDeviation[beat][12], 12);
    EXPECT_EQ(BeatLeadTComponents[beat][1][8], 40);
  }
}

}  // namespace
}  // namespace ecg
