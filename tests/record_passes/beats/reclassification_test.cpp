/*
 * The tests follow the second judgement of a beat from its parts to the whole pass: JudgeForm
 * turns scores into a verdict, ReviseBeatClass turns verdict, timing and rhythm into a class, and
 * ReclassifyBeats does this for the tables with the complexes read from a file. StartBeats comes
 * first because it empties the shared tables and puts in the two forms. StoreComplexes writes one
 * record for each beat except the last, so it normally follows the last AddBeats, and its
 * directory object must live until the pass is over.
 */
#include <gtest/gtest.h>

#include "base/errors.h"
#include "monitoring/classification/reference_rr.h"
#include "record_passes/beats/beat_passes.h"
#include "record_passes/beats/class_revision.h"
#include "recording/working_files.h"
#include "stored_complexes.h"

namespace ecg {
namespace {

using namespace described_beats;
using namespace stored_beats;
using enum FormVerdict;
using Codes = std::vector<int>;

/// Five normal beats and the forms; the next beat is the sixth.
void StartBeats() {
  StartEmptyBeatTables();
  // Gives the rules a QT to compare with: the row with an interval of 90 lies within it.
  TrackedQt = 100;
  PutForm(kMainForm, kNormal);
  PutForm(1, kEctopic);
  AddBeats(5);
}

TEST(Reclassification, VerdictWeighsTheScores) {
  // Neighbouring rows bracket the margins. A further form beats an own score of 500 at 650 but not
  // at 649, so it needs a lead of 150. Against the other main form at 300 it needs 590, a lead of
  // 290, and in a paced record 340 against 100 is enough. With noise at 401, an own score of 200
  // against 100 gives no verdict, while 290 does.
  const struct {
    int own, other, further, noise;
    FormVerdict verdict;
    bool paced = false;
  } cases[] = {
      {500, -10, 100, 0, kOwnForm},
      {500, -10, 649, 0, kOwnForm},
      {500, -10, 650, 0, kFurtherForm},
      {200, -10, 100, 401, kNone},
      {290, -10, 100, 401, kOwnForm},
      {-50, -90, -10, 0, kNone},
      {-50, 300, 589, 0, kOtherMainForm},
      {-50, 300, 590, 0, kFurtherForm},
      {900, 100, 330, 0, kOtherMainForm, true},
      {-50, 100, 340, 0, kFurtherForm, true},
  };
  for (const auto& c : cases) {
    StartBeats();
    PacemakerFlag = c.paced;
    ParamRecord.CurrentForm = c.paced ? kChangedForm : kMainForm;
    // The table must agree with the evidence, so the beat gets the highest of the three scores as
    // its best.
    BeatBestScore[3] = std::max({c.own, c.other, c.further});
    const FormEvidence evidence{
        .own = c.own, .other = c.other, .further = c.further, .further_form = 1, .noise = c.noise};
    EXPECT_EQ(JudgeForm(3, evidence), c.verdict) << &c - cases;
  }
}

TEST(Reclassification, RulesReviseTheClass) {
  constexpr FormEvidence own{.verdict = kOwnForm, .own = 600, .further = 100, .further_form = 1};
  constexpr FormEvidence ectopic{.verdict = kFurtherForm, .own = -500, .further = 600, .further_form = 1};
  constexpr FormEvidence other{.verdict = kOtherMainForm, .own = -100, .other = 600, .further = 100, .further_form = 1};
  constexpr FormEvidence shapeless{.own = -400, .further = -100, .further_form = 1};
  // The evidence is passed by value, so the shared constants keep their zero noise and the changed
  // copy is returned.
  const auto noisy = [](FormEvidence evidence, int noise) { return evidence.noise = noise, evidence; };
  // The same evidence can lead to different classes, because timing and rhythm also count. The own
  // form turns class 5 into 0 on time, into 3 when early with a compensating pause, and leaves it
  // at 5 when interpolated.
  const struct {
    const char* what;
    int old_class;
    FormEvidence evidence;
    int new_class;
    int rr = 200, grade = kOnTimeGrade, rhythm = kSinusRhythm, mark = kNoMark, pacemaker = 0;
  } cases[] = {
      {"artefact in the rhythm", 1, own, 0},
      {"artefact out of it", 1, own, 1, 190},
      {"uncertain, of a clear form", 5, ectopic, 2},
      {"wide, but called supraventricular", 3, ectopic, 2, 140, kCompensatedGrade},
      {"the same outside sinus rhythm", 3, ectopic, 3, 140, kCompensatedGrade, kAtrialRhythm},
      {"changed conduction, early", 9, ectopic, 2, 140, kCompensatedGrade, kSinusRhythm, kWorseConduction},
      {"ventricular without a form", 2, shapeless, 5},
      {"uncertain and within QT", 5, shapeless, 1, 90},
      {"ventricular of the own form", 2, own, 5},
      {"uncertain of the own form", 5, own, 0},
      {"the same, early", 5, own, 3, 140, kCompensatedGrade},
      {"the same, interpolated", 5, own, 5, 100, kInterpolatedGrade},
      {"of the other main form", 2, other, 9},
      {"the same, early", 2, other, 2, 140, kCompensatedGrade},
      {"the same, paced", 2, other, 0, 200, kOnTimeGrade, kPacedRhythm, kNoMark, 1},
      {"noisy", 2, noisy(ectopic, 1801), 5},
      {"drowned in noise", 2, noisy(ectopic, 3801), 1},
      {"aberrant in fibrillation", 11, ectopic, 2, 200, kOnTimeGrade, kFibrillationRhythm},
      {"own form in fibrillation", 2, own, 0, 140, kEarlyGrade, kFibrillationRhythm},
      {"noise in fibrillation", 2, noisy(shapeless, 401), 1, 200, kOnTimeGrade, kFibrillationRhythm},
  };
  for (const auto& c : cases) {
    StartBeats();
    PacemakerFlag = c.pacemaker;
    // The beat is filed under the form that the verdict names, form 1 or the main form.
    const int form = c.evidence.verdict == kFurtherForm ? 1 : kMainForm;
    AddBeats(1, {.rr = c.rr, .beat_class = c.old_class, .mark = c.mark, .form = form});
    AddBeats(3);
    BeatBestScore[6] = std::max({c.evidence.own, c.evidence.other, c.evidence.further});
    // The timing grade reaches the rules through the current record, not through the evidence, so
    // it has to be set before the call.
    ParamRecord = RecordOf(kEctopic, c.grade);
    ReviseBeatClass(6, c.evidence, {.rhythm = c.rhythm});
    EXPECT_EQ(BeatClasses[6], c.new_class) << c.what;
  }
}

TEST(Reclassification, ComparesStoredComplexesAndMarksTheNewPatterns) {
  const WorkingDirectory directory;
  StartBeats();
  // The beats are 6 and 7 for the pair, 12 for the atrial one and 15 for the one in fibrillation.
  // Beat 13 is added as normal, yet at an interval of 140 behind beat 12 it is expected to become
  // class 3 too and to share its pair mark.
  const int pair = AddBeats(2, {.rr = 130, .beat_class = kUncertainVentricularBeat});
  AddBeats(4);
  const int atrial = AddBeats(1, {.rr = 140, .beat_class = kUncertainVentricularBeat, .form = 1});
  AddBeats(1, {.rr = 140});
  AddBeats(1, {.rr = 260});
  const int in_fibrillation = AddBeats(1, {.beat_class = kAberrantBeat, .form = 1});
  AddBeats(2);
  RhythmMarks[atrial + 1] = kFibrillationRhythm;
  const ComplexRecord ectopic = RecordOf(kEctopic, kEarlyGrade);
  StoreComplexes(
      directory,
      {{pair, ectopic}, {pair + 1, ectopic}, {atrial, RecordOf(kNormal, kEarlyGrade)}, {in_fibrillation, ectopic}});
  ReclassifyBeats();

  EXPECT_EQ(Entries(BeatClasses, pair, in_fibrillation), (Codes{2, 2, 0, 0, 0, 0, 3, 3, 0, 2}));
  EXPECT_EQ(Entries(EctopyMarks, pair, in_fibrillation), (Codes{4, 4, 0, 0, 0, 0, 4, 4, 0, 0}));
  EXPECT_EQ(Entries(BeatForm, pair, pair + 1), (Codes{1, 1}));
}

TEST(Reclassification, AMissingRecordEndsThePass) {
  const WorkingDirectory directory;
  StartBeats();
  BeatClasses[3] = kArtefactBeat;
  // Stored while there are five beats, so the file ends with beat 4 and the two ventricular beats
  // added next have no record.
  StoreComplexes(directory);
  AddBeats(2, {.beat_class = kVentricularBeat});
  EXPECT_THROW(ReclassifyBeats(), Error);
  // The revision of beat 3 happened before the error and is not rolled back.
  EXPECT_EQ(BeatClasses[3], kNormalBeat);
}

TEST(Reclassification, RunsOfChangedConductionBecomeEpisodes) {
  // Three beats of class 9 in a row open an episode, two do not. Inside it the classes swap: in
  // the first case beats 6 to 8 become 0 and the lone normal beat 9 becomes 9. The three normal
  // beats at its end close it with code 0 at beat 12; the two at the end of the second case do
  // not.
  const struct {
    Codes classes, codes, new_classes, new_codes;
  } cases[] = {
      {{9, 9, 9, 0, 9, 9, 0, 0, 0}, Codes(9, -1), {0, 0, 0, 9, 0, 0, 0, 0, 0}, {3, -1, -1, -1, -1, -1, 0, -1, -1}},
      {{9, 9, 0, 9, 9, 9, 0, 0}, Codes(8, -1), {9, 9, 0, 0, 0, 0, 0, 0}, {-1, -1, -1, 3, -1, -1, -1, -1}},
      // The mark that ends the first run makes the second one a return to normal conduction.
      {{9, 9, 9, 0, 9, 9, 9, 0, 0, 0},
       {-1, -1, -1, 3, -1, -1, -1, -1, -1, -1},
       Codes(10, 0),
       {3, -1, -1, 3, 0, -1, -1, 3, -1, -1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const WorkingDirectory directory;
    StartBeats();
    ConductionCode = kPreExcitation;
    for (std::size_t i = 0; i < c.classes.size(); ++i)
      BeatConductionCodes[AddBeats(1, {.beat_class = c.classes[i]})] = c.codes[i];
    StoreComplexes(directory);
    ReclassifyBeats();
    EXPECT_EQ(Entries(BeatClasses, 6, BeatCount), c.new_classes);
    EXPECT_EQ(Entries(BeatConductionCodes, 6, BeatCount), c.new_codes);
  }
}

TEST(Reclassification, PatternPassLeavesTheLastBeatAlone) {
  StartBeats();
  // Three ventricular beats would form a run, but beat 8 is the last one in the tables and is left
  // out, so beats 6 and 7 come out as a pair.
  AddBeats(3, {.beat_class = kVentricularBeat, .form = 1});
  MarkEctopyAllCycles();
  EXPECT_EQ(Entries(EctopyMarks, 6, 8), (Codes{kPairMark, kPairMark, kNoMark}));
}

}  // namespace
}  // namespace ecg
