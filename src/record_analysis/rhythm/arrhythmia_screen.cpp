#include "base/rounding.h"
#include "base/value_sum.h"
#include "record_analysis/cycles/record_heart_rates.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/rhythm/rhythm_phases.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "recording/working_files.h"

namespace ecg::rhythm {
namespace {

/// Up to this age the pulse may swing so much with the breath that a beat looks premature.
constexpr int kOldestYouth = 18;

void NoteIntervalPatterns() {
  for (const Cycle cycle : CyclesOfRecord(kWithPrevious)) {
    if (cycle.Pattern() == 0) continue;
    ResultCode(EcgRecordCode::kArrhythmia) = kEarlyOrLateBeats;
    Raise(RhythmFinding::kArrhythmia);
  }
  if (IrregularRRFlag != 0) ResultCode(EcgRecordCode::kArrhythmia) = kIrregularIntervals;
}

// ---- Sinoatrial Wenckebach periods: the intervals shorten from beat to beat until one beat drops out

/// The cycle from which on the intervals shorten up to this one. A small step may lie before a larger one.
Cycle StartOfShortening(Cycle cycle) {
  for (;; cycle = cycle.Previous()) {
    const auto excess = [&](int back) { return cycle.Previous(back).RRBefore() - cycle.RRBefore(); };
    const bool clear_step = cycle.number > 1 && excess(1) > 15;
    const bool small_step = cycle.number > 2 && excess(1) > 10 && excess(2) > 30;
    if (!clear_step && !small_step) return cycle;
  }
}

bool EndsWenckebachPeriod(Cycle cycle) {
  if (cycle.number < 4 || !IsAmong(cycle.Type(), {kOrdinaryCycle, kPrematureCycle}) || cycle.In(Mig10) > 0)
    return false;
  if (!cycle.HasEarlyPattern() || !cycle.Next().HasLatePattern()) return false;

  const Cycle start = StartOfShortening(cycle);
  const int shortest = cycle.RRBefore();
  return start.number < cycle.number - 2 && start.RRBefore() > 1.45 * shortest && cycle.RRAfter() > 1.9 * shortest &&
         cycle.Previous(2).RRBefore() > 1.1 * cycle.Previous().RRBefore();
}

void FindWenckebachPeriods() {
  for (const Cycle cycle : CyclesOfRecord(kWithBothNeighbours)) {
    if (!EndsWenckebachPeriod(cycle)) continue;
    ++RhythmFindings[RhythmFinding::kSinoatrialWenckebach];
    cycle.SetType(kOrdinaryCycle);
  }
  if (!Found(RhythmFinding::kSinoatrialWenckebach)) return;

  // An early beat that an even shorter interval follows belongs to such a period too.
  for (const Cycle cycle : CyclesOfRecord()) {
    if (cycle.Type() == kPrematureCycle && cycle.RRBefore() > cycle.RRAfter() + 5) cycle.SetType(kOrdinaryCycle);
  }
}

// ---- The intervals of the ordinary cycles

/// One look at the intervals with the cycle types as they are. It sets IrregularRRFlag and the mean intervals.
class IntervalSurvey {
 public:
  IntervalSurvey() {
    IrregularRRFlag = 0;
    CountEctopicCycles();
    FindExtremes();
    SurveyPasses();
    JudgeSpread();
    if (longest_ < shortest_ || longest_ == 0 || shortest_ == 0) MakeDoWithoutExtremes();

    const bool child_with_spread = PatientAge < 8 && SpreadExceeds(20, 0.9);
    if (counts_.premature > 0 && child_with_spread) NoteArrhythmia();
  }

  /// Premature cycles that fit the swing of the ordinary ones become ordinary. Returns whether there were any.
  bool TakeBackPrematureCycles() const {
    bool any = false;
    for (const Cycle cycle : CyclesOfRecord(kWithBothNeighbours)) {
      if (cycle.Type() != kPrematureCycle || !IsPartOfSwing(cycle)) continue;
      cycle.SetType(kOrdinaryCycle);
      any = true;
    }
    return any;
  }

  CycleCounts Conclude() {
    if (score_ > 0 && IrregularRRFlag == 0 && counts_.premature > 0) WeighPrematureCycles();
    ArrhythmiaScore = score_ > 0;
    if (IrregularRRFlag != 0 && shortest_ > 0 && shortest_ < longest_) {
      ResultCode(EcgRecordCode::kArrhythmia) = kIrregularIntervals;
    }
    return counts_;
  }

