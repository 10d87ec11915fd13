#include <algorithm>
#include <cmath>

#include "monitoring/classification/beat_classification.h"
#include "monitoring/classification/beat_terms.h"
#include "monitoring/current_beat.h"

namespace ecg {
namespace {

bool BothMainFormsOccur() {
  return ConductionChangeEstablished > 0 || (BothMainForms > 0 && PacingChamber != kAtrialPacing);
}

/// How long the previous beat may take to return to the baseline.
int QtOfPreviousBeat() {
  const int qt = std::max<int>(TrackedQt, MonitorExpectedQt);
  if (!BothMainFormsOccur()) return qt;
  switch (PreviousComplex().MatchStatus) {
    case kCurrentFormMatch:
      return std::max<int>(qt, FormTable[CurrentForm].Measures[kQtMeasure]);
    case kOtherMainFormMatch:
      return std::max<int>(qt, FormTable[AlternateForm].Measures[kQtMeasure]);
    default:
      return qt;
  }
}

bool IsSteepOrBent(const Table<Single, 1, 2>& slopes, float limit) {
  const float before = slopes[kFromPreviousBeat];
  const float behind = slopes[kToNextBeat];
  return std::abs(before) > limit || std::abs(behind) > limit || std::abs(before - behind) > 1.5F * limit;
}

}  // namespace

bool LeadBaselineUnsteady(int lead, float limit) {
  if (BothMainFormsOccur()) RenewAlternateForm();

  // A complex that begins on the T wave before it doesn't begin on the baseline.
  const int allowance = HasClass(CurrentBeat, kVentricularGroup) ? int{Dur100} : 0;
  if (CurrentComplex().Onset - PreviousComplex().Onset < QtOfPreviousBeat() + allowance) return false;
  return IsSteepOrBent(LeadOnsetSlope[lead], limit) || IsSteepOrBent(CommonOnsetSlope[lead], limit);
}

}  // namespace ecg
