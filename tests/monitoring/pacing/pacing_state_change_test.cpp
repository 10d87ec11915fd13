/*
 * Checks how DetectRhythmChange decides, from three successive beats, whether a pacing state
 * begins, goes on or ends. StartRhythm fills the global beat tables and the complex window with a
 * steady rhythm, the tests adjust some of these globals, and after the call they read the outcome
 * from globals as well. Nothing is passed to the function or returned by it, so each case has to
 * begin with StartRhythm and make its own changes afterwards.
 */
#include "monitoring/pacing/pacing_state_change.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "monitoring/beat_numbers.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/beat_tables.h"
#include "recording/patient_info.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

struct Beat {
  int beat_class = kNormalBeat;
  int subtype = 0;
  int atrial_spike = 0;
  int ventricular_spike = 0;
};
using ThreeBeats = std::array<Beat, 3>;
// With ten beats counted, this is the beat of kSecondPreviousComplex. A change that shows at the
// third beat is marked back here, where the new rhythm began.
constexpr int kFirstOfThree = 7;

/// Beats 7 to 9, one second apart, are complexes 4 to 2.
void StartRhythm(int state, const ThreeBeats& beats = {}) {
  ResetRecordedData();
  Recorder250Hz = 1;
  PacientInfo.LeadsCount = 12;
  SetupAnalysisConstants();
  SetBeatCount(10);
  AtrialState = state;
  // Ventricular and dual pacing start on the changed form, the other states on the main one. Tests
  // that expect a switch of the form rely on this start.
  CurrentForm = state >= kVentricularPacing ? kChangedForm : kMainForm;
  BothMainForms = 1;
  for (int beat = 1; beat <= 10; ++beat) BeatRR[beat] = 250;
  int complex = kSecondPreviousComplex;
  for (const Beat& beat : beats) {
    BeatClasses[BeatOfComplex(complex)] = beat.beat_class;
    BeatSubtype[BeatOfComplex(complex)] = beat.subtype;
    ComplexWindow[complex].PCandidateDistance[kAtrialSpike] = beat.atrial_spike;
    ComplexWindow[complex].PCandidateDistance[kVentricularSpike] = beat.ventricular_spike;
    // The step to the next complex stands in the last statement because the lines above still need
    // the old index. Beats run forward in time while the complex numbers fall.
    ComplexWindow[complex--].RR = 250;
  }
}

TEST(PacingStateChange, ThreeBeatsWithSteadyStimuliConfirmAPacingState) {
  constexpr Beat kSure{kPacedBeat, 2};
  constexpr Beat kWeak{kUnconfirmedPacedBeat, 2};
  // One unconfirmed beat is tolerated, two are not. Atrial distances of 40 and 58 both lie 9 from
  // the last beat's 49 and pass, while 39 lies 10 away and fails. Ventricular distances of 2, 3
  // and 20 do no harm to state 2 but prevent state 3, which in turn accepts a last beat without an
  // atrial stimulus.
  const struct {
    ThreeBeats beats;
    int state;
  } cases[]{
      {{kSure, kSure, kWeak}, 2},
      {{kSure, kWeak, kWeak}, 0},
      {{Beat{}, kSure, kSure}, 0},
      {{{{kPacedBeat, 1, 40}, {kEarlyPacedBeat, 1, 58}, {kPseudofusionBeat, 3, 49}}}, 1},
      {{{{kPacedBeat, 1, 39}, {kPacedBeat, 1, 49}, {kPacedBeat, 1, 49}}}, 0},
      {{{{kPacedBeat, 2, 0, 2}, {kPacedBeat, 2, 0, 3}, {kPacedBeat, 2, 0, 20}}}, 2},
      {{{{kPacedBeat, 3, 40, 2}, {kPacedBeat, 3, 40, 3}, {kPacedBeat, 3, 40, 20}}}, 0},
      {{{{kPacedBeat, 3, 40, 2}, {kPacedBeat, 3, 40, 3}, {kPacedBeat, 3, 0, 2}}}, 3},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    StartRhythm(kNoPacing, test.beats);
    DetectRhythmChange();
    // The flag rises even in the cases whose state stays 0, so it does not tell that pacing was
    // confirmed.
    EXPECT_EQ(AtrialChangeFlag, 1);
    EXPECT_EQ(AtrialState, test.state);
    EXPECT_EQ(PacingStateMarks[kFirstOfThree], test.state);
    EXPECT_EQ(RhythmMarks[kFirstOfThree], test.state > 0 ? kPacedRhythm : kNoRhythmMark);
    EXPECT_EQ(CurrentForm, test.state > 1 ? kChangedForm : kMainForm);
  }
}

TEST(PacingStateChange, APseudofusionBeatContinuesAtrialPacing) {
  StartRhythm(kAtrialPacing, {{{}, {}, {kPseudofusionBeat, kDualPacing}}});
  AtrialChangeFlag = 1;
  DetectRhythmChange();
  EXPECT_EQ(AtrialChangeFlag, 0);
  EXPECT_EQ(AtrialState, kAtrialPacing);
}

