/*
 * Checks the passes that go over the forms of beats once a record has been read: telling a changed
 * conduction from ectopy, renaming single beats, and merging forms. Forms are built from a few
 * described shapes, so two forms with the same shape count as alike. The passes rewrite beat
 * classes, marks, forms and form counts in shared tables, and the tests compare short ranges of
 * these. SumTransientBlocks follows ClassifyConductionForms where both are run.
 */
#include <gtest/gtest.h>

#include "record_passes/beats/beat_passes.h"
#include "recording/working_files.h"
#include "stored_complexes.h"

namespace ecg {
namespace {

using namespace described_beats;
using Codes = std::vector<int>;

/// Form 1 is a further ectopic form, form 2 is like the changed conduction, form 3 like the normal one.
void StartWithTwoConductions() {
  StartEmptyBeatTables();
  PutForm(kMainForm, kNormal);
  PutForm(kChangedForm, kOtherEctopic);
  PutForm(1, kEctopic);
  PutForm(2, kOtherEctopic);
  PutForm(3, kNormal);
  ConductionChangeEstablished = 1;
  ConductionCode = kRightBundleBranchBlock;
  AddBeats(10);
}

// Returns the ventricular beat, not the last one added. The beat behind it takes next_rr, so 120
// and 280 make an early beat with a full pause, together as long as two beats of 200. Each call
// adds five beats.
int AddVentricularBeat(int form, int rr = 200, int next_rr = 200) {
  const int beat = AddBeats(1, {.rr = rr, .beat_class = kVentricularBeat, .form = form});
  AddBeats(1, {.rr = next_rr});
  AddBeats(3);
  return beat;
}

// Two early beats mark form 2 as premature beside seven on time, but not beside eight. Six early
// ones and none on time also take the conduction change back, unless there is a pacemaker or an
// episode of at least five beats.
TEST(ConductionForms, TimingTellsWhetherTheChangedFormIsAConduction) {
  const struct {
    int early, on_time, pacemaker, beats_in_episode;
    bool premature, taken_back;
  } cases[] = {
      {2, 7, 0, 0, true, false}, {2, 8, 0, 0, false, false}, {5, 0, 0, 0, true, false}, {6, 0, 0, 0, true, true},
      {6, 0, 1, 0, true, false}, {6, 0, 0, 4, true, true},   {6, 0, 0, 5, true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    StartWithTwoConductions();
    PacemakerFlag = c.pacemaker;
    for (int i = 0; i < c.early; ++i) AddVentricularBeat(2, 120, 280);
    for (int i = 0; i < c.on_time; ++i) AddVentricularBeat(2);
    // The code stands on the first beat alone and holds until another one follows, so the episode
    // runs to the end of the record.
    if (c.beats_in_episode > 0) BeatConductionCodes[AddBeats(c.beats_in_episode)] = kWorseConduction;
    ClassifyConductionForms();

    EXPECT_EQ(Entries(PrematureFormFlags, 1, 3), (Codes{0, c.premature, 0}));
    EXPECT_EQ(Entries(ConductionFormFlags[kChangedForm], 1, 3), (Codes{0, !c.taken_back, 0}));
    EXPECT_EQ(Entries(ConductionFormFlags[kMainForm], 1, 3), (Codes{0, 0, 1}));
    // Taking back clears three things together: the established change, the flag of the like form
    // and the QRS measure of the changed main form.
    EXPECT_EQ(ConductionChangeEstablished == 0, c.taken_back);
    EXPECT_EQ(FormTable[kChangedForm].Measures[kQrsMeasure] == 0, c.taken_back);
  }
}

TEST(ConductionForms, AnEpisodeThatIsTakenBackBecomesAVentricularRun) {
  StartWithTwoConductions();
  // Six early beats and none on time, which is what makes the pass take the change back.
  for (int i = 0; i < 6; ++i) AddVentricularBeat(2, 120, 280);
  const int first = AddBeats(2, {.form = kChangedForm});
  AddBeats(1, {.beat_class = kSupraventricularBeat, .form = 1});
  AddBeats(1, {.beat_class = kConductionBeat});
  AddBeats(1);
  AddBeats(1, {.beat_class = kConductionBeat, .form = kChangedForm});
  BeatConductionCodes[first] = kWorseConduction;
  BeatConductionCodes[first + 1] = kRightBundleBranchBlock;
  BeatConductionCodes[first + 4] = kNormalConduction;
  ClassifyConductionForms();

  // The two beats of the changed form move to form 2, the ectopic form of the same shape, and
  // become ventricular. The supraventricular beat keeps its class and form but gets the mark of
  // the run. The last beat lies behind the episode, so it changes class and form without a mark.
  EXPECT_EQ(Entries(BeatClasses, first, first + 5), (Codes{2, 2, 5, 0, 0, 2}));
  EXPECT_EQ(Entries(EctopyMarks, first, first + 5), (Codes{5, 5, 5, 0, 0, 0}));
  EXPECT_EQ(Entries(BeatForm, first, first + 5), (Codes{2, 2, 1, 0, 0, 2}));
  EXPECT_EQ(Entries(BeatConductionCodes, first, first + 5), Codes(6, -1));
}

TEST(TransientBlocks, BeatsOnTimeThatAreLikeAMainFormAreConducted) {
  const struct {
    int form, rr;
    bool in_episode;
    int beat_class, mark;
  } cases[] = {
      {2, 200, false, kConductionBeat, kRightBundleBranchBlock},
      {2, 165, false, kVentricularBeat, 0},
      {1, 200, false, kVentricularBeat, 0},
      {3, 200, false, kVentricularBeat, 0},
      {2, 200, true, kSupraventricularBeat, 0},
      {3, 200, true, kConductionBeat, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    StartWithTwoConductions();
    // From beat 2 on the changed conduction is the prevailing one, which turns the roles round:
    // form 3 now stands for a change of conduction, and form 2 for a supraventricular beat.
    if (c.in_episode) BeatConductionCodes[2] = kRightBundleBranchBlock;
    const int beat = AddVentricularBeat(c.form, c.rr);
    ClassifyConductionForms();
    SumTransientBlocks();
    EXPECT_EQ(BeatClasses[beat], c.beat_class);
    EXPECT_EQ(EctopyMarks[beat], c.mark);
    // A beat that stops being ventricular is also taken off the count of its form, 10 to 9.
    EXPECT_EQ(FormTable[c.form].ComplexCount, c.beat_class == kVentricularBeat ? 10 : 9);
  }
}

TEST(TransientBlocks, AWorseConductionIsNamedByItsFirstBeatsAsFarAsTheyAreStored) {
  const WorkingDirectory directory;
  StartWithTwoConductions();
  BeatConductionCodes[2] = BeatConductionCodes[9] = kWorseConduction;
  BeatConductionCodes[6] = kNormalConduction;
  // The first episode covers beats 2 to 5, and its stored beat 4 looks like the changed form,
  // which names the block. Beat 9 is stored too but is like neither main form, so its episode
  // keeps the general code.
  StoreComplexes(directory, {{4, RecordOf(kOtherEctopic)}, {9, RecordOf(kEctopic)}});
  SumTransientBlocks();
  EXPECT_EQ(BeatConductionCodes[2], kRightBundleBranchBlock);
  EXPECT_EQ(BeatConductionCodes[9], kWorseConduction);
}

TEST(FormRevision, DropsUnusedFormsAndMergesLikeOnes) {
  StartEmptyBeatTables();
  PutForm(1, kBlocked);
  PutForm(2, kEctopic);
  PutForm(3, kOtherEctopic);
  PutForm(4, kEctopic);
  AddBeats(2, {.beat_class = kVentricularBeat, .form = 2});
  AddBeats(1, {.beat_class = kUncertainVentricularBeat, .form = 3});
  AddBeats(1, {.beat_class = kAberrantBeat, .form = 4});
  MergeSimilarForms();

  EXPECT_EQ(MonitoringResult.FormsInUse, 2);
  // Form 1 has no beats and goes, forms 2 and 4 share a shape and become the new 1, and form 3
  // moves up to 2. The beats must be renumbered along with the table.
  EXPECT_EQ(Entries(BeatForm, 1, 4), (Codes{1, 1, 2, 1}));
  EXPECT_EQ(FormTable[1].ComplexCount, 3);
  EXPECT_EQ(FormTable[1].AberrantCount, 1);
  EXPECT_EQ(FormTable[2].ComplexCount, 1);
}

// With 1 aberrant complex in 10 the beat of class 11 becomes 2, with 6 the others become 11, and
// from 2 to 5 nothing changes.
TEST(FormRevision, BeatsFollowTheAberrantShareOfTheirForm) {
  for (const auto& [aberrant, classes] :
       std::map<int, Codes>{{1, {2, 2, 9}}, {2, {11, 2, 9}}, {5, {11, 2, 9}}, {6, {11, 11, 11}}}) {
    StartEmptyBeatTables();
    PutForm(1, kEctopic, 10).AberrantCount = aberrant;
    for (const int beat_class : {11, 2, 9, 0}) AddBeats(1, {.beat_class = beat_class, .form = 1});
    RelabelAberrantByForm();
    EXPECT_EQ(Entries(BeatClasses, 1, 3), classes) << aberrant;
  }
}

}  // namespace
}  // namespace ecg
