#include "record_analysis/cycles/baseline_slopes.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

/// A drift that was read off one landmark, and how many other estimates agree with it.
struct Estimate {
  float slope = kNoSlope;
  int support = 0;

  bool Valid() const { return slope > kNoSlope; }
};
using Estimates = std::array<Estimate, kMaxCycles + 1>;

void SupportEachOther(Estimate& a, Estimate& b) {
  if (!a.Valid() || !b.Valid() || std::abs(a.slope - b.slope) >= 0.1) return;
  ++a.support;
  ++b.support;
}

/// Reads the drift between neighbouring cycles off the signal at the same QRS point of both. Peaks and troughs tell it
/// only when both complexes have the ordinary form; the onset lies on the baseline in any.
Estimates EstimateSlopes(int pass, int lead, int point) {
  const LeadSignal& signal = RecordSignal[lead];
  const auto& positions = QrsPointTable[point][lead];
  const auto& types = CycleType[pass];

  Estimates estimates;
  int previous = 0;
  for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
    const int interval = RRInterval[pass][cycle];
    if (interval <= 0 || positions[cycle] <= 0 || positions[cycle + 1] <= 0) continue;
    const bool ordinary = types[cycle] == kOrdinaryCycle && types[cycle + 1] == kOrdinaryCycle;
    if (!ordinary && point != kQrsOnset) continue;

    const int difference = signal[positions[cycle + 1]] - signal[positions[cycle]];
    estimates[cycle].slope = static_cast<float>(static_cast<double>(difference) / interval);
    if (!estimates[cycle].Valid()) continue;
    if (previous > 0 && cycle - previous <= 2) SupportEachOther(estimates[previous], estimates[cycle]);
    previous = cycle;
  }
  return estimates;
}

/// The estimate with more support than any other. When several share the most, the flattest baseline is the likeliest.
float ChooseSlope(const std::array<Estimate, 3>& estimates) {
  const auto less_support = [](const Estimate& a, const Estimate& b) { return a.support < b.support; };
  const Estimate& best = *std::max_element(estimates.begin(), estimates.end(), less_support);
  const auto rivals = std::count_if(estimates.begin(), estimates.end(),
                                    [&](const Estimate& estimate) { return estimate.support == best.support; });
  if (rivals == 1) return best.slope;

  const auto flatter = [](const Estimate& a, const Estimate& b) { return std::abs(a.slope) < std::abs(b.slope); };
  return std::min_element(estimates.begin(), estimates.end(), flatter)->slope;
}

void MeasureLead(int pass, int lead) {
  const Estimates at_onset = EstimateSlopes(pass, lead, kQrsOnset);
  const Estimates at_r = EstimateSlopes(pass, lead, kRPeak);
  const Estimates at_trough = EstimateSlopes(pass, lead, kTroughAfterR);
  for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
    std::array<Estimate, 3> estimates{at_onset[cycle], at_r[cycle], at_trough[cycle]};
    SupportEachOther(estimates[0], estimates[1]);
    SupportEachOther(estimates[0], estimates[2]);
    SupportEachOther(estimates[1], estimates[2]);
    IsolineSlope[lead][cycle] = ChooseSlope(estimates);
  }
}

}  // namespace

void MeasureBaselineSlopes() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (int i = 1; i <= LeadCount; ++i) MeasureLead(pass, LeadOfPass(pass, i));
  }
}

}  // namespace ecg