 private:
  bool SpreadExceeds(int samples, double share) const {
    return shortest_ + samples < longest_ && share * longest_ > shortest_;
  }
  void NoteArrhythmia() { score_ = std::max(score_, 1); }

  void CountEctopicCycles() {
    counts_.premature = CountCyclesOfType(kPrematureCycle);
    counts_.ectopic = counts_.premature + CountCyclesOfType(kOtherFormCycle);
  }

  /// Neither the pause behind an ectopic beat nor the short interval before it counts.
  void FindExtremes() {
    for (const Cycle cycle : CyclesOfRecord(kWithPrevious)) {
      const int previous = cycle.Previous().Type();
      const int interval = cycle.RRBefore();
      if (IsAmong(previous, {kOrdinaryCycle, kExcludedCycle})) longest_ = std::max(longest_, interval);

      const bool on_time = cycle.IsOrdinary() || IsConductionChange(cycle.Type());
      const bool disturbed = IsAmong(previous, {kPrematureCycle, kExcludedCycle, kOtherFormCycle, kAberrantCycle});
      if (on_time && !disturbed && (shortest_ == 0 || interval < shortest_)) shortest_ = interval;
    }
  }

  void SurveyPasses() {
    ValueSum record;
    for (int pass = 1; pass <= PassCount; ++pass) {
      const ValueSum pairs = CountIrregularSteps(pass);
      if (2 * counts_.ordinary < counts_.ectopic) {
        score_ = 1;
        IrregularRRFlag = 1;
      }
      if (counts_.ectopic > 0 && pairs.count > RecordTenSecondUnits) {
        PassMeanRR[pass] = pairs.Mean();
        record.Add(pairs);
      }
    }
    if (record.count > 2 * RecordTenSecondUnits && 4 * record.count > Cikl[1] + Cikl[2]) {
      RecordMeanRR = record.Mean();
      RecordHeartRate = RatePerMinute(RecordMeanRR);
    }
  }

  /// Returns the intervals between ordinary cycles, without the pauses.
  ValueSum CountIrregularSteps(int pass) {
    ValueSum pairs;
    for (const Cycle cycle : CyclesOfPass(pass, kWithBothNeighbours)) {
      if (!cycle.IsOrdinary()) continue;
      ++counts_.ordinary;
      if (cycle.Previous().IsOrdinary()) {
        ++counts_.ordinary_pairs;
        CountStep(cycle.RRBefore(), cycle.RRAfter(), cycle.HasEarlyPattern());
        if (cycle.Next().IsOrdinary()) CountStep(cycle.RRAfter(), cycle.RRBefore(), cycle.HasLatePattern());
        if (cycle.Pattern() != kAfterPausePattern) pairs.Add(cycle.RRBefore());
      } else if (cycle.number > 2) {
        const bool more_than_compensatory = cycle.Previous().RRBefore() + cycle.RRBefore() > 2.2 * RecordMeanRR;
        score_ += more_than_compensatory;
      }
    }
    return pairs;
  }

  void CountStep(int shorter, int longer, bool has_pattern) {
    const int step = longer - shorter;
    if (step > 62) IrregularRRFlag = 1;  // a quarter of a second
    score_ += step > 40 || (step > 35 && 0.9 * longer > shorter) || has_pattern;
  }

  void JudgeSpread() {
    const float units = RecordTenSecondUnits;
    const bool single_slip = IrregularRRFlag == 0 && score_ <= units && counts_.ordinary_pairs > 4 * units;
    if (single_slip) score_ = 0;
    // In a longer record the rate may drift farther.
    if ((SpreadExceeds(30, 0.84) && units == 1.0F) || SpreadExceeds(60, 0.75)) NoteArrhythmia();
    if (SpreadExceeds(30, 0.7)) IrregularRRFlag = 1;
  }

  /// With hardly two ordinary cycles in a row, every interval before an ordinary cycle has to do.
  void MakeDoWithoutExtremes() {
    for (int pass = 1; pass <= PassCount; ++pass) {
      ValueSum pairs;
      for (const Cycle cycle : CyclesOfPass(pass, kWithBothNeighbours)) {
        if (!cycle.IsOrdinary()) continue;
        if (cycle.Previous().IsOrdinary()) pairs.Add(cycle.RRBefore());
        if (cycle.HasEarlyPattern() || cycle.HasLatePattern()) score_ = 1;
        longest_ = std::max(longest_, cycle.RRBefore());
        shortest_ = std::min(shortest_, cycle.RRBefore());
      }
      if (counts_.ectopic > RecordTenSecondUnits && pairs.count > RecordTenSecondUnits) {
        PassMeanRR[pass] = pairs.Mean();
      }
    }
  }

