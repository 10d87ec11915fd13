/*
 * Checks the search of one lead for a complex that was missed behind a known beat. The tests put
 * samples into the flat work signal, and Search passes the range and the reference amplitude
 * through globals. What is found is read from the MissedComplex tables, where amplitude and peak
 * are 0 without a find.
 */
#include "record_analysis/cycles/missed_complex.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "support/pulses.h"

namespace ecg {
namespace {

class SearchMissedComplexTest : public testing::Test {
 protected:
  /// The beat before the pause has its R peak at 400; those of this lead are 100 high.
  void SetUp() override {
    StartFlatRecord(3);
    QrsPointTable[kRPeak][2][4] = 400;
    QrsPointTable[kQrsEnd][2][4] = 412;
    RefQrsWidth[2] = 20;
  }

  void Search(int from, int to, int mode = kGapSearch) {
    ComplexSearchPos = from;
    AnalysisLimit = to;
    ComplexSearchRefAmp = 100;
    SearchMissedComplex(mode, 2, 5);
  }
};

// The previous R peak is at 400, so distance decides too: 48 samples behind it even a full-size
// beat is refused, while at 80 a sharp wave passes and one with a half-width of 25 does not.
TEST_F(SearchMissedComplexTest, TellsBeatsFromOtherWaves) {
  const struct {
    const char* what;
    int peak;
    int height;
    int half_width;
    int flat_top_at;
    int mode;
    bool found;
  } cases[] = {
      {"a beat like the others", 600, 100, 6, 999, kGapSearch, true},
      {"a smaller one", 600, 50, 6, 999, kGapSearch, true},
      {"too small", 600, 25, 6, 999, kGapSearch, false},
      {"small and blunt", 600, 48, 16, 36, kGapSearch, false},
      {"small and blunt, but other leads show it", 600, 48, 16, 36, kConfirmationSearch, true},
      {"too soon for any beat", 448, 100, 6, 999, kGapSearch, false},
      {"an early beat", 480, 101, 6, 999, kGapSearch, true},
      {"a T wave", 480, 70, 25, 999, kGapSearch, false},
  };
  for (const auto& c : cases) {
    // Waves are added to the signal, so without a fresh start those of earlier cases would still
    // be in it.
    SetUp();
    AddWave(LeadWorkSignal, c.peak, c.height, c.half_width);
    // A limit of 999 cuts nothing; 36 takes the tip off the wave of 48 and makes it blunt.
    for (int i = 1; i <= RecordLength; ++i) LeadWorkSignal[i] = std::min<int>(LeadWorkSignal[i], c.flat_top_at);
    Search(430, 900, c.mode);
    EXPECT_EQ(MissedComplexAmplitude[2] > 0, c.found) << c.what;
    EXPECT_NEAR(MissedComplexPeak[2], c.found ? c.peak : 0, 4) << c.what;
  }
}

TEST_F(SearchMissedComplexTest, KeepsAndMeasuresTheLargest) {
  AddQrs(LeadWorkSignal, 600, 90);
  AddQrs(LeadWorkSignal, 750, 120);
  AddQrs(LeadWorkSignal, 900, 60);
  Search(470, 1100);
  EXPECT_EQ(MissedComplexAmplitude[2], 160);
  EXPECT_EQ(MissedComplexOnset[2], 744);
  EXPECT_EQ(MissedComplexPeak[2], 750);
  EXPECT_EQ(MissedComplexTrough[2], 758);
  EXPECT_EQ(MissedComplexEnd[2], 763);
  EXPECT_EQ(MissedComplexWidth[2], 19);
  EXPECT_EQ(MissedComplexRAmplitude[2], 120);
  EXPECT_EQ(MissedComplexSAmplitude[2], 40);
  EXPECT_EQ(MissedComplexRWidth[2], 7);
  EXPECT_EQ(MissedComplexSWidth[2], 5);
}

// The spike in sample 5 lies so early that the signal before it can't be compared.
TEST_F(SearchMissedComplexTest, SearchesTheFirstSamples) {
  const int start_of_record[] = {0, 0, 0, 0, 150, -10, 100, 140, 130, 120, 110, 100, 80, 60};
  for (int i = 0; i < 14; ++i) LeadWorkSignal[i + 1] = start_of_record[i];
  // The beat that SetUp puts at 400 would lie behind the range from 7 to 100.
  QrsPointTable[kRPeak][2][4] = 0;
  QrsPointTable[kQrsEnd][2][4] = 0;
  EXPECT_NO_THROW(Search(7, 100));
}

}  // namespace
}  // namespace ecg
