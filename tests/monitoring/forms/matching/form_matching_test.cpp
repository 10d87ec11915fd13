/*
 * Runs complexes, the stored beat and whole forms through the matching functions and checks the
 * status, best form, links and ratings that they leave in global state. A case starts the
 * monitoring, places forms and complexes by their shape, sets the flags that steer the decision
 * and then calls one function. The last test draws a real wave into the signal window, because
 * there the signal itself is matched.
 */
#include "monitoring/forms/form_matching.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "../described_beats.h"
#include "monitoring/current_beat.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/forms/form_upkeep.h"

namespace ecg {
namespace {

using namespace described_beats;

/// Halfway between kNormal and kOtherEctopic.
constexpr Shape kFusion{{10, 260, 30}, 32, -45};

// The status tells which kind of form won, while BestForm names the closest one even when nothing
// matches: the S of 900 gets kNoFormMatch and still form 1. BestFurtherForm is kept apart, so it
// is also filled when a main form wins.
TEST(FormMatching, GivesAComplexToTheFormThatItIsLike) {
  const struct {
    const char* what;
    int current_form;
    bool both_known;
    Shape shape;
    int status, best, best_further;
  } cases[] = {
      {"normal", 0, true, kNormal, kCurrentFormMatch, 0, 3},
      {"blocked", 0, true, kBlocked, kOtherMainFormMatch, -1, 3},
      {"normal again", -1, true, kNormal, kOtherMainFormMatch, 0, 3},
      {"narrow for the first time", -1, false, {{0, 30, 90}, 18, 20}, kEitherMainFormMatch, -1, 3},
      {"like the block, but narrow", 0, true, {{0, 0, 40, 110}, 20, -30}, kEitherMainFormMatch, -1, 3},
      {"ectopic", 0, false, kEctopic, kFurtherFormMatch, 1, 1},
      {"a variant of the normal form", 0, false, {{10, 90, 50}, 20, 30}, kFurtherOverMainMatch, 3, 3},
      {"fusion", 0, false, {{10, 215, 30}, 32, -45}, kFurtherOverMainMatch, 2, 2},
      {"unknown", 0, false, {{0, 20, 900}, 40, 80}, kNoFormMatch, 1, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    StartMonitoring();
    CurrentForm = c.current_form;
    ConductionChangeEstablished = c.both_known;
    PutForm(0, kNormal);
    PutForm(-1, kBlocked);
    PutForm(1, kEctopic);
    PutForm(2, kOtherEctopic);
    // Form 3 exists just in the cases that expect it as best further form, and holds two complexes
    // where it should win over the main form.
    if (c.best_further == 3) PutForm(3, {{10, 90, 50}, 20, 30}, c.best == 3 ? 2 : 1);
    CompareFormAmplitudes(0, 2);
    const QrsComplex& complex = PutComplex(2, c.shape);

    MatchComplexToForms(2, kUnsteadyLead);

    EXPECT_EQ(complex.MatchStatus, c.status);
    EXPECT_EQ(complex.BestForm, c.best);
    EXPECT_EQ(complex.BestFurtherForm, c.best_further);
  }
}

// The two newest complexes are matched again only after a lead was remeasured, a condition that
// complex 2 in the test above did not need. With every lead unsteady none can be compared: the new
// complex loses its status, while the latest one keeps what it had.
TEST(FormMatching, MatchesOnlyAChangedComplexWithEnoughLeads) {
  StartMonitoring();
  PutForm(0, kNormal);
  for (const int place : {kNewComplex, kLatestComplex}) {
    QrsComplex& complex = PutComplex(place, kNormal);
    MatchComplexToForms(place, 0);
    EXPECT_EQ(complex.MatchStatus, kNoFormMatch);

    complex.RemeasureLead[2] = 1;
    MatchComplexToForms(place, 0);
    EXPECT_EQ(complex.MatchStatus, kCurrentFormMatch);

    complex.LeadCodes.Fill(kUnsteadyLead);
    MatchComplexToForms(place, kUnsteadyLead);
    EXPECT_EQ(complex.FormMatches[0].Similarity, 0);
    EXPECT_EQ(complex.MatchStatus, place == kNewComplex ? kNoFormMatch : kCurrentFormMatch);
  }
}

// A pair needs likeness, an RR below the limit of 120 and no match with the main form. An RR of
// exactly 120 is too slow. Swing leads are the exception, as they make a pair at 120 although the
// complexes are unlike.
TEST(FormMatching, MarksFastPairsOfLikeComplexes) {
  const struct {
    const char* what;
    Shape newer;
    int rr, status, code, same, pair;
  } cases[] = {
      {"tachycardia", kEctopic, 80, kNoFormMatch, kCleanLead, 1, 1},
      {"too slow", kEctopic, 120, kNoFormMatch, kCleanLead, 1, 0},
      {"main form", kEctopic, 80, kCurrentFormMatch, kCleanLead, 1, 0},
      {"unlike", kNormal, 80, kNoFormMatch, kCleanLead, 0, 0},
      {"no leads", kEctopic, 80, kNoFormMatch, kMissingLead, 0, 0},
      {"flutter", {{0, 20, 90}, 40, 50}, 120, kNoFormMatch, kSwingLead, 0, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    StartMonitoring();
    ShortRRLimit = 120;
    PutComplex(3, kEctopic);
    QrsComplex& newer = PutComplex(2, c.newer);
    newer.RR = c.rr;
    newer.MatchStatus = c.status;
    newer.LeadCodes.Fill(c.code);

    MatchComplexToRecentComplexes(2);

    EXPECT_EQ(newer.SameAsPrevious, c.same);
    EXPECT_EQ(newer.EarlyPairFlag, c.pair);
    EXPECT_EQ(PreviousComplexMatch.Similarity > 0, c.code != kMissingLead);
    EXPECT_EQ(SwingSlotMode, c.code == kSwingLead);
  }
}

// Form 0 has exactly the shape of the stored beat, yet BestRecordForm is chosen among the further
// forms. Form 1 has no usable leads, and 2 and 3 tie, so the lower number wins even with a
// negative margin.
TEST(FormMatching, ComparesTheStoredBeat) {
  StartMonitoring();
  PutForm(1, kNormal).FormLeadCodes.Fill(kUnusableFormLead);
  PutForm(2, kOtherEctopic);
  PutForm(3, kOtherEctopic);
  PutForm(0, kEctopic);
  Describe(ParamRecord.Descriptor, kEctopic);

  MatchRecordToForms();
  EXPECT_LT(RecordFormMatches[2].Margin(), 0);
  EXPECT_EQ(BestRecordForm, 2) << "the first of the forms that could be compared";

  CompareRecordWithForm(0);
  // kEctopic against itself shares 20 + 220 + 80 = 320 in each of three leads.
  EXPECT_EQ(RecordFormMatches[0].Margin(), 3 * 320);

  ParamRecord.LeadCodes.Fill(kGoodLead);
  ReferenceParamRecord = ParamRecord;
  CompareWithReferenceComplex();
  EXPECT_EQ(ReferenceMatchVerdict, 1);
  ReferenceParamRecord.LeadCodes = {};
  CompareWithReferenceComplex();
  EXPECT_EQ(ReferenceMatchVerdict + PreviousComplexMatch.Similarity, 0);
}

TEST(FormMatching, LinksAFormOfFusionBeats) {
  StartMonitoring();
  PutForm(-1, kNormal);
  PutForm(1, kOtherEctopic);
  // R is (120 + 400) / 2 = 260, T is (30 - 120) / 2 = -45 and the width is (20 + 44) / 2 = 32, so
  // form 2 lies between its parents, forms -1 and 1.
  PutForm(2, kFusion);
  CompareFormAmplitudes(-1, 1);

  MatchFormToSavedForms(2, 1, -1);
  EXPECT_EQ(SavedFormLink[2], 0) << "form -1 counts only once the conduction has changed";
  ConductionChangeEstablished = 1;
  MatchFormToSavedForms(2, 1, -1);
  EXPECT_EQ(SavedFormLink[2], 1);
}

// The order of the two forms matters: a main wave that turns from R to S weighs 3, and from S to R
// it weighs 2, or 3 if T is inverted as well. Each form lacks complexes in a different lead, but
// one lead is reported as skipped, not two.
TEST(FormMatching, CountsLeadsByHowMuchTheyDiffer) {
  const struct {
    Shape first, second;
    int weighted;
  } cases[] = {
      {kNormal, kNormal, 0},
      {{{0, 100}}, {{0, 190}}, 1},
      {{{0, 100}, 20, 30}, {{0, 250}, 20, -60}, 2},
      {{{0, 101, 25}}, {{0, 25, 101}}, 3},
      {{{0, 25, 101}}, {{0, 101, 25}}, 2},
      {{{0, 25, 101}, 20, 40}, {{0, 101, 25}, 20, -40}, 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    StartMonitoring();
    PutForm(-1, c.first).LeadComplexCounts[2] = 0;
    PutForm(1, c.second).LeadComplexCounts[3] = 0;
    // Nobody has compared the two before.
    const ComparatorLeadCounts counts = FormDistanceFor(DistanceOf::kForm, -1, 1);
    EXPECT_EQ(counts.Weighted(), c.weighted);
    EXPECT_EQ(counts.LeadsSkipped, 1);
  }
}

// PutComplex sets the weights to 1, so lower values show that they were rated. Lead 1 agrees with
// the complex at the QRS end and T end, while the T end of lead 2 lies 200 samples late.
TEST(FormMatching, RatesHowWellTheLeadsAgree) {
  StartMonitoring();
  QrsComplex& complex = PutComplex(0, kNormal);
  complex.QrsEnd = complex.Onset + 20;
  complex.TEnd = complex.Onset + 100;
  complex.WavePoints[1][kQrsEndPoint] = complex.QrsEnd;
  complex.WavePoints[2][kTEndPoint] += 200;
  complex.SetA[2][kSecondTElement] = -10;
  complex.LeadCodes[3] = kGoodLead;

  RateComplexMeasures(0);

  EXPECT_EQ(complex.MeasureWeights[kQrsMeasure], 0.5F);
  EXPECT_EQ(complex.MeasureWeights[kQtMeasure], 0.75F);
  EXPECT_EQ(complex.MeasureWeights[3], 0.0F);
}

/// Complex 0 is one upright wave of 80 units, whose onset was found a little late.
void PutEarlyWave(int width, int swing_slope) {
  StartMonitoring(1);
  // This complex starts at 1800 and its T wave ends at 1900, exactly where a wave of width 40 from
  // 1860 ends.
  PutComplex(1, kNormal).QrsEnd = 1820;
  QrsComplex& wave = PutComplex(0, {{0, 80}, width});
  for (int i = 0; i <= width; ++i) {
    PortionSignalWindow[1][1860 + i] = static_cast<int>(80 * std::sin(std::numbers::pi * i / width));
  }
  wave.SetB[1][kSwingElement] = swing_slope;
  // Two samples after the true start at 1860.
  wave.WavePoints[1][kOnsetPoint] = 1862;
  wave.WavePoints[1][kRPoint] = wave.WavePoints[1][kTopPoint] = 1860 + width / 2;
  wave.WavePoints[1][kQrsEndPoint] = 1860 + width;
}

// A broad, gentle wave of 80 is fully T-like if the T of form 0 is 80 or 40, and less so if it is
// 20 or inverted. A narrow, steep wave is not T-like, whatever the form.
TEST(FormMatching, TellsATWaveFromAnEarlyComplex) {
  const struct {
    int width, swing_slope, form_t, likeness;
  } cases[] = {{40, 5, 80, 3}, {40, 5, 40, 3}, {40, 5, 20, 1}, {40, 5, -80, 1}, {10, 45, 80, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    PutEarlyWave(c.width, c.swing_slope);
    PutForm(0, {{10, 120, 30}, 20, c.form_t});
    PutForm(1, {{10, 120, 30}, 20, 80});
    MatchBySignal();
    EXPECT_EQ(NewComplex().TWaveLikeness, c.likeness);
    // From the late onset at 1862 a wave of 40 would measure 38, but the full width is expected.
    EXPECT_EQ(NewComplex().SetB[1][kQrsEndElement], c.width);
  }

  PutEarlyWave(40, 5);
  LatestComplex().BestForm = 1;
  // Here the fitting T is the second phase of form 1, beside a first phase of 30. MatchBySignal
  // moves it to the first place in the form itself and empties the second.
  qrs_forms::SetValues(PutForm(1, kNormal), 1, kSecondTElement, {80, 90, 35});
  MatchBySignal();
  EXPECT_EQ(NewComplex().TWaveLikeness, 3);
  EXPECT_EQ(InFirstLead(FormTable[1], kFirstTElement), (Values{80, 90, 35}));
  EXPECT_EQ(InFirstLead(FormTable[1], kSecondTElement), Values{});
}

}  // namespace
}  // namespace ecg
