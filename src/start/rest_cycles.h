#pragma once

#include "base/numbers.h"
#include "base/rounding.h"
#include "base/table.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/cycle_tables.h"
#include "recording/ecg_result.h"
#include "recording/lead_list.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::start_pass {

// How the steps of the start pass read the analysed ECG at rest. Its tables go by lead number (`lead`), those of the
// monitoring by the lead's place in LeadList (`position`).

/// All leads of the ECG at rest are analysed in one pass.
inline constexpr int kRestPass = 1;

// ---- Which cycles the main forms are learnt from

inline constexpr int kUnusedCycle = 0;
inline constexpr int kMainFormCycle = 1;
inline constexpr int kChangedFormCycle = 2;  ///< paced in the ventricle, or with the changed conduction

/// One of these marks for each cycle.
using CycleMarks = Table<Byte, 1, kMaxCycles>;

inline int MarkOfCurrentForm() { return CurrentForm == kMainForm ? kMainFormCycle : kChangedFormCycle; }

/// The beat comes from the atria and has the QRS that most cycles of the record have.
inline bool HasUsualQrs(int cycle) { return CycleType[kRestPass][cycle] < kExcludedCycle; }

/// The lead shows the cycle with an R peak and the trough behind it.
inline bool HasDownstroke(int lead, int cycle) {
  return IsAcceptedIn(lead, cycle) && QrsPointTable[kRPeak][lead][cycle] > 0 &&
         QrsPointTable[kTroughAfterR][lead][cycle] > 0;
}

// ---- Measurements, and their units in the monitoring

/// Value of EcgRecordCode::kTransientConduction; the higher ones are those of WideQrsKind.
inline constexpr int kNoTransientChange = 1;
/// Some cycles of the record are conducted otherwise than the rest.
inline bool HasTransientChange() {
  return EcgResult.RecordCodes[EcgRecordCode::kTransientConduction] > kNoTransientChange;
}

inline int ToSamples(float seconds) { return RoundHalfEven(seconds * static_cast<float>(Dur1000)); }
inline int ToSignalUnits(float millimetres) { return RoundHalfEven(10.0F * millimetres); }

}  // namespace ecg::start_pass
