#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/cycle_tables.h"
#include "recording/lead_list.h"

namespace ecg {

// What a typical cycle of the record is like. DelineateWaves decides it between and after its two rounds over the
// cycles and then averages the cycles of the typical form in every lead; the averaged cycles are what the result of the
// record is measured on.

// ---- The typical form

/// The lead that shows the form of the pass's cycles most reliably, 0 = none, and its landmark by which they are
/// aligned: Landmark::kQApex, kRApex or kQrsOnset.
RECORDED(Table<SmallInt, 1, kMaxPasses>) PassReferenceLead;
RECORDED(Table<SmallInt, 1, kMaxPasses>) ReferenceLandmark;
/// Samples from the QRS onset to that landmark.
RECORDED(Integer) ReferenceLandmarkOffset;
/// 1 = an ordinary cycle of the typical form.
RECORDED(Table<Byte, 1, kMaxPasses, 1, kMaxCycles>) ReferenceFormMatch;
/// Mean height of the lead's main QRS wave in units of ten signal units, as in CycleParameters; 0 for leads that never
/// were a candidate for the reference lead.
RECORDED(Table<Single, 1, kMaxLeads>) LeadFormAmplitude;

/// By Landmark: samples from the landmark to the QRS onset, below 0 behind the onset; 0 = not known. CyclePoint names
/// the landmarks; the P end has none.
RECORDED(Table<SmallInt, 1, kLandmarks>) TypicalOffset;

// ---- Cycles with a wider QRS

/// Conduction in the ventricles can change within the record, so that some cycles have a wider QRS than the others.
struct WideQrsKind {
  enum : int {
    kNone = 0,
    kRightBundleBranchBlock = 2,
    kLeftBundleBranchBlock = 3,
    kPreExcitation = 4,  ///< WPW
  };
};
/// The WideQrsKind of the record's wide cycles. EcgRecordCode::kTransientConduction has the same values.
RECORDED(Byte) WideQrsGroupKind;
/// The WideQrsKind of the cycle; 0 = it belongs to the main group, which alone is averaged if it is large enough.
RECORDED(Table<Byte, 1, kMaxPasses, 1, kMaxCycles>) CycleClass;

// ---- The averaged cycle

/// Samples of an averaged cycle (800 ms).
inline constexpr int kAveragedCycleLength = 200;

/// By lead, in signal units; all 0 = the lead has none.
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kAveragedCycleLength>) AveragedCycle;
/// The sample of AveragedCycle at which the QRS begins, the same in every lead.
RECORDED(SmallInt) AveragedCyclePreOnset;

}  // namespace ecg
