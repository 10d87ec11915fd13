/*
 * Tests how wide or split QRS complexes are named and how the program moves between two learnt
 * forms, using measurements written by hand instead of a signal. StartBeatsOf prepares a narrow
 * main form and three alike beats. SplitR and the tests then alter these beats before calling
 * ChooseConductionCode, SwitchConductionState or DetectConductionChange. Input and result both
 * pass through shared state such as ComplexWindow, FormTable and CurrentForm, so each case fills
 * the window afresh. The exception is the test of a block that comes and goes, whose second half
 * builds on the state left by the first.
 */
#include "monitoring/classification/conduction_change.h"

#include <gtest/gtest.h>

#include <functional>

#include "monitoring/classification/conduction/conduction_code.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/answer_state.h"
#include "support/hand_filled_window.h"

namespace ecg {
namespace {

// The loop counts upwards from the current complex to older ones, so it relies on the three
// constants being consecutive. In the window of ten intervals these are beats 8, 7 and 6.
void ForLatestThree(const std::function<void(QrsComplex&)>& change) {
  for (int complex = kCurrentComplex; complex <= kSecondPreviousComplex; ++complex) change(ComplexWindow[complex]);
}

// Gives all leads the same R of 100 and puts a third of the duration, in whole samples, into the
// top entry: 34 gives 11 and 22 gives 7. A test below tells forms apart by that 7. Only the leads
// up to LeadCount are filled, so the window must have been started first.
void Shape(QrsDescriptor& descriptor, int duration) {
  descriptor.Measures[kQrsMeasure] = duration;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    descriptor.SetA[lead][kRElement] = descriptor.SetA[lead][kTopElement] = 100;
    descriptor.SetC[lead][kTopElement] = duration / 3;
  }
}

/// A main form of 22 samples, and beats 6 to 8 alike and of this duration.
void StartBeatsOf(int duration, int lead_count = 12) {
  StartEmptyWindow(lead_count);
  SetIntervals(std::vector<int>(10, 200));
  ReferenceRR = 200;
  // The same limit in two units: at 250 samples a second, 0.111 s is 27.75 samples, rounded to 28.
  QrsWidthLimit = 0.111F;
  QrsWidthLimitSamples = 28;
  Shape(FormTable[kMainForm], 22);
  ForLatestThree([&](QrsComplex& complex) {
    Shape(complex, duration);
    complex.LeadCodes.Fill(kCleanLead);
    complex.SameAsPrevious = 1;
  });
}

// Adds a second R half as high as the first, which Shape sets to 100. It changes the beats already
// in the window, so it has to follow StartBeatsOf.
void SplitR(int lead) {
  ForLatestThree([&](QrsComplex& complex) { complex.SetA[lead][kSecondRElement] = 50; });
}

// The widths 25 and 26 lie on either side of the step from merely worse conduction to a bundle
// branch block, with the same split in V1. At 34, a split in I, V1 and V6 means the left side, but
// without V6 no side is named. Four slurred leads outweigh the split in V1, whereas three without
// a split don't suffice for pre-excitation. With a PQ of 25 against the reference of 40, one
// slurred lead is enough.
TEST(ConductionKind, FollowsWidthSlursAndTheSideOfASplitR) {
  const struct {
    int lead_count, duration;
    std::vector<int> split_leads;
    int slurred_leads, pq, code;
  } cases[] = {
      {12, 16, {}, 0, 40, kNormalConduction},
      {12, 25, {kLeadV1}, 0, 40, kWorseConduction},
      {12, 26, {kLeadV1}, 0, 40, kRightBundleBranchBlock},
      {12, 34, {kLeadI, kLeadV1, kLeadV6}, 0, 40, kLeftBundleBranchBlock},
      {12, 34, {kLeadI, kLeadV1}, 0, 40, kWorseConduction},
      {12, 34, {kLeadV1}, 4, 40, kPreExcitation},
      {12, 34, {}, 3, 40, kWorseConduction},
      {12, 34, {}, 1, 25, kPreExcitation},
  };
  for (const auto& c : cases) {
    StartBeatsOf(c.duration, c.lead_count);
    CurrentPReference().RefPQ = 40;
    for (const int beat : {6, 7, 8}) BeatPQ[beat] = c.pq;
    for (const int lead : c.split_leads) SplitR(lead);
    for (int lead = 1; lead <= c.slurred_leads; ++lead) {
      ForLatestThree([&](QrsComplex& complex) { complex.SetC[lead][kNotchElement] = kSlurWidth; });
    }
    // The pointer difference is the index of the case, which names the failing row.
    EXPECT_EQ(ChooseConductionCode(kCurrentComplex, kSecondPreviousComplex), c.code) << "case " << &c - cases;
  }
}

// A split R is entered by its place among the leads in use, but the side follows from the channel
// behind that place. With channel 1 of three left out, place 1 holds channel 2, so the same split
// changes from right to left. In the last case channels 7, 8, 11 and 12 remain, and place 1 is
// channel 7.
TEST(ConductionKind, TakesTheSideFromTheRecordersChannel) {
  const struct {
    int lead_count;
    std::vector<int> bad_channels;
    int split_place, code;
  } cases[] = {
      {3, {}, 1, kRightBundleBranchBlock},
      {3, {}, 2, kLeftBundleBranchBlock},
      {3, {1}, 1, kLeftBundleBranchBlock},
      {3, {2}, 2, kWorseConduction},
      {4, {}, 3, kRightBundleBranchBlock},
      {4, {}, 4, kLeftBundleBranchBlock},
      {12, {1, 2, 3, 4, 5, 6, 9, 10}, 1, kRightBundleBranchBlock},
  };
  for (const auto& c : cases) {
    StartBeatsOf(34, c.lead_count);
    for (int lead = 1; lead <= kMaxLeads; ++lead) LeadList[lead] = lead;  // as every recording starts
    for (const int channel : c.bad_channels) BadLeadFlags[channel] = 1;
    // Has to come before SplitR, because split_place counts in the list that is left after the
    // exclusion.
    ExcludeBadLeads();
    SplitR(c.split_place);
    EXPECT_EQ(ChooseConductionCode(kCurrentComplex, kSecondPreviousComplex), c.code) << "case " << &c - cases;
  }
}

// The call starts at the second previous complex, beat 9, yet the change is dated back to beat 5.
// Beats 6 and 7 of class 1 lie inside the run and keep their class, while the beats of class 9
// from 5 onwards are reset to 0. Beat 1 also has class 9 but lies before the run and stays as it
// is.
TEST(ConductionSwitch, BeginsAtTheFirstBeatOfTheRun) {
  StartEmptyWindow(1);
  SetIntervals({200, 200, 200, 200, 200, 200, 200, 200, 200, 201, 200, 200, 200});
  const std::vector<int> classes = {9, 1, 1, 1, 9, 1, 1, 9, 9, 9, 9, 9};
  for (int beat = 1; beat <= BeatCount; ++beat) BeatClasses[beat] = classes[beat - 1];
  // The switch exchanges the roles of the two forms, so 1 and -1 change places, as do 3 and -2. A
  // status of -3 becomes 1.
  const std::vector<int> before = {1, 3, -1, -2, -3};
  const std::vector<int> after = {-1, -2, 1, 3, 1};
  for (int complex = 0; complex <= 4; ++complex) ComplexWindow[complex].MatchStatus = before[complex];
  ConductionCode = kPreExcitation;
  // The QT of the form switched to must turn up in TrackedQt at the end.
  FormTable[kChangedForm].Measures[kQtMeasure] = 105;

  SwitchConductionState(kSecondPreviousComplex);

  EXPECT_EQ(CurrentForm, kChangedForm);
  EXPECT_EQ(BeatConductionCodes[5], kPreExcitation);
  for (int beat = 1; beat <= BeatCount; ++beat) {
    EXPECT_EQ(BeatClasses[beat], beat >= 5 && classes[beat - 1] == 9 ? 0 : classes[beat - 1]) << beat;
  }
  for (int complex = 0; complex <= 4; ++complex) EXPECT_EQ(ComplexWindow[complex].MatchStatus, after[complex]);
  EXPECT_EQ(ConclusionLines[1], " - преходящий WPW ");
  EXPECT_EQ(ReferenceRR, 200);
  EXPECT_EQ(TrackedQt, 105);
}

TEST(ConductionDetection, FollowsABlockThatComesAndGoes) {
  StartBeatsOf(34);
  SplitR(kLeadV1);
  DetectConductionChange(kCurrentComplex);
  EXPECT_EQ(CurrentForm, kChangedForm);
  EXPECT_EQ(ConductionChangeEstablished, 1);
  EXPECT_EQ(BeatConductionCodes[6], kRightBundleBranchBlock);
  EXPECT_EQ(CurrentComplex().MatchStatus, kCurrentFormMatch);

  // Twenty intervals make beat 18 the current one, so the three latest are now 16 to 18 and the
  // return is dated to beat 16.
  SetIntervals(std::vector<int>(20, 200));
  // The changed form gets the width of the block, so that the narrow beats that follow differ from
  // the form in use.
  Shape(FormTable[kChangedForm], 34);
  ForLatestThree([](QrsComplex& complex) { Shape(complex, 22); });
  DetectConductionChange(kCurrentComplex);
  EXPECT_EQ(CurrentForm, kMainForm);
  EXPECT_EQ(BeatConductionCodes[16], kNormalConduction);
  // The beat is marked as normal, but ConductionCode still holds the block that has passed.
  EXPECT_EQ(ConductionCode, kRightBundleBranchBlock);
  EXPECT_EQ(ConclusionLines[1], " - преходящая БПН ");
  EXPECT_EQ(ConclusionLines[2], " - восстановилось нормальное проведение в желудочках ");
}

// The first row shows that the prepared beats alone cause the switch. Each further row spoils one
// condition and must leave the main form in use. The early beat comes at 160, which is 80 per cent
// of the reference of 200.
TEST(ConductionDetection, NeedsThreeQuietBeatsOnTime) {
  const struct {
    const char* name;
    std::function<void()> change;
    int form;
  } cases[] = {
      {"nothing amiss", [] {}, kChangedForm},
      {"noise", [] { PreviousComplex().ComplexNoiseTotalWide = 481; }, kMainForm},
      {"an early beat", [] { SecondPreviousComplex().RR = 160; }, kMainForm},
      {"unlike beats", [] { PreviousComplex().SameAsPrevious = 0; }, kMainForm},
      {"a known form matches",
       [] {
         ConductionChangeEstablished = 1;
         PreviousComplex().MatchStatus = kCurrentFormMatch;
       },
       kMainForm},
  };
  for (const auto& c : cases) {
    StartBeatsOf(34);
    c.change();
    DetectConductionChange(kCurrentComplex);
    EXPECT_EQ(CurrentForm, c.form) << c.name;
  }
}

// When monitoring, the switch happens at once and the main form keeps its 500 complexes. Otherwise
// a new pass is requested, the main form stays current and the old record is found in the place of
// the changed form. Neither way writes a conclusion.
TEST(ConductionDetection, GivesUpTheMainFormOnlyForANewPass) {
  for (const bool monitoring : {true, false}) {
    // All peaks are wider, but one short measurement pulls the mean duration below that of the form.
    StartBeatsOf(41);
    OnlineMode = monitoring ? 2 : 0;
    FormTable[kMainForm].Measures[kQrsMeasure] = 40;
    FormTable[kMainForm].ComplexCount = 500;
    // The mean of 41, 20 and 41 is 34, below the 40 of the form, although the two other beats are
    // wider than it.
    PreviousComplex().Measures[kQrsMeasure] = 20;

    DetectConductionChange(kCurrentComplex);

    EXPECT_EQ(CurrentForm, monitoring ? kChangedForm : kMainForm);
    EXPECT_EQ(ConductionRepassRequest, monitoring ? 0 : 1);
    EXPECT_EQ(ConclusionLineCount, 0);
    const FormRecord& learnt = FormTable[monitoring ? kMainForm : kChangedForm];
    EXPECT_EQ(learnt.ComplexCount, 500);
    // 7 is a third of the main form's 22 samples, so it proves that this is the old record. The
    // new beats of 41 would give 13.
    EXPECT_EQ(learnt.SetC[1][kTopElement], 7);
  }
}

// Width 22 equals that of the main form, so there is no switch. Instead the uncertain previous
// beat is settled as normal.
TEST(ConductionDetection, TakesAlikeBeatsOfTheUsualWidthForNormal) {
  StartBeatsOf(22);
  BeatClasses[PreviousBeat] = kUncertainVentricularBeat;
  DetectConductionChange(kCurrentComplex);
  EXPECT_EQ(CurrentForm, kMainForm);
  EXPECT_EQ(BeatClasses[PreviousBeat], kNormalBeat);
  EXPECT_EQ(ConductionBeatCount, 1);
}

}  // namespace
}  // namespace ecg
