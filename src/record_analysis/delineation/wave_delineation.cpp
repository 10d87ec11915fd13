/*
 * Drives the sweeps over the cycles and the comparison that follows each of them. What is learnt
 * passes from one sweep to the next through shared tables, so it matters which are cleared once
 * for the record and which in every sweep. Within a cycle, all leads work from one CurrentQrsOnset
 * and then vote. A step that can't go on sets AbortFlag and returns, and DelineateWaves stops at
 * its next check, leaving the later results unset.
 */
#include "record_analysis/delineation/wave_delineation.h"

#include <cstdlib>
#include <string>
#include <string_view>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/comparison/averaged_cycles.h"
#include "record_analysis/delineation/comparison/cycle_deviation.h"
#include "record_analysis/delineation/comparison/cycle_grouping.h"
#include "record_analysis/delineation/comparison/p_waves_on_t.h"
#include "record_analysis/delineation/comparison/reference_lead.h"
#include "record_analysis/delineation/comparison/representative_parameters.h"
#include "record_analysis/delineation/comparison/typical_offsets.h"
#include "record_analysis/delineation/landmark_vote.h"
#include "record_analysis/delineation/lead/cycle_polyline.h"
#include "record_analysis/delineation/lead/lead_delineation.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "record_analysis/lead_passes.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "recording/conclusion_text.h"
#include "recording/processing_options.h"
#include "recording/text_tables.h"

namespace ecg {
namespace {

/// By lead: the factor on the steepest baseline that is put up with.
using LeadToleranceFactors = Table<int, 1, kMaxLeads>;

// Entries of AnalysisMessages.
constexpr int kTooFewCycles = 2;
constexpr int kTooFewCyclesInLead = 3;

// Ends nothing by itself: the caller has to return, and DelineateWaves has to look at AbortFlag.
void GiveUp(std::string_view message) {
  TConclLogger::ConclWriteLn(ONEECG, message);
  AbortFlag = 1;
}

/// What is cleared only here goes on from one sweep into the next.
void ClearWaveDelineation() {
  AveragedCyclePass = 0;
  TypicalOffset.Fill(0);
  CycleQrsOnset.Fill(0);
  CycleVotedOnset.Fill(0);
  CyclePoint.Fill(0);
  CycleLandmarkTable.Fill(0);
  ReferenceFormMatch.Fill(0);
  CyclePOnT.Fill(0);
  CyclePOnTStep.Fill(0);
  ReferenceLandmarkOffset = 0;
  AveragedCyclePreOnset = 0;
  // Runs over kMaxLeads and not just the leads of the record, so that no lead keeps measures from
  // before.
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    CycleParameters[lead][kRepresentativeCycle].Fill(0);
    CycleRejected[lead][kRepresentativeCycle] = kCycleAccepted;
  }
}

// ---- Delineating the cycles

void ExcludeCycle(int pass, int cycle) {
  // A cycle of another form keeps its type and is only marked in its leads, so the second sweep
  // tries it again.
  if (CycleType[pass][cycle] < kOtherFormCycle) CycleType[pass][cycle] = kExcludedCycle;
  for (const int lead : LeadsOfPass(pass)) CycleRejected[lead][cycle] = kCycleNotDelineated;
}

void DelineateCycle(int pass, int cycle, const LeadToleranceFactors& tolerance) {
  const bool first_sweep = DelineationSweep == 1;
  // The first cycle is let through without a T end before it, as EstimateTEndBeforeFirstCycle may
  // find nothing to estimate entry 0 from.
  const bool has_no_window = cycle > 1 && CycleTEnd[pass][cycle - 1] == 0;
  if (has_no_window || (first_sweep && CommonQrsOnset[pass][cycle] == 0)) return ExcludeCycle(pass, cycle);

  // The second sweep starts from the onset that the first one left for this very cycle, so
  // CycleQrsOnset must not be cleared between the sweeps.
  CurrentQrsOnset = first_sweep ? CommonQrsOnset[pass][cycle] : CycleQrsOnset[pass][cycle];
  ExpectLandmarks(pass, cycle);

  const auto delineate_and_vote = [&](bool first_look) {
    for (int rank = 1; rank <= LeadCount; ++rank) {
      const int lead = LeadProcessingOrder[pass][rank];
      DelineateLead(pass, lead, cycle, first_look, tolerance[lead]);
    }
    VoteOnLandmarks(pass, cycle);
  };
  delineate_and_vote(first_sweep);
  if (first_sweep) {
    // Once more by the vote, and a third time when the onset still moves.
    const int voted_onset = CurrentQrsOnset;
    delineate_and_vote(false);
    // An onset that goes from 500 to 501 is accepted, one that goes to 502 brings the third look.
    // That look isn't checked again, so the number of looks stays limited.
    if (std::abs(CurrentQrsOnset - voted_onset) > 1) delineate_and_vote(false);
  }
  // Only the last vote is stored; those before it just served to settle the onset.
  StoreVotedLandmarks(pass, cycle);
}

void DelineateAllCycles(const LeadToleranceFactors& tolerance) {
  ClearLeadResults();
  TWavePPosition.Fill(0);
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      // Cycles that were excluded during the first sweep are thereby left out of the second as
      // well.
      if (CycleType[pass][cycle] != kExcludedCycle) DelineateCycle(pass, cycle, tolerance);
    }
  }
}

