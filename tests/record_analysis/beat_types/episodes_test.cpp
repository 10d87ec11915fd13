/*
 * Tests how runs of early or ectopic cycles become episodes, with their kind and rate.
 * Supraventricular runs change to type 2 and ventricular ones to type 6, or to 7 if a slow run
 * proves to be a bundle branch block. The cases are short digit strings with the intervals between
 * the cycles; types, kind flags and rates are read from the globals after one call. Rates follow
 * from samples of 4 ms, as 15000 divided by the interval.
 */
#include <gtest/gtest.h>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/supraventricular_episodes.h"
#include "record_analysis/beat_types/ventricular_episodes.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "support/measured_cycles.h"

namespace ecg {
namespace {

using namespace measured;

std::string Kinds() {
  // The set flags are joined in ascending order, so two kinds at once read as "67" and no episode
  // reads as an empty string.
  std::string kinds;
  for (int kind = 1; kind <= 9; ++kind) kinds += EpisodeKindFlags[kind] != 0 ? std::to_string(kind) : "";
  return kinds;
}

int RateInRow(int row) { return static_cast<int>(EcgResult.Parameters[row][EcgParameter::kEpisodeRate]); }

struct Case {
  const char* before;
  std::vector<int> intervals;
  const char* after;
  const char* kinds;
  std::vector<int> rates;
};

TEST(FindSupraventricularEpisodes, TakesTheLongestRun) {
  // The rates are mean, lowest and highest. Intervals of 60, 60 and 75 average 65, which gives
  // 231, with 200 from the 75 and 250 from the 60. Two cycles are no run, and of two equally long
  // runs the first is taken. An interval of 0 is left out: 100 and 120 average 110, hence 136.
  const Case cases[] = {
      {"011110", {150, 60, 60, 75}, "022220", "3", {231, 200, 250}},
      {"0110", {150, 100}, "0110", "", {0, 0, 0}},
      {"1110111", {100, 100}, "2220111", "3", {150, 150, 150}},
      {"01510", {150, 100, 100}, "02220", "5", {150, 150, 150}},
      {"114110", {100, 100, 100, 100}, "225210", "3", {150, 150, 150}},
      {"13110", {100, 100, 100}, "13110", "", {0, 0, 0}},
      {"011110", {150, 100, 0, 120}, "022220", "3", {136, 125, 150}},  // an interval without length
  };
  for (const Case& c : cases) {
    StartCycles(3, c.before, c.intervals);
    FindSupraventricularEpisodes();
    EXPECT_EQ(Types(), c.after) << c.before;
    EXPECT_EQ(Kinds(), c.kinds) << c.before;
    EXPECT_EQ((std::vector{RateInRow(0), RateInRow(1), RateInRow(2)}), c.rates) << c.before;
  }
}

TEST(FindSupraventricularEpisodes, IrregularRunWithAtrialWavesIsFibrillation) {
  StartCycles(3, "011110", {150, 60, 200, 60});
  // Marked waves in two cycles, together with intervals of 60, 200 and 60, turn the run from kind
  // 3 into kind 4.
  for (const int cycle : {2, 3}) SetCode(cycle, EcgLeadCode::kFibrillation, WaveCode::kMarkedWaves);
  FindSupraventricularEpisodes();
  EXPECT_EQ(Kinds(), "4");
}

TEST(FindVentricularEpisodes, TakesEveryRun) {
  // The rate does not come from the mean: 50, 50 and 70 give 15000 / 50 = 300, and 100 and 120
  // give 125. With two runs the 100s of the first give 150, although the second alone would give
  // 120. If no interval has a length, there is no episode.
  const Case cases[] = {
      {"444344", {100, 120}, "666344", "6", {125}},
      {"04444", {150, 50, 50, 70}, "06666", "6", {300}},
      {"4450", {100, 0}, "6660", "5", {150}},
      {"4440444", {100, 100, 200, 150, 125, 125}, "6660666", "6", {150}},
      {"4440", {0, 0}, "4440", "", {0}},
  };
  for (const Case& c : cases) {
    StartCycles(3, c.before, c.intervals);
    FindVentricularEpisodes();
    EXPECT_EQ(Types(), c.after) << c.before;
    EXPECT_EQ(Kinds(), c.kinds) << c.before;
    EXPECT_EQ(RateInRow(0), c.rates[0]) << c.before;
  }
}

TEST(FindVentricularEpisodes, SlowRunWithPWavesIsABundleBranchBlock) {
  for (const bool with_p_waves : {true, false}) {
    StartCycles(12, "0044440", {200, 250});
    wes.Fill(with_p_waves ? 5 : 0);
    for (const int cycle : {3, 4}) {
      CycleFormCodes[kLeadV1][cycle][EcgLeadCode::kRs] = WaveCode::kNotchedQrs;
      CycleParameters[kLeadV1][cycle][EcgParameter::kNegativeT] = 2;
    }
    // Cycle 6 gets another form. In the bundle branch block it therefore stays type 4, while the
    // ventricular episode takes in the whole run whatever the form.
    SetValue(6, EcgParameter::kR, 25);
    FindVentricularEpisodes();
    EXPECT_EQ(Types(), with_p_waves ? "0077740" : "0066660");
    EXPECT_EQ(Kinds(), with_p_waves ? "7" : "6");
    EXPECT_EQ(Code(EcgRecordCode::kEscapeBeats), EscapeBeats::kSingle);
  }
}

TEST(FindVentricularEpisodes, APassWithoutTheTellingLeadsTakesTheBlockUnlessItsRunIsFast) {
  for (const int mean_interval : {280, 290}) {
    StartCycles(12, "0044440");
    SplitIntoTwoPasses();
    // The run is judged against the mean interval of its pass: with 280 it is not fast and takes
    // the block, with 290 it counts as fast and remains ventricular. Both kinds are flagged either
    // way, so the types alone tell the outcomes apart.
    PassMeanRR[1] = mean_interval;
    wes.Fill(5);
    for (const int cycle : {3, 4}) {
      CycleFormCodes[kLeadV1][cycle][EcgLeadCode::kRs] = WaveCode::kNotchedQrs;
      CycleParameters[kLeadV1][cycle][EcgParameter::kNegativeT] = 2;
    }
    FindVentricularEpisodes();
    EXPECT_EQ(Types(), mean_interval == 280 ? "0077770" : "0066660");
    EXPECT_EQ(Kinds(), "67");
  }
}

}  // namespace
}  // namespace ecg
