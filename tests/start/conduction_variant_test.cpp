/*
 * Checks how FindConductionVariant chooses between normal conduction, the two bundle branch
 * blocks, pre-excitation and other widening, and how it renumbers the cycle marks. Each case fills
 * the global rest tables afresh, lets its lambda add findings and then compares variant and marks.
 * In the marks a digit stands for each cycle: 1 for the main form, 2 for the changed form and 0
 * for a cycle left out. Statements of the conclusion can decide before the measured waves are
 * weighed.
 */
#include "start/conduction_variant.h"

#include "conclusions/conclusion_state.h"
#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "rest_tables.h"

namespace ecg::start_pass {
namespace {

const Numbers kTwelve = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};

void Widen(int lead, float qrs = 0.112F) { EcgResult.Parameters[lead][EcgParameter::kQrs] = qrs; }

// By default this leaves the lead without an S wave but with a notch and a delay of 0.02 s, which
// speaks for a block on the side of that lead: right in V1 (7), left in V5 (11).
void Split(int lead, float delay = 0.02F) {
  Widen(lead);
  EcgResult.LeadCodes[lead][EcgLeadCode::kRs] = WaveCode::kNotchedQrs;
  SetParameters(EcgResult.Parameters[lead], {{EcgParameter::kRMinusSWidth, delay}, {EcgParameter::kR, 5}});
}

void PreExcite(int lead) {
  Widen(lead);
  EcgResult.LeadCodes[lead][EcgLeadCode::kWpw] = WaveCode::kDeltaWave;
}

void State(int statement, int status = StatementStatus::kStated) {
  ConclusionState.StatementStatus[statement] = status;
}

TEST(ConductionVariant, FollowsStatementsAndMeasurements) {
  // The QRS is given in samples of 4 ms: 28 samples are the 0.112 s that Widen sets, so 27 is just
  // below that width, and 25 samples are the child's limit of 0.1 s. The order of the rows has no
  // meaning, as the tables are refilled for each.
  const struct {
    const char* what;
    Numbers leads;
    int qrs;
    std::function<void()> findings;
    int variant;
  } cases[] = {
      // clang-format off
      {"a narrow QRS", {2, 7, 11}, 27, [] { Split(7); State(24); }, kNormalConduction},
      {"12 leads: statements count all the same", kTwelve, 24, [] { State(24); State(44); }, kRightBundleBranchBlock},
      {"but none for a region", kTwelve, 24, [] { State(24, StatementStatus::kStatedInRegion); }, kNormalConduction},
      {"a statement before measurements", {2, 7, 11}, 28, [] { Split(7); State(25); }, kLeftBundleBranchBlock},
      {"not with two leads", {7, 11}, 28, [] { Split(7); State(25); }, kRightBundleBranchBlock},
      {"a child's limit is reached exactly", {2}, 25, [] { QrsWidthLimit = 0.1F; Widen(2); }, kWorseConduction},
      {"V1 alone", {7}, 28, [] { Split(7); }, kRightBundleBranchBlock},
      {"V5 alone", {11}, 28, [] { Split(11); }, kLeftBundleBranchBlock},
      {"a delta wave alone", {7}, 28, [] { Split(7); PreExcite(7); }, kPreExcitation},
      {"two delta waves", {2, 7, 11}, 28, [] { Split(11); PreExcite(2); PreExcite(7); }, kPreExcitation},
      {"one against a notch", {2, 7, 11}, 28, [] { Split(11); PreExcite(2); }, kPreExcitation},
      {"one against two R waves", {2, 7, 11}, 28, [] {
         // A second R wave as high as the first outweighs one delta wave, whereas the mere notch
         // of the row above doesn't.
         Split(11); PreExcite(2);
         EcgResult.LeadCodes[11][EcgLeadCode::kRs] = WaveCode::kSecondR;
         SetParameters(EcgResult.Parameters[11], {{EcgParameter::kFirstR, 1.5F}, {EcgParameter::kSecondR, 1.5F}});
       }, kLeftBundleBranchBlock},
      {"behind a long PQ", {2, 7, 11}, 28, [] { PreExcite(2); MonitoringResult.RestPQ = 0.18F; }, kNormalConduction},
      {"both sides alike", {2, 7, 11}, 28, [] { Split(7); Split(11, 0.04F); }, kWorseConduction},
      {"the right one much later", {2, 7, 11}, 28, [] { Split(7, 0.044F); Split(11); }, kRightBundleBranchBlock},
      {"rS in V1", {2, 7, 11}, 28, [] { Split(7); EcgResult.Parameters[7][EcgParameter::kS] = 5; }, kNormalConduction},
      {"12 leads: two left ones", kTwelve, 28, [] { Split(1); Split(12); Split(7); Split(8); }, kLeftBundleBranchBlock},
      {"one of each side", kTwelve, 28, [] { Split(1); Split(8); }, kRightBundleBranchBlock},
      {"as many delta waves", kTwelve, 28, [] { Split(1); Split(5); PreExcite(2); PreExcite(3); }, kPreExcitation},
      {"a third clearly wide", kTwelve, 28, [] { for (int i : {1, 2, 3, 4}) Widen(i, 0.124F); }, kWorseConduction},
      {"hardly wide", kTwelve, 28, [] { for (int i : kTwelve) Widen(i, 0.12F); }, kNormalConduction},
      // clang-format on
  };
  // Delays of 0.02 s on the right and 0.04 s on the left don't settle the side, but 0.044 s
  // against 0.02 s does. With 12 leads, two findings on each side give the left block, while one
  // on each side gives the right.
  for (const auto& c : cases) {
    FillRestTables(c.leads);
    WaveOffsets[kQrsDuration] = c.qrs;
    // The PQ is kept short enough for pre-excitation; the row with 0.18 s shows that a delta wave
    // no longer counts there.
    MonitoringResult.RestPQ = 0.17F;
    CycleType[kRestPass][3] = kOtherFormCycle;
    c.findings();
    CycleMarks marks = MarksOf("1101111111");
    EXPECT_EQ(FindConductionVariant(marks), c.variant) << c.what;
    // When a variant is found, the ones become twos, since the whole record then shows the changed
    // form. The excluded third cycle stays 0.
    EXPECT_EQ(TextOf(marks), c.variant == kNormalConduction ? "1101111111" : "2202222222") << c.what;
  }
}

TEST(ConductionVariant, MarksATransientChangeUnlessAStatementHolds) {
  FillRestTables(kTwelve);
  // The record code alone says that the change came and went. The cycles that show it are found by
  // class (cycle 2) or by type (cycle 3, although its mark was 0), while the short PQ of cycle 4
  // doesn't match a left block and stays 0.
  EcgResult.RecordCodes[EcgRecordCode::kTransientConduction] = WideQrsKind::kLeftBundleBranchBlock;
  CycleClass[kRestPass][2] = WideQrsKind::kLeftBundleBranchBlock;
  CycleType[kRestPass][3] = kLeftBundleBranchCycle;
  CycleType[kRestPass][4] = kShortPqCycle;
  CycleMarks marks = MarksOf("1100111111");
  EXPECT_EQ(FindConductionVariant(marks), kLeftBundleBranchBlock);
  EXPECT_EQ(TextOf(marks), "1220111111");

  // A statement that holds for the whole record takes precedence, and the transient change is
  // withdrawn with it.
  State(kWpwStatement);
  EXPECT_EQ(FindConductionVariant(marks), kPreExcitation);
  EXPECT_FALSE(HasTransientChange());
}

}  // namespace
}  // namespace ecg::start_pass
