/*
 * Checks when a cycle is called different from the references of its leads, and how wide cycles
 * are gathered into a group of a named kind. StartCycles makes ten cycles equal to their
 * references; Widen then makes some of them wide and gives chosen leads a form code.
 * GroupSimilarCycles leaves its result in the group kind, the class and type of the cycles, the
 * lead verdicts and the sweep counter, which is how it asks for another delineation.
 */
#include "record_analysis/delineation/comparison/cycle_grouping.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/comparison/form_difference.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "support/pulses.h"

namespace ecg {
namespace {

/// Ten ordinary cycles of this QRS duration that look like the references of their leads.
void StartCycles(int lead_count, int width) {
  StartFlatRecord(lead_count);
  Cikl[1] = 10;
  PassMeanRR[1] = 200;
  RRInterval.Fill(200);
  CycleVotedOnset.Fill(100);
  CycleQrsDuration.Fill(width);
  QrsPointTable[kRPeak].Fill(110);
  for (auto* reference : {&RefQrsAmplitude, &RefRAmplitude, &RefSAmplitude}) reference->Fill(100);
  for (auto* amplitude : {&QrsAmplitude, &RAmplitude, &SAmplitude}) amplitude->Fill(100);
  // Stands for a later sweep, so that a return to 1 can be seen.
  DelineationSweep = 2;
}

void Widen(int cycle, int width, const std::vector<int>& leads, int code, int value) {
  CycleQrsDuration[1][cycle] = width;
  for (const int lead : leads) {
    CycleFormCodes[lead][cycle][code] = value;
    CycleParameters[lead][cycle][EcgParameter::kR] = 10;
  }
}

void BlockRightBundle(int cycle) { Widen(cycle, 40, {kLeadV1, kLeadV2}, EcgLeadCode::kRs, WaveCode::kNotchedQrs); }

// The references are 100. Three chest leads at 210 are enough, six limb leads are not. A lead that
// shrinks to 29 counts as well as one that grows. With a single lead the limit lies between 135
// and 136.
TEST(CycleDiffersFromReferences, NeedsLargeChangesInSeveralLeads) {
  const struct {
    const char* name;
    int lead_count;
    std::vector<int> changed_leads;
    int size, r;
    bool differs;
  } cases[] = {
      {"chest leads", 12, {7, 8, 9}, 210, 100, true},      {"limb leads only", 12, {1, 2, 3, 4, 5, 6}, 210, 210, false},
      {"two leads only", 12, {7, 8}, 210, 210, false},     {"one lead of five, moderately", 5, {2}, 170, 145, false},
      {"one lead of five, much", 5, {2}, 29, 100, true},   {"the only lead, at the limit", 1, {1}, 135, 140, false},
      {"the only lead, above it", 1, {1}, 136, 100, true},
  };
  for (const auto& c : cases) {
    StartCycles(c.lead_count, 22);
    for (const int lead : c.changed_leads) {
      QrsAmplitude[lead][3] = c.size;
      RAmplitude[lead][3] = c.r;
    }
    EXPECT_EQ(CycleDiffersFromReferences(1, 3), c.differs) << c.name;
  }
}

TEST(GroupSimilarCycles, NamesTheKindOfTheWideCycles) {
  // Width and form both have to fit. Delta waves are accepted with 30 samples against 24, notches
  // with 36 against 24 are not, and 27 against 13 is more than double but still not wide. One wide
  // cycle makes no group.
  const struct {
    const char* name;
    int narrow, wide, wide_cycles;
    std::vector<int> leads;
    int code, value, kind;
  } cases[] = {
      {"notched in V1", 20, 40, 3, {7, 8}, EcgLeadCode::kRs, 6, WideQrsKind::kRightBundleBranchBlock},
      {"notched laterally", 20, 40, 2, {1, 12}, EcgLeadCode::kRs, 6, WideQrsKind::kLeftBundleBranchBlock},
      {"delta waves", 24, 30, 3, {1, 2, 11}, EcgLeadCode::kWpw, 2, WideQrsKind::kPreExcitation},
      {"a single wide cycle", 20, 40, 1, {7, 8}, EcgLeadCode::kRs, 6, WideQrsKind::kNone},
      {"not wide", 13, 27, 3, {7, 8}, EcgLeadCode::kRs, 6, WideQrsKind::kNone},
      {"too little wider for the same form", 24, 36, 3, {7, 8}, EcgLeadCode::kRs, 6, WideQrsKind::kNone},
      {"no telling form", 20, 40, 3, {9, 10}, EcgLeadCode::kRs, 6, WideQrsKind::kNone},
  };
  for (const auto& c : cases) {
    StartCycles(12, c.narrow);
    for (int i = 0; i < c.wide_cycles; ++i) Widen(4 + i, c.wide, c.leads, c.code, c.value);
    GroupSimilarCycles();
    EXPECT_EQ(WideQrsGroupKind, c.kind) << c.name;
    EXPECT_EQ(CycleClass[1][4], c.kind) << c.name;
    EXPECT_EQ(CycleClass[1][3], WideQrsKind::kNone) << c.name;
  }
}

TEST(GroupSimilarCycles, RevisesEarlierVerdictsOnce) {
  StartCycles(12, 20);
  for (const int cycle : {4, 5, 6}) BlockRightBundle(cycle);
  // A verdict from before the grouping: as cycle 5 is like 4 and 6, it has to become ordinary
  // again.
  CycleType[1][5] = kOtherFormCycle;
  // Without a duration cycle 9 can't be compared by width and ends up excluded.
  CycleQrsDuration[1][9] = 0;
  for (const int cycle : {1, 2, 3, 7, 8, 9, 10}) {
    CycleRejected[kLeadV1][cycle] = kCycleNotDelineated;
    CycleLeadStatus[kLeadV1][cycle] = kLeadFarTooLarge;
  }

  GroupSimilarCycles();
  EXPECT_EQ(CycleType[1][5], kOrdinaryCycle);
  EXPECT_EQ(CycleClass[1][5], WideQrsKind::kRightBundleBranchBlock);
  EXPECT_EQ(CycleType[1][9], kExcludedCycle);
  EXPECT_EQ(ReferenceFormMatch[1][2], 1);
  EXPECT_EQ(ReferenceFormMatch[1][4], 0);
  EXPECT_EQ(CycleRejected[kLeadV1][2], kCycleAccepted);
  EXPECT_EQ(DelineationSweep, 1);

  // The repeated sweep may reject them again, but must not be repeated for it.
  DelineationSweep = 2;
  for (const int cycle : {1, 2, 3, 7, 8, 10}) CycleRejected[kLeadV1][cycle] = kCycleRejected;
  GroupSimilarCycles();
  EXPECT_EQ(DelineationSweep, 2);
}

}  // namespace
}  // namespace ecg
