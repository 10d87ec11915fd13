/*
 * Judges from the onset slopes whether a lead's baseline is too unsteady at the current beat,
 * provided that the previous complex has had time to end.
 */
#include <cmath>

#include "monitoring/classification/beat_classification.h"
#include "monitoring/classification/beat_terms.h"
#include "monitoring/classification/expected_qt.h"
#include "monitoring/current_beat.h"

namespace ecg {
namespace {

bool IsSteepOrBent(const Table<Single, 1, 2>& slopes, float limit) {
  const float before = slopes[kFromPreviousBeat];
  const float behind = slopes[kToNextBeat];
  // Two moderate slopes can still form a bend: with limit 2, slopes of 1.8 and -1.8 pass singly,
  // but differ by 3.6, above 3.
  return std::abs(before) > limit || std::abs(behind) > limit || std::abs(before - behind) > 1.5F * limit;
}

}  // namespace

bool LeadBaselineUnsteady(int lead, float limit) {
  if (HasTwoConductionStates()) RenewAlternateForm();

  // A complex that begins on the T wave before it doesn't begin on the baseline.
  const int allowance = HasClass(CurrentBeat, kVentricularGroup) ? int{Dur100} : 0;
  // False here means that the slopes weren't judged.
  if (CurrentComplex().Onset - PreviousComplex().Onset < QtAllowedFor(PreviousComplex()) + allowance) return false;
  return IsSteepOrBent(LeadOnsetSlope[lead], limit) || IsSteepOrBent(CommonOnsetSlope[lead], limit);
}

}  // namespace ecg
