/*
 * Checks how supraventricular tachycardias, extrasystoles and pauses are reclassified by the
 * rhythm around them. Tests build either breathing-like swings or a steady rhythm with a few odd
 * intervals, give the beat under test its class, P wave data or marks, call AnalyzeSvtEpisodes and
 * read classes, marks and counters back. The counters are globals that can sway the verdict, so
 * cases start from empty tables and set them afterwards.
 */
#include "record_passes/episodes/svt_episodes.h"

#include <gtest/gtest.h>

#include <vector>

#include "support/hand_filled_beats.h"

namespace ecg {
namespace {

using Codes = std::vector<int>;

/// Breaths of ten beats each. The fifth beat of each is the fastest, the last one the slowest.
int AddBreaths(int count) {
  const int first = BeatCount + 1;
  for (int breath = 0; breath < count; ++breath) {
    for (const int rr : {200, 180, 160, 145, 130, 145, 160, 180, 200, 220})
      AddBeats(1, {.rr = rr, .reference_rr = 170});
  }
  return first;
}

/// The beat under test is the fourth of these intervals.
int AddAmidSteadyBeats(const Codes& intervals, int beat_class) {
  AddBeats(20);
  for (const int rr : intervals) AddBeats(1, {.rr = rr});
  AddBeats(20);
  BeatClasses[24] = beat_class;
  // Twenty beats in front plus the fourth interval make 24, which holds only on empty tables.
  return 24;
}

TEST(SvtEpisodes, ATachycardiaThatIsASwingOfTheSinusRhythmIsTakenBack) {
  const struct {
    int breaths, rr, p_type, rate_limit, end_rr;
    int start_mark, end_mark;
  } cases[] = {
      {8, 150, 1, 99, 170, 7, 1}, {8, 150, 1, 100, 170, -1, -1}, {8, 141, 1, 99, 170, 6, 1},
      {8, 150, 8, 99, 170, 6, 1}, {8, 150, 1, 99, 204, 6, 1},    {2, 150, 1, 99, 170, 6, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    StartEmptyBeatTables();
    NormalRateLimit = c.rate_limit;
    AddBreaths(c.breaths);
    const int start =
        AddBeats(9, {.rr = c.rr, .beat_class = 3, .mark = kParoxysmMark, .reference_rr = 170, .p_type = c.p_type});
    const int end = AddBeats(10, {.rr = c.end_rr});
    RhythmMarks[start] = kSupraventricularTachycardia;
    RhythmMarks[end] = kSinusRhythm;
    AnalyzeSvtEpisodes();
    // The first row is taken back to mark 7. Raising the limit to 100 removes both marks; an
    // interval of 141, P type 8, an end interval of 204 or only 2 breaths keeps mark 6.
    EXPECT_EQ((Codes{RhythmMarks[start], RhythmMarks[end]}), (Codes{c.start_mark, c.end_mark}));
    EXPECT_EQ(BeatClasses[end - 1], c.start_mark == 6 ? kSupraventricularBeat : kNormalBeat);
  }
}

TEST(SvtEpisodes, ExtrasystolesAndPausesInTheSwingsOfTheRhythm) {
  const struct {
    int place, old_class, mark, p_type, hidden_wave;
    int new_class, pattern_relabels;
  } cases[] = {
      {4, 3, 0, 1, 0, 0, 1}, {4, 3, 0, 3, 0, 7, 1}, {4, 3, 0, 2, 0, 3, 0}, {4, 3, kBigeminyMark, 1, 0, 3, 0},
      {9, 6, 0, 1, 0, 0, 0}, {9, 6, 0, 1, 1, 4, 0}, {9, 6, 0, 8, 0, 6, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    StartEmptyBeatTables();
    AddBreaths(8);
    // The beat lies in the ninth breath: place 4 is beat 85, the fastest with 130, and place 9 is
    // beat 90, the slowest with 220.
    const int beat = AddBreaths(3) + c.place;
    BeatClasses[beat] = c.old_class;
    EctopyMarks[beat] = c.mark;
    PWaveTypes[beat] = c.p_type;
    HiddenAtrialWaveCode[beat] = c.hidden_wave;
    AnalyzeSvtEpisodes();
    EXPECT_EQ(BeatClasses[beat], c.new_class);
    EXPECT_EQ(SvtPatternRelabelCount, c.pattern_relabels);
  }
}

TEST(SvtEpisodes, ExtrasystolesInASteadyRhythm) {
  const struct {
    const char* what;
    Codes intervals;
    int new_class;
    int class_before = kNormalBeat, earlier_findings = 0;
  } cases[] = {
      {"clearly premature", {200, 200, 200, 125, 200}, 3},
      {"compensated", {200, 200, 200, 175, 225}, 3},
      {"behind an interpolated beat", {200, 200, 80, 125, 200}, 0, kVentricularBeat},
      {"the rhythm speeds up", {200, 200, 175, 160, 160, 160, 160}, 0},
      {"speeds up fast, but a pause follows", {200, 175, 150, 130, 200, 150}, 7},
      {"hardly early, with a sinus P", {200, 200, 200, 176, 200}, 7},
      {"earlier", {200, 200, 200, 160, 200}, 3},
      {"the same in a known sinus arrhythmia", {200, 200, 200, 160, 200}, 7, kNormalBeat, 41},
  };
  for (const auto& c : cases) {
    StartEmptyBeatTables();
    const int beat = AddAmidSteadyBeats(c.intervals, kSupraventricularBeat);
    // In the interpolated case 80 + 125 = 205 is about one interval of 200, so beat 24 comes on
    // time and only the ventricular beat in front makes it look early.
    BeatClasses[beat - 1] = c.class_before;
    BeatPMatch[beat] = 1;
    // A count of 41 turns the verdict on an interval of 160 from 3 to 7.
    SvtTimingEvidenceCount = c.earlier_findings;
    AnalyzeSvtEpisodes();
    EXPECT_EQ(BeatClasses[beat], c.new_class) << c.what;
  }
}

TEST(SvtEpisodes, PausesInASteadyRhythm) {
  const struct {
    const char* what;
    Codes intervals;
    int new_class, av_block;
  } cases[] = {
      {"Wenckebach", {250, 220, 190, 300, 200}, 6, 1}, {"steps too small", {250, 205, 190, 300, 200}, 6, 0},
      {"gradual", {200, 200, 210, 376, 310}, 4, 0},    {"gradual, but short", {200, 200, 210, 375, 310}, 6, 0},
      {"abrupt", {200, 200, 190, 400, 300}, 6, 0},     {"two seconds", {200, 200, 260, 500, 400}, 6, 0},
  };
  for (const auto& c : cases) {
    StartEmptyBeatTables();
    const int beat = AddAmidSteadyBeats(c.intervals, kPauseBeat);
    AnalyzeSvtEpisodes();
    // In the Wenckebach row 250, 220, 190 falls by 30 twice; 250, 205, 190 ends with a step of 15
    // and gets no block. A block comes with PauseKind 2, no block with 0.
    EXPECT_EQ((Codes{BeatClasses[beat], AvBlockMarks[beat], PauseKind[beat]}),
              (Codes{c.new_class, c.av_block, 2 * c.av_block}))
        << c.what;
  }
}

TEST(SvtEpisodes, ARhythmThatBeginsInASettledSlowPhaseIsFollowed) {
  StartEmptyBeatTables();
  const int pause = AddAmidSteadyBeats({200, 200, 210, 376, 310, 200, 200, 200, 200, 176}, kPauseBeat);
  BeatClasses[pause + 1] = kPauseBeat;
  EctopyMarks[pause + 1] = 1;
  RhythmMarks[pause + 1] = kAtrialRhythm;
  BeatClasses[pause + 6] = kSupraventricularBeat;  // its sinus P is foreign to that rhythm
  BeatPMatch[pause + 6] = 1;
  AnalyzeSvtEpisodes();
  EXPECT_EQ(BeatClasses[pause + 1], kLateBeat);
  // This beat has an interval of 176 and a matching P wave, which in the steady rhythm above gave
  // class 7; under the atrial mark it stays.
  EXPECT_EQ(BeatClasses[pause + 6], kSupraventricularBeat);
}

TEST(SvtEpisodes, TheSecondScanJudgesEachBeatByItsOwnSurroundings) {
  StartEmptyBeatTables();
  AddBreaths(8);
  const int beat = AddBreaths(3) + 4;
  BeatClasses[beat] = kSupraventricularBeat;
  PWaveTypes[beat] = 3;
  AddBeats(1000);
  BeatClasses[1100] = kPauseBeat;  // leaves a table without any swing
  SvtPatternRelabelCount = 20;
  AnalyzeSvtEpisodes();
  // From 0 such a beat adds 1, as an earlier test expects; from 20 it adds 2, once for each scan.
  EXPECT_EQ(SvtPatternRelabelCount, 22);
}

}  // namespace
}  // namespace ecg
