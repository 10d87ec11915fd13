/*
 * Puts spikes between the beats of an artificial rhythm and checks how much of them counts as
 * noise once T and P are left out. MeasureInterbeatActivity looks for falls in the signal,
 * AddInterbeatDeflection enters single ones by hand, and both fill the noise fields of a complex
 * lead by lead. SummarizeComplexNoise then turns these into totals and lowers the codes of noisy
 * leads. FlagSpikyLeads works apart from this, on the latest complex.
 */
#include "monitoring/measurement/interbeat_noise.h"

#include <gtest/gtest.h>

#include <vector>

#include "monitoring/measurement/drawn_rhythm.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

using namespace drawn_rhythm;

struct Spike {
  int position;  // from the onset of the previous beat
  int height;
};

// Changes single samples, so each spike brings both a rise and a fall.
void DrawSpikes(const std::vector<Spike>& spikes, int onset = kOnset - kRR) {
  for (const auto& [position, height] : spikes) PortionSignalWindow[1][onset + position] += height;
}

TEST(InterbeatNoise, CountsFallsThatAreNeitherTNorP) {
  // A counted fall loses 4 units: a spike of 6 counts as 2 and one of 24 as 20, while one of 5
  // counts as nothing. Of four spikes of 24 three count, which makes 60.
  struct Case {
    const char* what;
    std::vector<Spike> spikes;
    int preceding, largest, near, mid, wide;
    bool pacemaker = false;
  };
  const Case cases[] = {
      {"a flat lead", {}, 0, 0, 0, 0, 0},
      {"5 units are no fall", {{150, 5}}, 0, 0, 0, 0, 0},
      {"6 are", {{150, 6}}, 2, 2, 0, 2, 2},
      {"the largest fall on T is T", {{40, 104}, {60, 54}, {80, 34}}, 100, 50, 0, 0, 100},
      {"unless it is huge", {{80, 1500}}, 0, 0, 0, 0, 996},
      {"P may have 25 units", {{230, 29}}, 0, 0, 0, 0, 0},
      {"more is noise, as is a second one", {{215, 14}, {235, 34}}, 20, 10, 20, 20, 20},
      {"or a stimulus", {{203, 200}}, 0, 0, 0, 0, 0, true},
      {"three falls count at most", {{115, 24}, {135, 24}, {155, 24}, {185, 24}}, 60, 20, 20, 60, 60},
      {"behind the beat", {{kRR + 130, 24}}, 0, 0, 0, 20, 20},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    StartRhythm(1);
    PacemakerFlag = c.pacemaker;
    DrawSpikes(c.spikes);
    // Has to be gone after the measurement, which starts the sums anew when there is a complex
    // before; the flat lead expects 0 everywhere.
    AddInterbeatDeflection(1, 77, kCurrentComplex);
    MeasureInterbeatActivity(kCurrentComplex);
    const QrsComplex& complex = CurrentComplex();
    EXPECT_EQ(complex.ComplexPrecedingNoise[1], c.preceding);
    EXPECT_EQ(complex.ComplexLargestDeflection[1], c.largest);
    EXPECT_EQ(complex.ComplexNoiseSumNear[1], c.near);
    EXPECT_EQ(complex.ComplexNoiseSumMid[1], c.mid);
    EXPECT_EQ(complex.ComplexNoiseSumWide[1], c.wide);
  }
}

TEST(InterbeatNoise, AllowsMoreOfPOnADriftingBaseline) {
  for (const auto& [drift, noise] : {std::pair{0.125F, 60}, {0.25F, 35}, {0.5625F, 0}}) {
    StartRhythm(1);
    DrawSpikes({{230, 84}});
    // The steeper the baseline, the less of the same spike is noise: 60, then 35, then nothing.
    CurrentComplex().TpSlope[1] = PreviousComplex().TpSlope[1] = drift;
    MeasureInterbeatActivity(kCurrentComplex);
    EXPECT_EQ(CurrentComplex().ComplexPrecedingNoise[1], noise) << drift;
  }
}

TEST(InterbeatNoise, IgnoresTheStepFromSignalThatIsGone) {
  StartRhythm(1, -900);
  // Signal before kFirstKeptPosition reads as 0, so the lead falls by 300 there. That fall must
  // not count as noise.
  for (int i = kFirstWindowPosition; i < 0; ++i) PortionSignalWindow[1][i] = i < kFirstKeptPosition ? 0 : -300;
  MeasureInterbeatActivity(kCurrentComplex);
  EXPECT_EQ(CurrentComplex().ComplexNoiseSumWide[1], 0);
}

