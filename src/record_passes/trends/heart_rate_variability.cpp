/*
 * Walks the beats of the recording in order and hands pairs of successive sinus intervals to two
 * collectors. DayFigures sums squared differences for the figures of the whole day, with a
 * subtotal for each five minutes; ShortTermVariability groups unbroken pairs into windows of 32
 * and compares them with the norms. The rhythm is carried from beat to beat and across blocks,
 * because it decides which pairs are usable. Results are stored once, after the last block.
 */
#include "record_passes/trends/heart_rate_variability.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/data_blocks.h"
#include "record_passes/pass_position.h"
#include "record_passes/stored_beats.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace hrv {
namespace {

constexpr int kBlockSeconds = 30;

// ---- The figures of the whole day

/// Collects differences of intervals; they come in samples, and the results are in milliseconds.
class RootMeanSquare {
 public:
  void Add(int difference) {
    const double milliseconds = static_cast<double>(difference) * MsPerSample;
    sum_ += milliseconds * milliseconds;
    ++count_;
  }
  int Count() const { return count_; }
  /// Needs at least one difference.
  int Value() const { return RoundHalfEven(std::sqrt(sum_ / count_)); }

 private:
  double sum_ = 0;
  int count_ = 0;
};

// Squares are taken around means that MonitoringResult already holds, so one walk over the beats
// is enough.
class DayFigures {
 public:
  // Only `rr` is measured against the means; `next_rr` gets its turn as `rr` of the following
  // pair, if that one is usable. A change of exactly 50 ms doesn't count for pNN50.
  void AddPair(int rr, int next_rr) {
    around_period_mean_.Add(rr - MonitoringResult.FiveMinuteMeanRr[five_minute_period_]);
    around_record_mean_.Add(rr - MonitoringResult.RecordMeanRR);
    successive_.Add(next_rr - rr);
    if (std::abs(next_rr - rr) * MsPerSample > 50) ++nn50_;
  }

  void EndFiveMinutes() {
    const int mean_rr = MonitoringResult.FiveMinuteMeanRr[five_minute_period_];
    // A period needs a mean and at least 101 pairs to have a say in SDANN and the SDNN index. A
    // sparser one is passed over, but the index below still moves on, to stay in step with
    // FiveMinuteMeanRr.
    if (mean_rr > 0 && around_period_mean_.Count() > 100) {
      period_sdnn_sum_ += around_period_mean_.Value();
      period_means_.Add(mean_rr - MonitoringResult.RecordMeanRR);
    }
    ++five_minute_period_;
    around_period_mean_ = {};
  }

  void Store() const {
    // AddPair feeds around_record_mean_ and successive_ together, so this one count guards both
    // divisions.
    if (successive_.Count() > 0) {
      MonitoringResult.Sdnn = around_record_mean_.Value();
      MonitoringResult.Rmssd = successive_.Value();
      MonitoringResult.Pnn50 = RoundedMean(100 * nn50_, successive_.Count());
    }
    if (period_means_.Count() > 0) {
      MonitoringResult.Sdann = period_means_.Value();
      MonitoringResult.SdnnIndex = RoundedMean(period_sdnn_sum_, period_means_.Count());
    }
  }

