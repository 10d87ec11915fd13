#include "record_analysis/cycles/rr_patterns.h"

#include <algorithm>

#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

/// The interval behind a cycle. It says how the cycle at its end comes: that one gets the code.
class IntervalPattern {
 public:
  IntervalPattern(int pass, int cycle)
      : pass_(pass),
        cycle_(cycle),
        previous_(RRInterval[pass][cycle - 1]),
        interval_(RRInterval[pass][cycle]),
        next_(RRInterval[pass][cycle + 1]),
        ratio_(RatioToMean(interval_)),
        ratio_to_next_(next_ > 0 ? static_cast<float>(static_cast<double>(interval_) / next_) : 1.0F),
        ratio_with_next_(next_ > 0 ? RatioToMean(interval_ + next_) : 2.0F) {}

  /// Returns the number of intervals that are dealt with.
  int Code() {
    if (interval_ == 0) return 1;
    const int type = CycleType[pass_][cycle_];
    if (type == kOtherFormCycle && EndsWithOrdinaryCycle()) return CodeAfterOtherForm();
    if (type == kOrdinaryCycle) CodeAfterOrdinaryCycle();
    return 1;
  }

 private:
  bool EndsWithOrdinaryCycle() const { return CycleType[pass_][cycle_ + 1] == kOrdinaryCycle; }
  void SetCode(int code) { RRPatternCode[pass_][cycle_ + 1] = code; }

  /// A beat of another form has no pause behind it: the next beat comes early, measured from the beat before the other
  /// form, and perhaps the one after that too.
  int CodeAfterOtherForm() {
    if (cycle_ == 1 || previous_ <= 0 || RatioToMean(previous_ + interval_) >= 0.9) return 1;
    SetCode(kPrematureWithoutPausePattern);
    if (cycle_ >= Cikl[pass_] - 1 || RatioToMean(interval_ + next_) >= 0.9) return 1;
    RRPatternCode[pass_][cycle_ + 2] = kPrematureWithoutPausePattern;
    return 2;
  }

  void CodeAfterOrdinaryCycle() {
    if (EndsWithOrdinaryCycle()) {
      if (ratio_ < 0.89 && CodeShort()) return;
      if (CodeShorterThanNeighbours()) return;
    }
    CodeLong();
  }

  /// Codes an interval that is clearly too short. False when it may still be more than just early.
  bool CodeShort() {
    if (ratio_with_next_ < 0.6 && std::min(interval_, next_) < 60) {
      CycleType[pass_][cycle_] = kExcludedCycle;
      CycleType[pass_][cycle_ + 1] = kExcludedCycle;
      return true;
    }
    if (ratio_with_next_ < 1.3) {
      SetCode(kPrematureWithoutPausePattern);
      return true;
    }
    const int mean = RecordMeanRR;
    const bool pause_follows = ratio_with_next_ < 2.3 && ratio_to_next_ < 0.8 &&
                               (next_ > 1.1 * mean || (next_ > mean && ratio_ < 0.8)) && IsNextLongerThanItsNext();
    if (pause_follows && (previous_ == 0 || interval_ < 0.89 * previous_)) {
      SetCode(kPrematureWithPausePattern);
      return true;
    }
    if (mean - interval_ > 25) SetCode(kEarlyPattern);
    if (mean - interval_ > 50 && ratio_ < 0.8 && (ratio_to_next_ < 0.89 || interval_ < 0.89 * previous_)) {
      SetCode(kPrematureWithPausePattern);
      return true;
    }
    return false;
  }

  /// Codes an interval that is shorter than both of its neighbours. False when it is not.
  bool CodeShorterThanNeighbours() {
    if (ratio_to_next_ >= 0.89 || ratio_ >= 0.94 || (previous_ != 0 && previous_ <= 1.05 * interval_)) return false;
    if (next_ - interval_ > 25 || previous_ - interval_ > 25) SetCode(kEarlyPattern);
    if (previous_ - interval_ > 30 && next_ > 1.09 * RecordMeanRR && ratio_with_next_ < 2.15 &&
        IsNextLongerThanItsNext()) {
      SetCode(kPrematureWithPausePattern);
    }
    return true;
  }

  bool IsNextLongerThanItsNext() const {
    return cycle_ >= Cikl[pass_] - 2 || next_ > 1.05 * RRInterval[pass_][cycle_ + 2];
  }

  void CodeLong() {
    const int code_before = RRPatternCode[pass_][cycle_];
    const bool compensates = code_before == kPrematureWithPausePattern || code_before == kPrematureWithoutPausePattern;
    if (ratio_ > 1.8 || (ratio_ > 1.5 && !compensates)) {
      SetCode(kAfterPausePattern);
    } else if (interval_ - RecordMeanRR > 25 && !compensates) {
      SetCode(kAfterLongIntervalPattern);
    }
  }

  const int pass_;
  const int cycle_;
  const int previous_;
  const int interval_;
  const int next_;
  const float ratio_;            // to the mean
  const float ratio_to_next_;    // 1 when the next one is not usable
  const float ratio_with_next_;  // of both together to the mean; 2 when the next one is not usable
};

/// The first and the last cycle have a neighbour on one side only. What lies between them and the edge of the record
/// can only tell that they come late.
void CodeOuterCycles(int pass) {
  const auto& intervals = RRInterval[pass];
  auto& codes = RRPatternCode[pass];
  const int last = Cikl[pass];
  const int mean = RecordMeanRR;
  if (intervals[0] > 1.11 * intervals[1] && intervals[0] > mean) codes[1] = kAfterLongIntervalPattern;
  if (last > 1 && intervals[last - 1] > 1.11 * mean) codes[last] = kAfterLongIntervalPattern;
  if (CycleType[pass][1] == kExcludedCycle && intervals[1] > 1.11 * intervals[2] && intervals[1] > mean) {
    codes[2] = kAfterLongIntervalPattern;
  }
}

}  // namespace

void CodeRRPatterns(int pass) {
  CodeOuterCycles(pass);
  int cycle = CycleType[pass][1] == kExcludedCycle ? 2 : 1;
  while (cycle < Cikl[pass]) cycle += IntervalPattern(pass, cycle).Code();
}

}  // namespace ecg
