/*
 * Exercises the routines that empty the beat window, shift its positions when the signal moves on,
 * and pass its complexes along by one place. These routines work on global state, so the fixture
 * first clears the recorded data and sets a known lead count and portion length. A test then
 * writes marker values into the globals, makes one call and reads the same globals back. Failures
 * of the reset are reported through `ExitCode`, not through a return value.
 */
#include "monitoring/window/window_upkeep.h"

#include <gtest/gtest.h>

#include <vector>

#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/data_blocks.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

// GoogleTest builds a new fixture for each test, so the constructor undoes what an earlier test
// left in the globals. The portion length of 7500 is also the distance by which positions move in
// the rebasing test.
class WindowUpkeep : public testing::Test {
 protected:
  WindowUpkeep() {
    ResetRecordedData();
    LeadCount = 3;
    PortionLength = 7500;
  }
};

TEST_F(WindowUpkeep, ResetEmptiesTheWindowAndMarksTheRecording) {
  const WorkingDirectory directory(3);
  WorkDirectory = directory.Path();
  // The online mode set here lets the reset succeed although no signal was stored; with mode 0 an
  // empty recording is refused.
  OnlineMode = 2;
  SetBeatCount(70);
  CurrentComplex().Onset = 300;
  LeadWaveSlots[3].ResumePosition = 9000;
  DataBlockTable[2].first = 31;

  ResetBeatWindow();

  EXPECT_FALSE(IsPosition(CurrentComplex().Onset));
  EXPECT_EQ(LeadWaveSlots[3].ResumePosition, 60);
  EXPECT_EQ(BeatCount, 0);
  EXPECT_EQ(CurrentBeat, 1);
  EXPECT_EQ(DataBlockTable[2].first, 0);
  // The mark left in the recording is the last byte of the header file in the working directory,
  // so the directory must exist before the reset runs.
  EXPECT_EQ(directory.Read("hol.dta").back(), 1);
  EXPECT_EQ(ExitCode, 0);
}

TEST_F(WindowUpkeep, ResetRefusesAWholeRecordingWithoutSignal) {
  OnlineMode = 0;
  HolHeader.ProcessedFlag = 1;
  ResetBeatWindow();
  EXPECT_EQ(ExitCode, kRecordingTooShort);
  EXPECT_EQ(HolHeader.ProcessedFlag, 0);
}

TEST_F(WindowUpkeep, PositionsMoveWithTheSignal) {
  // Real positions drop by 7500, so 9000 becomes 1500 and 1 becomes -7499; a negative result is
  // still a position. Both 0 and `kNoPosition` mean unset and must not be shifted: window
  // positions then become `kNoPosition`, whereas a stimulus position becomes 0.
  const struct {
    int before, after, stimulus_after;
  } cases[] = {{9000, 1500, 1500}, {1, -7499, -7499}, {0, kNoPosition, 0}, {kNoPosition, kNoPosition, 0}};
  for (const auto& c : cases) {
    QrsComplex& complex = SecondPreviousComplex();
    WaveSlot& slot = LeadWaveSlots[3].Slots[kMaxWaveSlots];
    const std::vector<WindowPosition*> positions = {&complex.Onset,
                                                    &complex.ReferencePoint,
                                                    &complex.QrsEnd,
                                                    &complex.TEnd,
                                                    &NewComplex().WavePoints[3][kNotchPoint],
                                                    &slot.SlotWavePoints[kOnsetPoint]};
    for (WindowPosition* position : positions) *position = c.before;
    slot.SlotStimulusPosition = c.before;
    complex.AbsoluteOnset = c.before;

    RebaseWindowPositions();

    for (const WindowPosition* position : positions) EXPECT_EQ(*position, c.after) << c.before;
    EXPECT_EQ(slot.SlotStimulusPosition, c.stimulus_after) << c.before;
    // The absolute onset does not count from the start of the window, so it has to survive the
    // move unchanged.
    EXPECT_EQ(complex.AbsoluteOnset, c.before);
  }
}

TEST_F(WindowUpkeep, ComplexesMoveOnePlaceOn) {
  // With 5 and 1, places 1 to 4 take over the entry one place below, and place 5 keeps its own.
  // The TP slope and lead activity move only from place 3 on, hence 0, 1, 2, 2, 3, 5. Where the
  // newest place lies above the oldest, nothing moves.
  const struct {
    int oldest, newest;
    std::vector<int> complexes;  // which one stands at each place afterwards
    std::vector<int> tp_slopes;
  } cases[] = {
      {5, 1, {0, 0, 1, 2, 3, 5}, {0, 1, 2, 2, 3, 5}}, {2, 2, {0, 1, 1, 3, 4, 5}, {0, 1, 2, 3, 4, 5}},
      {5, 5, {0, 1, 2, 3, 4, 5}, {0, 1, 2, 3, 4, 5}}, {0, 0, {0, 1, 2, 3, 4, 5}, {0, 1, 2, 3, 4, 5}},
      {1, 5, {0, 1, 2, 3, 4, 5}, {0, 1, 2, 3, 4, 5}},
  };
  for (const auto& c : cases) {
    for (int k = 0; k <= 5; ++k) {
      // Every place gets its own number as a marker, so the number found afterwards tells which
      // place an entry came from.
      ComplexWindow[k].FormMatches[13].Similarity = k;
      ComplexWindow[k].TpSlope[1] = k;
      ComplexWindow[k].ComplexLeadActivityMax[1] = k;
    }

    ShiftComplexEntries(c.oldest, c.newest);

    for (int k = 0; k <= 5; ++k) {
      SCOPED_TRACE(testing::Message() << c.oldest << " to " << c.newest << ", place " << k);
      EXPECT_EQ(ComplexWindow[k].FormMatches[13].Similarity, c.complexes[k]);
      EXPECT_EQ(ComplexWindow[k].TpSlope[1], c.tp_slopes[k]);
      EXPECT_EQ(ComplexWindow[k].ComplexLeadActivityMax[1], c.tp_slopes[k]);
    }
  }
}

}  // namespace
}  // namespace ecg
