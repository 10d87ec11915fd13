/*
 * Checks how the slope of the baseline is measured in one lead and how that lead's code is then
 * revised. The tests start a steady window, draw a ramp into lead 1 and run the measurement, which
 * leaves its results in shared slope tables and in the current complex. The window is therefore
 * started anew for each case. ReviseLeadsByBaseline runs here without a prior call of
 * MeasureBaselineSlopes, so it has to find the drift itself.
 */
#include "monitoring/current_beat.h"
#include "monitoring/driver/acceptance/baseline_slopes.h"
#include "monitoring/driver/steady_window.h"
#include "record_analysis/cycle_tables.h"
#include "recording/beat_tables.h"

namespace ecg::driver {
namespace {

/// One unit per sample: 1.25 per 5 ms.
void Drift(int lead) {
  // The ramp covers the beats at 1200, 1400 and 1600, so the intervals on both sides of the
  // current beat show the same drift.
  for (int i = 1000; i < 2000; ++i) PortionSignalWindow[lead][i] = i - 1000;
}

TEST(BaselineSlopes, DriftShowsInAllSlopesOfALeadThatHasTheBeat) {
  for (const int code : {kCleanLead, kMissingLead}) {
    StartSteadyWindow();
    Drift(1);
    CurrentComplex().LeadCodes[1] = code;
    MeasureBaselineSlopes(1);
    const float expected = code == kCleanLead ? 1.25F : 0;
    for (const int interval : {kToNextBeat, kFromPreviousBeat}) {
      EXPECT_EQ(LeadOnsetSlope[1][interval], expected);
      EXPECT_EQ(CommonOnsetSlope[1][interval], expected);
    }
    EXPECT_EQ(CurrentComplex().TpSlope[1], expected);
  }
}

TEST(BaselineSlopes, SlowHeartBelievesTheQuietStretch) {
  for (const int rate : {84, 85}) {
    StartSteadyWindow();
    RecordHeartRate = rate;
    // The ramp climbs from -108 to -1 and ends just before the beat at 1400. Both onsets stay at
    // level 0, so the lead's own onset slope is 0 at either rate.
    for (int i = 1290; i < 1398; ++i) PortionSignalWindow[1][i] = i - 1398;
    MeasureBaselineSlopes(1);
    EXPECT_EQ(LeadOnsetSlope[1][kFromPreviousBeat], 0);
    EXPECT_EQ(CommonOnsetSlope[1][kFromPreviousBeat], rate == 84 ? 1.25F : 0);
  }
}

TEST(BaselineSlopes, OnsetOnATWaveIsNoDrift) {
  // The beat starts 80 units above the one before it.
  const struct {
    // A T wave of 54 is enough to explain the rise of 80, 53 is not. A negative wave of 54
    // explains it only after a ventricular beat.
    int t_wave, previous_class;
    float slope;
  } cases[] = {{54, kNormalBeat, 0}, {53, kNormalBeat, 1.25}, {-54, kNormalBeat, 1.25}, {-54, kVentricularBeat, 0}};
  for (const auto& c : cases) {
    StartSteadyWindow();
    // Puts the beat at 1280, where the ramp has gained 80 units since 1200.
    SpaceComplexes({200, 80, 320, 200});
    Drift(1);
    FormTable[kMainForm].SetA[1][kFirstTElement] = c.t_wave;
    BeatClasses[PreviousBeat] = c.previous_class;
    MeasureBaselineSlopes(1);
    EXPECT_EQ(LeadOnsetSlope[1][kFromPreviousBeat], c.slope) << &c - cases;
    EXPECT_EQ(LeadOnsetSlope[1][kToNextBeat], c.slope) << &c - cases;
  }
}

void DeflectInShortInterval() {
  LatestComplex().RR = 149;
  LatestComplex().ComplexLargestDeflection[1] = 91;
}

TEST(BaselineSlopes, ReviseTheLeadCodes) {
  const auto revise = [] {
    Pass pass;
    ReviseLeadsByBaseline(pass);
    const int code = CurrentComplex().LeadCodes[1];
    // The cases touch lead 1 alone, so the recount gives 3 or 2 of the three leads.
    EXPECT_EQ(pass.good_leads, code >= kGoodLead ? 3 : 2);
    return code;
  };
  ExpectCases<int>([] { StartSteadyWindow(); }, revise,
                   {
                       {"drift", [] { Drift(1); }, kUnsteadyLead},
                       {"drift in a known tachycardia",
                        [] { Drift(1), CurrentComplex().SameAsPrevious = 1, ShortRRLimit = 201; }, kCleanLead},
                       {"drift in flutter", [] { Drift(1), CurrentComplex().LeadCodes[1] = kSwingLead; }, kSwingLead},
                       {"doubted, but level", [] { CurrentComplex().LeadCodes[1] = kDoubtfulLead; }, kVeryGoodLead},
                       {"noise", [] { CurrentComplex().ComplexNoiseSumNear[1] = 151; }, kNoisyLead},
                       {"deflection", DeflectInShortInterval, kNoisyLead},
                       {"deflection by a known extrasystole",
                        [] { DeflectInShortInterval(), CurrentComplex().MatchStatus = kFurtherFormMatch; }, kGoodLead},
                   });
}

}  // namespace
}  // namespace ecg::driver
