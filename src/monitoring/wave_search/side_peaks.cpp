// Peaks with two steep sides, from shortly before a complex to shortly after it, but short of its neighbours.

#include <algorithm>
#include <array>
#include <span>

#include "base/rounding.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/signal_falls.h"
#include "monitoring/wave_search/final_tests.h"
#include "recording/patient_info.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

// Positions in the window, with foot < top < end, and the sizes of the two sides. For a peak at
// the place of the P wave the sizes are what SubtractPWave has left, so they can be smaller than
// the signal shows, or even negative.
struct Peak {
  int foot;
  int top;
  int end;
  int rise;
  int fall;
};

// ReferenceRR is the upper bound. An interval of 0 or less is skipped, or it would win as the
// shortest and leave the scan no room before the complex.
int ShortestRecentRR() {
  int shortest = ReferenceRR;
  for (int complex = kNewComplex; complex <= kSecondPreviousComplex; ++complex) {
    const int interval = ComplexWindow[complex].RR;
    if (interval > 0 && interval < shortest) shortest = interval;
  }
  return shortest;
}

int FirstPosition(const WaveSearchState& qrs, int interval) {
  int first = qrs.Onset - Dur200;
  // A left limit later than 200 ms before the onset holds as it stands only at intervals below 400
  // ms. At longer ones the scan goes back at least 150 ms from the onset, unless the bounds below
  // are tighter.
  if (qrs.left_limit > first) first = interval < Dur400 ? qrs.left_limit : std::min(qrs.left_limit, qrs.Onset - Dur150);
  first = std::max(first, qrs.Top - Dur300);
  // The scan goes back from Top by at most half an interval less 80 ms. At 600 ms that is 220 ms;
  // from 760 ms on the 300 ms above are the tighter bound.
  return first < qrs.Top - 0.5 * interval + Dur80 ? qrs.Top - RoundHalfEven(0.5 * interval) + Dur80 : first;
}

int LastPosition(const WaveSearchState& qrs, int interval) {
  const int last = std::min(qrs.QrsEnd + Dur200, qrs.Top + Dur300);
  // Forwards the 80 ms are added to the half interval: at an interval of 400 ms the scan may reach
  // 280 ms past Top, but only 120 ms back from it.
  return last - qrs.Top > 0.5 * interval + Dur80 ? qrs.Top + RoundHalfEven(0.5 * interval) + Dur80 : last;
}

// Goes from one steep fall to the next and looks back from each for a steep rise; only a fall that
// has one makes a peak. An object is good for one Run, as count_ and has_met_p_wave_ aren't reset.
class PeakScan {
 public:
  // The thresholds grow with the main swing between fixed bounds: a swing of 120 asks for a fall
  // of more than 30 and a rise of more than 20, and from 200 on they stay at 50 and 30.
  PeakScan(const WaveSearchState& qrs, int interval)
      : qrs_(qrs),
        first_(FirstPosition(qrs, interval)),
        last_(LastPosition(qrs, interval)),
        least_fall_(std::clamp(RoundHalfEven(0.25 * qrs.MainSwing), 10, 50)),
        least_rise_(std::clamp(RoundHalfEven(qrs.MainSwing / 6.0), 7, 30)),
        fall_time_(Recorder250Hz != 0 ? 9 : 7),
        rise_time_(Recorder250Hz != 0 ? 7 : 6) {}

  /// In the order of time.
  std::span<const Peak> Run() {
    int position = SkipGentleStretch(first_);
    while (position < last_ && count_ < peaks_.size()) position = SkipGentleStretch(ExamineFrom(position));
    return {peaks_.data(), count_};
  }

 private:
  int SkipGentleStretch(int position) const {
    return FirstFallWithin(qrs_.signal, position, last_, fall_time_, least_fall_);
  }

  /// Lists the peak whose steep fall begins here, if there is one. Returns where the scan goes on.
  int ExamineFrom(int position) {
    const WindowLead signal = qrs_.signal;
    int end = EndOfSteepFall(position);
    if (!IsPosition(end)) return position + 1;
    // The steep fall may have been noticed while the signal still climbs. The climb can't run past
    // `end`, where the signal is lower than at `position`.
    int top = position;
    while (signal[top + 1] >= signal[top]) ++top;
    while (end < last_ && signal[end + 1] <= signal[end]) ++end;

    int foot = StartOfSteepRise(top);
    if (!IsPosition(foot)) return end;
    if (foot < first_) return end + 1;
    while (top - foot < Dur100 && foot > first_ && signal[foot - 1] <= signal[foot]) --foot;

    Peak peak{foot, top, end, qrs_.Rise(foot, top), qrs_.Fall(top, end)};
    // SubtractPWave has to come first, since it changes the sizes that the other tests read. With
    // a threshold of 30 and a P swing of 25, sides of 40 and 45 shrink to 15 and 20 and the peak
    // is dropped; with a fall of 60 it is listed with 15 and 35.
    const bool is_only_p_wave = SubtractPWave(peak) && peak.fall < least_fall_ && peak.rise < least_fall_;
    if (!is_only_p_wave) peaks_[count_++] = peak;
    return end + 1;
  }

