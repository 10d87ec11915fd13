/*
 * Compares each ordinary cycle's QRS, lead by lead, with the typical complex in EcgResult and with
 * the cycle compared before it. A cycle counts as changed when enough leads differ at once, and
 * the record is marked when enough cycles do. The rows of the leads must be filled before.
 */
#include "record_analysis/measurement/record/qrs_alternation.h"

#include <cmath>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/measurement/record/qrs_heights.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

using measurement::QrsHeights;

/// By how much two complexes of these heights differ with the breath alone.
float Tolerance(float height, float other) { return height > 20 && other > 20 ? 6.0F : 5.0F; }

bool HeightsDiffer(float height, float other) {
  return height > 0 && other > 0 && std::abs(height - other) > Tolerance(height, other);
}

bool DiffersFromTypical(const QrsHeights& qrs, const QrsHeights& typical) {
  const float height = qrs.PeakToPeak();
  const float typical_height = typical.PeakToPeak();
  if (height == 0 || typical_height == 0) return false;
  // R alone has the tighter limit: heights of 25 and 22 are within the tolerance of 6, but R waves
  // of 18 and 12 differ by more than 5.
  const float tolerance = Tolerance(height, typical_height);
  return std::abs(height - typical_height) > tolerance || std::abs(qrs.r - typical.r) > tolerance - 1;
}

}  // namespace

void FindQrsAlternation() {
  Table<float, 1, kMaxLeads> previous_height{};
  int changed_cycles = 0;
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
      if (CycleType[pass][cycle] != kOrdinaryCycle || CycleClass[pass][cycle] != WideQrsKind::kNone) continue;
      int changed_leads = 0;
      for (const int lead : LeadsOfPass(pass)) {
        const QrsHeights qrs(CycleParameters[lead][cycle]);
        if (DiffersFromTypical(qrs, measurement::QrsOf(lead)) ||
            HeightsDiffer(qrs.PeakToPeak(), previous_height[lead])) {
          ++changed_leads;
        }
        // After a height of 0, as at the start, the lead's next cycle is judged against the
        // typical complex alone.
        previous_height[lead] = qrs.PeakToPeak();
      }
      if (changed_leads > LeadLimit2) ++changed_cycles;
    }
  }
  if (changed_cycles > 2 * RecordTenSecondUnits) EcgResult.RecordCodes[EcgRecordCode::kAlternation] = 2;
}

}  // namespace ecg
