/*
 * Checks how the cycles at rest become one averaged beat per lead, and what is then read from it:
 * ST levels, disturbed ST segments, and the ST and U elements of the main form.
 * AverageStartComplex comes first, as it fits WaveOffsets and StPointOffset to the window that the
 * later steps measure in. The curves are numbered by the place of a lead in LeadList, so curves 1,
 * 2 and 3 belong to leads 2, 7 and 11.
 */
#include "start/start_complex.h"

#include "rest_tables.h"
#include "start/record_references.h"
#include "start/repolarization_elements.h"

namespace ecg::start_pass {
namespace {

const CycleMarks kAllCycles = MarksOf("1111111111");

class StartComplex : public testing::Test {
 protected:
  // The references have to follow the tables, since they are derived from them. They leave the P
  // start at -40, the QRS end at 24 and the T end at 100.
  StartComplex() {
    FillRestTables();
    SetRecordReferences();
  }
};

TEST_F(StartComplex, FitsTheBeatIntoItsWindow) {
  // The first window starts 4 samples before P and ends 20 behind T: 44 + 100 + 20 = 164. An RR of
  // 150 cuts that tail, but an RR of 100 doesn't cut into T. No beat here exceeds 225 samples: a T
  // end at 200 leaves 25 before the QRS, and one at 240 is itself cut to 225 and leaves none.
  const struct {
    int p_start, qrs, t_end, rr;
    Numbers p_start_t_end_length_and_st_point;
  } cases[] = {
      {-40, 24, 100, 200, {-44, 100, 164, 20}},  {-40, 24, 100, 150, {-44, 100, 150, 19}},
      {-40, 24, 100, 100, {-44, 100, 144, 16}},  {-50, 24, 200, 250, {-25, 200, 225, 20}},
      {-50, 24, 173, 250, {-52, 173, 225, 20}},  {-50, 24, 240, 250, {0, 225, 225, 20}},
      {-50, 180, 100, 250, {-28, 100, 174, 20}},
  };
  for (const auto& c : cases) {
    WaveOffsets[kPStart] = c.p_start;
    WaveOffsets[kQrsDuration] = c.qrs;
    WaveOffsets[kTEnd] = c.t_end;
    ReferenceRR = c.rr;
    const AveragedBeat beat = AverageStartComplex(kAllCycles);
    EXPECT_EQ((Numbers{WaveOffsets[kPStart], WaveOffsets[kTEnd], beat.length, StPointOffset}),
              c.p_start_t_end_length_and_st_point);
    EXPECT_NO_THROW({  // also where a landmark lies outside the curves
      CountDisturbedStSegments(kAllCycles, beat, 30);
      MeasureStartStLevels(beat);
      SeedRepolarizationElements(beat);
    });
  }
}

TEST_F(StartComplex, AveragesTheCyclesOfTheFormWithoutTheirDrift) {
  // A baseline that falls by one unit per sample must vanish from the average.
  for (int i = 1; i <= WorkLength; ++i) RecordSignal[2][i] += 300 - i;
  AddLevel(2, 10, 10, 70, 5);
  AddLevel(2, 0, 100, 500, 3);
  CycleQrsOnset[kRestPass][1] = 45;  // its window would begin with the record
  // Cycle 3 has another mark, cycle 10 has none and cycle 1 lies too near the start, which leaves
  // seven. Cycle 5 has an R peak of 170, so the mean is (6 * 100 + 170) / 7 = 110.
  const AveragedBeat beat = AverageStartComplex(MarksOf("1121111110"));

  EXPECT_EQ(beat.cycle_counts[1], 7);
  Numbers expected(kMaxAverageQrsLength, 0);
  expected[44 + 10] = 110;
  EXPECT_EQ(NumbersOf(beat.curves[1]), expected);
}

TEST_F(StartComplex, TakesTheStLevelNearestToTheBaseline) {
  AddLevel(2, 28, 43, -15);  // exactly the ST segment
  // The last sample of the segment is now at -12 and the others at -15. The one nearer to zero
  // counts, and ten units make 1.0, hence -1.2.
  AddLevel(2, 43, 43, 3);
  AddLevel(7, 20, 60, 125);
  // With all its cycles rejected, lead 11 has no curve to measure and falls back on its ST
  // parameter.
  CycleRejected[11].Fill(kCycleRejected);
  EcgResult.Parameters[11][EcgParameter::kSt] = 0.7F;
  const StLevels levels = MeasureStartStLevels(AverageStartComplex(kAllCycles));
  EXPECT_FLOAT_EQ(levels[1], -1.2F);
  EXPECT_EQ(levels[2], 0.0F);
  EXPECT_EQ(levels[3], 0.7F);
}

TEST_F(StartComplex, CountsDisturbedStSegments) {
  AddLevel(2, 30, 36, 30, 4);
  AddLevel(7, 30, 35, 90, 4);  // too short
  const AveragedBeat beat = AverageStartComplex(kAllCycles);
  // The average contains cycle 4 too and rises by 30 / 10 = 3, so that cycle deviates by 27. This
  // is above a limit of 20, but a limit of 27 isn't exceeded.
  EXPECT_EQ(CountDisturbedStSegments(kAllCycles, beat, 20), 1);
  EXPECT_EQ(CountDisturbedStSegments(kAllCycles, beat, 27), 0);
}

TEST_F(StartComplex, KeepsItsEndAt200Hz) {
  FillRestTables({2}, false);
  SetRecordReferences();
  AddLevel(2, 20, 150, 40);
  AveragedBeat beat = AverageStartComplex(kAllCycles);
  ResampleToRecorderRate(beat);

  ASSERT_EQ(beat.length, 136);
  EXPECT_EQ(beat.At(1, 36 + 9), 80) << "the R peak, 40 ms behind the onset";
  EXPECT_EQ(beat.At(1, 136), 40);
  // The level of 40 has to last up to sample 136 and stop there, without fading into the empty
  // samples behind it.
  EXPECT_EQ(beat.At(1, 137), 0);
  EXPECT_EQ(StPointOffset, 16);
}

TEST_F(StartComplex, GivesTheFormItsStSegmentAndUWave) {
  // A U wave of 6 is accepted beside a T of 12 but not of 11, so it may reach half the T wave. The
  // measure of 36 agrees with a mean weighted by height: lead 1 gives 30 alone, and (4 * 30 + 6 *
  // 40) / 10 = 36.
  const struct {
    const char* what;
    int height, second_t, behind_t;
    Numbers height_duration_and_measure;
  } cases[] = {
      {"a U wave", 6, -12, 60, {6, 40, 36}},
      {"too large for its T", 6, -11, 60, {0, 0, 30}},
      {"too small", 1, -12, 60, {0, 0, 30}},
      {"no room", 6, -12, 19, {0, 0, 0}},
  };
  for (const auto& c : cases) {
    ResetForms();
    FormRecord& form = FormTable[kMainForm];
    StPointOffset = 20;
    constexpr int kJ = 64;
    constexpr int kEndOfT = 140;
    AveragedBeat beat{};
    beat.length = kEndOfT + c.behind_t;
    beat.cycle_counts = {1, 1};
    // WaveOffsets still has the P start at -40 here, so the QRS onset is sample 40, its end 64 and
    // the T end 140. Elements count from the onset level of 2: -5 becomes -7, and 9 becomes 7.
    beat.curves[1][40] = 2;
    beat.curves[1][kJ] = -5;
    beat.curves[1][kJ + 20] = 9;
    for (int i = 10; i < 30; ++i) beat.curves[1][kEndOfT + i] = 4;
    for (int i = 10; i < 40; ++i) beat.curves[2][kEndOfT + i] = c.height;
    form.SetA[1][kFirstTElement] = form.SetA[2][kFirstTElement] = SmallInt(10);
    form.SetA[2][kSecondTElement] = c.second_t;

    SeedRepolarizationElements(beat);

    EXPECT_EQ((Numbers{form.SetA[1][kQrsEndElement], form.SetC[1][kQrsEndElement]}), (Numbers{-7, 7}));
    EXPECT_EQ((Numbers{form.SetA[2][kUElement], form.SetC[2][kUElement], form.Measures[kUMeasure]}),
              c.height_duration_and_measure)
        << c.what;
  }
}

}  // namespace
}  // namespace ecg::start_pass
