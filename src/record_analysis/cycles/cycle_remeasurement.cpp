/*
 * Measures every cycle of a pass anew, chooses the references from the new values and excludes
 * ordinary cycles that exceed them too far. Spurious cycles go last; when some did, isolines and
 * references are determined again for the closed-up list.
 */
#include "record_analysis/cycles/cycle_remeasurement.h"

#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/cycle_moves.h"
#include "record_analysis/cycles/delete_cycle.h"
#include "record_analysis/cycles/reference_cycles.h"
#include "record_analysis/qrs/common_qrs_bounds.h"
#include "record_analysis/qrs/isoline.h"
#include "record_analysis/qrs/qrs_reexamination.h"

namespace ecg {
namespace {

constexpr bool kOnRecordSignal = false;

bool IsOversized(int lead, int cycle) {
  constexpr int kFactor = 8;
  // Without a positive reference a measure has no say. With a reference width of 10 samples, 81 is
  // oversized and 80 isn't.
  return (RefQrsWidth[lead] > 0 && QrsWidth[lead][cycle] > kFactor * RefQrsWidth[lead]) ||
         (RefQrsAmplitude[lead] > 0 && QrsAmplitude[lead][cycle] > kFactor * RefQrsAmplitude[lead]);
}

void ExcludeOversizedCycles(int pass) {
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] != kOrdinaryCycle || IsBeatDue(pass, cycle, RecordMeanRR)) continue;
    for (int i = 1; i <= LeadCount; ++i) {
      if (IsOversized(LeadOfPass(pass, i), cycle)) CycleType[pass][cycle] = kExcludedCycle;
    }
  }
}

/// Result: whether there were any.
bool DeleteSpuriousCycles(int pass) {
  const int count_before = Cikl[pass];
  // The first cycle is never tested. After a deletion the same index holds the next one.
  int cycle = 2;
  while (cycle <= Cikl[pass]) {
    if (!IsSpuriousCycle(pass, cycle)) {
      ++cycle;
      continue;
    }
    const int last = Cikl[pass];
    // Without this, later cycles would keep the IsolineSlope of their predecessor, which isn't
    // measured again here.
    ForEachBaselineRow(pass, [&](auto& row) { CloseGap(row, cycle, last); });
    DeleteCycle(pass, cycle);
  }
  return Cikl[pass] < count_before;
}

}  // namespace

void RemeasureCycle(int pass, int cycle) {
  SetCommonQrsBounds(pass, cycle);
  FindIsoline(kOnRecordSignal, pass, cycle);
  ReexamineCycleQrs(pass, cycle);
}

void RemeasureCycles(int pass) {
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) RemeasureCycle(pass, cycle);
  ChooseReferenceCycles(pass);
  ExcludeOversizedCycles(pass);

  if (!DeleteSpuriousCycles(pass)) return;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) FindIsoline(kOnRecordSignal, pass, cycle);
  ChooseReferenceCycles(pass);
}

}  // namespace ecg
