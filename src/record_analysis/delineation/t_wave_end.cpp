#include "record_analysis/delineation/t_wave_end.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/delineation/lead_t_end.h"
#include "record_analysis/delineation_signal.h"
#include "record_analysis/measurement/qt_interval.h"
#include "recording/record_signal.h"

namespace ecg {
namespace {

using t_end_search::Bounds;

/// A fifth more than the expected QT, in samples.
int LongQt() { return RoundHalfEven(ExpectedQtSeconds * 1.2 * kSamplesPerSecond); }

/// As far as the record and the expected QT tell; the next cycle may narrow them.
Bounds WidestBounds(int pass, int cycle) {
  const int onset = CommonQrsOnset[pass][cycle];
  const int qrs_end = CommonQrsEnd[pass][cycle];
  const bool has_next = cycle < Cikl[pass];
  const int next_onset = has_next ? int{CommonQrsOnset[pass][cycle + 1]} : 0;
  const float qt = ExpectedQtSeconds * kSamplesPerSecond;
  return {.qrs_onset = onset,
          .next_qrs_onset = next_onset,
          .next_onset_limit = has_next ? next_onset - 5 : RecordLength - 10,
          .expected_end = onset + RoundHalfEven(qt),
          .earliest_normal_end = onset + QtWindow.lower,
          .latest_normal_end = onset + QtWindow.upper,
          .first_apex = qrs_end > 0 ? qrs_end + 10 : onset + RoundHalfEven(qt * 0.4),
          .apex_limit = onset + LongQt() + 20,
          .end_limit = std::min(onset + LongQt() + 35, RecordLength - 10)};
}

bool NextBeatFallsIntoT(int pass, int cycle, const Bounds& bounds) {
  const bool is_ventricular =
      CycleType[pass][cycle + 1] == kOtherFormCycle || RRPatternCode[pass][cycle + 1] == kPrematureWithoutPausePattern;
  return is_ventricular && bounds.next_qrs_onset < bounds.expected_end && RRInterval[pass][cycle] < 120;
}

/// T and the next QRS are one wave: they are parted where the leads come closest to their level at the QRS onset.
int QtUpToMergedBeat(int pass, const Bounds& bounds) {
  int sum = 0;
  for (const int lead : LeadsOfPass(pass)) {
    const LeadSignal& signal = RecordSignal[lead];
    const auto distance = [&](int x) { return std::abs(signal[x] - signal[bounds.qrs_onset]); };
    int closest = bounds.next_qrs_onset;
    for (int x = closest; x <= bounds.expected_end; ++x) {
      if (distance(x) < distance(closest)) closest = x;
    }
    sum += closest - bounds.qrs_onset;
  }
  return RoundedMean(sum, LeadCount);
}

/// The QT of some leads, each weighted by the steepness of its T wave.
struct WeightedQt {
  int weight = 0;
  std::int64_t sum = 0;

  WeightedQt operator+(const WeightedQt& other) const { return {weight + other.weight, sum + other.sum}; }
};

/// Leads in which T ends early may just not show its last part: late ones win with far less weight.
WeightedQt QtOverLeads(int pass, const Bounds& bounds) {
  WeightedQt early;
  WeightedQt normal;
  WeightedQt late;
  for (const int lead : LeadsOfPass(pass)) {
    const t_end_search::LeadTEnd found = t_end_search::FindLeadTEnd(lead, bounds);
    if (found.end <= 0) continue;
    const int weight = std::abs(found.steepest_step);
    WeightedQt& group = found.tangent_end < bounds.earliest_normal_end ? early
                        : found.tangent_end > bounds.latest_normal_end ? late
                                                                       : normal;
    group = group + WeightedQt{weight, std::int64_t{weight} * (found.end - bounds.qrs_onset)};
  }
  if (late.weight > 0.3 * (early + normal).weight) return late;
  if ((normal + late).weight < 0.2 * early.weight) return early;
  return late.weight > 0.25 * (early + normal).weight ? normal + late : normal;
}

void SetQt(int pass, int cycle, int qt) {
  CycleQt[pass][cycle] = qt;
  CycleTEnd[pass][cycle] = CommonQrsOnset[pass][cycle] + qt;
}

/// Of the cycles with a QRS of the usual form.
std::vector<int> MeasuredQts() {
  std::vector<int> qts;
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      if (CycleType[pass][cycle] < kExcludedCycle && CycleQt[pass][cycle] > 0) qts.push_back(CycleQt[pass][cycle]);
    }
  }
  return qts;
}

