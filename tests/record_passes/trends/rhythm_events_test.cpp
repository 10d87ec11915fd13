/*
 * Feeds rhythm marks to the event list one after another and checks which of them become the
 * current rhythm. StartWith sets the rhythm of the first beat and starts the list; Meet then
 * places a mark, moves the cursor to it and has it followed. Marks changed in storage take another
 * way in, through StoredMarkBeat and StoredMarkChanged. The tests also cover the side effects: the
 * list's overflow, the onset of fibrillation and an ST episode that opens.
 */
#include "record_passes/trends/rhythm_events.h"

#include "record_passes/conclusion_fixture.h"
#include "record_passes/pass_position.h"
#include "record_passes/st_episodes/st_episodes.h"
#include "record_passes/stored_marks.h"

namespace ecg::conclusion_test {
namespace {

using RhythmEvents = ConclusionFixture;

void StartWith(int rhythm) {
  AddBeats(100);
  // The mark must stand before the start, which takes the first event from it; without a mark that
  // event is sinus rhythm.
  RhythmMarks[1] = rhythm;
  StartRhythmEvents();
}

void Meet(int beat, int rhythm) {
  RhythmMarks[beat] = rhythm;
  BeatCursor = beat;
  FollowRhythmMark(1);
}

TEST_F(RhythmEvents, AFullListDropsItsOldestHundred) {
  StartWith(kNoRhythmMark);
  EXPECT_EQ(RhythmEventList.codes[1], kSinusRhythm);
  // The first event and these 1000 make 1001, so the oldest hundred go and 901 stay. Event n stood
  // at beat n, hence entry 1 now holds beat 101 and the freed entry 902 holds 0.
  for (int beat = 2; beat <= 1001; ++beat) Meet(beat, beat % 2 == 0 ? kAtrialRhythm : kSinusRhythm);
  const RhythmEventTable& list = RhythmEventList;
  EXPECT_EQ((Numbers{list.count, list.beats[1], list.beats[901], list.beats[902]}), (Numbers{901, 101, 1001, 0}));
}

TEST_F(RhythmEvents, AnEctopicRhythmThatResumesWasOnlyInterrupted) {
  // The beats behind the mark: n = normal, a = artefact, s and v = early, V = ventricular in a run. Then the old rhythm
  // is marked again.
  const struct {
    int rhythm;
    std::string beats;
    bool ends;
  } cases[] = {
      {kAtrialRhythm, "", true},
      {kFibrillationRhythm, "nsa", false},
      {kFibrillationRhythm, "nsn", true},
      {kFibrillationRhythm, "nv", true},
      {kVentricularRhythm, "nVnVn", false},
      {kVentricularRhythm, "nvn", true},
      {kAberrantTachycardia, "nVn", true},
      {kVentricularRhythm, std::string(28, 'v'), false},
      {kVentricularRhythm, std::string(29, 'v'), true},
  };
  for (const auto& c : cases) {
    StartAnew();
    StartWith(c.rhythm);
    int beat = 21;
    for (const char kind : c.beats) {
      // The position in "navs" is the class code: n is 0, a is 1, v is 2 and s is 3.
      BeatClasses[beat] = kind == 'V' ? kVentricularBeat : std::string("navs").find(kind);
      EctopyMarks[beat++] = kind == 'V' ? kRunMark : kNoMark;
    }
    // The old rhythm's mark must be in place before Meet, since the decision at beat 20 depends on
    // what lies ahead. With 28 early beats it stands at 49 and the rhythm goes on; with 29 it
    // stands at 50 and the rhythm ends.
    RhythmMarks[beat] = c.rhythm;
    Meet(20, kSinusRhythm);
    EXPECT_EQ(CurrentRhythm, c.ends ? kSinusRhythm : c.rhythm) << c.beats;
    EXPECT_EQ(RhythmEventList.count, c.ends ? 2 : 1) << c.beats;
  }
}

TEST_F(RhythmEvents, FibrillationSetsInOnlyAfterAnotherAtrialRhythm) {
  const struct {
    int first_rhythm;
    bool ventricular_between;
    int beat;
    bool stored;
    int onset;
  } cases[] = {
      {kSinusRhythm, false, 10, false, 0},       {kSinusRhythm, false, 11, false, 1},
      {kSinusRhythm, true, 50, false, 1},        {kFibrillationRhythm, true, 50, false, 0},
      {kUndeterminedRhythm, true, 50, false, 0}, {kUndeterminedRhythm, true, 50, true, 1},
  };
  for (const auto& c : cases) {
    StartAnew();
    StartWith(c.first_rhythm);
    // The ventricular rhythm does not hide what came before it: fibrillation that returns after it
    // is no onset, fibrillation after sinus rhythm is one. Without it, sinus rhythm from beat 1
    // must last until beat 11 to count; beat 10 is too early.
    if (c.ventricular_between) Meet(5, kVentricularRhythm);
    if (c.stored) {
      RhythmMarks[c.beat] = kFibrillationRhythm;
      StoredMarkBeat = c.beat;
      StoredMarkChanged = 1;
      FollowStoredRhythmMark();
    } else {
      Meet(c.beat, kFibrillationRhythm);
    }
    EXPECT_EQ((Numbers{CurrentRhythm, CurrentRhythmBeat, AfOnsetFlag}),
              (Numbers{kFibrillationRhythm, c.beat, c.onset}));
  }
}

TEST_F(RhythmEvents, NotesAnStEpisodeBeforeAVentricularRhythm) {
  StartWith(kSinusRhythm);
  // A suspected depression in one lead is enough for the ventricular rhythm to open an episode.
  StEpisodeSuspect[kDepression][3] = 2;
  Meet(20, kVentricularRhythm);
  EXPECT_EQ(StEpisodeOpenFlag, 1);

  StoredMarkBeat = 30;  // whose mark was erased
  StoredMarkChanged = 1;
  FollowStoredRhythmMark();
  // A stored change without a mark adds no third event, and the ventricular rhythm goes on.
  EXPECT_EQ((Numbers{CurrentRhythm, RhythmEventList.count, VentricularRhythmFlag}),
            (Numbers{kVentricularRhythm, 2, 1}));
}

}  // namespace
}  // namespace ecg::conclusion_test