  bool IsPartOfSwing(Cycle cycle) const {
    const bool young = PatientAge <= kOldestYouth;
    const bool same_p_wave = cycle.In(Mig10) == 0 || (young && cycle.In(Mig10) == -1);
    const int before = cycle.RRBefore();
    const int after = cycle.RRAfter();
    if (!same_p_wave || !cycle.Next().IsOrdinary() || after <= 0.7 * PassMeanRR[cycle.pass]) return false;

    const Cycle previous = cycle.Previous();
    const bool as_early_as_previous = cycle.number > 2 && before > 0.95 * previous.RRBefore() && previous.IsOrdinary();
    if (before <= 0.7 * after && !as_early_as_previous) return false;

    // A pause stands alone, while breathing keeps the pulse slow for another beat.
    const bool stays_slow = cycle.Next().RRAfter() > (score_ > 0 ? 0.8 : 0.95) * after;
    const auto within_extremes = [&](double shortened, double lengthened) {
      return shortened * after < longest_ && lengthened * before > shortest_;
    };
    return (young && stays_slow) || within_extremes(0.95, 1.05) || within_extremes(1, 1.15) || within_extremes(0.9, 1);
  }

  /// Many premature cycles whose intervals the ordinary ones have too are one irregular rhythm.
  void WeighPrematureCycles() {
    counts_.ordinary = static_cast<int>(CyclesOfRecord(kWithPrevious).size());
    int signs = score_;
    for (const Cycle cycle : CyclesOfRecord(kWithBothNeighbours)) {
      if (cycle.Type() != kPrematureCycle) continue;
      signs += cycle.RRBefore() > 0.95 * shortest_;
      signs += cycle.RRAfter() < 1.05 * longest_;
    }
    if (signs > 4 * RecordTenSecondUnits && signs > 0.3 * counts_.ordinary) IrregularRRFlag = 1;
  }

  CycleCounts counts_;
  /// Irregular steps between intervals.
  int score_ = 0;
  /// Extremes of the ordinary intervals, 0 = none.
  int shortest_ = 0;
  int longest_ = 0;
};

}  // namespace

CycleCounts ScreenArrhythmia() {
  NoteIntervalPatterns();
  FindWenckebachPeriods();

  // A cycle that becomes ordinary widens the swing, which may then take in further ones.
  IntervalSurvey survey;
  while (survey.TakeBackPrematureCycles()) survey = IntervalSurvey();
  return survey.Conclude();
}

void CorrectFastRate() {
  if (RecordHeartRate <= 90) return;

  int late = 0;
  ValueSum late_with_usual_p;
  int others = 0;
  int others_with_changed_p = 0;
  for (const Cycle cycle : CyclesOfRecord()) {
    const float changed = cycle.In(wes_m);
    const float kept = cycle.In(wes_a) - changed;
    if (cycle.HasLatePattern() && cycle.IsOrdinary()) {
      ++late;
      const int interval = cycle.RRBefore();
      const bool pause = interval >= 2.2 * PassMeanRR[cycle.pass] || interval >= 450;
      if (!pause && changed < 1 && kept > 5) late_with_usual_p.Add(interval);
    } else if (!cycle.HasLatePattern() && cycle.Type() < kExcludedCycle) {
      ++others;
      others_with_changed_p += changed > 1 && kept < 2;
    }
  }
  if (late_with_usual_p.count <= 1 || 2 * late_with_usual_p.count <= late || others_with_changed_p <= 0.6 * others) {
    return;
  }

  RecordMeanRR = late_with_usual_p.Mean();
  RecordHeartRate = RatePerMinute(RecordMeanRR);
  for (const Cycle cycle : CyclesOfRecord()) {
    if (!cycle.IsOrdinary() || cycle.RRBefore() >= 0.8 * RecordMeanRR) continue;
    cycle.In(RRPatternCode) = kEarlyPattern;
    cycle.SetType(kPrematureCycle);
  }
}

}  // namespace ecg::rhythm
