/*
 * Checks how a QRS onset that lies too early is recognised and moved later. Tests start from the
 * steady window, with the latest complex at 1600 and the candidate at 1800, then spoil table
 * entries or draw a signal and call the repair. Everything passes through global tables, so
 * StartSteadyWindow has to run before the changes, which it would overwrite. Two tests deal with
 * one lead of the candidate, two with the latest complex of a single-lead recording.
 */
#include "monitoring/driver/onset_repair.h"

#include "monitoring/driver/steady_window.h"
#include "support/hand_filled_window.h"

namespace ecg::driver {
namespace {

TEST(OnsetRepair, LeadThatStartsOffItsBaseline) {
  // Lead 2 starts 5 samples early in a dip of 30 units.
  const auto start = [] {
    StartSteadyWindow();
    NewComplex().WavePoints[2][kOnsetPoint] = 1795;
    PortionSignalWindow[2][1795] = -30;
    // The form has 110 up and 40 down, so 135 and 15 keep the swing of 150 while both parts are
    // off by 25, as happens when they are measured from a start below the baseline.
    ShapeLead(NewComplex(), 2, 135, 15);
  };
  ExpectCases<bool>(start, [] { return StartsOffItsBaseline(2); },
                    {
                        {"top too high, bottom too shallow", [] {}, true},
                        {"not early enough", [] { NewComplex().Onset = 1799; }, false},
                        {"bottom near the form", [] { ShapeLead(NewComplex(), 2, 135, 20); }, false},
                        {"the common onset would be worse", [] { PortionSignalWindow[2][1795] = 30; }, false},
                        {"top before the common onset", [] { NewComplex().WavePoints[2][kTopPoint] = 1800; }, false},
                    });
}

TEST(OnsetRepair, LeadIsSearchedAgainFromTheCommonOnset) {
  for (const int dip : {30, 100}) {
    StartSteadyWindow();
    QrsComplex& candidate = NewComplex();
    DrawIntoWindow(2, {{1802, 0}, {1808, 110}, {1815, -40}, {1822, 0}});
    DrawIntoWindow(2, {{1700, 0}, {1770, -dip}, {1785, 0}});
    candidate.WavePoints[2][kOnsetPoint] = 1770;
    // Heights count from the onset, so a start at -dip adds dip to the top and takes it off the
    // bottom. The repair has to arrive at 110 again; a dip of 100 also marks the lead unsteady,
    // one of 30 doesn't.
    candidate.SetA[2][kTopElement] += dip;
    candidate.SetA[2][kBottomElement] -= dip;
    RepairLeadOnset(2);
    EXPECT_NEAR(candidate.WavePoints[2][kOnsetPoint], 1801, 1);
    EXPECT_EQ(candidate.SetA[2][kTopElement], 110);
    EXPECT_EQ(candidate.LeadCodes[2] == kUnsteadyLead, dip > 80);
    EXPECT_EQ(candidate.RemeasureLead[2], 1);
  }
}

/// Makes the first wave of complex 1 a wide Q wave, ten samples down and three up.
void AddWideQ(int depth) {
  QrsComplex& latest = LatestComplex();
  latest.SetA[1][kRElement] = 110;
  latest.SetA[1][kQElement] = depth;
  latest.SetC[1][kQElement] = 10;
  latest.WavePoints[1][kQPoint] = 1600;
  for (int i = 0; i < 3; ++i) PortionSignalWindow[1][1600 + i] = -depth + i * depth / 3;
}

TEST(OnsetRepair, SingleLeadThatStartsBeforeItsQrs) {
  // Complex 1 starts ten samples early, on a small wave.
  const auto start = [] {
    StartSteadyWindow(1);
    QrsComplex& latest = LatestComplex();
    latest.Onset = latest.WavePoints[1][kOnsetPoint] = 1590;
    latest.Measures[kQrsMeasure] = 32;
    latest.SetA[1][kRElement] = 20;
  };
  // The starts found lie one sample before the next wave: 1614 before the S point at 1615, 1599
  // before the Q point at 1600. The QRS of 32 samples is 10 wider than the form's; 4 wider isn't
  // enough.
  ExpectCases<int>(start, LaterStartOfSingleLead,
                   {
                       {"small first R", [] {}, 1614},
                       {"hardly wider than the form", [] { LatestComplex().Measures[kQrsMeasure] = 26; }, kNoPosition},
                       {"starts like its neighbours", [] { LatestComplex().Onset = 1600; }, kNoPosition},
                       {"further leads", [] { LeadCount = 2; }, kNoPosition},
                       {"gentle Q", [] { AddWideQ(34); }, 1599},
                       {"steep Q", [] { AddWideQ(50); }, kNoPosition},
                       {"Q above the end", [] { AddWideQ(50), PortionSignalWindow[1][1622] = -51; }, 1599},
                       {"fairly gentle Q, low end", [] { AddWideQ(40), PortionSignalWindow[1][1622] = -15; }, 1599},
                       {"fairly gentle Q, level end", [] { AddWideQ(40); }, kNoPosition},
                   });
}

TEST(OnsetRepair, LaterOnsetOfASingleLeadChangesBothIntervals) {
  for (const int next_level : {80, 81}) {
    StartSteadyWindow(1);
    // Puts complex 1 at 1580 and complex 0 at 1800. Moving the start by 20 to 1600 lengthens one
    // interval from 180 to 200 and shortens the other from 220 to 200.
    SpaceComplexes({200, 200, 180, 220});
    QrsComplex& latest = LatestComplex();
    DrawIntoWindow(1, {{1580, 0}, {1590, 12}, {1597, 0}, {1600, 0}, {1608, 110}, {1615, -40}, {1622, 0}});
    WavePointTable& points = latest.WavePoints[1];
    points[kSPoint] = 1598;
    points[kTopPoint] = 1608;
    points[kBottomPoint] = 1615;
    latest.SetA[1][kRElement] = 12;
    latest.Measures[kQrsMeasure] = 42;
    // This is the level at the onset of the next complex. A step of 81 changes the code of the
    // lead, one of 80 doesn't.
    PortionSignalWindow[1][1800] = next_level;

    EXPECT_EQ(TrimSingleLeadOnset(), Stage::kCountLatestComplex);
    EXPECT_EQ(latest.AbsoluteOnset, 1600);
    EXPECT_EQ(latest.RR, 200);
    EXPECT_EQ(NewComplex().RR, 200);
    EXPECT_EQ(latest.LeadCodes[1] == kGoodLead, next_level > 80);
  }
}

}  // namespace
}  // namespace ecg::driver
