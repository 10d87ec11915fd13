/*
 * Checks how rhythm marks are derived from P wave types, intervals and P recurrence, how episodes
 * are counted, and how marks that are too short are tidied up. Tests append stretches of
 * hand-filled beats, so the expected beat numbers follow from the stretch lengths, and read the
 * marks back from the shared tables. One test drives EpisodeRegister directly, remembering a beat
 * before it records a rhythm for the next one.
 */
#include "record_passes/episodes/rhythm_episodes.h"

#include <gtest/gtest.h>

#include "listed_marks.h"
#include "record_passes/episodes/episode_register.h"
#include "record_passes/episodes/mark_cleanup.h"

namespace ecg::episodes {
namespace {

/// Beats whose P wave has this height in every lead.
void AddWithP(int count, const HandBeat& like, int height) {
  for (int beat = AddBeats(count, like); beat <= BeatCount; ++beat) {
    BeatLeadPValid[beat].Fill(1);
    BeatLeadPPositive[beat].Fill(height);
    BeatLeadPNegative[beat].Fill(0);
  }
}

TEST(RhythmEpisodes, FollowThePType) {
  const struct {
    int beats, p_type, rr, reference_rr, height, rhythm, rate_grade;
  } cases[]{{20, 2, 200, 200, 10, kAtrialRhythm, 0},        {2, 2, 200, 200, 10, kNoRhythmMark, 0},
            {20, 3, 200, 200, 5, kDoubtfulAtrialRhythm, 0}, {20, 3, 200, 200, 6, kNoRhythmMark, 0},
            {20, kNoPWave, 300, 200, 0, kAvRhythm, 0},      {20, kNoPWave, 200, 200, 0, kAvRhythm, 1}};
  for (const auto& c : cases) {
    StartEmptyBeatTables();
    AddWithP(20, {}, 10);
    AddWithP(c.beats, {.rr = c.rr, .reference_rr = c.reference_rr, .p_type = c.p_type}, c.height);
    AddWithP(20, {}, 10);
    AnalyzeRhythmEpisodes();
    // The middle stretch begins at beat 21, and with 20 beats in it the sinus rhythm returns at
    // 41. Two beats of type 2 are too few, and type 3 gets its mark at height 5 but not at 6.
    const ListedMarks episode{{21, c.rhythm}, {41, kSinusRhythm}};
    EXPECT_EQ(MarksIn(RhythmMarks), c.rhythm == kNoRhythmMark ? ListedMarks{} : episode) << &c - cases;
    // The rate grade is kept in this table: without P waves, intervals of 300 against a reference
    // of 200 give 0, and 200 gives 1.
    EXPECT_EQ(PacingStateMarks[21], c.rate_grade);
    if (c.rhythm == kNoRhythmMark) continue;
    EXPECT_EQ(EpisodeCounts[c.rhythm], 1);
    EXPECT_EQ(EpisodeSeconds[c.rhythm], 1);
  }
}

TEST(RhythmEpisodes, FastBeatsWithoutPWaveAreNoAvRhythm) {
  const struct {
    int running, rr, reference_rr, rhythm;
  } cases[]{{kSinusRhythm, 160, 210, kSupraventricularTachycardia},
            {kSinusRhythm, 160, 200, kAvRhythm},
            {kSinusRhythm, 136, 140, kUndeterminedRhythm},
            {kDoubtfulAtrialRhythm, 136, 140, kDoubtfulAtrialRhythm}};
  for (const auto& c : cases) {
    StartEmptyBeatTables();
    PassStartRhythm = c.running;
    AddBeats(5, {.rr = c.rr, .reference_rr = c.reference_rr, .p_type = kNoPWave});
    EpisodeRegister tracker;
    tracker.BeginScan();
    tracker.Remember(2);
    tracker.RecordRhythmEpisode(kAvRhythm, 3);
    // One report is not enough; the rhythm changes with the second, one beat later.
    EXPECT_EQ(tracker.Rhythm(), c.running);
    tracker.Remember(3);
    tracker.RecordRhythmEpisode(kAvRhythm, 4);
    // The first two rows differ in the reference alone: 160 is 76 % of 210 but 80 % of 200. At 136
    // the rhythm is undetermined, unless a doubtful atrial rhythm is already running.
    EXPECT_EQ(tracker.Rhythm(), c.rhythm);
  }
}

TEST(RhythmEpisodes, RefusedRhythmLeavesTheRunningOneAlone) {
  StartEmptyBeatTables();
  AddWithP(20, {}, 10);
  AddWithP(188, {.p_type = kNoPWave}, 10);
  // Type 3 at height 10 is refused, so beats 209 to 228 stay in the AV rhythm, which ends at 229
  // as one episode.
  AddWithP(20, {.p_type = 3}, 10);
  AddWithP(20, {}, 10);
  AnalyzeRhythmEpisodes();
  EXPECT_EQ(MarksIn(RhythmMarks), (ListedMarks{{21, kAvRhythm}, {229, kSinusRhythm}}));
  EXPECT_EQ(EpisodeCounts[kAvRhythm], 1);
  EXPECT_EQ(EpisodeSeconds[kAvRhythm], 3);
}

TEST(RhythmEpisodes, AnnouncedTypeNeedsNoHistoryAndFibrillationMovesBack) {
  StartEmptyBeatTables();
  AddBeats(20);
  AddBeats(2, {.p_type = 2});
  AddBeats(40, {.p_type = 0});
  // With this code at the second beat, two beats of type 2 are enough, unlike in the first test.
  PTypeChangeCodes[22] = 12;
  SetMarks({{30, kSupraventricularTachycardia}, {40, kFibrillationRhythm}}, RhythmMarks);
  AnalyzeRhythmEpisodes();
  EXPECT_EQ(MarksIn(RhythmMarks), (ListedMarks{{21, kAtrialRhythm}, {30, kFibrillationRhythm}}));
}

TEST(RhythmEpisodes, ChangingPWavesAreMigrationOnlyWithChangingIntervals) {
  for (const int swing : {0, 20}) {
    StartEmptyBeatTables();
    for (int beat = 1; beat <= 60; ++beat) {
      const bool changing = beat > 20 && beat <= 40;
      // Within beats 21 to 40 a swing of 20 alternates 200 and 220; without it only the P waves
      // change and no mark is set.
      AddBeats(1, {.rr = 200 + (changing ? beat % 2 * swing : 0)});
      BeatPRecurrence[beat] = changing ? kUnlikeRecentP : kLikeRecentP;
    }
    AnalyzeRhythmEpisodes();
    EXPECT_EQ(MarksIn(RhythmMarks), (swing == 0 ? ListedMarks{} : ListedMarks{{21, kMigrationRhythm}, {41, 1}}));
  }
}

TEST(RhythmEpisodes, LastFromTheirOwnMarks) {
  for (const bool then_migrates : {false, true}) {
    SCOPED_TRACE(then_migrates);
    StartEmptyBeatTables();
    AddSeconds(3600);
    const int atrial = AddSeconds(60, {.p_type = 2});
    RhythmMarks[atrial] = kAtrialRhythm;
    for (int beat = 0; then_migrates && beat < 150; ++beat) {
      BeatPRecurrence[AddBeats(1, {.rr = 190 + beat % 2 * 20, .p_type = 0})] = kUnlikeRecentP;
    }
    const int sinus = AddSeconds(60);
    for (int beat = sinus; then_migrates && beat <= BeatCount; ++beat) BeatPRecurrence[beat] = kLikeRecentP;

    AnalyzeRhythmEpisodes();
    EXPECT_EQ(MarksIn(RhythmMarks).size(), then_migrates ? 3U : 2U);
    EXPECT_EQ(EpisodeCounts[kAtrialRhythm], 1);
    // Sixty seconds of atrial rhythm count as 1, so the unit is the minute. The hour in front must
    // not be included.
    EXPECT_EQ(EpisodeSeconds[kAtrialRhythm], 1);
    EXPECT_EQ(EpisodeCounts[kMigrationRhythm], then_migrates ? 1 : 0);
    EXPECT_EQ(EpisodeSeconds[kMigrationRhythm], then_migrates ? 2 : 0);
  }
}

TEST(MarkCleanup, ShortRhythmsGoToANeighbour) {
  const struct {
    ListedMarks before, after;
  } cases[]{{{{4, 2}, {30, 1}}, {{1, 2}, {30, 1}}},
            {{{5, 2}, {30, 1}}, {{5, 2}, {30, 1}}},
            {{{10, 1}, {20, 1}, {30, 2}}, {{10, 1}, {30, 2}}},
            {{{10, 1}, {20, 2}, {22, 8}}, {{10, 1}, {22, 8}}},
            {{{10, 1}, {20, 2}, {23, 8}}, {{10, 1}, {20, 2}, {23, 8}}},
            {{{10, 1}, {20, 0}, {23, 8}}, {{10, 1}, {23, 8}}},
            {{{10, 6}, {20, 2}, {22, 1}}, {{10, 6}, {20, 1}}},
            {{{10, 6}, {20, 1}, {22, 2}}, {{10, 6}, {20, 1}, {22, 2}}},
            {{{10, 4}, {20, 1}, {21, 4}}, {{10, 4}, {20, 1}, {21, 4}}}};
  for (const auto& c : cases) {
    StartEmptyBeatTables();
    AddBeats(40);
    SetMarks(c.before, RhythmMarks);
    ConsolidateRhythmMarks();
    // A first mark at beat 4 moves to 1, one at 5 stays. Two beats of code 2 join the rhythm
    // before them, or the one behind when code 6 runs, while three beats stand; code 0 goes even
    // with three. A single beat of code 1 within code 4 is left.
    EXPECT_EQ(MarksIn(RhythmMarks), c.after) << &c - cases;
    EXPECT_EQ(PassStartRhythm, c.after.contains(1) ? c.after.at(1) : kSinusRhythm);
  }
}

TEST(MarkCleanup, ShortChangeOfConductionBecomesSingleBeats) {
  StartEmptyBeatTables();
  AddBeats(40);
  SetMarks({{4, 0}, {10, 2}, {12, 0}, {20, 1}, {23, 0}}, BeatConductionCodes);
  ConsolidateConductionMarks();
  EXPECT_EQ(MarksIn(BeatConductionCodes), (ListedMarks{{1, 0}, {12, 0}, {20, 1}, {23, 0}}));
  for (int beat = 1; beat <= BeatCount; ++beat) {
    const bool changed = beat == 10 || beat == 11;
    EXPECT_EQ(BeatClasses[beat], changed ? kConductionBeat : kNormalBeat);
    // Beats 10 and 11 lose code 2 as a stretch and carry it singly; the three beats from 20 keep
    // theirs.
    EXPECT_EQ(EctopyMarks[beat], changed ? 2 : 0);
  }
}

TEST(MarkCleanup, NewRateExplainsTheBeatsAtTheStartOfARhythm) {
  for (const bool explained : {true, false}) {
    StartEmptyBeatTables();
    AddBeats(5, {.rr = 180});
    AddBeats(1, {.rr = explained ? 170 : 160, .beat_class = kSupraventricularBeat});
    AddBeats(1, {.rr = 300, .beat_class = kPauseBeat});
    AddBeats(5, {.rr = 220});
    RhythmMarks[7] = kSinusRhythm;
    // The first round has an interval of 170 after 180 and no block at beat 7; the second has 160
    // and a block, and both classes stay.
    AvBlockMarks[7] = explained ? 0 : 1;
    CorrectRhythmStartBeats();
    EXPECT_EQ(BeatClasses[6], explained ? kNormalBeat : kSupraventricularBeat);
    EXPECT_EQ(BeatClasses[7], explained ? kLateBeat : kPauseBeat);
  }
}

}  // namespace
}  // namespace ecg::episodes
