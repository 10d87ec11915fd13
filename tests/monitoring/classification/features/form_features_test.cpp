/*
 * Checks how ComputeFormFeatures compares the current beat with a form lead by lead and sums up
 * the result in LeadFeatureCounts and a change score. Start supplies clean beats that resemble the
 * form, and each test then spoils one property, such as noise, baseline slope or a wave point. The
 * call reads neighbouring complexes too, and it can alter lead codes, T amplitudes and the noise
 * of the latest complex. Every case therefore starts from fresh beats.
 */
#include <gtest/gtest.h>

#include <functional>

#include "monitoring/classification/beat_classification.h"
#include "monitoring/current_beat.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/recent_beats.h"
#include "support/clean_beats.h"

namespace ecg {
namespace {

void Start(int lead_count) { StartCleanBeats(lead_count, {200, 200, 200, 200, 200, 200}); }

/// The entries of LeadFeatureCounts that aren't 0, each as often as it counts.
std::vector<int> CountedFeatures() {
  ComputeFormFeatures(kMainForm);
  std::vector<int> features;
  // Walks from the first to the last feature, so the expected lists must be in the order of the
  // constants. A count of 2 appears as the same feature twice.
  for (int feature = kChangedLeads; feature <= kNarrowerLeads; ++feature) {
    for (int i = 0; i < LeadFeatureCounts[feature]; ++i) features.push_back(feature);
  }
  return features;
}

TEST(FormFeatures, TellAChangedLeadFromADisturbedOne) {
  struct Case {
    const char* what;
    std::function<void()> change;
    std::vector<int> features;
    float score;
  };
  // With one lead, each row shows the full set of counts. A lead may have several features at
  // once, and the score needn't follow them: a QRS that is far too wide is left out but keeps its
  // 6.5. A baseline that turns from 1.4 to -1.4 removes the lead from the changed ones and lowers
  // the score to 2.5.
  const Case cases[]{
      {"like the form", [] {}, {kSimilarLeads}, 0},
      {"changed", [] { GradeLeadAsChanged(1); }, {kChangedLeads, kWiderLeads, kCleanChangedLeads}, 6.5},
      {"changed on a turning baseline",
       [] {
         GradeLeadAsChanged(1);
         LeadOnsetSlope[1][kFromPreviousBeat] = 1.4F;
         LeadOnsetSlope[1][kToNextBeat] = -1.4F;
       },
       {kWiderLeads, kDisturbedLookingLeads, kDisturbedLookingLeads},
       2.5},
      {"changed among artefacts",
       [] {
         GradeLeadAsChanged(1);
         // All ten slots name the previous beat with lead 1 compared with an artefact. This
         // reduces the score to 6.5 * 105 / 228, about 3.0, and the lead no longer counts as wider
         // or as clean.
         for (int slot = 1; slot <= 10; ++slot) {
           RecentBeatRing[slot] = PreviousBeat;
           RecentBeatValues[slot][1] = kComparedWithArtefact;
         }
       },
       {kChangedLeads},
       6.5F * 105 / 228},
      {"far too wide",
       [] {
         GradeLeadAsChanged(1);
         CurrentComplex().SetB[1][kQrsEndElement] = 70;
       },
       {kLeftOutLeads},
       6.5},
      {"narrower",
       [] { CurrentComplex().FormMatches[kMainForm].PositionGrades[1][kQrsEndElement] = -1; },
       {kSimilarLeads, kDisturbedLookingLeads, kNarrowerLeads},
       0},
      {"without a T wave",
       [] { CurrentComplex().SetA[1][kFirstTElement] = 5; },
       {kSimilarLeads, kDisturbedLookingLeads},
       0},
      {"merely very good", [] { CurrentComplex().LeadCodes[1] = kVeryGoodLead; }, {kSimilarLeads, kQuietGoodLeads}, 0},
      {"noisy", [] { CurrentComplex().ComplexNoiseMaxNear[1] = 90; }, {kDisturbedLeads}, 0},
      {"off in all beats",
       [] {
         for (QrsComplex& complex : ComplexWindow) complex.LeadCodes[1] = kMissingLead;
       },
       {},
       0},
  };
  for (const Case& c : cases) {
    Start(1);
    c.change();
    EXPECT_EQ(CountedFeatures(), c.features) << c.what;
    EXPECT_FLOAT_EQ(LeadChangeScoreSumAdj, c.score) << c.what;
  }
}

// With two leads, one that is noisy throughout isn't counted at all, so only the good one appears.
// A single better complex, either the previous or the latest, is enough to make the noise count
// against this beat.
TEST(FormFeatures, ALeadThatIsNoisyInAllBeatsDisturbsThisOneOnlyWhereNoOtherIsLeft) {
  for (const int lead_count : {1, 2}) {
    Start(lead_count);
    for (QrsComplex& complex : ComplexWindow) complex.LeadCodes[1] = kNoisyLead;
    EXPECT_EQ(CountedFeatures(), std::vector{lead_count == 1 ? kDisturbedLeads : kSimilarLeads});
  }
  for (const int good_complex : {kPreviousComplex, kLatestComplex}) {
    Start(2);
    for (QrsComplex& complex : ComplexWindow) complex.LeadCodes[1] = kNoisyLead;
    ComplexWindow[good_complex].LeadCodes[1] = kGoodLead;
    EXPECT_EQ(CountedFeatures(), (std::vector{kSimilarLeads, kDisturbedLeads})) << "not in all beats";
  }
}

// The spike is drawn into the signal itself, not into a stored measurement. It must reach the
// latest complex within the same call, while the lead still counts as similar.
TEST(FormFeatures, ASpikeBehindTheQrsIsEnteredAsNoiseAtOnce) {
  Start(1);
  const int position = CurrentComplex().Onset + 32;
  PortionSignalWindow[1][position] = 90;
  EXPECT_EQ(CountedFeatures(), (std::vector<int>{kSimilarLeads, kLeftOutLeads}));
  EXPECT_GT(LatestComplex().ComplexLargestDeflection[1], 70);
}

TEST(FormFeatures, ALowAndBluntQrsLooksDisturbedOnlyWhenItsFallCanBeMeasured) {
  for (const bool has_top : {true, false}) {
    Start(2);
    QrsComplex& complex = CurrentComplex();
    // The flat line from 10 samples before the onset to 30 behind it removes any steep fall from
    // the signal, while the stored swing of 60 remains.
    DrawIntoWindow(1, {{complex.Onset - 10, 0}, {complex.Onset + 30, 0}});
    complex.SetA[1][kSwingElement] = 60;
    if (!has_top) complex.WavePoints[1][kTopPoint] = kNoPosition;
    ComputeFormFeatures(kMainForm);
    EXPECT_EQ(LeadFeatureCounts[kDisturbedLookingLeads], has_top ? 1 : 0);
  }
}

// With three clean leads, the one with the larger noise, 80 against 75, is graded down to
// unsteady. Once the third is noisy, both keep their code, so that no further lead is lost.
TEST(FormFeatures, TheNoisiestLeadIsSparedOnlyWhenAllAreGood) {
  for (const int third_code : {kCleanLead, kNoisyLead}) {
    Start(3);
    CurrentComplex().ComplexNoiseMaxNear[1] = 75;
    CurrentComplex().ComplexNoiseMaxNear[2] = 80;
    CurrentComplex().LeadCodes[3] = third_code;
    ComputeFormFeatures(kMainForm);
    EXPECT_EQ(CurrentComplex().LeadCodes[1], kCleanLead);
    EXPECT_EQ(CurrentComplex().LeadCodes[2], third_code == kCleanLead ? kUnsteadyLead : kCleanLead);
  }
}

TEST(FormFeatures, TheNextPWaveIsTakenOutOfT) {
  // The fifth interval is the one behind the current beat. With a PQ of 45 the next P begins 100 -
  // 45 = 55 samples after this onset, where it overlaps the T wave.
  StartCleanBeats(2, {200, 200, 200, 200, 100, 200});
  CurrentPReference().RefPQ = 45;
  CurrentPReference().RefPositive[1] = 12;
  CurrentPReference().RefPositive[2] = 40;
  ComputeFormFeatures(kMainForm);
  // A P of 12 leaves 18 of the T wave. In lead 2 the P of 40 is larger than the T, and the result
  // stops at 0 instead of turning negative.
  EXPECT_EQ(CurrentComplex().SetA[1][kFirstTElement], 18);
  EXPECT_EQ(CurrentComplex().SetA[2][kFirstTElement], 0);
}

TEST(FormFeatures, BaselineIsUnsteadyWhenSteepOrBent) {
  Start(1);
  const auto unsteady = [](float before, float behind) {
    CommonOnsetSlope[1][kFromPreviousBeat] = before;
    CommonOnsetSlope[1][kToNextBeat] = behind;
    return LeadBaselineUnsteady(1, 0.6F);
  };
  EXPECT_FALSE(unsteady(0.6F, 0.6F));
  EXPECT_TRUE(unsteady(0.6F, -0.6F));

  // The QT now equals the interval of 200. The checks that follow keep the slopes of -0.7 and
  // change only the class or the QT that applies, each building on the state before it.
  MonitorExpectedQt = 200;
  EXPECT_TRUE(unsteady(-0.7F, -0.7F)) << "the beat begins where the QT ends";
  BeatClasses[CurrentBeat] = kVentricularBeat;
  EXPECT_FALSE(unsteady(-0.7F, -0.7F));
  BeatClasses[CurrentBeat] = kNormalBeat;
  ConductionChangeEstablished = 1;
  // With the conduction change established, a form QT of 201 instead of 200 is enough to turn the
  // verdict round.
  FormTable[kMainForm].Measures[kQtMeasure] = 201;
  EXPECT_FALSE(unsteady(-0.7F, -0.7F));
}

}  // namespace
}  // namespace ecg
