// The QT of the beat under analysis: in each lead a mean over the series, then the longest of the weighty leads.

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/measurement/beat_series/beat_series.h"
#include "recording/beat_tables.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::beat_series {
namespace {

int LeadQt(int beat, int lead) { return BeatLeadLatePoints[beat][lead] - BeatOnset[beat]; }

/// Judges the end of T of the beat under analysis by the expected ones and by that of the other leads.
bool HasPlausibleTEnd(int lead) {
  const int qt = LeadQt(CurrentBeat, lead);
  const int behind_others = BeatLeadLatePoints[CurrentBeat][lead] - BeatTEnd[CurrentBeat];
  const bool low_t = std::abs(LastTPhase(CurrentBeat, lead)) < 10;
  if (qt > TrackedQt + Dur40 && (behind_others > Dur20 || low_t || qt > MonitorExpectedQt + Dur70)) return false;

  const int margin = MonitorExpectedQt < 60 ? Dur40 : Dur75;
  const int signs_of_early_end =
      (qt < TrackedQt - Dur75) + (qt < MonitorExpectedQt - margin) + (behind_others < -Dur75);
  return signs_of_early_end < (low_t ? 1 : 2);
}

/// Tells whether the beat has a T wave with a visible end, about where the beat under analysis has it.
bool SupportsQt(int beat, int lead) {
  constexpr int kSmallestT = 4;
  const auto& phases = BeatLeadTComponents[beat][lead];
  const int size = std::abs(LastTPhase(beat, lead));
  const int swing = std::abs(phases[kFirstTElement]) + std::abs(phases[kSecondTElement]);
  const bool visible = size > kSmallestT || (size == kSmallestT && size >= 0.25 * swing);
  return visible && BeatLeadC10[beat][lead] > 0 && std::abs(LeadQt(beat, lead) - LeadQt(CurrentBeat, lead)) <= Dur75;
}

/// Both phases of T of the present main form, summed over the leads.
int FormTSize() {
  int sum = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const LeadElements& amplitudes = FormTable[CurrentForm].SetA[lead];
    sum += std::abs(amplitudes[kFirstTElement]) + std::abs(amplitudes[kSecondTElement]);
  }
  return sum;
}

/// To speak for another QT than the tracked one takes four beats with a T wave of some size.
bool IsCredible(const QtEstimate& estimate) {
  if (std::abs(estimate.qt - TrackedQt) < Dur15) return true;
  const float half_of_mean_t = 0.5F * static_cast<float>(FormTSize()) / static_cast<float>(LeadCount);
  return estimate.beats >= 4 && (static_cast<float>(estimate.t_size) > half_of_mean_t || estimate.t_size >= 12);
}

}  // namespace

QtEstimate EstimateQt(Series series) {
  const int lead = series.lead;
  if (BeatRepolDeviation[CurrentBeat][lead] > 20 || !HasPlausibleTEnd(lead)) return {};
  std::erase_if(series.slots, [&](int slot) { return !SupportsQt(series.BeatIn(slot), lead); });
  if (series.Size() < MonitoringResult.AverageQrsMinAgree) return {};

  int size_sum = 0;
  int weight_sum = 0;
  std::int64_t weighted_qt = 0;
  for (const int slot : series.slots) {
    const int beat = series.BeatIn(slot);
    if (LeadQt(beat, lead) <= 0) continue;
    const int size = std::abs(LastTPhase(beat, lead));
    const int weight = size * BeatLeadC10[beat][lead];
    size_sum += size;
    weight_sum += weight;
    weighted_qt += std::int64_t{weight} * LeadQt(beat, lead);
  }
  if (weight_sum == 0) return {};
  return {.qt = std::min(RoundedMean(weighted_qt, weight_sum), LeadQt(CurrentBeat, lead)),
          .weight = weight_sum,
          .beats = series.Size(),
          .t_size = RoundedMean(size_sum, series.Size())};
}

void ChooseBeatQt(const std::vector<QtEstimate>& estimates) {
  int largest_weight = 0;
  for (const QtEstimate& estimate : estimates) largest_weight = std::max(largest_weight, estimate.weight);
  if (largest_weight <= 300) return;

  // The ventricles have recovered only when T is over in every lead.
  QtEstimate best;
  for (const QtEstimate& estimate : estimates) {
    if (estimate.weight <= 0.4 * largest_weight || !IsCredible(estimate)) continue;
    if (best.qt == 0 || (estimate.qt > best.qt && 2 * estimate.weight > best.weight)) best = estimate;
  }
  if (best.qt > 0) BeatQt[CurrentBeat] = best.qt;
}

}  // namespace ecg::beat_series
