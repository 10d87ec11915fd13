/*
 * Each test fills the shared per-beat tables by hand, runs MarkPauses or MarkEscapeBeats over all
 * of them, and compares the class, kind, mark or code left at the beats of interest. The tables
 * are globals, so every case has to start with StartEmptyBeatTables and set extra fields after
 * adding the beats but before the pass. AddBeats returns the number of the first beat it appends,
 * counting from 1, and the tests use that number as the table index. Intervals count 250 to the
 * second.
 */
#include <gtest/gtest.h>

#include <vector>

#include "monitoring/forms/form_table.h"
#include "record_passes/beats/beat_passes.h"
#include "support/hand_filled_beats.h"

namespace ecg {
namespace {

using Codes = std::vector<int>;

TEST(PauseMarking, GradesAPauseByWhatPrecedesIt) {
  // Pairs of rows bracket a limit: behind class 3, an interval of 301 turns class 4 into a pause
  // of kind 7, while 300 leaves class and kind alone. An interval of 751 makes class 4 a pause
  // even behind a normal beat, where 400 does not.
  const struct {
    int class_before, old_class, old_kind, rr;
    /// With a rhythm that ends at the beat.
    int ending_rhythm;
    int new_class, new_kind;
    int hidden_wave = 0;
  } cases[] = {
      {0, 6, 2, 751, -1, 6, 1, 1}, {0, 6, 2, 751, -1, 6, 2}, {0, 4, 2, 751, -1, 6, 0}, {2, 6, 2, 750, -1, 6, 7},
      {3, 4, 0, 301, -1, 6, 7},    {3, 4, 0, 300, -1, 4, 0}, {0, 4, 0, 400, -1, 4, 0}, {2, 6, 9, 400, -1, 6, 9},
      {2, 6, 2, 400, 9, 6, 8},     {2, 6, 2, 400, 1, 6, 7},  {3, 6, 2, 400, 6, 6, 8},  {0, 6, 2, 400, 7, 6, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    StartEmptyBeatTables();
    AddBeats(3);
    AddBeats(1, {.beat_class = c.class_before});
    const int beat = AddBeats(1, {.rr = c.rr, .beat_class = c.old_class});
    AddBeats(3);
    PauseKind[beat] = c.old_kind;
    HiddenAtrialWaveCode[beat] = c.hidden_wave;
    // The rhythm in force before the beat comes from PassStartRhythm, and the mark at the beat
    // ends it. With -1 neither is set.
    if (c.ending_rhythm >= 0) {
      PassStartRhythm = c.ending_rhythm;
      RhythmMarks[beat] = kAvRhythm;
    }
    MarkPauses();
    EXPECT_EQ(BeatClasses[beat], c.new_class);
    EXPECT_EQ(PauseKind[beat], c.new_kind);
  }
}

// Beat 5 is already a pause, and beat 4 before it is longer, 400 against 380. Against a reference
// of 300 beat 4 becomes a pause as well and takes over mark 1; against 340 it stays normal.
TEST(PauseMarking, TheLongerOfTwoIntervalsIsAPauseToo) {
  for (const int reference : {300, 340}) {
    StartEmptyBeatTables();
    AddBeats(3);
    AddBeats(1, {.rr = 400, .reference_rr = reference});
    AddBeats(1, {.rr = 380, .beat_class = kPauseBeat, .mark = 1});
    AddBeats(2);
    MarkPauses();
    EXPECT_EQ((Codes{BeatClasses[4], EctopyMarks[4], BeatClasses[5]}),
              (reference == 300 ? Codes{6, 1, 6} : Codes{0, 0, 6}));
  }
}

TEST(PauseMarking, ReleasesTheBeatsOfASlowRhythmBehindATachycardia) {
  StartEmptyBeatTables();
  RhythmMarks[AddBeats(5, {.rr = 90}) + 1] = kSupraventricularTachycardia;
  // These are beats 6 to 11. The pause right at the rhythm change stays, the two behind it are
  // released to 4 and 0, and the pause at beat 10 stays because a normal beat separates it from
  // them.
  const Codes classes{6, 6, 6, 0, 6, 0};
  for (const int beat_class : classes) AddBeats(1, {.rr = 220, .beat_class = beat_class});
  RhythmMarks[6] = kSinusRhythm;
  MarkPauses();
  Codes found;
  for (int beat = 6; beat <= BeatCount; ++beat) found.push_back(BeatClasses[beat]);
  EXPECT_EQ(found, (Codes{6, 4, 0, 0, 6, 0}));
  EXPECT_EQ(PreviousRhythm, kSupraventricularTachycardia);
  EXPECT_EQ(PreviousRhythmBeat, 2);
}

TEST(EscapeBeats, AreLateAndLikeNoForm) {
  // The rows with 180 and 181 against a reference of 100 show that the interval must exceed 1.8
  // times the reference. A best score of 0 instead of -1 is enough to keep the old class.
  const struct {
    HandBeat beat;
    int new_class, code;
    int score = -1, conduction_beats = 0;
  } cases[] = {
      {{.rr = 500, .beat_class = 2, .reference_rr = 400, .p_type = 0}, 8, 2},
      {{.rr = 500, .beat_class = 2, .p_type = 1}, 2, 0},
      {{.rr = 500, .beat_class = 2, .p_type = 0}, 2, 0, 0},
      {{.rr = 180, .beat_class = 5, .reference_rr = 100, .p_type = 8}, 5, 0},
      {{.rr = 181, .beat_class = 5, .reference_rr = 100, .p_type = 8}, 8, 2},
      {{.rr = 301, .beat_class = 9, .p_type = 0}, 8, 2, -1, 49},
      {{.rr = 301, .beat_class = 9, .p_type = 0}, 9, 0, -1, 50},
      {{.rr = 400, .beat_class = 6, .p_type = 2}, 6, 1},
  };
  for (const auto& c : cases) {
    StartEmptyBeatTables();
    RhythmMarks[AddBeats(3)] = kSinusRhythm;
    const int beat = AddBeats(1, c.beat);
    BeatBestScore[beat] = c.score;
    BeatPRecurrence[beat] = kUnlikeRecentP;
    // Class 9 gives way to an escape beat at a count of 49, but holds at 50.
    ConductionBeatCount = c.conduction_beats;
    MarkEscapeBeats();
    EXPECT_EQ((Codes{BeatClasses[beat], BeatEscapeCode[beat]}), (Codes{c.new_class, c.code})) << &c - cases;
  }
}

/// Appends a normal beat and an extrasystole that lies `gap` behind the last beat.
int AddExtrasystole(int gap, int coupling) {
  // The two intervals add up to the gap, for instance 300 + 100 = 400. In consecutive calls the
  // last beat is the previous extrasystole, so the gaps are the distances between extrasystoles.
  AddBeats(1, {.rr = gap - coupling});
  return AddBeats(1, {.rr = coupling, .beat_class = kVentricularBeat, .form = 1});
}

TEST(Parasystole, NeedsVaryingCouplingsAndACommonPeriod) {
  // The first gap starts at a normal beat and says nothing about the period. In the first row the
  // other gaps, 400, 600 and 405, lie near 2, 3 and 2 times 200, and the couplings spread by 60; a
  // spread of 49 counts as fixed.
  const struct {
    const char* what;
    Codes gaps, couplings, classes;
    int rhythm = kSinusRhythm;
  } cases[] = {
      {"four beats", {400, 400, 600, 405}, {100, 160, 120, 140}, {10, 10, 10, 10}},
      {"in fibrillation", {400, 400, 600, 405}, {100, 160, 120, 140}, {2, 2, 2, 2}, kFibrillationRhythm},
      {"fixed coupling", {400, 400, 600, 405}, {100, 149, 120, 140}, {2, 2, 2, 2}},
      {"no period", {400, 400, 530, 405}, {100, 160, 120, 140}, {2, 2, 2, 2}},
      {"too far apart", {400, 1600, 400, 400}, {100, 160, 120, 140}, {2, 2, 2, 2}},
      {"three distant beats", {400, 800, 805}, {100, 160, 130}, {10, 10, 10}},
      {"goes on until the period breaks", {400, 800, 800, 800, 700}, {100, 160, 130, 100, 150}, {10, 10, 10, 10, 2}},
      {"drifting coupling, and an earlier beat",
       {400, 400, 400, 400, 400},
       {160, 100, 106, 111, 119},
       {10, 10, 10, 10, 10}},
  };
  for (const auto& c : cases) {
    StartEmptyBeatTables();
    RhythmMarks[AddBeats(3)] = c.rhythm;
    Codes beats;
    for (std::size_t i = 0; i < c.gaps.size(); ++i) beats.push_back(AddExtrasystole(c.gaps[i], c.couplings[i]));
    AddBeats(2);
    MarkEscapeBeats();
    // Replaces each beat number by the class found there, so that the list compares directly with
    // the expected classes.
    for (int& beat : beats) beat = BeatClasses[beat];
    EXPECT_EQ(beats, c.classes) << c.what;
  }
}

TEST(Parasystole, MarksASupraventricularNeighbour) {
  StartEmptyBeatTables();
  AddExtrasystole(400, 100);
  const int beat = AddExtrasystole(800, 160);
  AddExtrasystole(800, 130);
  // This is the normal beat between the second and third extrasystole; both it and the
  // extrasystole before it must receive the mark.
  BeatClasses[beat + 1] = kSupraventricularBeat;
  MarkEscapeBeats();
  EXPECT_EQ(EctopyMarks[beat], kParasystoleAtrialMark);
  EXPECT_EQ(EctopyMarks[beat + 1], kParasystoleAtrialMark);
}

}  // namespace
}  // namespace ecg
