/*
 * Runs the whole conclusion pass over made-up beats and checks what it leaves behind: lines, the
 * conclusion file, trend files, recent rates and the summary of the last block. A test adds beats
 * and marks, calls BuildRhythmConclusion, and may go on with BeginNextPart and more beats. Globals
 * such as the rhythm in force and the list of events carry over between those calls, as do the
 * files in the working directory.
 */
#include "record_passes/reports/rhythm_conclusion.h"

#include <cstring>
#include <filesystem>

#include "monitoring/step_trends.h"
#include "record_passes/alarms/recent_rates.h"
#include "record_passes/conclusion_fixture.h"
#include "record_passes/reports/block_summary.h"
#include "record_passes/trends/rhythm_events.h"
#include "recording/signal_window.h"

namespace ecg::conclusion_test {
namespace {

class RhythmConclusion : public ConclusionFixture {
 protected:
  // The trend files are rows of 16-bit numbers, hence the factor 2. The call of at() throws when
  // the file is too short, and the copy avoids reading an unaligned number through a pointer.
  int ValueInFile(const char* name, std::size_t number) const {
    std::int16_t value = 0;
    std::memcpy(&value, &directory_.Read(name).at(2 * number), 2);
    return value;
  }
};

Numbers RecentRates() { return {MeanRate2Min, MeanRate10Min, MeanRate15Min, MeanRate30Min, MeanRate60Min}; }

TEST_F(RhythmConclusion, GoesOnFromPartToPart) {
  TextLogOn = ConclusionFileFlag = 1;
  AddBeats(30, kEverySecond);
  BuildRhythmConclusion();
  EXPECT_EQ(RuleState[25], 0);
  // A pass with nothing to tell writes no record, so the file does not even exist yet.
  EXPECT_FALSE(directory_.Has("h_zakl.tmp"));

  BeginNextPart();
  // An RR of 500 samples is 2 s, that is 30 beats a minute, and 15 such beats fill one block of 30
  // s.
  const int onset = AddBeats(15, {.rr = 500});
  RhythmMarks[onset] = kAvRhythm;
  BuildRhythmConclusion();
  EXPECT_EQ(LinesSoFar(), (Lines{"AV-ритм", "Брадикардия 30 уд/мин"}));
  EXPECT_EQ((Numbers{PassStartRhythm, StoredMarkBeat, RhythmEventList.count}), (Numbers{kAvRhythm, onset, 2}));

  // Leaves a torn record at the end of the file. The next pass must drop it, or the size check for
  // exactly two records below fails.
  directory_.Write("h_zakl.tmp", directory_.Read("h_zakl.tmp") + "cut short");
  BeginNextPart();
  AddBeats(1, {.rr = 500, .beat_class = kPauseBeat});
  AddBeats(28, kEverySecond);
  BuildRhythmConclusion();
  EXPECT_EQ(LinesSoFar(), (Lines{"Паузы ", "Максимальная пауза 2.00сек"}));

  const std::string file = directory_.Read("h_zakl.tmp");
  Zakl_h records[2];
  ASSERT_EQ(file.size(), sizeof records);
  std::memcpy(records, file.data(), sizeof records);
  EXPECT_EQ(BufferToString(records[0].Lines[1]) + BufferToString(records[1].Lines[1]), "AV-ритмПаузы ");
  EXPECT_EQ((Numbers{records[0].Importance, records[0].LineCount, records[0].LineBeats[1]}), (Numbers{2, 2, onset}));
}

TEST_F(RhythmConclusion, FibrillationHasNoAvBlock) {
  TextLogOn = 1;
  // A PQ of 100 samples is 0.4 s, far longer than normal, so only the fibrillation keeps a block
  // from being told.
  AddBeats(30, {.rr = 250, .pq = 100});
  RhythmMarks[1] = kFibrillationRhythm;
  BuildRhythmConclusion();
  EXPECT_EQ(LinesSoFar(), Lines{"Фибрилляция (трепетание) предсердий"});
}

TEST_F(RhythmConclusion, AlarmLinesOfEarlierPassesMakeRoom) {
  AlarmMode = 1;
  ConclusionRecord.LineCount = 6;
  AddBeats(10, kEverySecond);
  // The pause lasts 1600 / 250 = 6.4 s and ends 16.4 s into the recording, which gives the time
  // 0:0:16 in the line.
  AddBeats(1, {.rr = 1600, .beat_class = kPauseBeat});
  BuildRhythmConclusion();
  EXPECT_EQ(LinesSoFar(), Lines{});

  TextLogOn = 1;
  BuildRhythmConclusion();
  EXPECT_EQ(LinesSoFar(), Lines{"25= 0:0:16   Пауза 6.4 сек"});
}

TEST_F(RhythmConclusion, ATachycardiaThatIsOverByTheEndOfThePassStillAlarms) {
  TextLogOn = AlarmMode = 1;
  AddBeats(60, kEverySecond);
  // An RR of 60 samples is 250 beats a minute. The run begins at 1:00, so its alarm after 15 s
  // bears the time 1:15, although sinus rhythm is back long before the pass ends.
  RhythmMarks[AddSeconds(20, {.rr = 60, .beat_class = kVentricularBeat})] = kVentricularRhythm;
  RhythmMarks[AddBeats(90, kEverySecond)] = kSinusRhythm;
  BuildRhythmConclusion();
  EXPECT_EQ(LinesSoFar(), Lines{"36= 0:1:15   Внезапная Желудочковая тахикардия более 15 сек,  Ср. ЧСС 241 уд/мин"});
}

TEST_F(RhythmConclusion, EachBlockHasItsPlaceInTheTrendFiles) {
  // Each step has 27 numbers in tre.tmp. Six steps a block at 2 bytes a number make the 324 bytes
  // expected below; the ST files have 12 numbers a step and thus 144 bytes a block.
  constexpr std::size_t kStep = 27;
  constexpr std::size_t kHeartRate = 24;
  // Older and longer contents must not survive: the first block leaves exactly its own 324 bytes.
  directory_.Write("tre.tmp", RandomBytes(5000));
  AddBeats(30, kEverySecond);
  SetSt(1, 30, -7);
  BuildRhythmConclusion();
  EXPECT_EQ(directory_.Read("tre.tmp").size(), 324U);
  EXPECT_EQ((Numbers{ValueInFile("tre.tmp", 0), ValueInFile("tre.tmp", 1), ValueInFile("tre.tmp", kHeartRate)}),
            (Numbers{-7, kNoTrend, 60}));
  EXPECT_EQ((Numbers{ValueInFile("tre_ug_st.tmp", 0), ValueInFile("tre_s_st.tmp", 0)}), (Numbers{1, kNoStValue}));
  EXPECT_EQ((Numbers{ValueInFile("tre_sr_st.tmp", 2 * 12), ValueInFile("tre_sr_st.tmp", 3 * 12)}),
            (Numbers{kNoTrend, -7}));

  // This second block gets beats but no pass of its own. Its place in the file must still be kept,
  // filled with kNoTrend, so that the third block starts at step 12.
  AddBeats(30, kEverySecond);
  BeginNextPart();
  AddBeats(60, {.rr = 125});
  directory_.Remove("tre_s_st.tmp");
  // Passing over the same block twice must overwrite its place and not append to the file. The
  // removed file has to come back with room for all three blocks.
  for (int pass = 1; pass <= 2; ++pass) BuildRhythmConclusion();
  EXPECT_EQ(directory_.Read("tre.tmp").size(), 3 * 324U);
  EXPECT_EQ(directory_.Read("tre_s_st.tmp").size(), 3 * 144U);
  EXPECT_EQ((Numbers{ValueInFile("tre.tmp", 5 * kStep + kHeartRate), ValueInFile("tre.tmp", 6 * kStep + kHeartRate),
                     ValueInFile("tre.tmp", 12 * kStep + kHeartRate)}),
            (Numbers{60, kNoTrend, 120}));

  directory_.Remove("tre.tmp");
  std::filesystem::create_symlink(directory_.Path() + "hol.dta", directory_.Path() + "tre.tmp");
  EXPECT_THROW(BuildRhythmConclusion(), Error);
}

TEST_F(RhythmConclusion, MeasuresTheRatesOfTheLastMinutes) {
  TextLogOn = 1;
  AddSeconds(300, {.rr = 125});
  AddSeconds(480, {.rr = 250, .beat_class = kArtefactBeat});
  AddSeconds(120, {.rr = 302});
  BuildRhythmConclusion();
  // The last 2 minutes have 15000 / 302 = 49 beats a minute. The last 10 are mostly artefacts and
  // give 0. The last 15 hold about 700 usable beats in 7 usable minutes, hence 100. The recording
  // is too short for 30 and 60.
  EXPECT_EQ(RecentRates(), (Numbers{49, 0, 100, 0, 0}));

  RhythmMarks[BeatCount - 50] = kVentricularRhythm;
  BuildRhythmConclusion();
  EXPECT_EQ(RecentRates(), (Numbers{0, 0, 0, 0, 0}));
}

TEST_F(RhythmConclusion, SummarizesTheLastBlock) {
  TextLogOn = 1;
  TrackedQt = 100;
  WaveOffsets[kPStart] = -40;
  AddBeats(30, kEverySecond);
  const int first = AddBeats(60, {.rr = 125, .pq = 35});
  SetSt(1, BeatCount, 12);
  // These three beats lie in the first block, and the summary still counts them, whereas its mean
  // rate of 120 comes from the second block alone.
  BeatClasses[3] = kVentricularBeat;
  BeatClasses[6] = kUncertainVentricularBeat;
  BeatClasses[9] = kSupraventricularBeat;
  // The window starts where the second block starts, so the onsets below must be reduced by this
  // offset.
  WindowOffset = PortionLength;
  PortionSignalWindow[1].Fill(10);
  for (int beat = first; beat <= BeatCount; ++beat) {
    BeatQt[beat] = 90;
    PortionSignalWindow[1][BeatOnset[beat] - WindowOffset + 5] = 110;
  }
  BeatStDeviation[19][2] = BeatStDeviation[20][2] = 5;  // a single step
  BuildRhythmConclusion();

  const monitor_& summary = BlockSummary;
  EXPECT_EQ((Numbers{summary.MeanRate, summary.VentricularCount, summary.SupraventricularCount}), (Numbers{120, 2, 1}));
  EXPECT_EQ((std::vector<float>{summary.MeanPq, summary.MeanQt, summary.StLevels[1], summary.StLevels[2]}),
            (std::vector{0.14F, 0.36F, 1.2F, 0.0F}));
  // The complex starts 40 samples before the onset, so the spike 5 samples after it lands at 40 +
  // 5 = 45. Its height is 110 less the level of 10.
  EXPECT_EQ((Numbers{summary.AveragePoints, summary.AverageComplexes[1][44], summary.AverageComplexes[1][45]}),
            (Numbers{165, 0, 100}));
}

TEST_F(RhythmConclusion, EndsWithAnyNumberOfBeats) {
  // No beats, a single beat and full tables are the bounds at which loops over beats could run
  // astray.
  for (const int beats : {0, 1, MaxBeats}) {
    StartAnew();
    TextLogOn = 1;
    PassEndBlock = 4;
    AddBeats(beats, {.rr = 83, .beat_class = kSupraventricularBeat, .mark = kInterpolatedMark});
    SetSt(1, beats, 3);
    for (int beat = 50; beat < beats; beat += 100) RhythmMarks[beat] = beat % 200 == 50 ? kAvRhythm : kSinusRhythm;
    BuildRhythmConclusion();
    // The count is held in 16 bits and must stop at 32767 instead of wrapping round.
    EXPECT_EQ(BlockSummary.SupraventricularCount, std::min(beats, 32'767));
  }
}

}  // namespace
}  // namespace ecg::conclusion_test
