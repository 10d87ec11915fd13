#include "monitoring/measurement/repolarization.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/measurement/beat_series/beat_series.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

/// From the QRS end to 100 ms behind T, or to the next QRS.
int CurveLength() {
  const QrsComplex& current = CurrentComplex();
  const int t_end = std::max<int>(current.TEnd, current.Onset + TrackedQt);
  const int end = std::min(t_end + Dur100, LatestComplex().Onset - 2);
  return std::min<int>(end - current.QrsEnd, Dur600);
}

/// Only an early beat counts: in a tachycardia every beat falls into a T wave, and ST is measured all the same.
bool NextBeatFallsIntoT() { return NextRR() < CurrentQt && CurrentQt < ReferenceRR - Dur100; }

}  // namespace

void MeasureBeatRepolarization() {
  if (CurrentComplex().TEnd <= CurrentComplex().QrsEnd) return;
  if (NextBeatFallsIntoT()) {
    BeatStDeviation[CurrentBeat].Fill(kNoStValue);
    return;
  }

  RepolRingSlot = (RepolRingSlot + 1) % RepolRingBeats[1].kSize;
  const int st_length = BeatStPoint[CurrentBeat] - BeatQrsEnd[CurrentBeat] - 1;
  std::vector<beat_series::QtEstimate> estimates;
  estimates.reserve(kMaxLeads);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    beat_series::StoreCurve(lead);
    if (BeatStDeviation[CurrentBeat][lead] == kNoStValue) continue;

    beat_series::Series series = beat_series::ComparableBeats(lead);
    BeatStCompareCount[CurrentBeat][lead] = series.Size() - 1;
    if (st_length < 2) return;

    const bool rate_has_changed = RateHasChanged(series);
    MeasureStValues(series, st_length);
    MeasureTDeviation(series, CurveLength());
    estimates.push_back(EstimateQt(std::move(series)));
    // Then T is bound to differ, and that says nothing about noise or a hidden P wave.
    if (rate_has_changed) BeatRepolDeviation[CurrentBeat][lead] = 0;
  }
  ChooseBeatQt(estimates);
}

}  // namespace ecg
