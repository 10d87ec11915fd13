/*
 * Follows the further forms from the beat that opens one to their merging and renumbering. Offer
 * places a ventricular beat, matches it to the forms and then updates the templates; the order
 * counts, since the update works on the match left in the complex. Other tests call the adding and
 * merging functions directly. Beats, links and stored matches refer to forms by number, so they
 * have to follow every renumbering.
 */
#include <gtest/gtest.h>

#include "../described_beats.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_upkeep.h"
#include "monitoring/forms/upkeep/further_form_update.h"
#include "recording/beat_tables.h"

namespace ecg {
namespace {

using namespace described_beats;

constexpr int kBeat = 8;

void StartWithMainForm(int lead_count = 3) {
  StartMonitoring(lead_count);
  PutForm(0, kNormal);
}

/// Complex 3 is a ventricular beat of this shape.
void Offer(const Shape& shape) {
  PutComplex(kCurrentComplex, kNormal);
  PutComplex(kPreviousComplex, shape).RR = 140;
  BeatClasses[kBeat] = kVentricularBeat;
  MatchComplexToForms(kPreviousComplex, kUnsteadyLead);
  UpdateFormTemplates(kBeat, kPreviousComplex);
}

// The first Offer opens form 1, and the second either joins it, opens form 2 or changes no
// template. When it joins, S becomes (220 + 240) / 2 = 230. A beat that is noisy or falls on the T
// wave still gets the number of form 1, but is not counted in it.
TEST(FurtherForms, ABeatOpensAFormOrJoinsOne) {
  const struct {
    const char* what;
    Shape shape;
    void (*change)();
    int forms, form, count, beat_class;
    int leads = 3;
  } cases[] = {
      {"like the first", {{0, 20, 240}, 40, 80}, [] {}, 1, 1, 2, kVentricularBeat},
      {"like the first, in two leads", {{0, 20, 240}, 40, 80}, [] {}, 1, 1, 2, kVentricularBeat, 2},
      {"like the first, in one lead", {{0, 20, 240}, 40, 80}, [] {}, 1, 1, 2, kVentricularBeat, 1},
      {"another shape", kOtherEctopic, [] {}, 2, 2, 1, kVentricularBeat},
      {"in a fast run", kOtherEctopic, [] { PreviousComplex().EarlyPairFlag = 1; }, 1, 1, 1, kVentricularBeat},
      {"on the T wave", kEctopic, [] { TrackedQt = 160; }, 1, 1, 1, kVentricularBeat},
      {"noisy", kEctopic, [] { PreviousComplex().ComplexNoiseMaxNear.Fill(40); }, 1, 1, 1, kVentricularBeat},
      {"normal after all", kNormal, [] {}, 1, 1, 1, kUncertainVentricularBeat},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    StartWithMainForm(c.leads);
    Offer(kEctopic);
    BeatForm[kBeat] = 0;
    // Takes effect before the second Offer and lasts through it, because PutComplex leaves the
    // pair flag and the noise values as they are.
    c.change();
    Offer(c.shape);
    EXPECT_EQ(MonitoringResult.FormsInUse, c.forms);
    EXPECT_EQ(BeatForm[kBeat], c.form);
    EXPECT_EQ(FormTable[1].ComplexCount, c.count);
    EXPECT_EQ(FormTable[1].SetA[1][kSElement], c.count == 2 ? 230 : 220);
    EXPECT_EQ(BeatClasses[kBeat], c.beat_class);
  }
}

// The noisy first complex adds to the count, the measures and the waveform, but not to the waves
// of lead 1. The next one must therefore set them in full: an average over both would halve S to
// 110. The waveform holds 7 + 7 = 14 from the two.
TEST(FurtherForms, ANewFormHasItsFullSizeAtOnce) {
  StartWithMainForm();
  PortionSignalWindow[1].Fill(7);
  BeatRR[kBeat] = 140;
  BeatRR[kBeat + 1] = 260;
  // Clean enough to be counted, but not to be described.
  PreviousComplex().ComplexNoiseMaxNear[1] = 20;
  Offer(kEctopic);
  EXPECT_EQ(FormTable[1].Measures[kQrsMeasure], 40);
  EXPECT_EQ(FormTable[1].Measures[kQtMeasure], 100);

  PreviousComplex().ComplexNoiseMaxNear[1] = 0;
  qrs_forms::AddComplexToForm(kBeat, kPreviousComplex, 1);
  EXPECT_EQ(InFirstLead(FormTable[1], kSElement), (Values{220, 5, 4}));
  EXPECT_EQ(InFirstLead(FormTable[1], kFirstTElement), (Values{80, 70, 40}));
  EXPECT_EQ(MonitoringResult.FormWaveforms[1][1][FormWaveformLength], 14);
  EXPECT_EQ(FormPrematureCount[1], 2);
  EXPECT_EQ(FormConductionLink[1], kNoConductionLink);
}

TEST(FurtherForms, BelongToTheMainFormThatTheyAreLike) {
  StartWithMainForm();
  PutForm(-1, kBlocked);
  ConductionChangeEstablished = 1;
  PutComplex(kPreviousComplex, kBlocked);
  qrs_forms::AddComplexToForm(kBeat, kPreviousComplex, 1);
  EXPECT_EQ(FormConductionLink[1], -1);
}

TEST(FurtherForms, RenewTheirLinksLessOftenAsTheyGrow) {
  const struct {
    int count;
    bool renewed;
  } cases[] = {{49, true}, {51, false}, {52, true}, {55, true}, {202, false}, {205, true}, {505, false}, {510, true}};
  for (const auto& c : cases) {
    StartWithMainForm();
    // One less than the count under test, since the complex added below makes up the difference.
    PutForm(1, kNormal, c.count - 1);
    PutComplex(kPreviousComplex, kNormal);
    qrs_forms::AddComplexToForm(kBeat, kPreviousComplex, 1);
    EXPECT_EQ(FormConductionLink[1], c.renewed ? kMainForm : kNoConductionLink) << c.count;
  }
}

// With all 13 further forms in use, a new one needs a free number. Forms 3 and 7 differ by just 2
// in S, so 7 is merged into 3, giving 10 + 10 complexes and an S of 1601. Forms 8 to 13 move down
// by one, and the new form takes number 13. The beats follow: 7 becomes 3 and 13 becomes 12.
TEST(FurtherForms, TheClosestPairMakesRoomForAFourteenth) {
  StartWithMainForm();
  for (int form = 1; form <= kLastForm; ++form) PutForm(form, {{0, 10, 100 * form}, 40, 80});
  PutForm(3, {{0, 10, 1600}, 40, 80});
  PutForm(7, {{0, 10, 1602}, 40, 80});
  for (const auto& [beat, form] : {std::pair{1, 7}, {2, 13}, {3, 0}}) {
    BeatClasses[beat] = kVentricularBeat;
    BeatForm[beat] = form;
  }
  QrsComplex& latest = PutComplex(kLatestComplex, {{0, 10, 900}, 40, 80});
  MatchComplexToForms(kLatestComplex, kUnsteadyLead);
  // Taken before the renumbering, to show that the match moves from form 9 to 8 with its margin
  // unchanged.
  const int margin = latest.FormMatches[9].Margin();

  Offer(kOtherEctopic);

  EXPECT_EQ(MonitoringResult.FormsInUse, 13);
  EXPECT_EQ(FormTable[3].ComplexCount, 20);
  EXPECT_EQ(FormTable[3].SetA[1][kSElement], 1601);
  EXPECT_EQ(FormTable[3].SetB[1][kQrsEndElement], 40) << "kept, though the level at the QRS end is 0";
  EXPECT_EQ(FormTable[12].SetA[1][kSElement], 1300);
  EXPECT_EQ(FormTable[13].SetA[1][kRElement], 400);
  EXPECT_EQ((Values{BeatForm[1], BeatForm[2], BeatForm[kBeat]}), (Values{3, 12, 13}));
  EXPECT_EQ(BeatClasses[3], kUncertainVentricularBeat);

  EXPECT_EQ(latest.BestForm, 8);
  EXPECT_EQ(latest.BestFurtherForm, 8);
  EXPECT_EQ(latest.BestMatch().Margin(), margin);
  // The old match with number 13 moved down with its form, so nothing may be left for the new
  // form.
  EXPECT_EQ(latest.FormMatches[13].Similarity, 0);
}

TEST(FurtherForms, CloseTheirGaps) {
  StartMonitoring();
  for (const int form : {1, 3, 6}) PutForm(form, {{0, 10 * form}});
  // Forms 1, 3 and 6 become 1, 2 and 3. The result maps old numbers to new ones, with 0 for the
  // unused form 2.
  const FormRenumbering numbers = MergeForms(0, FormMerge::kOnlyCloseGaps);
  EXPECT_EQ((Values{numbers[2], numbers[3], numbers[6]}), (Values{0, 2, 3}));
  EXPECT_EQ(MonitoringResult.FormsInUse, 3);
  EXPECT_EQ(FormTable[3].SetA[1][kRElement], 60);
  EXPECT_EQ(FormTable[6].ComplexCount, 0);
}

// With a shift of -2, Q and R of form 1 meet S and R' of form 2. Weighted by 1 and 3 complexes, S
// is (20 + 3 * 100) / 4 = 80 and R' is (100 + 3 * 200) / 4 = 175. The small R of 4 has no partner,
// so it shrinks to 12 / 4 = 3 and is dropped.
TEST(FurtherForms, MergeWaveByWave) {
  StartMonitoring();
  PutForm(1, {{20, 100}}, 1);
  PutForm(2, {{0, 4, 100, 200}}, 3);
  for (const int form : {1, 2}) {
    for (int wave = kQElement; wave <= kSecondSElement; ++wave) {
      const auto [a, b, c] = InFirstLead(FormTable[form], wave);
      if (a != 0) AddToFormHistograms(form, 1, wave, a, b, c);
    }
  }
  FormTable[2].HistogramsA[1][kRElement] = {};
  FormTable[1].MatchRecords[2].ComponentShift[1] = -2;

  MergeFormStatistics(2, 1, 1);

  EXPECT_EQ(InFirstLead(FormTable[1], kRElement), Values{}) << "too small now";
  EXPECT_EQ(InFirstLead(FormTable[1], kSElement), (Values{80, 5, 4}));
  EXPECT_EQ(FormTable[1].SetA[1][kSecondRElement], 175);
  EXPECT_EQ(FormTable[1].HistogramsA[1][kSElement].Count, 2);
  EXPECT_EQ(FormTable[1].HistogramsA[1][kSElement].Max, 100);
  EXPECT_EQ(FormTable[1].LeadComplexCounts[1], 4);
}

}  // namespace
}  // namespace ecg
