/*
 * Checks how CorrectQrsPoints trims the points found for one complex. A test puts single samples
 * on a flat LeadWorkSignal and lets MakeCycles fill the shared point tables. It then passes a
 * QrsPoints that is corrected in place and compares the result. MakeCycles comes first in each
 * round, and the table values that belong to a single case follow it.
 */
#include "record_analysis/qrs/qrs_point_correction.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_tables.h"
#include "support/pulses.h"

namespace ecg {
namespace {

constexpr int kLead = 1;

struct Sample {
  int position;
  int level;
};

/// Two cycles 200 samples apart, with complexes from 390 to 410 and from 590 to 610, in a signal that is flat but for
/// the given samples.
void MakeCycles(const std::vector<Sample>& samples) {
  StartFlatRecord(1);
  for (const int cycle : {1, 2}) {
    const int r_peak = 200 + 200 * cycle;
    QrsPointTable[kQrsOnset][kLead][cycle] = CommonQrsOnset[1][cycle] = r_peak - 10;
    QrsPointTable[kRPeak][kLead][cycle] = r_peak;
    QrsPointTable[kQrsEnd][kLead][cycle] = r_peak + 10;
  }
  for (const auto& [position, level] : samples) LeadWorkSignal[position] = level;
}

TEST(CorrectQrsPoints, TakesOffWhatDoesNotBelongToTheComplex) {
  const QrsPoints with_wave_before{570, 570, 580, 585, 600, 610, 0, 0, 610};
  const QrsPoints with_wave_behind{590, 590, 0, 0, 600, 610, 620, 0, 630};
  const QrsPoints with_descent{585, 595, 0, 0, 600, 610, 0, 0, 610};
  const QrsPoints plain{590, 0, 0, 0, 600, 610, 0, 0, 610};
  // A wave of 23 is taken off and one of 24 stays, unless a CycleNoise of 97 covers that too. The
  // new onset, 590, is the one MakeCycles stored. In the descent rows, samples 390 and 400 are the
  // onset and R peak of cycle 1, while cycle 2 lies at 0. Drops of 59 and 61 move the onset from
  // 585 to 595, but 59 and 59 leave it.
  const struct {
    const char* what;
    std::vector<Sample> samples;
    QrsPoints found;
    QrsPoints corrected;
    int noise = 0;
  } cases[] = {
      {"a flat wave before the complex", {{580, 23}}, with_wave_before, plain},
      {"a steeper one", {{580, 24}}, with_wave_before, with_wave_before},
      {"a steeper one in noise", {{580, 24}}, with_wave_before, plain, 97},
      {"a flat wave behind the complex", {{620, 23}}, with_wave_behind, {590, 590, 0, 0, 600, 610, 0, 0, 610}},
      {"a steeper one", {{620, 24}}, with_wave_behind, with_wave_behind},
      {"a descent of the baseline", {{390, 59}, {400, 61}}, with_descent, {595, 595, 0, 0, 600, 610, 0, 0, 610}},
      {"a descent to Q: the R peak stays at its height", {{390, 59}, {400, 59}}, with_descent, with_descent},
  };
  for (const auto& c : cases) {
    MakeCycles(c.samples);
    CycleNoise[2] = c.noise;
    QrsPoints points = c.found;
    CorrectQrsPoints(1, kLead, 2, points);
    EXPECT_EQ(points.InTableOrder(), c.corrected.InTableOrder()) << c.what;
  }
}

TEST(CorrectQrsPoints, TheFirstCycleComparesItsOnsetWithItsEnd) {
  for (const int onset_level : {30, 31}) {
    // Cycle 1 has no predecessor, so its onset at 385 is held against its end at 410, which lies
    // at 0. A difference of 30 is borne, while 31 moves the onset to the next point, 395.
    MakeCycles({{385, onset_level}});
    QrsPoints points{385, 395, 0, 0, 400, 410, 0, 0, 410};
    CorrectQrsPoints(1, kLead, 1, points);
    EXPECT_EQ(points.onset, onset_level == 31 ? 395 : 385);
  }
}

TEST(CorrectQrsPoints, TakesSmallWavesOffAComplexThatIsTooWide) {
  const QrsPoints found{580, 588, 0, 0, 600, 608, 612, 614, 622};  // Q, R, S and a late wave
  const QrsPoints without_first{588, 0, 0, 0, 600, 608, 612, 614, 622};
  const QrsPoints without_last{580, 588, 0, 0, 600, 608, 612, 0, 614};
  // The points span 580 to 622. Without either outer wave 34 samples remain, which is narrow
  // enough for a reference of 28. For 20 it is not, so both waves go and 588 to 614 remain.
  const struct {
    const char* what;
    int reference_width;
    int first_height;
    int last_height;
    QrsPoints corrected;
  } cases[] = {
      {"not too wide", 34, 5, 5, found},
      {"the first wave is smaller", 28, 18, 19, without_first},
      {"the last wave is smaller", 28, 19, 18, without_last},
      {"of equal ones the last goes", 28, 19, 19, without_last},
      {"only the last is small", 28, 20, 19, without_last},
      {"none is small", 28, 20, 20, found},
      {"still too wide without one", 20, 18, 19, {588, 0, 0, 0, 600, 608, 612, 0, 614}},
  };
  for (const auto& c : cases) {
    MakeCycles({{580, c.first_height}, {612, 30}, {622, c.last_height}});
    RefQrsWidth[kLead] = c.reference_width;
    QrsWidth[kLead][2] = 40;
    QrsPoints points = found;
    CorrectQrsPoints(1, kLead, 2, points);
    EXPECT_EQ(points.InTableOrder(), c.corrected.InTableOrder()) << c.what;
  }
}

}  // namespace
}  // namespace ecg