// ---- Comparing them

void FindTypicalCycle() {
  // Every pass needs its reference lead before the grouping, which takes the whole record at once.
  for (int pass = 1; pass <= PassCount; ++pass) {
    if (!ChooseReferenceLead(pass)) return GiveUp(AnalysisMessages[kTooFewCycles]);
  }
  WideQrsGroupKind = WideQrsKind::kNone;
  if (PassMeanRR[1] > 90) {  // slower than 167 a minute
    GroupSimilarCycles();
  } else {
    // Without grouping, classes from the sweep before or from another record would otherwise stay
    // and keep cycles out of the main group.
    CycleClass.Fill(0);
  }
  for (int pass = 1; pass <= PassCount; ++pass) SetRepresentativeParameters(pass);
  // Stands between two loops over the passes because it isn't called by pass: all representative
  // parameters are set before it, and the typical offsets follow.
  FindPWavesOnT();
  for (int pass = 1; pass <= PassCount; ++pass) SetTypicalOffsets(pass);
}

bool HasFewerCycles(int pass, int lead, float per_ten_seconds) {
  int accepted = 0;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) accepted += IsAcceptedIn(lead, cycle);
  // With RecordTenSecondUnits at 2 and a limit of 5, nine accepted cycles are too few and ten are
  // enough.
  return static_cast<float>(accepted) < per_ten_seconds * RecordTenSecondUnits;
}

/// Cycles on a wandering baseline are better than none.
void BearWithWeakLeads(LeadToleranceFactors& tolerance) {
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) {
      // Takes effect from the second sweep on, as the first has already run with a factor of 1; it
      // is never taken back.
      if (HasFewerCycles(pass, lead, 5.0F)) tolerance[lead] = 2;
    }
  }
}

/// The first of the leads II and V2 to V6 that has too few cycles, 0 = none.
int FindLostLead() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (int rank = 1; rank <= LeadCount; ++rank) {
      const int lead = LeadProcessingOrder[pass][rank];
      // The limit is lower than the 5 of BearWithWeakLeads: a lead is given up only if even the
      // doubled tolerance didn't bring it 2 cycles in ten seconds.
      if ((lead == kLeadII || lead >= kLeadV2) && HasFewerCycles(pass, lead, 2.0F)) return lead;
    }
  }
  return 0;
}

void AverageTypicalCycles() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    // The typical T end is completed in all passes before the window of the averaged cycle is set,
    // and the window before the averaging.
    if (!CompleteTypicalTEnd(pass)) return GiveUp(AnalysisMessages[kTooFewCycles]);
  }
  if (const int lead = FindLostLead(); lead != 0) {
    return GiveUp(std::string(AnalysisMessages[kTooFewCyclesInLead]) + BufferToString(RecordLeadNames[lead]));
  }
  SetAveragedCycleWindow();
  BuildAveragedCycles();
}

}  // namespace

void DelineateWaves() {
  AbortFlag = 0;
  ClearWaveDelineation();
  LeadToleranceFactors tolerance;
  tolerance.Fill(1);

  // GroupSimilarCycles asks for the second sweep again when it has brought a cycle back; it can do so only once for
  // each.
  for (DelineationSweep = 1;; DelineationSweep = 2) {
    DelineateAllCycles(tolerance);
    FindTypicalCycle();
    if (AbortFlag != 0) return;
    // The loop ends only if the comparison has left DelineationSweep at 2; with another value
    // there, the loop sets it to 2 and goes round once more.
    if (DelineationSweep == 2) break;
    BearWithWeakLeads(tolerance);
  }

  AverageTypicalCycles();
  if (AbortFlag != 0) return;
  // Comes after the averaging, so its marks can't change the averaged cycles.
  if (WideQrsGroupKind == WideQrsKind::kNone && LeadCount <= 4) MarkDeviantCycles();
  if (WorkMode >= 3 && WorkMode <= 5) RecordCycleCount = Cikl[1];
}

}  // namespace ecg
