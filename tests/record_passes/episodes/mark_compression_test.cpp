/*
 * Checks how neighbouring rhythm marks are merged, when a run of beats is judged to be
 * fibrillation, and how steady sinus runs are cut out of it. Tests fill shared beat tables by
 * hand, set marks that hold from their beat to the next mark, run a pass and compare what is left.
 * StartEmptyBeatTables has to come first, because tables, PassStartRhythm and TextLogOn are shared
 * by the tests.
 */
#include "record_passes/episodes/mark_compression.h"

#include <gtest/gtest.h>

#include "listed_marks.h"
#include "record_passes/episodes/sinus_runs.h"
#include "record_passes/stored_marks.h"

namespace ecg::episodes {
namespace {

constexpr HandBeat kFibrillating{.rr = 190, .p_type = 0, .p_amplitude = 0, .atrial_waves = 40};

/// Beats with the same large P wave in two leads.
void AddClearBeats(int count, int rr = 210) {
  // AddBeats returns the number of the first beat it appended, so the loop leaves earlier beats
  // alone.
  for (int beat = AddBeats(count, {.rr = rr}); beat <= BeatCount; ++beat) {
    BeatPLikePrevious[beat] = 1;
    for (const int lead : {1, 2}) {
      BeatLeadPValid[beat][lead] = 1;
      BeatLeadPPositive[beat][lead] = 20;
    }
  }
}

TEST(MarkCompression, RemovesRepeatedMarksButNotThoseOfPacing) {
  StartEmptyBeatTables();
  AddBeats(20);
  SetMarks({{1, 1}, {3, 1}, {4, 1}, {5, 9}, {7, 9}, {9, 10}, {11, 10}}, RhythmMarks);
  CompressRhythmMarks();
  // Beats 3, 4 and 7 repeat the code before them and go. Code 10 stays at beat 11 although beat 9
  // already has it.
  EXPECT_EQ(MarksIn(RhythmMarks), (ListedMarks{{1, 1}, {5, 9}, {9, 10}, {11, 10}}));
}

TEST(MarkCompression, ARunHasToProveItsRhythm) {
  const struct {
    int code, beats, rr, change, waves, p_waves, silent;
    bool fibrillation, as_last_run;
  } cases[]{{kSinusRhythm, 40, 200, 0, 10, 20, 0, true, true},
            {kSinusRhythm, 40, 200, 0, 12, 40, 0, false, false},
            {kSinusRhythm, 40, 250, 0, 10, 20, 0, false, true},
            {kSinusRhythm, 12, 200, 15, 0, 8, 0, true, true},
            {kSinusRhythm, 13, 200, 15, 0, 8, 0, false, false},
            {kSinusRhythm, 6, 200, 7, 0, 3, 0, true, false},
            {kAtrialRhythm, 99, 200, 0, 0, 29, 0, true, true},
            {kAtrialRhythm, 100, 200, 0, 0, 29, 0, false, false},
            {kAtrialRhythm, 100, 120, 0, 0, 100, 0, true, true},
            {kAvRhythm, 20, 250, 0, 0, 0, 8, false, false},
            {kAvRhythm, 20, 180, 0, 0, 0, 8, true, true},
            {kAvRhythm, 5, 250, 0, 0, 0, 5, true, true},
            {kSupraventricularTachycardia, 100, 100, 0, 0, 100, 0, true, true}};
  StartEmptyBeatTables();
  for (const auto& c : cases) {
    RhythmRun run{};
    run.RunBeatCount = c.beats;
    run.RunRRSum = c.beats * c.rr;
    // A run of n beats has n - 1 changes between its intervals: 12 beats at 15 give 165.
    run.RunRRChangeSum = (c.beats - 1) * c.change;
    run.RunAtrialWaveBeats = c.waves;
    run.RunPWaveBeats = c.p_waves;
    run.RunSilentAtriumBeats = c.silent;
    EXPECT_EQ(RunIsFibrillation(run, c.code, 190), c.fibrillation) << &c - cases;
    EXPECT_EQ(LastRunIsFibrillation(run, c.code, 190), c.as_last_run) << &c - cases;
  }
}

TEST(MarkCompression, FibrillationTakesInItsDoubtfulNeighbours) {
  StartEmptyBeatTables();
  AddClearBeats(50);
  AddBeats(100, kFibrillating);
  AddClearBeats(50);
  // The fibrillating beats are 51 to 150, so codes 6, 2 and 8 among them are absorbed and code 4
  // moves back to beat 51.
  SetMarks({{51, 6}, {61, 2}, {71, 4}, {91, 6}, {111, 8}, {131, 4}, {151, 1}}, RhythmMarks);
  for (int call = 1; call <= 2; ++call) CompressRhythmMarks();
  EXPECT_EQ(MarksIn(RhythmMarks), (ListedMarks{{51, 4}, {151, 1}}));
}

TEST(MarkCompression, FirstRhythmIsNotJudgedByTheLastOne) {
  StartEmptyBeatTables();
  PassStartRhythm = kAtrialRhythm;
  // These beats carry no mark; their rhythm is known only from PassStartRhythm.
  AddBeats(20, kFibrillating);
  AddClearBeats(50);
  AddBeats(50, kFibrillating);
  AddClearBeats(5, 250);
  const ListedMarks marks{{21, 1}, {71, 4}, {121, 9}};
  SetMarks(marks, RhythmMarks);
  for (int call = 1; call <= 2; ++call) CompressRhythmMarks();
  EXPECT_EQ(MarksIn(RhythmMarks), marks);
}

TEST(MarkCompression, NextPartJudgesTheOpenRun) {
  StartEmptyBeatTables();
  TextLogOn = 1;
  AddBeats(20, kFibrillating);
  RhythmMarks[1] = PassStartRhythm = kAtrialRhythm;
  CompressRhythmMarks();
  // In parts the last run is still open, so its mark waits for more beats.
  EXPECT_EQ(RhythmMarks[1], kAtrialRhythm);

  StoredBeatCount = 19;
  PassStartBeat = 20;
  AddBeats(20, kFibrillating);
  RhythmMarks[20] = kFibrillationRhythm;
  CompressRhythmMarks();
  EXPECT_EQ(RhythmMarks[1], kFibrillationRhythm);
  EXPECT_EQ(PassStartRhythm, kFibrillationRhythm);
  // The mark at beat 1 is rewritten in hindsight, but the open episode starts at beat 20, where
  // the new part begins.
  EXPECT_EQ(OpenAfEpisodeStart, 20);
}

TEST(SinusRuns, AreCutOutOfFibrillationWhenLongAndSteady) {
  const struct {
    int before, sinus_beats, swing, after;
    bool in_parts;
    ListedMarks marks;
  } cases[]{{10, 4, 0, 10, false, {{1, 4}, {11, 1}, {15, 4}}},
            {10, 3, 0, 10, false, {{1, 4}}},
            {10, 8, 20, 10, false, {{1, 4}}},
            {2, 4, 0, 10, false, {{1, 1}, {7, 4}}},
            {10, 8, 0, 0, false, {{1, 4}}},
            {10, 8, 0, 0, true, {{1, 4}, {11, 1}}}};
  for (const auto& c : cases) {
    StartEmptyBeatTables();
    TextLogOn = c.in_parts ? 1 : 0;
    RhythmMarks[1] = PassStartRhythm = kFibrillationRhythm;
    AddBeats(c.before, kFibrillating);
    // With a swing of 20 the intervals alternate between 230 and 250, which is too unsteady to be
    // cut out.
    for (int i = 0; i < c.sinus_beats; ++i) AddClearBeats(1, 230 + i % 2 * c.swing);
    AddBeats(c.after, kFibrillating);
    CutOutSinusRuns();
    // Four sinus beats after ten fibrillating ones give marks at 11 and 15; three leave only the
    // mark at 1. A run that reaches the end is marked only in parts.
    EXPECT_EQ(MarksIn(RhythmMarks), c.marks) << &c - cases;
  }
}

}  // namespace
}  // namespace ecg::episodes
