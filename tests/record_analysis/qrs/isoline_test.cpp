/*
 * Checks the search for the quiet stretch before a QRS complex. FindIsoline walks back from the
 * common onset towards the T wave of the cycle before, allowing for the baseline slope, and stores
 * the late end of the stretch and its length per lead and cycle. Its first argument chooses
 * between the recorded signal and the delineation signal.
 */
#include "record_analysis/qrs/isoline.h"

#include <gtest/gtest.h>

#include <functional>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/delineation_signal.h"

namespace ecg {
namespace {

/// One lead whose second QRS complex begins at 290; the T wave before it has ended at 180.
void MakeCycles(const std::function<int(int)>& signal) {
  ResetRecordedData();
  LeadCount = 1;
  // The single lead is number 7 in slot 1, so mixing up the slot and the lead number shows at
  // once.
  LeadList[1] = 7;
  RecordMeanRR = 200;
  QrsPointTable[kRPeak][7][1] = 100;
  QrsPointTable[kRPeak][7][2] = 300;
  CommonQrsOnset[1][1] = 90;
  CommonQrsOnset[1][2] = 290;
  IsolineSlope[7][1] = 0.0F;
  for (int i = 1; i <= 400; ++i) RecordSignal[7][i] = signal(i);
}

TEST(FindIsoline, FindsTheStretchThatFollowsTheBaseline) {
  struct Case {
    const char* what;
    std::function<int(int)> signal;
    float slope;
    int point;
    int length;
  };
  // Flat up to 268, then rising by 3 every 5 samples, which is a slope of 0.6. If the baseline
  // drifts as fast, the last 20 samples are the isoline; if it is level, the flat part is, from
  // 268 back to 178, near the end of the T wave.
  const auto rising_at_last = [](int i) { return i < 268 ? 160 : 160 + 3 * (i - 268) / 5; };
  const Case cases[] = {
      {"flat right before the complex", [](int i) { return i < 268 ? 2 * (i - 268) : 0; }, 0.0F, 288, 20},
      {"the baseline drifts", rising_at_last, 0.6F, 288, 20},
      {"the same signal, but the baseline is level", rising_at_last, 0.0F, 268, 90},
      {"noise asks for more tolerance", [](int i) { return i / 5 % 2; }, 0.0F, 288, 110},
      {"a single step is no isoline", [](int i) { return i < 283 ? 2 * (i - 283) : 0; }, 0.0F, 288, 0},
  };
  for (const Case& c : cases) {
    MakeCycles(c.signal);
    IsolineSlope[7][1] = c.slope;
    FindIsoline(false, 1, 2);
    EXPECT_EQ(IsolinePoint[7][2], c.point) << c.what;
    EXPECT_EQ(IsolineLength[7][2], c.length) << c.what;
  }
}

TEST(FindIsoline, NeedsTheCycleBefore) {
  const auto length_after = [](int cycle, const std::function<void()>& change) {
    MakeCycles([](int) { return 0; });
    // The old length of 50 tells two outcomes apart: 0 means that the function cleared the value,
    // 50 that it left without touching it.
    IsolineLength[7][cycle] = 50;
    change();
    FindIsoline(false, 1, cycle);
    return static_cast<int>(IsolineLength[7][cycle]);
  };
  EXPECT_GT(length_after(2, [] {}), 0);
  EXPECT_EQ(length_after(1, [] {}), 0);
  EXPECT_EQ(length_after(2, [] { CycleType[1][2] = kExcludedCycle; }), 0);
  EXPECT_EQ(length_after(2, [] { IsolineSlope[7][1] = kNoSlope; }), 0);
  EXPECT_EQ(length_after(2, [] { QrsPointTable[kRPeak][7][1] = 0; }), 0);
  EXPECT_EQ(length_after(2, [] { CommonQrsOnset[1][2] = 0; }), 50);  // without an onset there is nothing to look at
}

TEST(FindIsoline, LooksAtTheDelineationSignalBehindTheTWave) {
  // The recorded signal is far too steep for an isoline, so a result can only come from the other
  // one, which has a value at every fifth sample and gaps between.
  MakeCycles([](int i) { return 10 * i; });
  DelineationSignal[7].Fill(kMissingSample);
  for (int i = 3; i <= 400; i += 5) DelineationSignal[7][i] = 25;
  CommonQrsOnset[1][2] = 292;
  CycleTEnd[1][1] = 200;
  FindIsoline(true, 1, 2);
  // 288 is the last filled sample before the onset at 292. The length of 90 leads back to 198,
  // close to the T wave end at 200.
  EXPECT_EQ(IsolinePoint[7][2], 288);
  EXPECT_EQ(IsolineLength[7][2], 90);

  CycleTEnd[1][1] = 1;  // as far back as the record goes
  FindIsoline(true, 1, 2);
  // From 288 back to 3, the first filled sample.
  EXPECT_EQ(IsolineLength[7][2], 285);
}

}  // namespace
}  // namespace ecg