 private:
  int five_minute_period_ = 1;
  RootMeanSquare around_period_mean_;
  RootMeanSquare around_record_mean_;
  RootMeanSquare successive_;
  RootMeanSquare period_means_;
  std::int64_t period_sdnn_sum_ = 0;
  std::int64_t nn50_ = 0;
};

// ---- Short-term variability

// The rows of the tables; every window counts in the last one too.
constexpr int kNight = 1;
constexpr int kDay = 2;
constexpr int kWholeRecording = 3;

constexpr int kRateClasses = 8;
constexpr int kWindowPairs = 32;

// The least that the changes of the interval in a window add up to in a healthy heart, in milliseconds: for a single
// window, and for the mean of those with the same rate. The slower the heart beats, the more it varies.
using Norms = Table<int, kNight, kWholeRecording, 1, kRateClasses>;
// Rows are night, day and whole recording, columns the rate classes. A mean interval of 800 ms is
// class 5, (800 - 500) / 75 + 1, and asks for 390 ms at night but 325 ms in the row of the whole
// recording.
constexpr Norms kHrvWindowNorms{{{275, 275, 325, 390, 390, 390, 470, 580},
                                 {135, 180, 210, 250, 310, 390, 470, 540},
                                 {130, 180, 220, 265, 325, 390, 470, 560}}};
constexpr Norms kHrvClassNorms{{{230, 275, 325, 575, 610, 775, 800, 850},
                                {230, 325, 350, 450, 600, 700, 775, 800},
                                {225, 275, 300, 450, 500, 600, 700, 750}}};

// Hours 0 to 5 are night and 8 to 12 are day. For the other hours kWholeRecording means that the
// window has no second row to count in.
int PeriodOf(int block) {
  const int hour = HourOfBlock(block);
  if (hour <= 5) return kNight;
  return hour >= 8 && hour <= 12 ? kDay : kWholeRecording;
}

/// Steps of 75 ms: class 2 begins at 575 ms, class 8 at 1025 ms.
int RateClassOf(int mean_rr_ms) { return std::clamp((mean_rr_ms - 500) / 75 + 1, 1, kRateClasses); }

// Halves go to the even number: 5 of 8 is 62.5 and gives 62. An empty whole gives 0.
int Percent(int part, int whole) { return whole > 0 ? RoundHalfEven(static_cast<double>(part) / whole * 100) : 0; }

class ShortTermVariability {
 public:
  // Nothing is counted until the 32nd pair fills the window. It may reach across blocks and then
  // belongs to the period of its last pair. The check against kWholeRecording keeps a window from
  // counting twice in the same row.
  void AddPair(int rr, int next_rr, int period) {
    window_.rr_sum += rr;
    window_.change_sum += std::abs(next_rr - rr);
    if (++window_.pairs < kWindowPairs) return;
    covered_seconds_ += RoundedMean(window_.rr_sum, Dur1000);
    CountWindow(kWholeRecording);
    if (period != kWholeRecording) CountWindow(period);
    DiscardWindow();
  }

  // A window has to be unbroken, so a single unusable beat throws away up to 31 pairs.
  void DiscardWindow() { window_ = {}; }

  void Store(int blocks) const {
    BeatResults& result = MonitoringResult;
    result.HrvWindowCount = periods_[kWholeRecording].windows;
    result.HrvLowWindowCount = periods_[kWholeRecording].low_windows;
    result.HrvCoveragePercent = Percent(covered_seconds_, blocks * kBlockSeconds);

    int counted = 0;
    int normal = 0;
    for (int period = kNight; period <= kWholeRecording; ++period) {
      result.HrvLowPercent[period] = Percent(periods_[period].low_windows, periods_[period].windows);
      for (int rate = 1; rate <= kRateClasses; ++rate) {
        const RateClass& windows = periods_[period].classes[rate];
        // Brings the mean change per pair back to the scale of a window, in which the norms are
        // given: a mean of 10 ms becomes 320 ms.
        const int variation = RoundedMean(std::int64_t{windows.mean_change_sum} * kWindowPairs, windows.count);
        result.HrvClassShare[period][rate] = windows.count;
        result.HrvClassVariation[period][rate] = variation;
        // Sums over all three rows, so a window of the night or day weighs twice, once in its own
        // row and once in the last. A class is normal or not as a whole, with all its windows.
        counted += windows.count;
        if (variation >= kHrvClassNorms[period][rate]) normal += windows.count;
      }
    }

    result.HrvNormalPercent = 0;
    result.HrvGrade = 0;
    // Below five minutes a count of 2 is enough, which a single window of the night or day
    // reaches. With fewer, grade and percentage stay 0.
    if (counted >= (blocks < kBlocksPerFiveMinutes ? 2 : 3)) StoreAssessment(RoundedMean(100 * normal, counted));
  }

