/*
 * Checks which cycles enter the averaged cycle of a lead. StartCycles gives each cycle a single
 * sample at its QRS onset and an R apex 8 samples behind it to line the cycles up by. These
 * samples then fall together at index kPreOnset, and the average there tells which cycles were
 * used.
 */
#include "record_analysis/delineation/comparison/averaged_cycles.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "support/pulses.h"

namespace ecg {
namespace {

constexpr int kPreOnset = 65;

/// Typical cycles in one lead, each with a single sample of this height at its QRS onset.
void StartCycles(const std::vector<int>& heights) {
  StartFlatRecord(1);
  Cikl[1] = heights.size();
  PassReferenceLead[1] = 1;
  ReferenceLandmark[1] = Landmark::kRApex;
  ReferenceLandmarkOffset = 8;
  AveragedCyclePreOnset = kPreOnset;
  ReferenceFormMatch.Fill(1);
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
    const int onset = 220 * cycle;
    RecordSignal[1][onset] = heights[cycle - 1];
    CycleLandmarkTable[1][cycle][Landmark::kQrsOnset] = onset;
    CycleLandmarkTable[1][cycle][Landmark::kRApex] = onset + 8;
  }
}

int AveragedHeight() {
  BuildAveragedCycles();
  return AveragedCycle[1][kPreOnset];
}

TEST(BuildAveragedCycles, LeavesOutTheUntypicalCycle) {
  const struct {
    const char* name;
    void (*spoil)();
    int height;
  } cases[] = {
      {"nothing", [] {}, 20},
      {"Q at the tolerance", [] { CycleParameters[1][3][EcgParameter::kQ] = 1.0F; }, 20},
      {"ST", [] { CycleParameters[1][3][EcgParameter::kSt] = 0.6F; }, 10},
      {"other form", [] { ReferenceFormMatch[1][3] = 0; }, 10},
      {"wide", [] { CycleClass[1][3] = WideQrsKind::kPreExcitation; }, 10},
      {"late onset", [] { CycleLandmarkTable[1][3][Landmark::kQrsOnset] += 6; }, 10},
      {"nothing to align it by", [] { CycleLandmarkTable[1][3].Fill(0); }, 10},
  };
  for (const auto& c : cases) {
    // Cycle 3 is the one that gets spoiled: with it the average is 120 / 6 = 20, without it 10.
    StartCycles({10, 10, 70, 10, 10, 10});
    c.spoil();
    EXPECT_EQ(AveragedHeight(), c.height) << c.name;
  }
}

TEST(BuildAveragedCycles, KeepsBothCyclesThatAWideGroupLeaves) {
  StartCycles({2, 3});
  // In a wide group of two cycles, neither the mark as not delineated nor a T of 9 takes cycle 1
  // out.
  WideQrsGroupKind = WideQrsKind::kLeftBundleBranchBlock;
  CycleRejected[1][1] = kCycleNotDelineated;
  CycleParameters[1][1][EcgParameter::kPositiveT] = 9.0F;
  EXPECT_EQ(AveragedHeight(), 2);  // 2.5
}

TEST(BuildAveragedCycles, MarksALeadWithoutCycles) {
  StartCycles({10, 10, 10});
  for (const int cycle : {1, 2, 3}) CycleRejected[1][cycle] = kCycleRejected;
  EXPECT_EQ(AveragedHeight(), 0);
  // The slot of the representative cycle carries the verdict on the whole lead.
  EXPECT_EQ(CycleRejected[1][kRepresentativeCycle], kCycleRejected);
}

}  // namespace
}  // namespace ecg
