#include "record_analysis/qrs/isoline.h"

#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/delineation_signal.h"

namespace ecg {
namespace {

/// The signal is compared over steps of this many samples; so far apart lie the values of DelineationSignal.
constexpr int kStep = 5;

/// Neighbouring steps that all rise or fall like the baseline.
struct Run {
  int end = 0;  ///< the latest sample
  int steps = 0;
  float slope = 0.0F;  ///< from its first to its latest sample
};

/// Looks in one lead, backwards from the QRS complex, for the longest stretch with the slope of the baseline.
class IsolineSearch {
 public:
  IsolineSearch(const LeadSignal& signal, int first, int last, float baseline_slope)
      : signal_(signal), first_(first), last_(last), baseline_slope_(baseline_slope) {}

  /// `tolerance` is how much a step may rise or fall more than the baseline.
  Run Find(float tolerance) const {
    Run best;
    Run open;
    for (int x = last_; x > first_ && x > kStep && signal_[x - kStep] != kMissingSample; x -= kStep) {
      const auto rise = static_cast<float>(signal_[x] - signal_[x - kStep]);
      if (std::abs(rise - kStep * baseline_slope_) < tolerance) {
        if (open.steps == 0) open.end = x;
        ++open.steps;
      } else {
        KeepBetter(best, open);
        open = Run();
      }
    }
    KeepBetter(best, open);
    return best;
  }

 private:
  /// A clearly longer run is better; among runs of about the same length the one that follows the baseline more
  /// closely.
  void KeepBetter(Run& best, Run& run) const {
    if (run.steps == 0) return;
    const int length = kStep * run.steps;
    run.slope = static_cast<float>(static_cast<double>(signal_[run.end] - signal_[run.end - length]) / length);
    const bool longer = best.steps == 0 || run.steps > best.steps + 1;
    const bool closer =
        run.steps >= best.steps - 1 && std::abs(baseline_slope_ - run.slope) < std::abs(baseline_slope_ - best.slope);
    if (longer || closer) best = run;
  }

  const LeadSignal& signal_;
  const int first_;
  const int last_;
  const float baseline_slope_;
};

/// Where the T wave of the cycle before has certainly ended, by the heart rate.
int EstimatedTEnd(int lead, int cycle) {
  const auto& r_peaks = QrsPointTable[kRPeak][lead];
  if (r_peaks[cycle - 1] == 0) return 0;
  return std::min(r_peaks[cycle - 1] + RoundHalfEven(0.4 * RecordMeanRR),
                  r_peaks[cycle] - RoundHalfEven(0.25 * RecordMeanRR));
}

void FindLeadIsoline(bool on_delineation_signal, int pass, int lead, int cycle) {
  IsolineLength[lead][cycle] = 0;
  if (cycle == 1 || CycleType[pass][cycle] == kExcludedCycle) return;
  const float baseline_slope = IsolineSlope[lead][cycle - 1];
  const int r_peak = QrsPointTable[kRPeak][lead][cycle];
  if (baseline_slope <= kNoSlope || r_peak <= 0) return;
  const int first = on_delineation_signal ? CycleTEnd[pass][cycle - 1] : EstimatedTEnd(lead, cycle);
  if (first <= 0 || first > r_peak - 18) return;

  const LeadSignal& signal = on_delineation_signal ? DelineationSignal[lead] : RecordSignal[lead];
  int last = CommonQrsOnset[pass][cycle] - 2;
  if (on_delineation_signal) {
    while (last > first && signal[last] == kMissingSample) --last;
  }
  const IsolineSearch search(signal, first, last, baseline_slope);
  Run run = search.Find(1.0F);
  if (run.steps < 3) run = search.Find(2.0F);
  IsolinePoint[lead][cycle] = run.end;
  if (run.steps >= 2) IsolineLength[lead][cycle] = kStep * run.steps;
}

}  // namespace

void FindIsoline(bool on_delineation_signal, int pass, int cycle) {
  if (CommonQrsOnset[pass][cycle] <= 0) return;
  for (int i = 1; i <= LeadCount; ++i) FindLeadIsoline(on_delineation_signal, pass, LeadOfPass(pass, i), cycle);
}

bool HasIsoline(int lead, int cycle) {
  return IsolineLength[lead][cycle] > 0 && IsolineSlope[lead][cycle] > kNoSlope && IsolinePoint[lead][cycle] > 2;
}

}  // namespace ecg