/// The QT that is nearest to all others, 0 = they scatter beyond all measure.
int MostCentralQt(const std::vector<int>& qts) {
  int central = 0;
  int least_distance = 30'000;
  for (const int qt : qts) {
    int distance = 0;
    for (const int other : qts) distance += std::abs(qt - other);
    if (distance >= least_distance) continue;
    central = qt;
    least_distance = distance;
  }
  return central;
}

int FittedTEnd(int pass, int cycle) {
  const int found = CycleTEnd[pass][cycle];
  const int typical = CommonQrsOnset[pass][cycle] + TypicalQt;
  if (CycleQt[pass][cycle] > TypicalQt + 10) return typical;
  if (CycleQt[pass][cycle] >= TypicalQt - 15) return found;
  // Too short: it is lengthened as far as there is room.
  if (cycle == Cikl[pass]) return std::min(typical, RecordLength - 3);
  const int next_onset = CommonQrsOnset[pass][cycle + 1];
  return next_onset - 10 > typical ? typical : std::max(found, next_onset - 5);
}

}  // namespace

void FindTEnd(int pass, int cycle) {
  Bounds bounds = WidestBounds(pass, cycle);
  if (bounds.next_qrs_onset > 0 && bounds.next_onset_limit < bounds.end_limit) {
    if (NextBeatFallsIntoT(pass, cycle, bounds)) {
      SetQt(pass, cycle, QtUpToMergedBeat(pass, bounds));
      CommonQrsOnset[pass][cycle + 1] = CycleTEnd[pass][cycle];
      return;
    }
    bounds.end_limit = bounds.next_onset_limit;
  }
  if (bounds.apex_limit > RecordLength - 10 && CycleType[pass][cycle] < kOtherFormCycle) {
    CycleType[pass][cycle] = kExcludedCycle;
    return;
  }
  bounds.apex_limit = std::min(bounds.apex_limit, bounds.end_limit - 10);

  if (const WeightedQt qt = QtOverLeads(pass, bounds); qt.weight > 0) {
    SetQt(pass, cycle, RoundedMean(qt.sum, qt.weight));
  } else {
    const int assumed = std::min(bounds.qrs_onset + LongQt(), bounds.end_limit);
    CycleTEnd[pass][cycle] = NearestValidSample(LeadOfPass(pass, LeadCount), assumed);
  }
}

void EstimateTEndBeforeFirstCycle(int pass) {
  const auto& r_peaks = QrsPointTable[kRPeak][LeadProcessingOrder[pass][1]];
  int sum = 0;
  int count = 0;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] != kOrdinaryCycle || CycleType[pass][cycle - 1] != kOrdinaryCycle) continue;
    if (CycleTEnd[pass][cycle - 1] <= 0 || r_peaks[cycle] <= 0) continue;
    sum += r_peaks[cycle] - CycleTEnd[pass][cycle - 1];
    ++count;
  }
  if (count == 0) return;
  const int t_end = r_peaks[1] - RoundedMean(sum, count);
  if (t_end > 0) {
    CycleTEnd[pass][0] = t_end;
  } else if (r_peaks[1] > 100) {
    CycleTEnd[pass][0] = 5;  // it ended before the record began, which has room for the P wave all the same
  }
}

void FitTEndsToTypicalQt() {
  const std::vector<int> qts = MeasuredQts();
  TypicalQt = MostCentralQt(qts);
  const auto straying = std::ranges::count_if(qts, [](int qt) { return std::abs(qt - TypicalQt) > 10; });
  if (3 * straying > std::ssize(qts)) return;
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      if (CycleType[pass][cycle] < kExcludedCycle) CycleTEnd[pass][cycle] = FittedTEnd(pass, cycle);
    }
  }
}

}  // namespace ecg