 private:
  /// Successive pairs of intervals, in samples.
  struct Window {
    int pairs = 0;
    int rr_sum = 0;
    int change_sum = 0;
  };
  struct RateClass {
    int count = 0;
    /// In milliseconds.
    int mean_change_sum = 0;
  };
  struct Period {
    int windows = 0;
    int low_windows = 0;
    Table<RateClass, 1, kRateClasses> classes;
  };

  // Works in milliseconds, while the window holds samples. With a mean interval of 800 ms and
  // changes of 320 ms in all, the window is low in the last row (norm 325) and adds 10 to the sum
  // of class 5.
  void CountWindow(int period) {
    const int rate = RateClassOf(RoundedMean(window_.rr_sum * MsPerSample, kWindowPairs));
    const int variation = window_.change_sum * MsPerSample;
    Period& counts = periods_[period];
    ++counts.windows;
    if (variation < kHrvWindowNorms[period][rate]) ++counts.low_windows;
    ++counts.classes[rate].count;
    counts.classes[rate].mean_change_sum += RoundedMean(variation, kWindowPairs);
  }

  /// The two norms have an equal say.
  void StoreAssessment(int percent_in_normal_classes) const {
    BeatResults& result = MonitoringResult;
    // Reads HrvLowPercent, which Store has to fill first. With 80 percent in normal classes and 30
    // percent low windows this is (80 + 70) / 2 = 75, grade 1; exactly 70 is grade 2, and exactly
    // 40 is grade 3.
    const int percent = RoundedMean(percent_in_normal_classes + 100 - result.HrvLowPercent[kWholeRecording], 2);
    result.HrvNormalPercent = percent;
    result.HrvGrade = percent > 70 ? 1 : percent > 40 ? 2 : 3;
    for (int period = kNight; period <= kWholeRecording; ++period) {
      // Until here the share holds a number of windows; now it becomes a percentage of its own
      // row.
      for (Word& share : result.HrvClassShare[period]) share = Percent(share, periods_[period].windows);
    }
  }

  Window window_;
  Table<Period, kNight, kWholeRecording> periods_;
  int covered_seconds_ = 0;
};

/// Tells whether the two intervals behind a beat were set by the sinus node.
bool StartsUsablePair(int beat, int rhythm) {
  // The check against BeatCount has to come before beats + 1 and + 2 are read. All three beats
  // must be normal, since each interval needs a sinus beat at both ends.
  if (rhythm > kSinusRhythm || beat + 2 > BeatCount) return false;
  return HasClass(beat, kNormalBeat) && HasClass(beat + 1, kNormalBeat) && HasClass(beat + 2, kNormalBeat) &&
         BeatRR[beat + 1] < Dur5000 && BeatRR[beat + 2] < Dur5000;
}

}  // namespace
}  // namespace hrv

void ComputeHeartRateVariability() {
  const int blocks = std::min<int>(HolHeader.BlockCount, kMaxDataBlocks);
  hrv::DayFigures day;
  hrv::ShortTermVariability short_term;
  int rhythm = kSinusRhythm;
  for (int block = 1; block <= blocks; ++block) {
    const int period = hrv::PeriodOf(block);
    const int last = DataBlockTable[block].last;
    // A block whose first beat is 0 is skipped, and the window stays open across it.
    for (int beat = DataBlockTable[block].first; beat > 0 && beat <= last; ++beat) {
      // Comes before the break, so that a change of rhythm at the last beat of a block isn't lost
      // for the next one.
      FollowRhythm(beat, rhythm);
      if (beat == last) break;  // the intervals behind it belong to the next block
      if (hrv::StartsUsablePair(beat, rhythm)) {
        day.AddPair(BeatRR[beat + 1], BeatRR[beat + 2]);
        short_term.AddPair(BeatRR[beat + 1], BeatRR[beat + 2], period);
      } else {
        short_term.DiscardWindow();
      }
    }
    // Blocks left over at the end that don't fill five minutes count in the figures of the whole
    // day, but not in SDANN or the SDNN index.
    if (block % kBlocksPerFiveMinutes == 0) day.EndFiveMinutes();
  }
  day.Store();
  short_term.Store(blocks);
}

}  // namespace ecg