TEST(PacingStateChange, AProposalFailsOnEarlyBeatsOrAnUnchangedOrUnsteadyQrs) {
  // Plain function pointers can hold these lambdas because they capture nothing and change only
  // globals. Each one breaks a single condition. It has to run after StartRhythm, which would
  // overwrite the beat count, the intervals and BothMainForms.
  void (*const vetoes[])(){
      [] { SetBeatCount(4); },
      [] { PreviousComplex().RR = Dur400 - 1; },
      [] { CurrentComplex().FormMatches[kChangedForm].Similarity = 1; },
      [] { BothMainForms = 0; },
      [] { BeatClasses[kFirstOfThree] = kPacedBeat; },
  };
  for (const auto& veto : vetoes) {
    SCOPED_TRACE(&veto - vetoes);
    StartRhythm(kVentricularPacing);
    CandidateAtrialState = kVentricularPacing;
    veto();
    DetectRhythmChange();
    EXPECT_EQ(CandidateAtrialState, kNoPacing);
    EXPECT_EQ(AtrialState, kVentricularPacing);
  }
}

TEST(PacingStateChange, ASwitchOfTheMainFormTurnsTheMatchesRound) {
  for (const int state : {kNoPacing, kAtrialPacing}) {
    const Beat beat{state == kNoPacing ? kNormalBeat : kPacedBeat, state};
    StartRhythm(kDualPacing, {beat, beat, beat});
    FormTable[kMainForm].Measures[kQtMeasure] = 95;
    int complex = 0;
    for (const int status : {1, 3, -1, -2, -3}) ComplexWindow[complex++].MatchStatus = status;
    DetectRhythmChange();

    std::vector<int> statuses;
    for (complex = 0; complex <= 4; ++complex) statuses.push_back(ComplexWindow[complex].MatchStatus);
    // Statuses 1 and -1 change places, and so do 3 and -2. The last entry belongs to the first of
    // the three beats: its -3 stays when pacing ends but becomes 1 under atrial pacing.
    EXPECT_EQ(statuses, (std::vector{-1, -2, 1, 3, state == kNoPacing ? -3 : 1}));
    EXPECT_EQ(CurrentForm, kMainForm);
    EXPECT_EQ(TrackedQt, 95);
  }
}

TEST(PacingStateChange, SlowWideBeatsBecomeTheOwnRhythmHoweverLongTheirIntervals) {
  constexpr Beat kWide{kVentricularBeat};
  StartRhythm(kVentricularPacing, {kWide, kWide, kWide});
  BothMainForms = 0;
  CurrentComplex().SameAsPrevious = PreviousComplex().SameAsPrevious = 1;
  CurrentComplex().MatchStatus = kFurtherFormMatch;
  CurrentComplex().BestForm = 4;
  CurrentComplex().AbsoluteOnset = 50'000;
  FormTable[4].ComplexCount = 3;
  // The intervals are 12,007, 12,008 and 12,009. Their sum of 36,024 exceeds a signed 16-bit
  // integer, so the mean of 12,008 needs a wider type.
  for (int beat = 7; beat <= 9; ++beat) BeatRR[beat] = 12'000 + beat;
  DetectRhythmChange();

  for (int beat = 7; beat <= 9; ++beat) EXPECT_EQ(BeatClasses[beat], kNormalBeat);
  EXPECT_EQ(FormTable[4].ComplexCount, 0);
  EXPECT_EQ(BothMainForms, 1);
  EXPECT_EQ(ReferenceRR, 12'008);
  EXPECT_EQ(MeanRR, 12'008);
  EXPECT_EQ(ReferenceRRPosition, 50'000);
}

TEST(PacingStateChange, TheReturningRhythmIsNamedByItsAtrialWaves) {
  struct Atria {
    int type = 0;
    int p_wave = 0;
    int other_waves = 0;
    int rr = 250;
    int noise = 0;
  };
  // P sums of 31 on two beats name a sinus rhythm even if just one beat has the type, but 31 and
  // 30 do not. Two beats marked as having no P wave give an AV rhythm, unless one has a noise of
  // 321. Other atrial waves need an uneven interval to count as fibrillation: 320 beside 250 wins
  // against two sinus P waves, while 150 loses to a single one.
  const struct {
    Atria beats[3];
    int rhythm;
  } cases[]{
      {{}, kUndeterminedRhythm},
      {{{kSinusP, 31}, {0, 31}}, kSinusRhythm},
      {{{kSinusP, 31}, {kSinusP, 30}}, kUndeterminedRhythm},
      {{{kLowAtrialP, 60}, {kLowAtrialP, 60}}, kAtrialRhythm},
      {{{kLowAtrialP, 60}, {kOtherAtrialP}}, kDoubtfulAtrialRhythm},
      {{{kNoPWave}, {kNoPWave}}, kAvRhythm},
      {{{kNoPWave}, {kNoPWave, 0, 0, 250, 321}}, kUndeterminedRhythm},
      {{{0, 0, 25}, {0, 0, 25}}, kUndeterminedRhythm},
      {{{0, 0, 25, 320}, {kSinusP, 60}, {kSinusP, 60}}, kFibrillationRhythm},
      {{{}, {0, 0, 25, 150}}, kFibrillationRhythm},
      {{{kSinusP, 60}, {0, 0, 25, 150}}, kUndeterminedRhythm},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    StartRhythm(kAtrialPacing);
    int beat = kFirstOfThree;
    for (const Atria& atria : test.beats) {
      PWaveTypes[beat] = atria.type;
      BeatPAmplitudeSum[beat] = atria.p_wave;
      BeatAtrialWaveSum[beat] = atria.other_waves;
      BeatRR[beat] = atria.rr;
      BeatNoiseTotal[beat++] = atria.noise;
    }
    DetectRhythmChange();
    EXPECT_EQ(RhythmMarks[kFirstOfThree], test.rhythm);
  }
}

}  // namespace
}  // namespace ecg
