/*
 * Checks how a lead is reduced to one mean per block of 5 samples, stored at the block's middle
 * with kMissingSample between. CondenseLead makes the means, SmoothBetweenComplexes evens them out
 * in a restless lead, and InsertQrsComplexes puts samples of the complex back in, in this order.
 * NearestValidSample finds a position that holds a value.
 */
#include "record_analysis/delineation/signal_condensing.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/delineation_signal.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "support/pulses.h"

namespace ecg {
namespace {

constexpr int kNone = kMissingSample;

std::vector<int> Values(int first, int last) { return {&DelineationSignal[1][first], &DelineationSignal[1][last + 1]}; }

/// A complex from 104 to 112 whose rise falters at 105, on a baseline of 10 with a bump around 53.
void CondenseComplex(int atrial_activity, int r_peak = 108) {
  StartFlatRecord(1);
  DrawLines(RecordSignal[1], {{1, 10}, {104, 10}, {105, 30}, {106, 31}, {108, 91}, {111, 10}, {2500, 10}});
  RecordSignal[1][53] = 205;
  Cikl[1] = 3;
  QrsPointTable[kQrsOnset][1][1] = CommonQrsOnset[1][1] = 104;
  QrsPointTable[kFootOfRise][1][1] = r_peak - 1;
  QrsPointTable[kRPeak][1][1] = r_peak;
  QrsPointTable[kQrsEnd][1][1] = CommonQrsEnd[1][1] = 112;
  QrsPointTable[kQrsOnset][1][2] = 300;
  QrsPointTable[kRPeak][1][3] = 500;
  AtrialActivityLevel[1] = atrial_activity;
  CondenseLead(1);
  SmoothBetweenComplexes(1, 1);
  InsertQrsComplexes(1, 1);
}

TEST(SignalCondensing, KeepsTheComplexAndTheMeansAroundIt) {
  CondenseComplex(2);

  // The block from 101 to 105 takes in the 30 at 105 and would average 14; the 10 shows that the
  // complex is kept out of the baseline.
  EXPECT_EQ(Values(98, 103), (std::vector{10, kNone, kNone, 10, kNone, kNone})) << "the gap is bridged";
  EXPECT_EQ(Values(104, 113), (std::vector{10, kNone, 31, 61, 91, 64, 37, 10, 10, kNone}));
  EXPECT_EQ(DelineationSignal[1][53], 49);
  EXPECT_EQ(QrsPointTable[kRPeak][1][3], 0) << "a complex without an onset";
}

TEST(SignalCondensing, ATurningPointIsNoNotchOfAnother) {
  // The foot of the rise is now at 105, so the 30 there stays.
  CondenseComplex(2, 106);
  EXPECT_EQ(Values(104, 108), (std::vector{10, 30, 31, 61, 91}));
}

TEST(SignalCondensing, SmoothsARestlessLead) {
  CondenseComplex(3);

  EXPECT_EQ(DelineationSignal[1][48], 20);
  EXPECT_EQ(DelineationSignal[1][53], 29);
  EXPECT_EQ(DelineationSignal[1][58], 20);
  EXPECT_EQ(DelineationSignal[1][108], 82);
}

TEST(SignalCondensing, RepeatsTheLastMeanInABlockThatIsCutBehindItsMiddle) {
  // The last block runs from 2501 to 2505 with its middle at 2503: a record of 2502 stops short of
  // it and gets no value, one of 2503 repeats the mean before, 35 / 5 = 7.
  for (const int length : {2502, 2503}) {
    StartFlatRecord(1);
    RecordLength = length;
    RecordSignal[1][2498] = 35;
    CondenseLead(1);
    EXPECT_EQ(DelineationSignal[1][2503], length == 2503 ? 7 : kNone);
  }
}

TEST(NearestValidSample, PrefersTheEarlierOneAndStaysInTheRecord) {
  StartFlatRecord(2);
  CondenseLead(1);
  // Makes 8 and 12 equally far from 10.
  DelineationSignal[1][12] = 0;
  EXPECT_EQ(NearestValidSample(1, 8), 8);
  EXPECT_EQ(NearestValidSample(1, 10), 8);
  EXPECT_EQ(NearestValidSample(1, -40), 3);
  EXPECT_EQ(NearestValidSample(1, 9000), 2498);

  DelineationSignal[2].Fill(kNone);
  EXPECT_EQ(NearestValidSample(2, 700), 700);
  EXPECT_EQ(NearestValidSample(2, 9000), 2499);
}

}  // namespace
}  // namespace ecg
