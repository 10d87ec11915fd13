/*
 * Checks how the measurements and codes of single cycles are combined into the results of a lead.
 * Start prepares one lead with ten cycles, Set and Code change amplitudes and codes, and
 * BuildLeadResults then fills EcgResult, whose codes may already hold what the averaged cycle
 * gave. Several tests call Start again between cases, because the results of one run would
 * otherwise be input to the next.
 */
#include "record_analysis/measurement/leads/lead_results.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/result_codes.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"
#include "support/pulses.h"

namespace ecg {
namespace {

constexpr int kCycles = 10;

class LeadResults : public testing::Test {
 protected:
  void SetUp() override { Start(kLeadII); }

  /// One lead with ten usable cycles of an rSR' or R form.
  void Start(int lead) {
    StartFlatRecord(1);
    WorkMode = kMonitoringMode;
    PatientAge = 50;
    lead_ = lead;
    LeadList[1] = lead;
    Cikl[1] = kCycles;
    CycleQrsOnset.Fill(100);
    for (const int wave : {EcgParameter::kFirstR, EcgParameter::kSecondR, EcgParameter::kR}) Set(wave, 5.0F);
  }
  /// In the representative cycle and the cycles up to `last`.
  void Set(int parameter, float value, int last = kCycles) const {
    // Cycle 0 is included, so the representative cycle gets the value even when few cycles do.
    for (int cycle = 0; cycle <= last; ++cycle) CycleParameters[lead_][cycle][parameter] = value;
  }
  SmallInt& Code(int code) const { return EcgResult.LeadCodes[lead_][code]; }
  float Value(int parameter) const { return EcgResult.Parameters[lead_][parameter]; }

