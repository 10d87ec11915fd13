/*
 * Follows the search for a wandering pacemaker in its two stages. AnalyzeMigration compares the P
 * waves of each cycle with the usual ones, leaves a mark per lead in PChangeMarks and a grade per
 * cycle in Mig10, and classifies the change of PQ. FindMigrationEpisodes turns grades into
 * findings, escape beats and kinds of episodes. The tests of the first stage mostly prepare their
 * input with the real P wave steps, those of the second write the grades directly, so each stage
 * can fail on its own.
 */
#include "record_analysis/p_waves/pacemaker_migration.h"

#include <gtest/gtest.h>

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/migration_episodes.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "support/measured_cycles.h"

namespace ecg {
namespace {

using namespace measured;

/// Eight cycles whose P waves have been found to be all alike.
void StartSteadyP(std::string_view types = "00000000") {
  StartCycles(3, types);
  RecordQt = 0.36;
  PAmplitudeSum = LeadCount;
  // The order matters: the typical P waves are found first, then PQ and PP are derived from them.
  // Changes made by a test come afterwards, so that they are judged against an undisturbed record.
  FindCharacteristicPWaves();
  An_pq();
  SummarizePP();
}

// Works on cycle 4, the one whose mark is checked.
void SetLeadII(int parameter, double value) { CycleParameters[2][4][parameter] = value; }

TEST(AnalyzeMigration, MarksHowThePWaveChanges) {
  struct Case {
    const char* what;
    double positive, negative;
    int mark;
    // Does nothing by default, so that a row needs a function only if the heights don't say it
    // all.
    void (*prepare)() = [] {};
  };
  const Case cases[] = {
      {"a little lower", 0.6, 0, PChange::kNone},
      {"halved", 0.4, 0, PChange::kSmaller},
      {"small", 0.2, 0, PChange::kSmall, [] { SetCode(4, EcgLeadCode::kPShape, WaveCode::kSmallP); }},
      {"taller", 2.1, 0, PChange::kTaller},
      {"too tall for a P wave", 4.6, 0, PChange::kUnusable},
      {"a new negative phase", 1, 0.7, PChange::kNegative},
      {"tipped over", 0, 0.9, PChange::kSmaller},
      {"no PQ", 1, 0, PChange::kPq, [] { SetLeadII(EcgParameter::kPq, 0); }},
      {"longer PQ", 1, 0, PChange::kPq, [] { SetLeadII(EcgParameter::kPq, 0.21); }},
      {"far longer PQ", 1, 0, PChange::kUnusable, [] { SetLeadII(EcgParameter::kPq, 0.25); }},
      {"too wide", 1, 0, PChange::kUnusable, [] { SetLeadII(EcgParameter::kPDuration, 0.16); }},
      {"on a slope", 0.4, 0, PChange::kUnusable, [] { RecordSignal[2][730] = 20; }},
      {"in a noisy lead", 0.4, 0, PChange::kNone, [] { AtrialActivityLevel[2] = 5; }},
      {"its first phase was missed", 0.4, 0, PChange::kNone,
       [] {
         // 0.128 s are 32 samples, which puts the P onset at 698. The small wave drawn at 696 lies
         // just before it, so the low height comes from a late onset and not from another P wave.
         SetLeadII(EcgParameter::kPq, 0.128);
         AddWave(RecordSignal[2], 696, 9, 4);
       }},
      {"close to a large T", 0.4, 0, PChange::kNone,
       [] {
         EcgResult.Parameters[2][EcgParameter::kPositiveT] = 2;
         // The T wave now ends at 660, only 30 samples before the usual P onset at 690.
         CycleLandmarkTable[2][3][Landmark::kTEnd] = 660;
       }},
  };
  for (const Case& c : cases) {
    StartSteadyP();
    SetLeadII(EcgParameter::kPositiveP, c.positive);
    SetLeadII(EcgParameter::kNegativeP, c.negative);
    SetLeadII(EcgParameter::kP, c.positive + c.negative);
    // Runs after the heights are set, so a row can override them.
    c.prepare();
    AnalyzeMigration();
    EXPECT_EQ(PChangeMarks[2][4], c.mark) << c.what;
  }
}

TEST(AnalyzeMigration, GradesByWhatChangesAndWhatStays) {
  struct Case {
    const char* types;
    int changed_leads;
    double negative;
    int grade;
  };
  // The grade grows with the number of changed leads: one gives -1, two give 1, three give 3. A
  // single lead counts for 2 if its P wave is tipped over. In a cycle of type 4 the same change
  // weighs less, and two leads give 0.
  const Case cases[] = {{"00000000", 0, 0, 0},   {"00000000", 1, 0, -1}, {"00000000", 2, 0, 1}, {"00000000", 3, 0, 3},
                        {"00000000", 1, 1.2, 2}, {"00040000", 3, 0, 1},  {"00040000", 2, 0, 0}};
  for (const Case& c : cases) {
    StartSteadyP(c.types);
    for (int lead = 1; lead <= c.changed_leads; ++lead) {
      CycleParameters[lead][4][EcgParameter::kPositiveP] = 0;
      CycleParameters[lead][4][EcgParameter::kNegativeP] = CycleParameters[lead][4][EcgParameter::kP] = c.negative;
    }
    AnalyzeMigration();
    EXPECT_EQ(Mig10[1][4], c.grade) << &c - cases;
  }
}

TEST(AnalyzeMigration, CountsTheLeadsWithAStableP) {
  StartSteadyP();
  // Lead 1 loses its stable P wave through these two cycles, which leaves two leads for Amig. Of
  // them, only the one with a P wave of 1.3 also counts for Amig2.
  for (const int cycle : {3, 5}) CycleParameters[1][cycle][EcgParameter::kPositiveP] = 0.2;
  EcgResult.Parameters[2][EcgParameter::kP] = 1.3;
  AnalyzeMigration();
  EXPECT_EQ(Amig, 2);
  EXPECT_EQ(Amig2, 1);
}

TEST(AnalyzeMigration, ClassifiesTheChangeOfPq) {
  // One PQ per cycle, against a usual 0.16. A steady rise is lengthening, three long cycles of
  // four are frequent changes, and jumps of 0.12 s to and fro are large ones.
  const std::pair<std::vector<double>, int> cases[] = {
      {{0.16, 0.17, 0.15, 0.16}, PqChange::kNone},
      {{0.16, 0.16, 0.21, 0.25}, PqChange::kLengthening},
      {{0.21, 0.23, 0.25, 0.16}, PqChange::kFrequent},
      {{0.28, 0.16, 0.28, 0.16}, PqChange::kLarge},
  };
  for (const auto& [pqs, change] : cases) {
    StartCycles(3, "0000");
    wes.Fill(3);
    dpq0 = PqMin = 0.16;
    PqMax = 0.25;
    for (int cycle = 1; cycle <= 4; ++cycle) Dpq[1][cycle] = pqs[cycle - 1];
    AnalyzeMigration();
    EXPECT_EQ(IzmPq, change);
    // Only lengthening writes a PQ to the record row, and it is the usual one rather than the
    // longest.
    EXPECT_EQ(EcgResult.Parameters[kRecordRow][EcgParameter::kPq], change == PqChange::kLengthening ? 0.16F : 0);
  }
}

void StartGradedCycles(std::string_view types, std::string_view grades, const std::vector<int>& intervals = {}) {
  StartCycles(3, types, intervals);
  wes.Fill(3);
  PAmplitudeSum = 3;
  LowestHeartRate = 60;
  HighestHeartRate = 80;
  // Each digit is the grade of one cycle, so the string must be at least as long as the record,
  // and a negative grade can't be given this way.
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) Mig10[1][cycle] = grades[cycle - 1] - '0';
}

TEST(FindMigrationEpisodes, DecidesOnAWanderingPacemaker) {
  struct Case {
    const char* what;
    const char* grades;
    int finding;
    void (*prepare)() = [] {};
  };
  // Two cycles of grade 2 need an irregular rhythm, three don't. A rate that only moves from 60 to
  // 62 speaks against the finding, unless the P waves change completely (grade 3). A stable tall P
  // wave in one lead rules out even that.
  const Case cases[] = {
      {"regular, two cycles", "02010000", 0},
      {"irregular, two cycles", "02010000", 1, [] { ArrhythmiaScore = 1; }},
      {"regular, three marked cycles", "02020200", 1},
      {"at a steady rate", "02020200", 0, [] { HighestHeartRate = 62; }},
      {"complete changes at a steady rate", "03030000", 1, [] { HighestHeartRate = 62; }},
      {"a lead with a stable tall P", "03030000", 0, [] { Amig2 = 1; }},
  };
  for (const Case& c : cases) {
    StartGradedCycles("00000000", c.grades);
    c.prepare();
    FindMigrationEpisodes();
    EXPECT_EQ(RhythmFindings[RhythmFinding::kMigration], c.finding) << c.what;
  }
}

TEST(FindMigrationEpisodes, ChangedPAfterAnExtrasystoleIsAnEscapeBeat) {
  // Cycle 3 comes early, after 150 samples, and cycle 4 follows a pause of 350. Its changed P wave
  // is explained by the escape, so its grade is taken back to -1 and doesn't count as migration.
  StartGradedCycles("00400", "00020", {200, 150, 350});
  FindMigrationEpisodes();
  EXPECT_EQ(Code(EcgRecordCode::kSupraventricularEscape), EscapeBeats::kAfterLongPause);
  EXPECT_EQ(Mig10[1][4], -1);
}

TEST(FindMigrationEpisodes, TellsTheKindOfARunByItsPWaves) {
  struct Case {
    int mark;
    double positive, negative;
    std::vector<int> intervals;
    int kind;
    const char* types = "00000000";
  };
  // The three marked cycles become type 2 only in the first row, where the intervals inside the
  // run are 250 and 240. One interval of 190 or missing intervals leave the types alone. A P wave
  // of 0.5, or a negative phase beside a full positive one, is no episode.
  const Case cases[] = {
      {PChange::kSmall, 0.1, 0, {200, 200, 250, 240}, EpisodeKind::kFlatP, "00222000"},
      {PChange::kSmall, 0.1, 0, {200, 200, 250, 190}, EpisodeKind::kFlatP},
      {PChange::kSmall, 0.1, 0, {200, 200, 0, 0}, EpisodeKind::kFlatP},
      {PChange::kSmall, 0.5, 0, {}, 0},
      {PChange::kTaller, 2.5, 0, {}, EpisodeKind::kTallerP},
      {PChange::kNegative, 0, 1, {}, EpisodeKind::kSupraventricular},
      {PChange::kNegative, 1, 0.7, {}, 0},
  };
  for (const Case& c : cases) {
    StartGradedCycles("00000000", "00222000", c.intervals);
    for (const int cycle : {3, 4, 5}) {
      SetPHeights(cycle, c.positive, c.negative);
      for (const int lead : {1, 2, 3}) PChangeMarks[lead][cycle] = c.mark;
    }
    FindMigrationEpisodes();
    for (const int kind : {1, 2, 3}) EXPECT_EQ(EpisodeKindFlags[kind], kind == c.kind) << &c - cases;
    EXPECT_EQ(Types(), c.types) << &c - cases;
    // The mean of 250 and 240 samples is 245, or 0.98 s, which makes 61 beats a minute. Only the
    // first row reports a rate.
    EXPECT_EQ(EcgResult.Parameters[kRecordRow][EcgParameter::kEpisodeRate], &c == cases ? 61 : 0);
  }
}

TEST(FindMigrationEpisodes, NotesThreeCyclesWithoutP) {
  StartGradedCycles("00040000", "01000000");
  // Cycle 4 is of type 4 and lies between the cycles without P, yet the three still count
  // together.
  for (const int cycle : {2, 3, 5}) wes[1][cycle] = 0;
  FindMigrationEpisodes();
  EXPECT_EQ(EpisodeKindFlags[EpisodeKind::kFlatP], 1);
  EXPECT_EQ(Code(EcgRecordCode::kConductionRatio), 4);
}

}  // namespace
}  // namespace ecg
