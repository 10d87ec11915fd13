/*
 * Compares, chooses and updates the templates that describe the shape of a stimulus by up to three
 * phases in each lead. ComparePComponents aligns two shapes, MatchPWaveTemplate picks the template
 * and the previous stimulus that fit a new one, and UpdatePTemplate blends a stimulus into its
 * template. Phases are numbered from 1, and a value of 0 stands for a missing phase.
 */
#include <array>

#include "monitoring/pacing/paced_window.h"
#include "monitoring/pacing/template_upkeep.h"

namespace ecg::pacing {
namespace {

using Three = std::array<int, 3>;
Phases ToPhases(const Three& values) { return MakePhases(values[0], values[1], values[2]); }

TEST(StimulusTemplateMatching, BestAlignmentOfPhases) {
  const auto compare = [](const Three& candidate, const Three& reference) {
    const PhaseComparison best = ComparePComponents(ToPhases(candidate), ToPhases(reference));
    return Three{best.shift, best.overlap, best.mismatch};
  };
  // Shifted by one, 40 meets 35 and -20 meets -18. The overlap is 35 + 18 = 53. The mismatch is 5
  // + 2 plus the unmatched 15, which makes 22.
  EXPECT_EQ(compare({40, -20}, {-15, 35, -18}), (Three{1, 53, 22}));
  EXPECT_EQ(compare({0, 0, 30}, {28}), (Three{-2, 28, 2}));
  EXPECT_EQ(compare({}, {}), (Three{0, 0, 0}));
  // Phases of opposite sign share nothing, so the overlap is 0 and the mismatch is set to 10,000
  // instead of their difference of 60.
  EXPECT_EQ(compare({30}, {-30}), (Three{0, 0, 10'000}));
}

TEST(StimulusTemplateMatching, ChoiceOfTemplateAndPreviousStimulus) {
  const auto start = [] {
    StartPacemakerWindow(3);
    PlaceStimulus(kNewComplex, kVentricularSpike, 2);
    PlaceTemplate(kAtrialSpike, 40, MakePhases(50, -20));
    PlaceTemplate(kVentricularSpike, -1, MakePhases(60, -20));
    PlaceStimulus(kLatestComplex, kAtrialSpike, 40);
  };
  const auto match = [] {
    MatchPWaveTemplate(kNewComplex, kVentricularSpike);
    return std::pair<int, int>(NewComplex().PTemplateChoice[2], NewComplex().PPreviousMatch[2]);
  };
  // Between equally good templates the atrial one wins. A position or distance of 0 reads as
  // absent, which leaves just the other template to choose and no previous stimulus to match.
  ExpectCases<std::pair<int, int>>(
      start, match,
      {
          {"the better one", [] {}, {2, 1}},
          {"equally good", [] { PlaceTemplate(kAtrialSpike, 40, MakePhases(60, -20)); }, {1, 1}},
          {"absent", [] { PTemplates.PTemplatePosition[2] = LatestComplex().PCandidateDistance[1] = 0; }, {1, 0}},
          {"too small", [] { PlaceStimulus(kNewComplex, kVentricularSpike, 2, MakePhases(15)); }, {0, 0}},
          {"noisy leads", [] { NewComplex().LeadCodes.Fill(kNoisyLead); }, {0, 0}},
          {"by the chamber", [] { VelmoFlag = 1, PacingChamber = kVentricularPacing; }, {0, 2}},
      });
}

TEST(StimulusTemplateUpkeep, PhasesAreBlendedAddedAndDropped) {
  // A matched phase is blended in with a weight of one sixth: (5 * 30 + 36) / 6 = 31, and with -36
  // it is 19. A new phase enters with three quarters of its height, -12 as -9. When the weak
  // middle phase is dropped, its neighbours join to 50 + 30 = 80, while the peak stays 50.
  const struct {
    const char* name;
    Three before, seen, after;
    int count, peak;
  } cases[]{
      {"empty lead", {}, {40, -20}, {30, -15}, 0, 0},
      {"one phase", {30}, {36}, {31}, 1, 31},
      {"the other way", {30}, {-36}, {19}, 1, 19},
      {"leading phase of the same sign", {40, -20}, {12, 40, -20}, {40, -20}, 2, 40},
      {"new leading phase", {40, -20}, {-12, 40, -20}, {-9, 40, -20}, 3, 40},
      {"new last phase", {40}, {40, -20}, {40, -15}, 2, 40},
      {"first phase missed", {-20, 60, -30}, {60}, {-15, 60, -25}, 3, 60},
      {"last phase out of reach", {60, -30, 20}, {-12, 60, -30}, {60, -30, 16}, 3, 60},
      {"first phase fades", {-12, 60}, {60}, {60}, 1, 60},
      {"middle phase fades", {50, -4, 30}, {50, -4, 30}, {80}, 1, 50},
  };
  for (const auto& c : cases) {
    StartPacemakerWindow(3);
    PlaceTemplate(kVentricularSpike, 2, ToPhases(c.before));
    PlaceStimulus(kCurrentComplex, kVentricularSpike, 2, ToPhases(c.seen));
    UpdatePTemplate(kVentricularSpike);
    const Phases& phases = PTemplates.PTemplateAmplitudes[3][kVentricularSpike];
    EXPECT_EQ((Three{phases[1], phases[2], phases[3]}), c.after) << c.name;
    EXPECT_EQ(PTemplates.PTemplateComponentCount[3][kVentricularSpike], c.count) << c.name;
    EXPECT_EQ(PTemplates.PTemplate2PeakSum, 3 * c.peak) << c.name;
  }
}

TEST(StimulusTemplateUpkeep, PositionAndWidthNeverReadAsAbsent) {
  StartPacemakerWindow(3);
  PlaceTemplate(kVentricularSpike, 1, MakePhases(60));
  PlaceStimulus(kCurrentComplex, kVentricularSpike, -4);
  CurrentComplex().PCandidateWidth[1][kVentricularSpike] = 0;
  PTemplates.PTemplateWidths[2][kVentricularSpike] = 8;
  UpdatePTemplate(kVentricularSpike);
  // Blending in -4 would pull the position down to 0, which reads as no template, so 1 is stored.
  // The width in lead 1 is kept from reaching 0 in the same way.
  EXPECT_EQ(PTemplates.PTemplatePosition[kVentricularSpike], 1);
  EXPECT_EQ(PTemplates.PTemplateWidths[1][kVentricularSpike], 1);
  EXPECT_EQ(PTemplates.PTemplateWidths[2][kVentricularSpike], 7);
}

TEST(StimulusTemplateUpkeep, StimuliOfFullScaleInTwelveLeads) {
  StartPacemakerWindow(12);
  PlaceStimulus(kCurrentComplex, kVentricularSpike, 2, MakePhases(6'500, -20, 6'500));
  CreatePTemplate(kVentricularSpike);
  // Twelve peaks of 6,500 add up to 78,000, beyond a signed 16-bit integer. The updates are
  // repeated because each blend starts from the result of the one before.
  for (int beat = 0; beat < 50; ++beat) ASSERT_NO_THROW(UpdatePTemplate(kVentricularSpike));
  EXPECT_GT(PTemplates.PTemplate2PeakSum, 32'767);
}

}  // namespace
}  // namespace ecg::pacing
