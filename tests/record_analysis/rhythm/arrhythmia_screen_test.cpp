/*
 * Checks the first look at the regularity of a record on lists of RR intervals in samples. A test
 * starts a sequence, overlays digits for rhythm codes or cycle types, where the first digit
 * belongs to cycle 1, and runs one phase of the rhythm analysis. Most cases lie just beside a
 * limit.
 */
#include <gtest/gtest.h>

#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/rhythm/rhythm_phases.h"
#include "support/cycle_sequence.h"

namespace ecg::rhythm {
namespace {

TEST(ArrhythmiaScreen, GradesTheSpreadOfTheIntervals) {
  const struct {
    int longer;
    int score;
    int irregular;
  } cases[] = {{200, 0, 0}, {235, 0, 0}, {240, 1, 0}, {262, 1, 0}, {263, 1, 1}};
  for (const auto& c : cases) {
    StartCycleSequence({200, 200, 200, 200, c.longer, 200, 200, 200, 200, 200});
    EXPECT_EQ(ScreenArrhythmia().ordinary_pairs, 8);
    EXPECT_EQ(ArrhythmiaScore, c.score) << c.longer;
    EXPECT_EQ(IrregularRRFlag, c.irregular) << c.longer;
    EXPECT_EQ(EcgResult.RecordCodes[EcgRecordCode::kArrhythmia], c.irregular ? 3 : 1) << c.longer;
    // With 263 the ten intervals would average 206, so 200 proves that the mean was not taken
    // anew.
    EXPECT_EQ(RecordMeanRR, 200) << "only measured anew beside ectopic cycles";
  }
}

TEST(ArrhythmiaScreen, TheStretchBeforeTheFirstBeatIsNoPause) {
  // The code 8 marks the first cycle in one run and the second in the other; only the second
  // counts as arrhythmia.
  for (const char* patterns : {"8", "08"}) {
    StartCycleSequence(std::vector(10, 200));
    SetCycleDigits(RRPatternCode, patterns);
    ScreenArrhythmia();
    EXPECT_EQ(RhythmFindings[RhythmFinding::kArrhythmia], patterns[0] == '0');
  }
}

TEST(ArrhythmiaScreen, TakesBackPrematureCyclesWithinTheSwing) {
  // At the age of 50 the premature fifth cycle is taken back only with 175 and no migration. At 18
  // even 150 with a migration is taken back, at 19 no longer.
  const struct {
    int age;
    int before;
    int migration;
    const char* types;
  } cases[] = {{50, 175, 0, "00000000"},
               {50, 150, 0, "00001000"},
               {50, 175, 1, "00001000"},
               {19, 175, -1, "00001000"},
               {18, 150, -1, "00000000"}};
  for (const auto& c : cases) {
    StartCycleSequence({200, 190, 200, 210, c.before, 205, 200, 200}, 180);
    SetCycleDigits(CycleType, "00001");
    PatientAge = c.age;
    Mig10[1][5] = c.migration;
    const CycleCounts counts = ScreenArrhythmia();
    EXPECT_EQ(CycleTypeDigits(), c.types) << c.age << " " << c.before;
    // No other cycle is premature, so the type of the fifth, 0 or 1, is also the expected count.
    EXPECT_EQ(counts.premature, CycleType[1][5]);
    // The mean of 180 given at the start would make it 15'000 / 180 = 83, so the rate has been
    // measured anew.
    EXPECT_EQ(RecordHeartRate, 75);
  }
}

TEST(ArrhythmiaScreen, FindsASinoatrialWenckebachPeriod) {
  // The intervals shrink from 240 to 160 before the pause. Once the period is recognised, the
  // short fifth cycle is no longer premature.
  for (const int pause : {304, 305}) {
    StartCycleSequence({200, 240, 210, 180, 160, pause, 200});
    SetCycleDigits(CycleType, "00001");
    SetCycleDigits(RRPatternCode, "000058");
    ScreenArrhythmia();
    EXPECT_EQ(RhythmFindings[RhythmFinding::kSinoatrialWenckebach], pause == 305);
    EXPECT_EQ(CycleTypeDigits(), pause == 305 ? "0000000" : "0000100");
  }
}

TEST(ArrhythmiaScreen, AFastRecordTakesItsRateFromTheCyclesWithTheUsualPWave) {
  for (const int rate : {90, 91}) {
    StartCycleSequence({120, 200, 120, 120, 200, 120}, 150);
    SetCycleDigits(RRPatternCode, "080080");
    RecordHeartRate = rate;
    // The two cycles with code 8 are entered in one table and the other four in the other, by
    // choosing the table before indexing it.
    for (int cycle = 1; cycle <= 6; ++cycle) (RRPatternCode[1][cycle] != 0 ? wes_a : wes_m)[1][cycle] = 6;
    CorrectFastRate();
    // Above 90 the rate follows the two intervals of 200, 15'000 / 200 = 75, and the four short
    // cycles become premature. At 90 nothing changes.
    EXPECT_EQ(RecordHeartRate, rate == 91 ? 75 : 90);
    EXPECT_EQ(CycleTypeDigits(), rate == 91 ? "101101" : "000000");
  }
}

}  // namespace
}  // namespace ecg::rhythm
