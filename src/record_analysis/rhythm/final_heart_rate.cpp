/*
 * Takes the heart rates and the mean RR anew from those intervals that the cycle types admit, then
 * lets them decide between regular and irregular. CountIntervals gathers the extremes and, for
 * intervals that qualify for both, the sum and count. SetRates turns these into the rates of the
 * record, which JudgeRegularity partly reads back, so it must run after SetRates. The search for
 * flutter comes last because it depends on the new heart rate and may replace the code just set.
 */
#include <cmath>

#include "base/rounding.h"
#include "record_analysis/cycles/record_heart_rates.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "record_analysis/rhythm/rhythm_terms.h"

namespace ecg {
namespace {

using namespace rhythm;

// Ectopic beats disturb the intervals around them. Where no P wave leads the beats anyway, they count like the others.

bool IsSupraventricular(int type) { return IsAmong(type, {kPrematureCycle, kMigrationCycle, kAberrantCycle}); }

/// Cycles of another form whose intervals vary aren't tied to the beat before them, as extrasystoles would be.
bool CountsDespiteOtherForm(int type) {
  // The range test relies on the numeric order of EctopyOrigin: values from kSeveralPlaces up to
  // kParasystole count, both ends included.
  const int origin = ResultCode(EcgRecordCode::kVentricularOrigin);
  const bool uncoupled = origin >= EctopyOrigin::kSeveralPlaces && origin <= EctopyOrigin::kParasystole;
  return type == kOtherFormCycle && uncoupled && BeatsFollowNoPWave();
}

bool MayStartLongestInterval(int type) {
  // An excluded cycle may start a longest interval but not a shortest one, so the interval behind
  // it can lower the lowest rate without entering the mean.
  return IsAmong(type, {kOrdinaryCycle, kExcludedCycle}) || CountsDespiteOtherForm(type) ||
         (BeatsFollowNoPWave() && (IsSupraventricular(type) || IsConductionChange(type)));
}

bool MayStartShortestInterval(int type) {
  if (type == kOtherFormCycle) return CountsDespiteOtherForm(type);
  return IsSupraventricular(type) ? AtriaFibrillateOrFlutter() : type != kExcludedCycle;
}

bool MayEndShortestInterval(int type) {
  return type == kOrdinaryCycle || IsConductionChange(type) ||
         (AtriaFibrillateOrFlutter() && (IsSupraventricular(type) || CountsDespiteOtherForm(type)));
}

struct CountedIntervals {
  int shortest = 0;
  int longest = 0;
  /// Of those that count for both.
  int sum = 0;
  int count = 0;

  // SpreadExceeds(45, 0.8) with 200 and 260 samples holds, as 245 < 260 and 208 > 200. With 200
  // and 248 it fails, as 0.8 * 248 is only 198.4. A shortest of 0 means that none was found.
  bool SpreadExceeds(int samples, double share) const {
    return shortest > 0 && shortest + samples < longest && share * longest > shortest;
  }
};

CountedIntervals CountIntervals() {
  CountedIntervals intervals;
  for (const Cycle cycle : CyclesOfRecord(kWithPrevious)) {
    const int interval = cycle.RRBefore();
    const int previous = cycle.Previous().Type();
    // The interval before cycle 2 can still be the shortest, but counts neither as the longest nor
    // for the mean.
    const bool for_longest = cycle.number > 2 && MayStartLongestInterval(previous);
    const bool for_shortest = MayStartShortestInterval(previous) && MayEndShortestInterval(cycle.Type());
    if (for_longest) intervals.longest = std::max(intervals.longest, interval);
    if (for_shortest && (intervals.shortest == 0 || interval < intervals.shortest)) intervals.shortest = interval;
    if (for_longest && for_shortest) {
      intervals.sum += interval;
      ++intervals.count;
    }
  }
  return intervals;
}

void SetRates(const CountedIntervals& intervals) {
  LongestRR = intervals.longest;
  RecordMeanRR = RoundedMean(intervals.sum, intervals.count);
  // The shortest interval may exceed the longest, since the two admit different cycles. The heart
  // rate then keeps its earlier value, while LongestRR and RecordMeanRR are already replaced.
  if (intervals.shortest > 0 && intervals.shortest <= intervals.longest && intervals.count > 0) {
    RecordHeartRate = RatePerMinute(static_cast<double>(intervals.sum) / intervals.count);
  }
  // Short intervals give high rates, so the extremes swap here. Two zeros tell JudgeRegularity
  // that there is no spread.
  const bool differ = intervals.shortest > 0 && intervals.shortest < intervals.longest;
  HighestHeartRate = differ ? RatePerMinute(intervals.shortest) : 0;
  LowestHeartRate = differ ? RatePerMinute(intervals.longest) : 0;
}

void JudgeRegularity(const CountedIntervals& intervals) {
  if (RhythmCode() > RhythmFinding::kArrhythmia) return;
  if (EctopyState == 0 && SupraventricularState == 0 && AberrancyState == 0) {
    // With a highest rate of 80 the limit is 72: a lowest rate of 70 makes an arrhythmia, 75
    // leaves the code as it was. The branch for ectopic beats below, in contrast, also resets it
    // to kNone.
    if (HighestHeartRate > 0 && LowestHeartRate <= 0.9 * HighestHeartRate) RhythmCode() = RhythmFinding::kArrhythmia;
    return;
  }
  // Extrasystoles unsettle the pulse by themselves, so more is asked for an arrhythmia beside them.
  const bool irregular =
      (intervals.SpreadExceeds(45, 0.8) && RecordTenSecondUnits == 1.0F) || intervals.SpreadExceeds(60, 0.75);
  RhythmCode() = irregular ? RhythmFinding::kArrhythmia : RhythmFinding::kNone;
}

/// Heights in the T wave are kept without their sign, so only upright P waves can be matched.
bool HasWaveHalfwayToNextP(Cycle cycle, int lead) {
  // With 100 samples to the next beat, a wave 45 samples behind the P apex counts, being 5 away
  // from the half of 50; up to 12 are tolerated.
  const int distance = cycle.In(CycleTPoint, lead) - cycle.Position(lead, Landmark::kPApex);
  return cycle.In(CycleTAmplitude, lead) > 5 && cycle.Value(lead, EcgParameter::kPositiveP) > 0.5 &&
         std::fabs(distance - 0.5 * cycle.RRAfter()) < 13;
}

bool ShowsTwoToOneFlutter() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) {
      if (LeadCount >= 5 && !IsAmong(lead, {kLeadII, kLeadIII, kLeadAvf, kLeadV1, kLeadV2})) continue;
      int hits = 0;
      for (const Cycle cycle : CyclesOfPass(pass)) hits += HasWaveHalfwayToNextP(cycle, lead);
      // One lead suffices. With Cikl[pass] at 10 it needs 5 hits, since 2 * 4 isn't above 8.
      if (2 * hits > Cikl[pass] - 2) return true;
    }
  }
  return false;
}

}  // namespace

void MeasureFinalHeartRate() {
  const CountedIntervals intervals = CountIntervals();
  SetRates(intervals);
  JudgeRegularity(intervals);
  // Findings from kDoubtfulFlutter upwards stay; an arrhythmia or a doubtful migration gives way
  // to the suspicion.
  if (RhythmCode() < RhythmFinding::kDoubtfulFlutter && RecordHeartRate > 120 && LeadCount > 1 &&
      ShowsTwoToOneFlutter()) {
    RhythmCode() = RhythmFinding::kDoubtfulFlutter;
  }
}

}  // namespace ecg
