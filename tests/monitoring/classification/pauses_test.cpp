/*
 * Checks how ClassifyPause grades a long interval from its length, the beats before it and any
 * atrial wave hidden in it. StartPauses empties the window, and ComeTo makes a beat the current
 * one with clean leads and P waves. HideWave then places a wave relative to the P of the previous
 * beat. The verdict is read back from the arrays of the current beat. Most tests judge one
 * interval, while the last steps through several beats to follow a run of pauses.
 */
#include "monitoring/classification/pauses.h"

#include <gtest/gtest.h>

#include "monitoring/p_waves/hidden_atrial_wave.h"
#include "support/hand_filled_window.h"

namespace ecg {
namespace {

/// Makes a beat of a rhythm with a reference of 200 the one under analysis: clean leads, clear P waves.
void ComeTo(int beat, const std::vector<int>& intervals) {
  // The list is cut two intervals behind the beat, which makes that beat the current one. A list
  // shorter than beat + 2 would be read past its end.
  SetIntervals({intervals.begin(), intervals.begin() + beat + 2});
  CurrentComplex().LeadCodes.Fill(kCleanLead);
  PreviousComplex().LeadCodes.Fill(kCleanLead);
  BeatLeadPPositive[beat].Fill(15);
  BeatPAmplitudeSum[beat] = 30;
  BeatPQ[beat - 1] = BeatPQ[beat] = 40;
}

void StartPauses() {
  StartEmptyWindow(3);
  ReferenceRR = 200;
  WindowNumber = 5;
}

/// Beat 7 ends this interval.
void StartWithInterval(int rr, int previous_rr = 200) {
  StartPauses();
  ComeTo(7, {200, 200, 200, 200, 200, previous_rr, rr, 200, 200});
}

// The position counts from the P wave of the previous beat, its onset less its PQ, so 200 is one
// full reference cycle later. It uses the current beat and the PQ in force at the call, so both
// have to be set before.
void HideWave(int code, int behind_p) {
  HiddenAtrialWaveCode[CurrentBeat] = code;
  HiddenAtrialWavePosition[CurrentBeat] = BeatOnset[PreviousBeat] - BeatPQ[PreviousBeat] + behind_p;
}

/// Class, mark, subtype and kind.
using Verdict = std::vector<int>;
Verdict Classify() {
  ClassifyPause();
  return {BeatClasses[CurrentBeat], EctopyMarks[CurrentBeat], BeatSubtype[CurrentBeat], PauseKind[CurrentBeat]};
}

// The reference is 200 throughout, so 280 is 1.4 cycles and only late, while 360 is 1.8 cycles and
// a short pause. After an interval of 260 the same 360 is merely late, and after a ventricular
// beat at 130 it is normal. A premature wave 110 behind the P counts as a blocked beat, but at 160
// it is no longer early enough.
TEST(PauseClassification, GoesByLengthNeighboursAndAtrialWaves) {
  const struct {
    const char* name;
    int rr, previous_rr, previous_class, wave, wave_behind_p;
    Verdict verdict;
  } cases[] = {
      {"on time", 210, 200, 0, 0, 0, {kNormalBeat, 0, 0, 0}},
      {"late", 280, 200, 0, 0, 0, {kLateBeat, 0, 0, 0}},
      {"a short pause", 360, 200, 0, 0, 0, {kPauseBeat, 0, 0, 0}},
      {"the same in a swelling rhythm", 360, 260, 0, 0, 0, {kLateBeat, 0, 0, 0}},
      {"two cycles", 400, 200, 0, 0, 0, {kPauseBeat, 1, 0, kPauseWithoutAtrialWave}},
      {"over two seconds", 520, 200, 0, 0, 0, {kPauseBeat, 1, 1, kPauseWithoutAtrialWave}},
      {"over three seconds", 800, 200, 0, 0, 0, {kPauseBeat, 1, 2, kVeryLongPause}},
      {"compensation", 360, 130, kVentricularBeat, 0, 0, {kNormalBeat, 0, 0, 0}},
      {"far more than that", 520, 130, kVentricularBeat, 0, 0, {kPauseBeat, 1, 1, kPauseWithoutAtrialWave}},
      {"a P wave on time", 400, 200, 0, kHiddenHalfwayWave, 200, {kPauseBeat, 1, 0, kPauseWithAtrialWave}},
      {"an early P wave", 320, 200, 0, kHiddenPrematureWave, 110, {kPauseBeat, 1, 0, kPauseAfterBlockedBeat}},
      {"one that isn't early", 320, 200, 0, kHiddenPrematureWave, 160, {kLateBeat, 1, 0, kPauseWithAtrialWave}},
  };
  for (const auto& c : cases) {
    StartWithInterval(c.rr, c.previous_rr);
    BeatClasses[PreviousBeat] = c.previous_class;
    if (c.wave != 0) HideWave(c.wave, c.wave_behind_p);
    EXPECT_EQ(Classify(), c.verdict) << c.name;
  }
}

// The limit grows with the reference. After 200, a ventricular beat keeps its class at 490 but
// becomes a pause at 510. After 400 the same 510 is little more than a cycle, and the class stays.
TEST(PauseClassification, TellsAnEscapeBeatFromAnExtrasystole) {
  const struct {
    int reference, rr, beat_class;
  } cases[] = {{200, 490, kVentricularBeat}, {200, 510, kPauseBeat}, {400, 510, kVentricularBeat}};
  for (const auto& c : cases) {
    StartWithInterval(c.rr);
    ReferenceRR = c.reference;
    BeatClasses[CurrentBeat] = kVentricularBeat;
    EXPECT_EQ(Classify()[0], c.beat_class) << c.rr << " after " << c.reference;
  }
}

// Two of the three leads are noisy. An interval of 400 is then put down to an artefact, but one of
// 750, three seconds, is still reported as a pause, with no statement about atrial waves.
TEST(PauseClassification, DistrustsNoisyLeads) {
  for (const int rr : {400, 750}) {
    StartWithInterval(rr);
    CurrentComplex().ComplexNoiseMaxWide[1] = CurrentComplex().ComplexNoiseMaxWide[2] = 161;
    CurrentComplex().ComplexLargestDeflection.Fill(25);
    EXPECT_EQ(Classify(), rr == 400 ? (Verdict{kArtefactBeat, 0, 0, 0}) : (Verdict{kPauseBeat, 1, 1, 0}));
  }
}

// An interval of 1500 is six seconds. It's taken back in block 2, near the start, and in block
// 2100 of 2105, near the end. A block count of 0 leaves the end unknown, so block 2100 then keeps
// its pause.
TEST(PauseClassification, TakesBackVeryLongOnesOnlyAtKnownEndsOfTheRecording) {
  const struct {
    int block, block_count, beat_class;
  } cases[] = {{2, 0, kLateBeat}, {3, 0, kPauseBeat}, {2100, 0, kPauseBeat}, {2100, 2105, kLateBeat}};
  for (const auto& c : cases) {
    StartWithInterval(1500);
    WindowNumber = c.block;
    HolHeader.BlockCount = c.block_count;
    EXPECT_EQ(Classify()[0], c.beat_class) << c.block << " of " << c.block_count;
  }
}

// The wave isn't given but has to be found as a T wave of 60 where earlier beats have 40. With a
// PQ of 40, a peak at 70 lies 110 behind the previous P, early in a cycle of 400. A peak at 160
// lies 200 behind it, about half of 380.
TEST(PauseClassification, FindsAPWaveInTheTWaveBeforeThePause) {
  const struct {
    const char* name;
    int rr, t_peak, wave, kind;
  } cases[] = {
      {"a blocked extrasystole", 400, 70, kHiddenPrematureWave, kPauseAfterBlockedBeat},
      {"a block of every other beat", 380, 160, kHiddenHalfwayWave, kPauseWithAtrialWave},
  };
  for (const auto& c : cases) {
    StartWithInterval(c.rr);
    TrackedQt = 100;
    QrsComplex& previous = PreviousComplex();
    for (int lead = 1; lead <= LeadCount; ++lead) {
      for (int beat = 1; beat <= CurrentBeat; ++beat) {
        BeatStDeviation[beat][lead] = 0;
        BeatLeadOnsets[beat][lead] = BeatOnset[beat];
        BeatLeadLatePoints[beat][lead] = BeatOnset[beat] + 100;
        BeatLeadTComponents[beat][lead][kFirstTElement] = beat == PreviousBeat ? 60 : 40;
      }
      previous.SetA[lead][kFirstTElement] = 60;
      previous.WavePoints[lead][kOnsetPoint] = previous.Onset;
      previous.WavePoints[lead][kFirstTPoint] = previous.Onset + c.t_peak;
      previous.WavePoints[lead][kTEndPoint] = previous.Onset + c.t_peak + 30;
    }
    EXPECT_EQ(Classify()[3], c.kind) << c.name;
    EXPECT_EQ(HiddenAtrialWaveCode[CurrentBeat], c.wave) << c.name;
    const int wave_onset = BeatOnset[PreviousBeat] + c.t_peak - Dur40;
    EXPECT_EQ(HiddenAtrialWavePosition[CurrentBeat], wave_onset) << c.name;
    // The atrial interval runs from the hidden wave to the P of the current beat, not to its QRS.
    EXPECT_EQ(BeatAtrialInterval[CurrentBeat], BeatOnset[CurrentBeat] - BeatPQ[CurrentBeat] - wave_onset) << c.name;
  }
}

TEST(PauseClassification, IgnoresTheTWaveOfAnEarlierBeat) {
  StartWithInterval(400);
  BeatClasses[PreviousBeat] = kConductionBeat;  // its T wave isn't searched
  // This wave is already on record when the classification begins, and it alone decides the kind
  // of pause.
  HideWave(kHiddenRhythmWave, 200);
  HiddenWaveScore = 20;
  EXPECT_EQ(Classify()[3], kPauseWithAtrialWave);
}

TEST(PauseClassification, SeesThePqGrowBeforeADroppedBeat) {
  StartWithInterval(380);
  // The PQ grows by 15 from beat to beat, 45, 60 and 75, before the dropped beat. These lines
  // replace the 40 that ComeTo gave beat 6, and they precede HideWave, which measures from the PQ
  // of beat 6.
  BeatPQ[4] = 45;
  BeatPQ[5] = 60;
  BeatPQ[6] = 75;
  BeatPAmplitudeSum[5] = BeatPAmplitudeSum[6] = 30;
  HideWave(kHiddenHalfwayWave, 200);
  EXPECT_EQ(Classify()[0], kPauseBeat);
  EXPECT_EQ(AvBlockMarks[CurrentBeat], 1);
}

TEST(PauseRuns, FollowABlockFromItsThirdPauseToItsEnd) {
  // Beats 6 to 9 are conducted 2:1.
  const std::vector<int> intervals = {200, 200, 200, 200, 200, 400, 400, 400, 400, 190, 190, 190};
  // Called once for all beats, since the run is built up in state that has to last from one call
  // to the next.
  StartPauses();
  for (int beat = 6; beat <= 9; ++beat) {
    ComeTo(beat, intervals);
    HideWave(kHiddenHalfwayWave, 200);
    BeatAtrialInterval[beat] = 200;
    ClassifyPause();
    // Two pauses don't make a run yet. The third, at beat 8, opens it and dates it back to beat 6.
    EXPECT_EQ(PauseRunStart, beat >= 8 ? 6 : 0) << beat;
  }
  EXPECT_EQ(LongPauseCount, 4);
  EXPECT_EQ(PeriodicPauseMeanRR, 400);
  EXPECT_EQ(PeriodicPauseMarks[7], 0);
  EXPECT_EQ(PeriodicPauseMarks[9], 1);
  // Half of the mean interval of 400, as two atrial waves fall to each conducted beat.
  EXPECT_EQ(ExtraPMeanInterval, 200);

  ComeTo(10, intervals);
  ClassifyPause();
  EXPECT_EQ(PauseRunStart, 0);
  // The kind of the run is noted at its first beat and its end at beat 10, the first one on time.
  // The reference then follows the new interval of 190.
  EXPECT_EQ(PauseRunMarks[6], kPauseWithAtrialWave);
  EXPECT_EQ(PauseRunMarks[10], 9);
  EXPECT_EQ(ReferenceRR, 190);
}

}  // namespace
}  // namespace ecg