TEST(InterbeatNoise, KeepsAddedDeflectionsWithoutAComplexBefore) {
  StartRhythm(1);
  PreviousComplex().QrsEnd = kNoPosition;
  // Entered for the latest complex, the three add up to 130 in the near sum of the current one.
  // Two equal deflections of 50 take both the first and the second place.
  for (const int amplitude : {30, 50, 50}) AddInterbeatDeflection(1, amplitude, kLatestComplex);
  MeasureInterbeatActivity(kCurrentComplex);
  EXPECT_EQ(CurrentComplex().ComplexNoiseSumNear[1], 130);
  EXPECT_EQ(CurrentComplex().ComplexNoiseMaxWide[1], 50);
  EXPECT_EQ(CurrentComplex().ComplexLargestDeflection[1], 0);
  EXPECT_EQ(LatestComplex().ComplexSecondDeflection[1], 50);
}

TEST(InterbeatNoise, LowersNoisyLeadsAndSumsUpTheOthers) {
  struct Case {
    const char* what;
    std::vector<int> noise, codes, codes_after;
    int total;
    int status = kCurrentFormMatch;
  };
  // Total noise is scaled by all leads over good ones: 3 + 4 from two leads of three gives 7 * 3 /
  // 2 = 10. A lead lowered here still counts as good in that ratio, so 301, 9 and 0 give 9. An
  // extrasystole lowers the code less and keeps the 301 in the total.
  const Case cases[] = {
      {"scaled to all leads", {3, 4, 900}, {7, 7, 4}, {7, 7, 4}, 10},
      {"300 is not noisy", {300, 0, 0}, {7, 7, 7}, {7, 7, 7}, 300},
      {"301 is", {301, 9, 0}, {7, 7, 7}, {1, 7, 7}, 9},
      {"an extrasystole keeps the lead", {301, 9, 0}, {7, 7, 7}, {5, 7, 7}, 310, kFurtherFormMatch},
      {"among noisy leads only the worst goes", {400, 501, 0}, {7, 7, 7}, {7, 1, 7}, 400},
      {"without good leads all count", {5, 400, 400}, {4, 4, 3}, {4, 1, 3}, 405},
  };
  for (const Case& c : cases) {
    StartRhythm(3);
    QrsComplex& complex = CurrentComplex();
    complex.MatchStatus = c.status;
    for (std::size_t i = 0; i < 3; ++i) {
      complex.LeadCodes[i + 1] = c.codes[i];
      AddInterbeatDeflection(static_cast<int>(i) + 1, c.noise[i], kCurrentComplex);
    }
    SummarizeComplexNoise(kCurrentComplex);
    EXPECT_EQ(std::vector<int>(complex.LeadCodes.begin(), complex.LeadCodes.begin() + 3), c.codes_after) << c.what;
    EXPECT_EQ(complex.ComplexNoiseTotalNear, c.total) << c.what;
  }
}

TEST(InterbeatNoise, AddsAChangedTAndCapsAfterEveryLead) {
  StartRhythm(2);
  QrsComplex& complex = CurrentComplex();
  complex.ComplexNoiseSumMid[1] = 80;
  complex.ComplexNoiseMaxMid[1] = 10;
  complex.SameAsPrevious = 1;
  // The deviation of 60 adds 30 in lead 2 and becomes the peak. The 80 of lead 1 is cut to 50
  // before that, so the total is 80 and not 110.
  BeatRepolDeviation[kBeat][2] = 60;
  SummarizeComplexNoise(kCurrentComplex);
  EXPECT_EQ(complex.ComplexNoiseTotalMid, 50 + 30);
  EXPECT_EQ(complex.ComplexNoisePeak, 30);
}

TEST(InterbeatNoise, FlagsALeadWithThreeSharpFalls) {
  // Three falls of 26 close together flag the lead; a last one of 25, or one as late as 120,
  // doesn't.
  const std::pair<std::vector<Spike>, bool> cases[] = {
      {{{30, 26}, {50, 26}, {70, -26}}, false},  // the last fall is passed on the way to the jump behind it
      {{{30, -26}, {50, -26}, {70, -26}}, true},
      {{{30, -26}, {50, -26}, {70, -25}}, false},
      {{{30, -26}, {50, -26}, {120, -26}}, false},
  };
  for (const auto& [spikes, flagged] : cases) {
    StartRhythm(1);
    DrawSpikes(spikes, LatestComplex().Onset);
    FlagSpikyLeads();
    EXPECT_EQ(LatestComplex().LeadCodes[1], flagged ? kNoisyLead : kCleanLead);
    EXPECT_EQ(LatestComplex().ComplexChangedFlag, flagged);
  }
}

}  // namespace
}  // namespace ecg