  int EndOfSteepFall(int position) const {
    const SignalAround at = qrs_.Around(position);
    for (int time = 1; time <= fall_time_; ++time) {
      if (at[time] < -least_fall_) return position + time;
    }
    return kNoPosition;
  }

  int StartOfSteepRise(int top) const {
    const SignalAround at = qrs_.Around(top);
    for (int time = 1; time <= rise_time_; ++time) {
      // A rise over five samples must be one unit larger, and over six or seven two units: with a
      // threshold of 20, more than 22.
      if (at[-time] < -least_rise_ - std::clamp(time - 4, 0, 2)) return top - time;
    }
    return kNoPosition;
  }

  /// The first peak at the place of the P wave counts with what it has more than that. Returns whether this is it.
  bool SubtractPWave(Peak& peak) {
    const PReference& sinus = PReferenceTable[kSinusP];
    const int distance = qrs_.Onset - peak.foot;
    const bool is_at_p = sinus.RefPQ > 0 && distance > sinus.RefPQ - Dur60 && distance < sinus.RefPQ + Dur30;
    if (has_met_p_wave_ || peak.end >= qrs_.Top || !is_at_p) return false;
    // Set even if the peak is listed after all, so a second peak at the same place keeps its full
    // size.
    has_met_p_wave_ = true;
    peak.rise -= sinus.RefSwing[qrs_.lead];
    peak.fall -= sinus.RefSwing[qrs_.lead];
    return true;
  }

  const WaveSearchState& qrs_;
  const int first_;
  const int last_;
  /// A steep side changes by more than so much within so many samples.
  const int least_fall_;
  const int least_rise_;
  const int fall_time_;
  const int rise_time_;
  bool has_met_p_wave_ = false;
  std::array<Peak, 20> peaks_;
  // Run stops when this reaches the size of the array; ExamineFrom writes without a check of its
  // own.
  std::size_t count_ = 0;
};

/// In itself, or against the complex.
bool IsLarge(const Peak& peak, int swing) {
  const auto [smaller_side, larger_side] = std::minmax(peak.rise, peak.fall);
  // For the smaller side the three quarters decide below a swing of 80, and the fixed 60 above it.
  return smaller_side > 60 || larger_side > 220 || larger_side > swing || 4 * smaller_side > 3 * swing;
}

/// The chain runs back from the onset; the one that runs forwards begins where that has ended.
int CountClusteredPeaks(const WaveSearchState& qrs, std::span<const Peak> peaks) {
  const auto is_marked = [&qrs](const Peak& peak) { return peak.fall > 20 && peak.fall > 0.4 * qrs.MainSwing; };
  const auto first_inside =
      std::find_if(peaks.begin(), peaks.end(), [&qrs](const Peak& peak) { return peak.top >= qrs.Onset; });
  int count = 0;
  int chain_end = qrs.Onset;
  for (auto peak = first_inside; peak != peaks.begin();) {
    --peak;
    if (peak->top > chain_end - Dur75 && is_marked(*peak)) {
      ++count;
      chain_end = peak->top;
    }
  }
  for (auto peak = first_inside; peak != peaks.end(); ++peak) {
    // A marked peak before QrsEnd counts without moving chain_end. Other peaks need a place in the
    // chain, which then goes on from them.
    if (peak->top < qrs.QrsEnd && is_marked(*peak)) {
      ++count;
    } else if (peak->top < chain_end + Dur75 && peak->fall > 20) {
      ++count;
      chain_end = peak->top;
    }
  }
  return count;
}

}  // namespace

SidePeaks CountSidePeaks(const WaveSearchState& qrs) {
  // Must live as long as `peaks`, which is a view of its array.
  PeakScan scan(qrs, ShortestRecentRR());
  const std::span<const Peak> peaks = scan.Run();
  SidePeaks counts;
  for (const Peak& peak : peaks) {
    // The end of the fall decides, so a peak that falls across Top, and the main peak itself,
    // count as after the main one.
    const bool is_before_main = peak.end < qrs.Top;
    const bool is_before_onset = peak.end <= qrs.Onset;
    const bool is_after_end = !is_before_onset && peak.foot >= qrs.QrsEnd;
    ++(is_before_main ? counts.PeaksBeforeMain : counts.PeaksAfterMain);
    if (is_before_onset) ++counts.PeaksBeforeOnset;
    if (is_after_end) ++counts.PeaksAfterQrsEnd;
    // On the later side only a peak behind Bottom competes, which keeps the main fall out.
    if (is_before_main || peak.top > qrs.Bottom) counts.LargestSidePeak = std::max(counts.LargestSidePeak, peak.fall);
    if (!IsLarge(peak, qrs.MainSwing)) continue;
    ++counts.LargePeaks;
    // Soon after the end, a rise of 50 before a fall of 70 is enough, and one of 45 isn't.
    const bool is_too_soon_for_t = is_after_end && peak.top < qrs.QrsEnd + Dur100 && peak.rise > 0.7 * peak.fall;
    if (is_before_onset || is_too_soon_for_t) ++counts.LargeOuterPeaks;
  }
  if (peaks.size() > 2) counts.ClusteredPeaks = CountClusteredPeaks(qrs, peaks);
  return counts;
}

}  // namespace ecg::wave_search
