#include "record_analysis/cycles/pass_rhythm.h"

#include <algorithm>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/rr_patterns.h"
#include "record_analysis/cycles/typical_interval.h"
#include "record_analysis/record_setup.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

class PassRhythm {
 public:
  PassRhythm(int pass, IntervalExtremes& extremes)
      : last_(Cikl[pass]),
        intervals_(RRInterval[pass]),
        types_(CycleType[pass]),
        codes_(RRPatternCode[pass]),
        mean_(PassMeanRR[pass]),
        extremes_(extremes) {}

  /// Whether two neighbouring intervals between ordinary cycles differ markedly.
  bool IsIrregular() const {
    for (int cycle = 2; cycle < last_; ++cycle) {
      if (!IsOrdinary(cycle - 1) || !IsOrdinary(cycle) || !IsOrdinary(cycle + 1)) continue;
      const int before = intervals_[cycle - 1];
      const int behind = intervals_[cycle];
      if (before > behind + 62 || behind > before + 62 || (behind > before + 45 && behind > 1.4 * before)) return true;
    }
    return false;
  }

  /// Finds the longest and the shortest interval. When they differ much, the cycles at their ends get a code even if
  /// their neighbours gave no reason for one.
  void FindExtremes() {
    int longest = 0;
    int shortest = 0;
    for (int cycle = 1; cycle < last_; ++cycle) {
      if (types_[cycle] == kExcludedCycle || types_[cycle + 1] == kExcludedCycle) continue;
      // The early beat of another form is not the shortest interval, the pause behind it not the longest.
      const bool both_other = types_[cycle] == kOtherFormCycle && types_[cycle + 1] == kOtherFormCycle;
      if ((IsOrdinary(cycle) || both_other) && TakeIfLongest(intervals_[cycle])) longest = cycle;
      if ((IsOrdinary(cycle + 1) || both_other) && TakeIfShortest(intervals_[cycle])) shortest = cycle;
    }

    const double ratio = static_cast<double>(extremes_.longest) / extremes_.shortest;
    const bool uneven = ratio > 1.2 && extremes_.longest - extremes_.shortest > 35;
    if (!uneven) return;
    if (longest > 0 && IsOrdinary(longest) && codes_[longest + 1] == 0 && intervals_[longest] > 1.1 * RecordMeanRR) {
      codes_[longest + 1] = kAfterLongIntervalPattern;
    }
    if (shortest > 0 && IsOrdinary(shortest) && codes_[shortest + 1] == 0 &&
        intervals_[shortest] < 0.9 * RecordMeanRR) {
      codes_[shortest + 1] = kEarlyPattern;
    }
  }

  /// Where beats of another form alternate with ordinary ones, few intervals lie between two ordinary ones. There an
  /// early beat and the pause behind it count as two intervals of equal length.
  void FindExtremesAroundEarlyBeats() {
    int ordinary = 0;
    for (int cycle = 1; cycle < last_; ++cycle) ordinary += IsOrdinary(cycle) && IsOrdinary(cycle + 1);
    if (ordinary >= 0.5 * (last_ - 1)) return;
    for (int cycle = 1; cycle < last_ - 1; ++cycle) {
      const int early = intervals_[cycle];
      const int pause = intervals_[cycle + 1];
      const bool alternates = IsOrdinary(cycle) && types_[cycle + 1] == kOtherFormCycle && IsOrdinary(cycle + 2);
      if (!alternates || early >= RecordMeanRR || pause <= RecordMeanRR) continue;
      const int half = RoundHalfEven((early + pause) * 0.5);
      TakeIfLongest(half);
      TakeIfShortest(half);
    }
  }

  /// Forms PassMeanRR from the intervals close to the typical one, unless they are few.
  void RefineMean() {
    int sum = 0;
    int count = 0;
    for (int cycle = 1; cycle < last_; ++cycle) {
      const int interval = intervals_[cycle];
      const bool behind_pause = codes_[cycle] == kPrematureWithPausePattern || codes_[cycle] == kAfterPausePattern;
      if (types_[cycle] > kMigrationCycle || types_[cycle + 1] > kMigrationCycle || behind_pause || interval == 0 ||
          interval < 0.8 * RecordMeanRR || interval > 1.2 * RecordMeanRR) {
        continue;
      }
      sum += interval;
      ++count;
    }
    if (count > 3.0F * RecordTenSecondUnits) mean_ = RoundedMean(sum, count);
  }

 private:
  bool IsOrdinary(int cycle) const { return types_[cycle] == kOrdinaryCycle; }

  bool TakeIfLongest(int interval) const {
    if (interval <= extremes_.longest) return false;
    extremes_.longest = interval;
    return true;
  }
  bool TakeIfShortest(int interval) const {
    if (interval <= 0 || interval >= extremes_.shortest) return false;
    extremes_.shortest = interval;
    return true;
  }

  const int last_;
  const Table<SmallInt, 0, kMaxCycles>& intervals_;
  const Table<Byte, 1, kMaxCycles>& types_;
  Table<Byte, 1, kMaxCycles>& codes_;
  SmallInt& mean_;
  IntervalExtremes& extremes_;
};

}  // namespace

void ClassifyPassRhythm(int pass, IntervalExtremes& extremes) {
  PassRhythm rhythm(pass, extremes);
  if (rhythm.IsIrregular()) IrregularRRFlag = 1;
  PatientAge = std::max<int>(PatientAge, 1);  // limits by age begin with the first year
  RecordMeanRR = FindTypicalInterval(pass);
  CodeRRPatterns(pass);
  rhythm.FindExtremes();
  rhythm.FindExtremesAroundEarlyBeats();
  rhythm.RefineMean();
}

}  // namespace ecg
