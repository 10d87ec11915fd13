/*
 * Checks how a block of beats gets its irregularity grade. AddBeats writes beats into the global
 * tables; AnalyzeBlockIrregularity weighs their intervals and atrial waves and leaves the result
 * in BlockIrregularityGrade. Tests of whole blocks come first, and further down the rules are
 * called by themselves: GradeBlock with given findings, the scoring of single beats, and
 * FindRRWaves. The tables and the verdict on the intervals outlast a case, so StartRecording has
 * to come before its beats.
 */
#include "monitoring/fibrillation/block_irregularity.h"

#include <gtest/gtest.h>

#include <vector>

#include "monitoring/beat_numbers.h"
#include "monitoring/data_blocks.h"
#include "monitoring/fibrillation/atrial_evidence.h"
#include "monitoring/fibrillation/block_grade.h"
#include "monitoring/fibrillation/rr_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/patient_info.h"
#include "recording/recorder_constants.h"

namespace ecg::fibrillation {
namespace {

const std::vector<int> kSteady{200, 202, 199};
const std::vector<int> kChaotic{150, 230, 170, 260, 195, 140, 245, 210, 155, 280, 165};
// Rises and falls once in six beats, while the zigzag below turns at each beat. Both vary widely,
// but this one in slow waves.
const std::vector<int> kBreathing{170, 210, 255, 300, 250, 205};
const std::vector<int> kZigzag{150, 260, 170, 230};

struct Atria {
  int p_type, p_amplitude, wave_amplitude, train = 0;
};
constexpr Atria kClearP{kSinusP, 60, 0};
constexpr Atria kFibrillating{kNoPWave, 0, 40};

void StartRecording() {
  ResetRecordedData();
  Recorder250Hz = 1;
  PacientInfo.LeadsCount = kMaxLeads;
  SetupAnalysisConstants();
}

/// Counts beats whose intervals repeat a pattern into a block.
void AddBeats(int block, int count, const std::vector<int>& intervals, Atria atria) {
  for (int i = 0; i < count; ++i) {
    const int beat = ++BeatCount;
    // The pattern starts anew with each call, while beat numbers and onsets go on from the beats
    // already there.
    BeatRR[beat] = intervals[static_cast<std::size_t>(i) % intervals.size()];
    BeatOnset[beat] = BeatRR[beat] + (beat > 1 ? int{BeatOnset[beat - 1]} : 0);
    PWaveTypes[beat] = atria.p_type;
    BeatPAmplitudeSum[beat] = atria.p_amplitude;
    BeatAtrialWaveSum[beat] = atria.wave_amplitude;
    BeatAtrialTrain[beat] = atria.train;
    if (DataBlockTable[block].first == 0) DataBlockTable[block].first = beat;
    DataBlockTable[block].last = beat;
  }
}

int Grade(int block) {
  AnalyzeBlockIrregularity(block);
  return BlockIrregularityGrade;
}

TEST(BlockIrregularity, FibrillationNeedsIntervalsAndAtria) {
  // Chaotic intervals mean fibrillation when the atria agree; clear P waves leave the block
  // undecided. Ten beats are enough for a grade, nine aren't.
  const struct {
    const std::vector<int>& intervals;
    Atria atria;
    int beats, grade;
  } cases[]{{kSteady, kClearP, 36, kRegularBlock},
            {kSteady, kFibrillating, 36, kRegularBlock},
            {kChaotic, kClearP, 36, kUndecidedBlock},
            {kChaotic, kFibrillating, 36, kFibrillationBlock},
            {kChaotic, kFibrillating, 10, kFibrillationBlock},
            {kChaotic, kFibrillating, 9, 0}};
  for (const auto& c : cases) {
    StartRecording();
    AddBeats(1, c.beats, c.intervals, c.atria);
    // Lies behind the last counted beat and mustn't be read as an interval of the block.
    BeatRR[BeatCount + 1] = 200;  // left by a withdrawn beat
    EXPECT_EQ(Grade(1), c.grade) << c.beats;
    EXPECT_EQ(BlockIrregularityGrades[1], c.grade);
    EXPECT_EQ(BlockGradeCounts[c.grade], 1);
    for (const int empty_block : {0, 2, 2881}) EXPECT_EQ(Grade(empty_block), c.grade);
  }
}

TEST(BlockIrregularity, ExtrasystolesExplainTheirIntervals) {
  for (const int beat_class : {kVentricularBeat, kSupraventricularBeat}) {
    StartRecording();
    AddBeats(1, 40, {200, 200, 130, 270, 200}, kFibrillating);
    EXPECT_EQ(Grade(1), kFibrillationBlock);
    // Beats 3, 8, 13 and so on come at 130, with a pause of 270 behind them; together that is two
    // intervals of 200. Once they are marked as extrasystoles, the same block is regular.
    for (int beat = 3; beat <= 40; beat += 5) BeatClasses[beat] = beat_class;
    EXPECT_EQ(Grade(1), kRegularBlock);
  }
}

TEST(BlockIrregularity, SixChangesInOneDirectionAreATrend) {
  for (const int changes : {5, 6}) {
    StartRecording();
    AddBeats(1, 5, {300}, kClearP);
    // Goes down from 300 in steps of 25. With six steps, beats 6 to 11 shorten to 150, and beat
    // 12, the first that no longer changes, ends the trend. Five steps leave TrendRunEnd at 0.
    for (int step = 1; step <= changes; ++step) AddBeats(1, 1, {300 - 25 * step}, kClearP);
    AddBeats(1, 5, {300 - 25 * changes}, kClearP);
    Grade(1);
    EXPECT_EQ(TrendRunEnd, changes == 6 ? 12 : 0);
  }
}

TEST(BlockIrregularity, NoIntervalStandsOutAgainstABeatToCome) {
  StartRecording();
  AddBeats(1, 20, {200}, kClearP);
  AddBeats(1, 1, {231}, kClearP);
  AddBeats(1, 20, {200}, kClearP);
  AddBeats(1, 2, {260}, kClearP);
  // Takes the P amplitudes away, so that they can't be the reason for the regular grade.
  for (int beat = 1; beat <= BeatCount; ++beat) BeatPAmplitudeSum[beat] = 0;
  EXPECT_EQ(Grade(1), kRegularBlock);
}

TEST(BlockIrregularity, PreExcitationHidesFibrillationUntilItsEndIsMarked) {
  StartRecording();
  for (const int block : {1, 2, 3}) AddBeats(block, 36, kChaotic, kFibrillating);
  // The blocks hold beats 1 to 36, 37 to 72 and 73 to 108, with the same intervals and waves. The
  // mark in beat 10 still holds in block 2; the one in beat 71, though set late, is found when
  // block 3 is graded.
  BeatConductionCodes[10] = kPreExcitation;
  EXPECT_EQ(Grade(1), kRegularBlock);
  EXPECT_EQ(Grade(2), kRegularBlock);
  BeatConductionCodes[71] = kNormalConduction;  // marked after its block was graded
  EXPECT_EQ(Grade(3), kFibrillationBlock);
}

TEST(BlockIrregularity, RegularWavesOfTheIntervalsLowerTheGrade) {
  for (const bool breathing : {false, true}) {
    StartRecording();
    // P waves in 11 beats, waves in 7 and nothing in the others. Block 2 holds no beats.
    AddBeats(1, 10, kSteady, {});
    AddBeats(3, 48, breathing ? kBreathing : kZigzag, {});
    int voters = 0;
    // Both patterns have enough long intervals for the full 18 beats, so they get the same number
    // of P waves and other waves and differ in their intervals.
    for (int beat = 12; beat < BeatCount; ++beat) {
      if (BeatRR[beat] <= Dur750) continue;
      if (++voters <= 18) (voters <= 11 ? BeatPAmplitudeSum : BeatAtrialWaveSum)[beat] = 5;
    }
    AtrialTrainBeatCount = 10;
    EXPECT_EQ(BlockHasPeriodicWaves(4), false);
    EXPECT_EQ(BlockHasPeriodicWaves(3), breathing);
    EXPECT_EQ(Grade(3), breathing ? kIrregularBlock : kFibrillationBlock);
  }
}

TEST(BlockGrade, RulesByFindings) {
  // Of 100 beats, at intervals of 200 samples.
  const struct {
    // Some rows stand on either side of a limit: with many large changes, 36 irregular points are
    // fibrillation and 35 undecided; without any, 7 beats in trains are fibrillation and 6
    // regular. An estimate of 1 turns the undecided 81 points into an irregular block.
    int large_changes, mean_change, irregular, regular, trains, estimate, grade;
  } cases[]{{51, 30, 36, 50, 0, 0, kFibrillationBlock}, {51, 30, 35, 50, 0, 0, kUndecidedBlock},
            {51, 30, 3, 24, 0, 0, kIrregularBlock},     {0, 0, 14, 10, 7, 0, kFibrillationBlock},
            {0, 0, 14, 10, 6, 0, kRegularBlock},        {24, 16, 11, 50, 0, 0, kRegularBlock},
            {34, 22, 0, 300, 0, 0, kRegularBlock},      {20, 10, 81, 0, 0, 0, kUndecidedBlock},
            {20, 10, 81, 0, 0, 1, kIrregularBlock},     {51, 30, 35, 50, 0, 21, kIrregularBlock}};
  for (const auto& c : cases) {
    StartRecording();
    BeatCount = 100;
    AtrialTrainBeatCount = c.trains;
    RecordAfBlockEstimate = c.estimate;
    const BlockFindings findings{
        {100, c.irregular, c.regular, 0}, 20'000, 100, 100 * c.mean_change, c.large_changes, 0};
    EXPECT_EQ(GradeBlock(findings, 100), c.grade) << c.large_changes << " " << c.irregular;
    EXPECT_EQ(GradeBlock(findings, 500), 0);
  }
}

TEST(AtrialVotes, PointsByIntervalAndWaves) {
  constexpr Atria kNothing{kNoPWave, 0, 0};
  // Long intervals give a beat more weight: the same waves score 7, 6 and 5 at 376, 375 and 300,
  // but 1 at 180. At 180 a clear P wave scores as regular under a steady verdict and not without
  // it, and clear P waves in the neighbours can cancel an irregular point.
  const struct {
    int rr;
    Atria atria, neighbours;
    int verdict, irregular, regular;
  } cases[]{{376, {kSinusP, 10, 31, 3}, kNothing, 0, 7, 0},
            {375, {kSinusP, 10, 31, 3}, kNothing, 0, 6, 0},
            {300, {kSinusP, 10, 31, 3}, kNothing, 0, 5, 0},
            {180, {kSinusP, 10, 31, 3}, kNothing, 0, 1, 0},
            {376, kClearP, kNothing, 0, 0, 4},
            {375, kClearP, kNothing, 0, 0, 3},
            {300, kClearP, kNothing, 0, 0, 2},
            {180, kClearP, kNothing, kSteadyRR, 0, 1},
            {180, kClearP, kNothing, 0, 0, 0},
            {376, kNothing, kNothing, 0, 0, 1},
            {376, kNothing, kClearP, kSteadyRR, 0, 2},
            {300, kNothing, kNothing, 0, 0, 0},
            {300, kNothing, kClearP, 0, 0, 1},
            {180, kFibrillating, kNothing, kModerateRRChange, 1, 0},
            {180, kFibrillating, kClearP, kModerateRRChange, 0, 0},
            {125, kClearP, kClearP, kSteadyRR, 0, 1},
            {125, {}, kClearP, kModerateRRChange, 1, 0}};
  for (const auto& c : cases) {
    StartRecording();
    AddBeats(1, 2, {200}, c.neighbours);
    AddBeats(1, 1, {c.rr}, c.atria);
    RRVerdict = c.verdict;
    AtrialEvidence evidence;
    ScoreAtrialEvidence(3, evidence);
    EXPECT_EQ(evidence.IrregularEvidence, c.irregular) << "case " << &c - cases;
    EXPECT_EQ(evidence.RegularEvidence, c.regular) << "case " << &c - cases;
  }
}

TEST(AtrialVotes, BeatOfABigeminyIsComparedWithCountedNeighboursOnly) {
  StartRecording();
  AddBeats(1, 4, {130, 270}, kClearP);
  AtrialEvidence evidence;
  // Beats 2 and 4 both have intervals of 270, so the change is 0 and the beat speaks for a regular
  // rhythm.
  EXPECT_EQ(ScoreAllorhythmiaBeat(AllorhythmiaRole::kAfterExtrasystole, 2, 4, evidence).NeighbourRRChange, 0);
  EXPECT_EQ(RRVerdict, kSteadyRR);
  EXPECT_EQ(evidence.RegularEvidence, 1);

  // The extrasystole adds nothing: the count stays at the 1 from the call before.
  ScoreAllorhythmiaBeat(AllorhythmiaRole::kExtrasystole, 2, 3, evidence);
  EXPECT_EQ(evidence.AnalysedBeatCount, 1);

  // 270 - 220 = 50 is a large change, and without a P wave the beat now counts as irregular.
  BeatRR[4] = 220;
  PWaveTypes[2] = kNoPWave;
  EXPECT_EQ(ScoreAllorhythmiaBeat(AllorhythmiaRole::kAfterExtrasystole, 2, 2, evidence).NeighbourRRChange, 50);
  EXPECT_EQ(RRVerdict, kLargeRRChange);
  EXPECT_EQ(evidence.IrregularEvidence, 1);
}

TEST(RRWaves, AreMadeOfSlopes) {
  // The first wave starts at beat 8 with 150, peaks at beat 11 with 205 and is back at 150 in beat
  // 15, so it rises and falls by 55. A dip of 5 doesn't break a slope. A slow rise of 45 is too
  // low, although a sudden one of 40 passes.
  const struct {
    const char* what;
    std::vector<int> intervals;  ///< from beat 9 on, between beats of 150
    std::vector<int> wave;       ///< start, peak, end, rise, fall
  } cases[]{{"two slopes", {160, 175, 205, 190, 170, 155}, {8, 11, 15, 55, 55}},
            {"a dip on the way", {160, 175, 170, 205, 190, 170, 155}, {8, 12, 16, 55, 55}},
            {"slow rise, sudden fall", {160, 175, 205}, {8, 11, 12, 55, 55}},
            {"sudden rise, slow fall", {190, 175, 160}, {8, 9, 12, 40, 40}},
            {"too low a rise", {160, 175, 195}, {}}};
  for (const auto& c : cases) {
    StartRecording();
    AddBeats(1, 8, {150}, {});
    AddBeats(1, static_cast<int>(c.intervals.size()), c.intervals, {});
    AddBeats(1, 8, {150}, {});
    std::vector<int> found;
    for (const RRWave& wave : FindRRWaves(1, BeatCount)) {
      found.insert(found.end(), {wave.start, wave.peak, wave.end, wave.rise, wave.fall});
    }
    EXPECT_EQ(found, c.wave) << c.what;

    BeatClasses[10] = kVentricularBeat;
    // Beat 10 lies inside the waves made of three intervals, and an extrasystole there leaves no
    // wave. The longer patterns aren't checked for this.
    if (c.intervals.size() == 3) {
      EXPECT_TRUE(FindRRWaves(1, BeatCount).empty()) << c.what;
    }
  }
}

}  // namespace
}  // namespace ecg::fibrillation