  int lead_ = 0;
};

// Each code has its own majority among the ten cycles. WPW needs five, or four if the averaged
// cycle agrees. Fibrillation needs four of one kind, or else the most frequent of several kinds
// wins, and the averaged code does not help. In a tie between two syndromes the one with the lower
// number stays. A missing majority gives 0, but 1 for the ST form.
TEST_F(LeadResults, CodesFollowTheCycles) {
  const struct {
    int code, averaged;
    std::vector<int> of_cycles;
    int result;
  } cases[] = {
      {EcgLeadCode::kFibrillation, 0, {5, 5, 5, 5, 1, 1}, 5},
      {EcgLeadCode::kFibrillation, 0, {5, 5, 5, 1, 1, 1}, 0},
      {EcgLeadCode::kFibrillation, 5, {5, 5}, 0},
      {EcgLeadCode::kFibrillation, 0, {5, 2, 2, 3, 3, 3}, 3},
      {EcgLeadCode::kWpw, 0, {2, 2, 2, 2, 2}, 2},
      {EcgLeadCode::kWpw, 0, {2, 2, 2, 2}, 0},
      {EcgLeadCode::kWpw, 2, {2, 2, 2, 2}, 2},
      {EcgLeadCode::kWpw, 2, {2, 2, 2}, 0},
      {EcgLeadCode::kSyndrome, 0, {4, 4, 5, 5}, 4},
      {EcgLeadCode::kSyndrome, 0, {2, 2, 6, 6}, 2},
      {EcgLeadCode::kRs, 0, {5, 5, 5, 5}, 5},
      {EcgLeadCode::kRs, 5, {5, 6, 6, 6}, 6},
      {EcgLeadCode::kRs, 5, {5, 5, 5}, 0},
      {EcgLeadCode::kStForm, 0, {5, 5, 5, 5, 5}, 5},
      {EcgLeadCode::kStForm, 4, {4, 4, 4, 4}, 4},
      {EcgLeadCode::kStForm, 4, {4, 4, 4}, 1},
  };
  for (const auto& c : cases) {
    Start(kLeadII);
    Set(EcgParameter::kPositiveT, 3.0F);
    // The averaged code has to be in place before the call, as the result overwrites it.
    Code(c.code) = c.averaged;
    int cycle = 0;
    // The increment comes first, so the list starts at cycle 1 and cycle 0 keeps no code.
    for (const int value : c.of_cycles) CycleFormCodes[lead_][++cycle][c.code] = value;
    BuildLeadResults();
    EXPECT_EQ(Code(c.code), c.result) << "case " << &c - cases;
  }
}

// Seven cycles of ten have Q, and neither the 20 in the first nor the 8 in the representative
// cycle changes the result of 12, which is also written back to the representative cycle. S of the
// lead is the larger of Q and S, 12 and not 3, so R and S together are 5 + 12 = 17.
TEST_F(LeadResults, QrsWavesComeFromTheCyclesOfThePrevailingType) {
  Set(EcgParameter::kQ, 12.0F, 7);
  CycleParameters[lead_][1][EcgParameter::kQ] = 20.0F;
  CycleParameters[lead_][kRepresentativeCycle][EcgParameter::kQ] = 8.0F;
  Set(EcgParameter::kS, 3.0F);
  BuildLeadResults();
  EXPECT_EQ(Value(EcgParameter::kQ), 12.0F);
  EXPECT_EQ(CycleParameters[lead_][kRepresentativeCycle][EcgParameter::kQ], 12.0F);
  EXPECT_EQ(Value(EcgParameter::kS), 12.0F);
  EXPECT_EQ(Value(EcgParameter::kRs), 17.0F);
  EXPECT_EQ(Code(EcgLeadCode::kComplex), ComplexForm::kOrdinary);

  Start(kLeadII);
  // Three of ten cycles are too few for a Q, although the representative cycle has one.
  Set(EcgParameter::kQ, 12.0F, 3);
  BuildLeadResults();
  EXPECT_EQ(Value(EcgParameter::kQ), 0.0F);
}

// T is flat if it is low in itself or low against R. At 0.8 mm it is positive beside an R of 5 but
// flat beside 9 in lead II, while V5 allows 9 and fails only at 20. At the age of 12 even 20 does
// not make it flat. A purely negative T counts in full from 2.0 mm.
TEST_F(LeadResults, ShapeOfT) {
  const struct {
    int lead, age;
    float up, down, r;
    int shape;
  } cases[] = {
      {kLeadII, 50, 0.75F, 0.2F, 5, WaveShape::kFlat},
      {kLeadII, 50, 0.8F, 0.2F, 5, WaveShape::kPositive},
      {kLeadII, 50, 0.8F, 0.2F, 9, WaveShape::kFlat},
      {kLeadV5, 50, 0.8F, 0.2F, 9, WaveShape::kPositive},
      {kLeadV5, 50, 0.8F, 0.2F, 20, WaveShape::kFlat},
      {kLeadV5, 12, 0.8F, 0.2F, 20, WaveShape::kPositive},
      {kLeadII, 50, 1.0F, 0.5F, 5, WaveShape::kBiphasic},
      {kLeadII, 50, 0.0F, 2.0F, 5, WaveShape::kNegative},
      {kLeadII, 50, 0.0F, 1.9F, 5, WaveShape::kSlightlyNegative},
  };
  for (const auto& c : cases) {
    Start(c.lead);
    PatientAge = c.age;
    Set(EcgParameter::kPositiveT, c.up);
    Set(EcgParameter::kNegativeT, c.down);
    Set(EcgParameter::kR, c.r);
    BuildLeadResults();
    EXPECT_EQ(Code(EcgLeadCode::kT), c.shape) << "case " << &c - cases;
  }
}

// With all cycles excluded, zero votes out of zero must not pass as a majority, so the code of the
// averaged cycle is dropped and ST falls back to the plain form.
TEST_F(LeadResults, NoCyclesAreNoMajority) {
  CycleType.Fill(kExcludedCycle);
  Set(EcgParameter::kPositiveT, 3.0F);
  Code(EcgLeadCode::kRs) = WaveCode::kSecondR;
  BuildLeadResults();
  EXPECT_EQ(Code(EcgLeadCode::kRs), 0);
  EXPECT_EQ(Code(EcgLeadCode::kStForm), WaveCode::kPlainSt);
}

// Both runs use the same empty lead and differ in the work mode only, so the mode alone decides
// about the abort flag.
TEST_F(LeadResults, ALeadWithoutQrsStopsTheAnalysisOutsideMonitoringOnly) {
  CycleParameters.Fill(0);
  CycleRejected.Fill(kCycleRejected);
  BuildLeadResults();
  EXPECT_EQ(AbortFlag, 0);
  EXPECT_EQ(Code(EcgLeadCode::kComplex), ComplexForm::kUnclear);
  EXPECT_EQ(Code(EcgLeadCode::kT), 0);

  WorkMode = 1;
  BuildLeadResults();
  EXPECT_EQ(AbortFlag, 1);
}

}  // namespace
}  // namespace ecg
