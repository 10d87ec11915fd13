/*
 * Checks how ReexamineCycleQrs measures one cycle again and what it then decides about the lead
 * and the cycle. MakeCycles prepares a flat record and the tables, a test draws waves into
 * RecordSignal and changes single entries, and the call works on cycle 3. The outcome is read from
 * the shared tables of points, amplitudes, widths, status and cycle type. The number of leads
 * matters throughout: some rules apply to few leads, and others to a single lead.
 */
#include "record_analysis/qrs/qrs_reexamination.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_tables.h"
#include "support/pulses.h"

namespace ecg {
namespace {

constexpr int kLead = 1;
constexpr int kCycle = 3;
constexpr int kPeak = 600;

void SetPoints(int cycle, int onset, int r_peak, int trough, int end) {
  QrsPointTable[kQrsOnset][kLead][cycle] = onset;
  QrsPointTable[kRPeak][kLead][cycle] = r_peak;
  QrsPointTable[kTroughAfterR][kLead][cycle] = trough;
  QrsPointTable[kQrsEnd][kLead][cycle] = end;
}

/// Three cycles, 200 samples apart, in one lead of a flat record. The middle one is to be examined: its complex lasts
/// from 590 to 610, as the tables know already.
void MakeCycles(int lead_count) {
  StartFlatRecord(lead_count);
  // Cycles 2, 3 and 4 peak at 400, 600 and 800, so the examined one has a neighbour on either
  // side. Cycle 1 gets no points although it is counted.
  Cikl[1] = 4;
  RRInterval[1].Fill(200);
  RecordMeanRR = 200;
  for (const int cycle : {2, 3, 4}) SetPoints(cycle, 200 * cycle - 10, 200 * cycle, 200 * cycle + 10, 200 * cycle + 10);
  CommonQrsOnset[1][kCycle] = 590;
  CommonQrsEnd[1][kCycle] = 610;
  QrsWidth[kLead][kCycle] = 20;
  RefQrsWidth[kLead] = 20;
  RefQrsAmplitude[kLead] = 100;
}

std::vector<int> Points() {
  std::vector<int> points;
  for (const auto& point : QrsPointTable) points.push_back(point[kLead][kCycle]);
  return points;
}

TEST(ReexamineCycleQrs, MeasuresTheComplexAgain) {
  MakeCycles(5);
  AddWave(RecordSignal[kLead], kPeak, 100, 10);
  AddWave(RecordSignal[kLead], 615, -50, 5);
  // These stale points lie inside the complex. The new ones must come from the signal: R spans 590
  // to 610 and S ends at 620, behind the common end of 610. That makes a width of 30 and an
  // amplitude of 100 + 50.
  SetPoints(kCycle, 597, 598, 599, 600);

  ReexamineCycleQrs(1, kCycle);

  EXPECT_EQ(Points(), (std::vector<int>{590, 590, 0, 0, 600, 615, 0, 0, 620}));
  EXPECT_EQ(RAmplitude[kLead][kCycle], 100);
  EXPECT_EQ(SAmplitude[kLead][kCycle], 50);
  EXPECT_EQ(QrsAmplitude[kLead][kCycle], 150);
  EXPECT_EQ(QrsWidth[kLead][kCycle], 30);
  EXPECT_EQ(RWidth[kLead][kCycle], 0) << "only measured in a single lead";
  EXPECT_EQ(QrsPointTable[kRPeak][kLead + 1][kCycle], 0) << "a lead without the cycle stays without it";
}

TEST(ReexamineCycleQrs, KeepsTheLeadWhenItFindsNoComplex) {
  MakeCycles(5);
  const std::vector<int> points = Points();
  ReexamineCycleQrs(1, kCycle);  // the signal is flat
  EXPECT_EQ(Points(), points);

  // This wave is narrower than the stored complex and would begin at 592. An onset that is still
  // 590 therefore shows that nothing was measured.
  AddWave(RecordSignal[kLead], kPeak, 100, 8);
  CommonQrsEnd[1][kCycle] = 0;  // and the lead doesn't know either how far to search
  QrsPointTable[kTroughAfterR][kLead][kCycle] = 0;
  ReexamineCycleQrs(1, kCycle);
  EXPECT_EQ(QrsPointTable[kQrsOnset][kLead][kCycle], 590);
}

TEST(ReexamineCycleQrs, ObjectsToAStepOfTheBaseline) {
  // The rows fit a limit of four fifths of the swing, but at most 100. An R of 20 falling to -81
  // swings 101, of which four fifths are 80.8, so a step of 81 is too much. An R of 52 allows
  // 41.6, so a step of 41 passes, while an R of 50 allows just 40.
  const struct {
    int height;  // of R
    int level;   // behind the complex
    bool objects;
  } cases[] = {
      {20, -80, false}, {20, -81, true}, {100, -100, false}, {100, -101, true},
      {50, 41, true},   {52, 41, false}, {200, 100, false},  {200, 101, true},
  };
  for (const auto& c : cases) {
    MakeCycles(5);
    LeadSignal& signal = RecordSignal[kLead];
    AddWave(signal, kPeak, c.height, 10);
    for (int i = kPeak; i <= RecordLength; ++i) signal[i] = c.level;
    // R falls to the new level within four samples. At i = 0 the peak keeps its full height, so it
    // stays at 600.
    for (int i = 0; i < 4; ++i) signal[kPeak + i] = c.height - (c.height - c.level) * i / 4;
    // Both entries start with a value that the call has to change in one of the outcomes. Without
    // an objection the status is cleared and the type stays. With one the status stays and the
    // type becomes ordinary.
    CycleLeadStatus[kLead][kCycle] = kLeadBaselineMoves;
    CycleType[1][kCycle] = kOtherFormCycle;

    ReexamineCycleQrs(1, kCycle);

    EXPECT_EQ(CycleLeadStatus[kLead][kCycle], c.objects ? kLeadBaselineMoves : 0) << c.height << ", " << c.level;
    EXPECT_EQ(CycleType[1][kCycle], c.objects ? kOrdinaryCycle : kOtherFormCycle) << c.height << ", " << c.level;
  }
}

TEST(ReexamineCycleQrs, NoticesThatTheOnsetIsOffTheIsoline) {
  for (const float slope : {1.0F, 2.0F}) {
    MakeCycles(5);
    AddWave(RecordSignal[kLead], kPeak, 100, 10);
    // The signal is 0 at the onset in both rounds, so the slope alone decides. Prolonged from 560
    // to 590, the isoline moves by 30 at a slope of 1 and by 60 at a slope of 2.
    IsolinePoint[kLead][kCycle] = 560;  // 20 samples before the search begins
    IsolineLength[kLead][kCycle] = 10;
    IsolineSlope[kLead][kCycle] = slope;
    ReexamineCycleQrs(1, kCycle);
    EXPECT_EQ(OnsetOffIsoline[kLead][kCycle], slope == 2.0F);
  }
}

TEST(ReexamineCycleQrs, FewLeadsDropLowWavesOutsideTheComplex) {
  for (const int lead_count : {4, 5}) {
    MakeCycles(lead_count);
    AddWave(RecordSignal[kLead], kPeak, 100, 10);
    // The low wave runs from 610 to 622, right behind the common end. With four leads it is
    // dropped and the end stays at 610. With five it is kept, and row 7 holds its top at 616.
    AddWave(RecordSignal[kLead], 616, 12, 6);
    ReexamineCycleQrs(1, kCycle);
    EXPECT_EQ(QrsPointTable[kQrsEnd][kLead][kCycle], lead_count == 4 ? 610 : 622);
    EXPECT_EQ(QrsPointTable[7][kLead][kCycle], lead_count == 4 ? 0 : 616);
  }
}

TEST(ReexamineCycleQrs, FewLeadsObjectToADriftingBaseline) {
  // The onset of the examined cycle lies at 0. The lead is objected to once the two neighbouring
  // levels add up to 120 in either direction: 60 and 59 pass, 60 and 60 do not, and 100 and -100
  // cancel out.
  const struct {
    int before;  // level at the onset of the cycle before, 200 samples away
    int behind;  // level at the onset of the cycle behind
    bool objects;
  } cases[] = {{119, 0, false}, {120, 0, true}, {-120, 0, true},   {0, 120, true},
               {60, 59, false}, {60, 60, true}, {100, -100, false}};
  for (const auto& c : cases) {
    MakeCycles(3);
    AddWave(RecordSignal[kLead], kPeak, 100, 10);
    RecordSignal[kLead][390] = c.before;
    RecordSignal[kLead][790] = c.behind;
    ReexamineCycleQrs(1, kCycle);
    EXPECT_EQ(CycleLeadStatus[kLead][kCycle], c.objects ? kLeadBaselineMoves : 0) << c.before << ", " << c.behind;
  }

  MakeCycles(3);
  AddWave(RecordSignal[kLead], kPeak, 100, 10);
  RecordSignal[kLead][390] = 120;
  // An R peak of 0 marks the cycle as absent from this lead. Its onset entry is still 390, where
  // the level of 120 would otherwise count as drift.
  QrsPointTable[kRPeak][kLead][kCycle - 1] = 0;
  ReexamineCycleQrs(1, kCycle);
  EXPECT_EQ(CycleLeadStatus[kLead][kCycle], 0) << "the lead lacks the cycle before, whatever its other points say";
}

TEST(ReexamineCycleQrs, ASingleLeadExcludesCyclesOnADriftingBaseline) {
  // With one lead the drift has stages. At 59 nothing happens, and at 70 the lead is marked and
  // the drift is stored as noise. At 130 the cycle and the one before are excluded, with the noise
  // held at 120. A drift of 110 towards the cycle behind excludes the examined cycle but not the
  // one before.
  const struct {
    int before;
    int behind;
    int type_before;
    int type;
    int status;
    int noise;
  } cases[] = {
      {59, 0, kOrdinaryCycle, kOrdinaryCycle, 0, 0},
      {70, 0, kOrdinaryCycle, kOrdinaryCycle, kLeadBaselineMoves, 70},
      {130, 0, kExcludedCycle, kExcludedCycle, 0, 120},
      {30, 110, kOrdinaryCycle, kExcludedCycle, 0, 110},
  };
  for (const auto& c : cases) {
    MakeCycles(1);
    AddWave(RecordSignal[kLead], kPeak, 100, 10);
    RecordSignal[kLead][390] = c.before;
    RecordSignal[kLead][790] = c.behind;
    ReexamineCycleQrs(1, kCycle);
    EXPECT_EQ(CycleType[1][kCycle - 1], c.type_before) << c.before;
    EXPECT_EQ(CycleType[1][kCycle], c.type) << c.before;
    EXPECT_EQ(CycleLeadStatus[kLead][kCycle], c.status) << c.before;
    EXPECT_EQ(CycleNoise[kCycle], c.noise) << c.before;
  }
}

TEST(ReexamineCycleQrs, ASingleLeadGetsTheWidthsOfItsWaves) {
  MakeCycles(1);
  AddWave(RecordSignal[kLead], kPeak, 100, 10);
  AddWave(RecordSignal[kLead], 615, -50, 5);
  ReexamineCycleQrs(1, kCycle);
  EXPECT_EQ(QrsWidth[kLead][kCycle], 30);
  // The waves are 20 and 10 samples wide from foot to foot. RWidth and SWidth are smaller than
  // that, while QrsWidth covers the full span.
  EXPECT_EQ(RWidth[kLead][kCycle], 12);
  EXPECT_EQ(SWidth[kLead][kCycle], 6);
}

TEST(ReexamineCycleQrs, ASingleLeadExcludesSmallWavesBetweenBeats) {
  // The wave is 40 high throughout. Noise of 40 is still borne and 41 is not when the reference is
  // 140, whereas noise of 121 excludes even a beat with plenty of room.
  const struct {
    const char* what;
    int half_width;
    int before;  // interval
    int noise;
    int reference;
    bool excluded;
  } cases[] = {
      {"a small beat", 10, 100, 0, 100, false},
      {"too close to its neighbour", 10, 89, 0, 100, true},
      {"too narrow", 8, 100, 0, 100, true},
      {"too narrow, but there is room for it", 8, 140, 0, 100, false},
      {"as large as the noise", 10, 100, 40, 140, false},
      {"below the noise and far below the reference", 10, 100, 41, 140, true},
      {"hidden by noise", 10, 200, 121, 100, true},
  };
  for (const auto& c : cases) {
    MakeCycles(1);
    AddWave(RecordSignal[kLead], kPeak, 40, c.half_width);
    // This must follow MakeCycles, which fills the intervals with 200. The peaks stay where they
    // are, so it is the table that makes the neighbours seem close.
    RRInterval[1][kCycle - 1] = c.before;
    RRInterval[1][kCycle] = 100;
    CycleNoise[kCycle] = c.noise;
    RefQrsAmplitude[kLead] = c.reference;
    ReexamineCycleQrs(1, kCycle);
    EXPECT_EQ(CycleType[1][kCycle] == kExcludedCycle, c.excluded) << c.what;
  }
}

TEST(ReexamineCycleQrs, ASingleLeadForgetsTheOtherFormOfAComplexThatWasTooWide) {
  // The signal is the same in both rounds, so the stored width decides. Against a reference of 20,
  // a width of 23 was too wide and 22 was not.
  for (const int earlier_width : {22, 23}) {
    MakeCycles(1);
    AddWave(RecordSignal[kLead], kPeak, 100, 10);
    QrsWidth[kLead][kCycle] = earlier_width;
    CycleType[1][kCycle] = kOtherFormCycle;
    ReexamineCycleQrs(1, kCycle);
    EXPECT_EQ(CycleType[1][kCycle], earlier_width == 23 ? kOrdinaryCycle : kOtherFormCycle);
  }
}

}  // namespace
}  // namespace ecg
