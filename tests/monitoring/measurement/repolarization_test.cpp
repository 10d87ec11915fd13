/*
 * Draws beats into the shared signal window, runs the repolarization measurements over them and
 * checks the global tables they fill. The tests first lay down a regular rhythm with StartRhythm,
 * then change the signal or the tables around kBeat, then call the code under test; the order
 * matters because changes add to what is already drawn. The ST measurement works in two stages:
 * FindStPoint marks the leads that qualify, and MeasureBeatRepolarization replaces the mark with a
 * value. MeasureBeats sets the results of the first stage by hand, so that the second can be
 * tested alone.
 */
#include "monitoring/measurement/repolarization.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "monitoring/current_beat.h"
#include "monitoring/measurement/beat_series/beat_series.h"
#include "monitoring/measurement/drawn_rhythm.h"
#include "monitoring/recent_beats.h"

namespace ecg {
namespace {

using namespace drawn_rhythm;

/// Positions count from the onset of the beat under analysis.
void Raise(int from, int to, int by) {
  // Adds to the signal of lead 1, both ends included, so repeated calls accumulate: 10 and then 1
  // over the same range leave it 11 higher.
  for (int i = from; i <= to; ++i) PortionSignalWindow[1][CurrentComplex().Onset + i] += by;
}

// Packs both results into a pair so that one expectation covers the largest difference and the
// sign changes.
std::pair<int, int> Compared() {
  const RepolarizationComparison result = CompareRepolarization(1, kPreviousComplex, kCurrentComplex);
  return {result.max_difference, result.sign_changes};
}

TEST(RepolarizationComparisons, CountRunsOfLargeDifferences) {
  StartRhythm(1);
  // A shift of 300 over the whole beat gives no difference at all: the comparison has to take out
  // the level between the two complexes.
  Raise(-50, 200, 300);
  EXPECT_EQ(Compared(), std::pair(0, 0));
  Raise(30, 50, 10);
  EXPECT_EQ(Compared(), std::pair(10, 0));
  Raise(30, 50, 1);
  // By now 30 to 50 stands 11 higher and 60 to 80 stands 15 lower, which makes two runs of
  // opposite sign and a maximum of 15. The step of 90 over four samples must enter neither result.
  Raise(60, 80, -15);
  Raise(90, 93, 90);  // nowhere flat
  EXPECT_EQ(Compared(), std::pair(15, 2));
}

TEST(RepolarizationComparisons, AlignTWavesThatHaveMovedALittle) {
  // A shift of the T peak by 19 samples is still aligned away. At 20 the waves are compared where
  // they lie, and the two offset humps differ once in each direction.
  for (const int delay : {19, 20}) {
    StartRhythm(1);
    for (QrsComplex* complex : {&PreviousComplex(), &CurrentComplex()}) {
      const int peak = complex->Onset + 60 + (complex == &CurrentComplex() ? delay : 0);
      DrawWave(1, peak - 25, peak + 25, 25);
      // The peak position and the amplitude are entered to match the wave just drawn, since the
      // comparison aligns by these tables.
      complex->WavePoints[1][kFirstTPoint] = peak;
      complex->SetA[1][kFirstTElement] = 25;
    }
    EXPECT_EQ(Compared().second, delay < 20 ? 0 : 2);
  }
}

TEST(RepolarizationComparisons, NeedTheSignalOfBothComplexes) {
  // Places the previous onset, one kRR earlier, a single position before the first kept one. The
  // rise of 40 would otherwise show up as a difference.
  StartRhythm(1, kFirstKeptPosition + kRR - 1);
  Raise(30, 50, 40);
  EXPECT_EQ(Compared(), std::pair(0, 0));
}

TEST(StPoint, TrustsOnlyQuietLeadsWithASoundJPoint) {
  // The signal before the QRS isn't flat, so that a J point off the baseline has to pass all tests.
  const auto deviate = [](int level) {
    // Moves the ST segment by the level and six samples before the onset (-24, -20 and so on to
    // -4) the opposite way. Sample -3 is left alone, so a later Raise there acts on the
    // undisturbed signal.
    Raise(kQrs, kQrs + 30, level);
    for (int i = -24; i < 0; i += 4) Raise(i, i, -level);
  };
  struct Case {
    const char* what;
    // Applied between StartRhythm and FindStPoint.
    std::function<void()> change;
    bool chosen;
  };
  // Several rows sit on either side of a limit, such as a jump of 119 that passes and one of 120
  // that doesn't. Positions less kRR lie in the previous beat, so those rows create a difference
  // between neighbouring beats. Where a row joins two changes with a comma, both are carried out.
  const Case cases[] = {
      {"clean", [] {}, true},
      {"noise", [] { CurrentComplex().ComplexNoiseMaxNear[1] = 40; }, false},
      {"good, in the present form", [] { CurrentComplex().LeadCodes[1] = kGoodLead; }, true},
      {"good, in none", [] { CurrentComplex().LeadCodes[1] = kGoodLead, CurrentComplex().MatchStatus = 0; }, false},
      {"no next beat", [] { LatestComplex().Onset = kNoPosition; }, false},
      {"an uncertain beat", [] { BeatClasses[kBeat] = kUncertainVentricularBeat; }, false},
      {"drifting onsets", [] { CommonOnsetSlope[1][kToNextBeat] = 0.6F; }, false},
      {"ST jumps by 119", [] { Raise(30 - kRR, 40 - kRR, 119); }, true},
      {"ST jumps by 120", [] { Raise(30 - kRR, 40 - kRR, 120); }, false},
      {"TP jumps", [] { Raise(100, 110, 120); }, false},
      {"a wide QRS", [] { BeatQrsEnd[kBeat] += 11; }, false},
      {"depression", [&] { deviate(-20); }, true},
      {"elevation", [&] { deviate(20); }, true},
      {"the S wave isn't over", [&] { deviate(-20), Raise(kQrs + 6, kQrs + 30, 11); }, false},
      {"but PQ is flat", [] { Raise(kQrs, kQrs + 3, -20); }, true},
      {"a dip before the onset", [&] { deviate(-20), Raise(-3, -3, -11); }, false},
      {"a hump before the onset", [&] { deviate(20), Raise(-3, -3, 11), Raise(-15, -15, 15); }, false},
      {"which is the P wave", [&] { deviate(20), Raise(-3, -3, 11); }, true},
  };
  for (const Case& c : cases) {
    // Drawn anew for each case, as the changes would otherwise pile up.
    StartRhythm(1);
    c.change();
    FindStPoint(kMainForm);
    EXPECT_EQ(BeatStDeviation[kBeat][1], c.chosen ? kStLeadChosen : kNoStValue) << c.what;
    // The point is a window position, 20 samples behind the end of the QRS, and 0 if the lead was
    // refused.
    EXPECT_EQ(BeatStPoint[kBeat], c.chosen ? kOnset + kQrs + 20 : 0) << c.what;
  }
}

TEST(StPoint, ComesEarlierInATachycardia) {
  StartRhythm(1);
  // At 4 ms a sample, 100 samples are 400 ms or 150 beats a minute. The offset then shrinks from
  // the 20 samples of the cases above to 16, which is 64 ms.
  ReferenceRR = 100;
  FindStPoint(kMainForm);
  EXPECT_EQ(StPointOffset, 16);
}

// One beat of a series; an empty initializer gives the steady beat, so a test names just what
// differs.
struct Beat {
  int st = 0;
  int t = 40;
  int qt = kQt;
  int rr = kRR;
};

/// Measures the beats in lead 1, the last one as kBeat. All of them are drawn at the same place of the window.
void MeasureBeats(const std::vector<Beat>& beats) {
  // Starts so that the last beat becomes kBeat: with four beats the numbers run from kBeat - 3 to
  // kBeat.
  int number = kBeat - static_cast<int>(beats.size());
  for (const Beat& beat : beats) {
    // The count is one beyond the beat being measured, which leaves it a next beat.
    SetBeatCount(++number + 1);
    // Clears the ST segment and T wave of the beat before, since Raise would add the new level to
    // the old one.
    drawn_window::Flatten(1, kOnset + kQrs, kOnset + 200);
    Raise(kQrs, kQrs + 20, beat.st);
    DrawWave(1, kOnset + 50, kOnset + 100, beat.t);
    BeatRR[number] = beat.rr;
    BeatStPoint[number] = BeatQrsEnd[number] + 20;
    // Marks the lead as FindStPoint would; without the mark no ST value is expected.
    BeatStDeviation[number][1] = kStLeadChosen;
    BeatLeadLatePoints[number][1] = BeatOnset[number] + beat.qt;
    BeatLeadTComponents[number][1][kFirstTElement] = beat.t;
    BeatLeadC10[number][1] = 20;
    MeasureBeatRepolarization();
  }
}

TEST(BeatRepolarization, MeasuresStAgainstTheSeries) {
  StartRhythm(2);
  // Without the -90 the mean is (-10 - 10 - 16) / 3 = -12, from which the last beat lies 4 away.
  // With it the mean would be near -32. The outlier still counts among the three beats compared.
  MeasureBeats({{.st = -10}, {.st = -90}, {.st = -10}, {.st = -16}});
  EXPECT_EQ(BeatStDeviation[kBeat][1], -16);
  EXPECT_EQ(LastStValue[1], -16);
  EXPECT_EQ(BeatStCompareCount[kBeat][1], 3);
  EXPECT_EQ(BeatStAverage[kBeat][1], -12) << "without the outlier";
  EXPECT_EQ(BeatStSpread[kBeat][1], 3);
  EXPECT_EQ(BeatStCurveDeviation[kBeat][1], 4);
  EXPECT_EQ(BeatStMean[kBeat][1], -16);
  EXPECT_EQ(BeatStSlope[kBeat][1], 0);
  EXPECT_EQ(BeatStDeviation[kBeat][2], kNoStValue);
  EXPECT_EQ(RepolRingBeats[2][3], kBeat) << "every lead keeps its curve";
}

TEST(BeatRepolarization, ComparesBeatsOfFiveSecondsWithTheSameConduction) {
  // Eight beats are measured. A change of conduction far back leaves the four that the time limit
  // admits, one at kBeat - 2 leaves just kBeat - 1, and a change in kBeat itself gives -1 and no
  // ST value.
  for (const auto& [change_at, others] : {std::pair{1, 4}, {kBeat - 2, 1}, {kBeat, -1}}) {
    StartRhythm(1);
    BeatConductionCodes[change_at] = kNormalConduction;
    MeasureBeats(std::vector<Beat>(8));
    EXPECT_EQ(BeatStCompareCount[kBeat][1], others);
    EXPECT_EQ(BeatStDeviation[kBeat][1], others < 0 ? kNoStValue : 0);
  }
}

TEST(BeatRepolarization, MeasuresDeviationOfTAndQt) {
  struct Case {
    const char* what;
    std::vector<Beat> beats;
    int deviation, negative_t, qt;
  };
  // The odd last beat is 72 against a mean of (3 * 40 + 72) / 4 = 48, hence 24. QT is averaged
  // likewise: (3 * 92 + 100) / 4 = 94. With two beats no T excess is worked out and the field
  // reads 255.
  const Case cases[] = {
      {"two beats are too few", {{}, {}}, 0, 255, 0},
      {"steady", {{.t = -40}, {.t = -40}, {.t = -40}}, 0, 40, kQt},
      {"an earlier odd beat is left out", {{}, {.t = 80}, {}, {}}, 0, 0, kQt},
      {"the beat itself is odd", {{}, {}, {}, {.t = 72}}, 24, 0, 0},
      {"because the rate has changed", {{}, {}, {}, {.t = 72, .rr = 120}}, 0, 0, 0},
      {"three beats don't move QT far", {{.qt = 92}, {.qt = 92}, {.qt = 98}}, 0, 0, 0},
      {"four do", {{.qt = 92}, {.qt = 92}, {.qt = 92}, {.qt = 100}}, 0, 0, 94},
      {"never beyond the beat's own", {{}, {}, {}, {.qt = 92}}, 0, 0, 92},
      {"an end that comes far too late", {{}, {}, {}, {.qt = 111}}, 0, 0, 0},
      {"too little weight", {{.t = 5}, {.t = 5}, {.t = 5}}, 0, 0, 0},
  };
  for (const Case& c : cases) {
    StartRhythm(1);
    MeasureBeats(c.beats);
    EXPECT_EQ(BeatRepolDeviation[kBeat][1], c.deviation) << c.what;
    EXPECT_EQ(BeatNegativeTExcess[kBeat][1], c.negative_t) << c.what;
    EXPECT_EQ(BeatQt[kBeat], c.qt) << c.what;
  }
}

TEST(BeatRepolarization, TakesTheLongestQtOfTheWeightyLeads) {
  // The second figure of a lead is its weight. Against 1000, a weight of 501 is more than half and
  // its longer QT wins; exactly half isn't enough.
  for (const auto& [weight, qt] : {std::pair{501, 105}, {500, 100}}) {
    StartRhythm(2);
    beat_series::ChooseBeatQt({{100, 1000, 4, 12}, {105, weight, 4, 12}});
    EXPECT_EQ(BeatQt[kBeat], qt);
  }
}

TEST(BeatRepolarization, LeavesOutABeatWhoseTIsCutShort) {
  StartRhythm(1);
  // The next beat begins one sample before the T wave would end, so neither an ST value nor a
  // stored curve may result.
  LatestComplex().RR = kQt - 1;
  MeasureBeats({{}});
  EXPECT_EQ(BeatStDeviation[kBeat][1], kNoStValue);
  EXPECT_EQ(RepolRingBeats[1][0], 0);
}

TEST(BeatRepolarization, HoldsACurveOnAWildBaseline) {
  StartRhythm(1);
  LatestComplex().Onset = kOnset + 4;
  // A jump of 3000 beside an onset just four samples from the next makes the baseline so steep
  // that the curve leaves the 16-bit range. The entry has to stop at the lower limit, not wrap
  // round.
  Raise(2, 2, 3000);
  MeasureBeats({{}});
  EXPECT_EQ(RepolRingCurves[1][0][150], -32'768);
}

}  // namespace
}  // namespace ecg
