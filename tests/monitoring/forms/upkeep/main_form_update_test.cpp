/*
 * Checks how form 0 follows the beats given to it, and how a description halfway between two forms
 * is built. The tests fill the shared tables by hand: StartWithBeatsOf starts the monitoring, puts
 * in the complexes and then the normal form, a test alters a few fields, and Update or a direct
 * call does the work. Results are read through references into the tables and from globals such as
 * TrackedQt, so each case has to start afresh.
 */
#include <gtest/gtest.h>

#include "../described_beats.h"
#include "monitoring/forms/form_upkeep.h"
#include "recording/beat_tables.h"

namespace ecg {
namespace {

using namespace described_beats;

constexpr Shape kTaller{{10, 170, 30}, 20, 40};

/// Form 0 is the normal one, and the beat under analysis and its neighbours have this shape.
FormRecord& StartWithBeatsOf(const Shape& shape) {
  StartMonitoring();
  // A beat without a match changes the form only under further conditions, so all complexes start
  // as matched and single cases take that away.
  for (int place = kNewComplex; place <= kSecondPreviousComplex; ++place) PutComplex(place, shape).MatchStatus = 1;
  return PutForm(0, kNormal);
}

void Update() { UpdateFormStatistics(0, FormUpdate::kOrdinary); }

TEST(MainFormUpdate, FollowsTheBeatAsFarAsALeadCanBeTrusted) {
  // The form starts with R 120 and T 30, the beat has 170 and 40. A trusted lead goes a fifth of
  // the way: 120 + 50 / 5 = 130 and 30 + 10 / 5 = 32. A form without complexes goes halfway, to
  // 145 and 35. R, top and T are held back separately: noise behind the QRS stops the top and T,
  // but not R.
  const struct {
    const char* what;
    void (*change)();
    int r, top, t;
  } cases[] = {
      {"clean", [] {}, 130, 130, 32},
      {"young form", [] { FormTable[0].ComplexCount = 0; }, 145, 145, 35},
      {"wider, with two main forms", [] { ConductionChangeEstablished = 1, CurrentComplex().Measures[1] = 21; }, 122,
       122, 31},
      {"next beat on the T wave", [] { LatestComplex().RR = 87; }, 130, 130, 30},
      {"noise behind the QRS", [] { LatestComplex().ComplexLargestDeflection[1] = 20; }, 130, 120, 30},
      {"unsteady lead", [] { CurrentComplex().LeadCodes[1] = kUnsteadyLead; }, 120, 120, 30},
      {"no match and no ST", [] { CurrentComplex().MatchStatus = 0; }, 120, 120, 30},
      {"no match", [] { CurrentComplex().MatchStatus = 0, BeatStDeviation[9][1] = 0; }, 130, 130, 32},
      {"uncertain beat", [] { BeatClasses[9] = kUncertainVentricularBeat; }, 120, 120, 30},
      {"the only wide beat", [] { CurrentComplex().SetB[1][kQrsEndElement] = 33; }, 120, 120, 30},
      {"all are wide",
       [] {
         // A QRS end of 33 holds the form back only while the other complexes are narrower.
         for (auto& complex : ComplexWindow) complex.SetB[1][kQrsEndElement] = 33;
       },
       130, 130, 32},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const FormRecord& form = StartWithBeatsOf(kTaller);
    c.change();
    Update();
    EXPECT_EQ(form.SetA[1][kRElement], c.r);
    EXPECT_EQ(form.SetA[1][kTopElement], c.top);
    EXPECT_EQ(form.SetA[1][kFirstTElement], c.t);
    // The histogram takes in a beat only if R was updated, so its count is 1 or 0.
    EXPECT_EQ(form.HistogramsA[1][kRElement].Count, c.r != 120);
  }
}

TEST(MainFormUpdate, DurationsStartFromTheFormsOwnMeans) {
  FormRecord& form = StartWithBeatsOf({{10, 120, 30}, 30, 30});
  // These real means contradict the form's whole numbers on purpose. Had the update started from
  // 50, the duration could not come out as 20.
  form.MeanRealB[1][kQrsEndElement] = 50.0F;
  form.MeasureReal1 = 50.0F;
  form.MeanRealC[1][kRElement] = 9.0F;
  form.SetC[1][kRElement] = 0;

  Update();
  EXPECT_EQ(form.Measures[kQrsMeasure], 20);
  EXPECT_EQ(form.SetC[1][kRElement], 4);
  Update();
  // The same beat gives 20 first and 21 now, so steps smaller than one unit add up over the calls.
  EXPECT_EQ(form.Measures[kQrsMeasure], 21);
  EXPECT_EQ(form.SetB[1][kQrsEndElement], 21);
}

TEST(MainFormUpdate, LinesUpShiftedWaves) {
  FormRecord& form = StartWithBeatsOf({{40, 100}});
  Describe(form, {{0, 1, 30, 120}});
  // With a shift of -2 the beat's Q and R belong to the form's S and second R: 30 + (40 - 30) / 5
  // = 32 and 120 + (100 - 120) / 5 = 116. The form's tiny R of 1 has no partner and is emptied.
  CurrentComplex().FormMatches[0].ComponentShift[1] = -2;
  CurrentComplex().SetA[1][kBottomElement] = 0;
  Update();
  EXPECT_EQ(InFirstLead(form, kRElement), Values{});
  EXPECT_EQ(form.SetA[1][kSElement], 32);
  EXPECT_EQ(form.SetA[1][kSecondRElement], 116);
  EXPECT_EQ(form.SetA[1][kBottomElement], 32);
}

TEST(MainFormUpdate, LinesUpThePhasesOfT) {
  using Phases = std::array<int, 2>;
  // In {40, 0} with {10, 38} the beat's second phase belongs to the form's first, which therefore
  // moves to second place, and the new 10 enters at half, as 5. A negative T goes halfway, from
  // -100 to -105 for -110, but -250 does not follow -400 at all.
  const struct {
    Phases form, beat, result;
  } cases[] = {
      {{0, 0}, {20, -10}, {20, -10}},    {{50, -30}, {-35, 45}, {49, -21}}, {{50, -30}, {-20, 10}, {40, -25}},
      {{40, 0}, {10, 38}, {5, 40}},      {{40, -20}, {-22, 0}, {32, -22}},  {{-100, 0}, {-110, 0}, {-105, 0}},
      {{-250, 0}, {-400, 0}, {-250, 0}}, {{5, 40}, {40, 0}, {40, 0}},
  };
  const auto set = [](QrsDescriptor& descriptor, Phases phases) {
    for (const int i : {0, 1}) {
      // An absent phase must be zero in all three values, not only in its amplitude.
      const int known = phases[i] != 0;
      qrs_forms::SetValues(descriptor, 1, kFirstTElement + i, {phases[i], known * 70, known * 20});
    }
  };
  for (const auto& c : cases) {
    FormRecord& form = StartWithBeatsOf(kNormal);
    set(form, c.form);
    set(CurrentComplex(), c.beat);
    Update();
    EXPECT_EQ((Phases{form.SetA[1][kFirstTElement], form.SetA[1][kSecondTElement]}), c.result) << &c - cases;
  }
}

TEST(MainFormUpdate, TracksQtAndNotesHowTheLeadsScatter) {
  // Small differences from 100 are followed in part, 104 giving 102 and 94 giving 98, but at 93
  // the step grows to 5.
  for (const auto& [qt, tracked] : {std::pair{104, 102}, {103, 101}, {100, 100}, {97, 99}, {94, 98}, {93, 95}}) {
    const FormRecord& form = StartWithBeatsOf(kNormal);
    BeatQt[9] = qt;
    for (int lead = 1; lead <= 3; ++lead) {
      CurrentComplex().SetC[lead][kTEndElement] = 10;
      CurrentComplex().WavePoints[lead][kTEndPoint] += 10 * lead;
      CurrentComplex().RepolarizationDifference[lead] = 10 * lead;
    }
    // Noise in the previous complex takes lead 3 out of the repolarization change, which is (10 +
    // 20) / 2 = 15. The spread of T ends still uses all three leads: 30 - 10 = 20.
    PreviousComplex().ComplexNoiseSumMid[3] = 15;
    Update();
    EXPECT_EQ(TrackedQt, tracked);
    EXPECT_EQ(form.Measures[kQtMeasure], tracked);
    EXPECT_EQ(CurrentComplex().TEnd, CurrentComplex().Onset + qt);
    EXPECT_EQ(BeatQtSpread[9], 20);
    EXPECT_EQ(BeatRepolarizationChange[9], 15);
  }
}

TEST(MainFormUpdate, AveragesARunWithoutTheOldMeans) {
  FormRecord& form = StartWithBeatsOf({{0, 200}, 30});
  PutComplex(3, {{0, 100}, 24});
  // Just over the noise limit, so its R of 900 is left out and R becomes (200 + 100) / 2 = 150.
  // Its duration still counts: (30 + 24 + 24) / 3 = 26.
  PutComplex(4, {{0, 900}, 24}).ComplexNoiseTotalWide = ScaledLimit400 + 1;
  CurrentComplex().SameAsPrevious = PreviousComplex().SameAsPrevious = 1;
  PutForm(-1, {{0, 50}, 40});

  AverageComplexesIntoForm(2, 4, 0);

  EXPECT_EQ(InFirstLead(form, kRElement), (Values{150, 5, 4}));
  EXPECT_EQ(form.SetA[1][kSElement], 30) << "no complex shows it";
  EXPECT_EQ(form.Measures[kQrsMeasure], 26);
  // The description halfway to form -1 is renewed too: (150 + 50) / 2 = 100, and (26 + 40) / 2 =
  // 33 for the QRS.
  EXPECT_EQ(SavedFormDescriptors[-1][0].SetA[1][kRElement], 100);
  EXPECT_EQ(SavedFormDescriptors[-1][0].Measures[kQrsMeasure], 33);
}

TEST(MainFormUpdate, HalfwayDescriptionPairsTheWavesThatBelongTogether) {
  StartMonitoring();
  qrs_forms::SetValues(PutForm(0, {{0, 100, 20, 151}, 20, -20}), 1, kSecondTElement, {60, 90, 30});
  PutForm(3, {{10, 51}, 20, 40});
  CompareFormAmplitudes(0, 3);
  const LeadElements& halfway = SavedFormDescriptors[0][3].SetA[1];
  // R 51 of form 3 is paired with the second R, (151 + 51) / 2 = 101, and its Q with S, (20 + 10)
  // / 2 = 15. The first R has no partner and stays 100.
  EXPECT_EQ((Values{halfway[kRElement], halfway[kSElement], halfway[kSecondRElement]}), (Values{100, 15, 101}));
  EXPECT_EQ(halfway[kFirstTElement], -20);
  EXPECT_EQ(halfway[kSecondTElement], 50);
}

TEST(MainFormUpdate, HalfwayDescriptionTakesNoStLevelForAPhaseOfT) {
  StartMonitoring();
  // As the ECG at rest leaves it: the phases of T have amplitudes, but no places.
  FormRecord& main = PutForm(0, {{0, 100}});
  main.SetA[1][kFirstTElement] = -20;
  main.SetA[1][kSecondTElement] = 60;
  qrs_forms::SetValues(PutForm(3, {{0, 50}, 20, 40}), 1, kStElement, {15, 35, 0});
  CompareFormAmplitudes(0, 3);
  EXPECT_EQ(InFirstLead(SavedFormDescriptors[0][3], kFirstTElement), (Values{-20, 0, 0}));
  // The main form's 60 has no place, so the second phase is taken whole from form 3 instead of
  // being averaged to 50.
  EXPECT_EQ(InFirstLead(SavedFormDescriptors[0][3], kSecondTElement), (Values{40, 70, 40}));
}

}  // namespace
}  // namespace ecg
