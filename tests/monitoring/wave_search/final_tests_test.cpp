/*
 * Checks the steps that follow once the QRS points of one lead are known: grading the lead,
 * counting the peaks around the complex, and looking for a T wave, an initial notch and pacing
 * spikes. Each test draws the signal from corner points, hands the matching QRS points to
 * SearchWith and reads the outcome from the search object, a returned count or the global
 * WaveSearchResult. Drawing comes first because it resets the recorded data.
 */
#include "monitoring/wave_search/final_tests.h"

#include <gtest/gtest.h>

#include <vector>

#include "drawn_lead.h"
#include "monitoring/p_waves/p_reference.h"

namespace ecg::wave_search {
namespace {

/// A plain Rs complex from 100 to 120 with other waves around it.
WaveSearch ComplexBetween(std::vector<Corner> before, const std::vector<Corner>& after, bool has_250_hz = true) {
  // Corners before the complex have to lie ahead of sample 100 and those after it behind 120, in
  // rising order. StartDrawnLead divides by the distance between neighbours, so two corners on one
  // sample would divide by zero.
  before.insert(before.end(), {{100, 0}, {108, 100}, {115, -30}, {120, 0}});
  before.insert(before.end(), after.begin(), after.end());
  StartDrawnLead(before, has_250_hz);
  return SearchWith({100, kNone, 108, 115, kNone, kNone, 120});
}

TEST(CandidateGrade, FallsWithArtefactsNearby) {
  // The complex ends at 120. A spike 49 samples behind the end may reach 1300 without harm and one
  // 50 samples behind 1400, while 125 samples away even 1401 leaves the grade as it is.
  const struct {
    int position;
    int height;
    int grade;
    bool has_250_hz = true;
  } cases[] = {{169, 1300, kCleanLead}, {169, 1301, kUsableLead},     {169, 1401, kMissingLead},
               {170, 1400, kCleanLead}, {170, 1401, kUsableLead},     {245, 1401, kCleanLead},
               {170, 70, kCleanLead},   {170, 70, kNoisyLead, false}, {170, 71, kCleanLead, false}};
  for (const auto& c : cases) {
    GradeCandidateAgainstForm(
        ComplexBetween({}, {{c.position - 1, 0}, {c.position, c.height}, {c.position + 1, 0}}, c.has_250_hz));
    EXPECT_EQ(WaveSearchResult.Grade, c.grade) << c.height << " at " << c.position;
  }
}

TEST(CandidateGrade, FallsWithOddWidthsAndSwings) {
  const struct {
    int width;
    int swing;
    int grade;
  } cases[] = {{9, 60, kMissingLead}, {10, 100, kUsableLead},   {10, 101, kMissingLead},  {12, 130, kGoodLead},
               {40, 130, kCleanLead}, {41, 130, kVeryGoodLead}, {51, 130, kGoodLead},     {70, 130, kUsableLead},
               {20, 230, kCleanLead}, {20, 231, kVeryGoodLead}, {101, 130, kMissingLead}, {20, 1201, kUsableLead}};
  for (const auto& c : cases) {
    WaveSearch search = ComplexBetween({}, {});
    // Width and swing are overwritten here instead of drawn. The form they are graded against is
    // 25 samples wide and swings by 130. At a width of 10, a swing of 100 still leaves a usable
    // lead, but 101 does not.
    search.ComplexWidth = c.width;
    search.MainSwing = c.swing;
    GradeCandidateAgainstForm(search);
    EXPECT_EQ(WaveSearchResult.Grade, c.grade) << c.width << " wide, swing " << c.swing;
  }
}

TEST(SidePeakCounts, TellPeaksByPlaceAndSize) {
  const SidePeaks peaks = CountSidePeaks(ComplexBetween({{86, 0}, {89, 70}, {92, 0}}, {{140, 0}, {143, 40}, {146, 0}}));
  EXPECT_EQ(peaks.PeaksBeforeMain, 1);
  EXPECT_EQ(peaks.PeaksAfterMain, 2);
  EXPECT_EQ(peaks.PeaksBeforeOnset, 1);
  EXPECT_EQ(peaks.LargestSidePeak, 70);
  EXPECT_EQ(peaks.LargePeaks, 2);
  EXPECT_EQ(peaks.LargeOuterPeaks, 1);
  EXPECT_EQ(peaks.ClusteredPeaks, 2);
}

TEST(SidePeakCounts, LeaveOutTheUsualPWave) {
  const WaveSearch search = ComplexBetween({{60, 0}, {66, 40}, {72, 0}}, {});
  EXPECT_EQ(CountSidePeaks(search).PeaksBeforeOnset, 1);
  // The search and the signal stay the same, and only the reference changes. The wave that peaks
  // 34 samples before the onset stops counting once a sinus P wave is expected 45 samples before
  // it.
  PReferenceTable[kSinusP].RefPQ = 45;
  PReferenceTable[kSinusP].RefSwing[kDrawnLead] = 30;
  EXPECT_EQ(CountSidePeaks(search).PeaksBeforeOnset, 0);
}

TEST(FirstLookAtT, TakesOnlySlowBluntWaves) {
  // The accepted wave changes by at most 2 a sample, whereas the steep one rises by 150 / 25 = 6.
  const struct {
    std::vector<Corner> wave;
    int peak;
  } cases[] = {{{{125, 0}, {160, -50}, {185, 0}}, 160},
               {{{125, 0}, {196, 70}, {220, 0}}, kNone},    // too late
               {{{125, 0}, {160, 50}}, kNone},              // a step of the baseline
               {{{125, 0}, {150, 150}, {170, 0}}, kNone}};  // too steep
  for (const auto& c : cases) {
    WaveSearch search = ComplexBetween({}, c.wave);
    FindTWave(search);
    EXPECT_EQ(search.TPeak, c.peak);
  }
}

TEST(InitialNotch, MarksADeltaWaveButNoStraightRise) {
  // The lead rises by 4 a sample up to 112 and then by 20. The notch is found at 109, shortly
  // before the bend. The second drawing rises by 9 all the way and has none.
  StartDrawnLead({{100, 0}, {112, 48}, {118, 168}, {126, 0}});
  WaveSearch slurred = SearchWith({100, kNone, 118, 126, kNone, kNone, 127});
  FindInitialNotch(slurred);
  EXPECT_EQ(slurred.Notch, 109);
  EXPECT_EQ(slurred.ExcursionWidth, kSlurWidth);

  StartDrawnLead({{100, 0}, {118, 162}, {126, 0}});
  WaveSearch straight = SearchWith({100, kNone, 118, 126, kNone, kNone, 127});
  FindInitialNotch(straight);
  EXPECT_EQ(straight.Notch, kNone);
}

TEST(PacingSpikePhases, GiveWayToTheWavesBehindThem) {
  StartDrawnLead({{100, 0}, {101, -50}, {102, 90}, {104, -60}, {105, 0}, {118, 80}, {130, -20}, {136, 0}});
  WaveSearch search = SearchWith({100, 101, 102, 104, 118, 130, 136});
  FindPacingSpikes(search);
  const auto& amplitudes = WaveSearchResult.SpikeAmplitudes;
  // The three spike phases are stored as heights without sign. They had taken the places of Q, R
  // and S, so the second pair at 118 and 130 moves up to become R and S, and the main swing
  // follows it.
  EXPECT_EQ(std::vector<int>(amplitudes.begin(), amplitudes.end()), (std::vector{50, 90, 60}));
  EXPECT_EQ(PointsOf(search), (QrsPoints{100, kNone, 118, 130, kNone, kNone, 136}));
  EXPECT_EQ(search.Top, 118);
  EXPECT_EQ(search.Bottom, 130);
}

}  // namespace
}  // namespace ecg::wave_search
