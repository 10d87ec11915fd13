/*
 * Derives the heart rate and expected QT from ReferenceRR, then bounds the QT allowed to a single
 * complex.
 */
#include "monitoring/classification/expected_qt.h"

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/forms/form_terms.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/normal_qt.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {

void SetExpectedQt() {
  // Without a reference interval the earlier rate and expected QT stay in force, and the division
  // below can't meet zero.
  if (ReferenceRR <= 0) return;
  RecordHeartRate = RoundHalfEven(static_cast<double>(PortionLength2) / ReferenceRR);
  // Doubling gives samples of 5 ms: a capped table value of 36 becomes 72, or 360 ms, before
  // RateFactor rescales it.
  const int samples_at_200_hz = 2 * std::min(NormalQtAtRate(RecordHeartRate), LongestNormalQt());
  MonitorExpectedQt = RoundHalfEven(static_cast<float>(samples_at_200_hz) * RateFactor);
}

int QtAllowedFor(const QrsComplex& complex) {
  const int qt = std::max<int>(TrackedQt, MonitorExpectedQt);
  const int status = complex.MatchStatus;
  if (!HasTwoConductionStates() || (status != kCurrentFormMatch && status != kOtherMainFormMatch)) return qt;
  const int form = status == kCurrentFormMatch ? int{CurrentForm} : qrs_forms::MainFormOtherThan(CurrentForm);
  return std::max<int>(qt, FormTable[form].Measures[kQtMeasure]);
}

}  // namespace ecg
