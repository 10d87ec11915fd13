/*
 * Judges the timing and form of single cycles from shared tables that earlier steps must have
 * filled, and changes none of them. Timing is measured against the mean RR of the record or of the
 * pass, form against the lead's usual values or against reference cycles of the same pass.
 * FormTemplates collects such references through Offer, and Match then compares other cycles with
 * them.
 */
#include "record_analysis/beat_types/ectopic_signs.h"

#include <algorithm>

#include "base/rounding.h"
#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/cycle_parameters.h"

namespace ecg::ectopy {

// With a mean RR of 200 samples, the second cycle must follow after more than 340 and a later one
// after more than 240.
bool ComesLate(int pass, int cycle) {
  if (cycle == 1 || CycleType[pass][cycle - 1] == kExcludedCycle) return false;
  // The first cycle may have been an extrasystole, which nothing gives away: its pause is no reason yet.
  return IntervalBefore(pass, cycle) > (cycle == 2 ? 1.7 : 1.2) * RecordMeanRR;
}

// Doesn't test whether the cycle is late at all; callers ask ComesLate first. The limit follows
// the mean of the pass, not that of the record.
int EscapeCodeOf(int pass, int cycle) {
  return IntervalBefore(pass, cycle) > 1.85 * PassMeanRR[pass] ? EscapeBeats::kAfterLongPause : EscapeBeats::kSingle;
}

bool IsClearOfRecordStart(int pass, int cycle) { return cycle > 1 || IntervalBefore(pass, cycle) > 60; }

int CountDeltaWaves(int pass, int cycle) {
  int count = 0;
  for (const int lead : LeadsOfPass(pass)) {
    count += IsAcceptedIn(lead, cycle) && CycleFormCodes[lead][cycle][EcgLeadCode::kWpw] == WaveCode::kDeltaWave;
  }
  return count;
}

bool HasLateR(int lead, int cycle) {
  if (!IsAcceptedIn(lead, cycle)) return false;
  const auto& values = CycleParameters[lead][cycle];
  const int form = CycleFormCodes[lead][cycle][EcgLeadCode::kRs];
  // A second R counts as a split only if it is nearly as high as the first or higher: beside a
  // first R of 20, one of 13 counts and one of 12 doesn't.
  const bool split = form == WaveCode::kNotchedQrs ||
                     (form == WaveCode::kSecondR && values[EcgParameter::kSecondR] > values[EcgParameter::kFirstR] - 8);
  const bool broad = values[EcgParameter::kRWidth] > EcgResult.Parameters[lead][EcgParameter::kRWidth] + 0.04 &&
                     values[EcgParameter::kRMinusSWidth] > 0.1;
  return (split || broad) && values[EcgParameter::kSecondS] < 0.5F * values[EcgParameter::kR];
}

void FormTemplates::Offer(int cycle) {
  if (templates_.size() == 2) return;
  templates_.emplace_back(pass_, cycle);
  if (templates_.size() == 1) return;
  for (const int lead : LeadsOfPass(pass_)) {
    int& first = templates_[0].st_t_levels[lead];
    int& second = templates_[1].st_t_levels[lead];
    // Levels of 10 and 14 become 12 in both templates. A second level of 0 isn't averaged in; it
    // takes over the first one.
    if (second != 0) first = RoundedMean(first + second, 2);
    second = first;
  }
}

bool FormTemplates::Match(int cycle) const { return HasShapeOfAny(pass_, cycle, templates_); }

bool HasShapeOfAny(int pass, int cycle, const std::vector<ShapeReference>& references) {
  // Without references the answer is false, so Match finds nothing before the first Offer.
  return std::ranges::any_of(references, [&](const ShapeReference& reference) {
    return IsSameShape(CompareCycleShape(pass, cycle, reference));
  });
}

}  // namespace ecg::ectopy
