#include "record_analysis/beat_types/blocked_extrasystole.h"

#include "base/rounding.h"
#include "record_analysis/beat_types/hidden_p_wave.h"
#include "record_analysis/rhythm/rhythm_terms.h"

namespace ecg {
namespace {

using namespace rhythm;

/// Mean time from the beat before a conducted atrial extrasystole to the beat behind it: a blocked one leaves a pause
/// of that length. 0 = the record has none that come early enough to be blocked at times.
int SpanOfConductedExtrasystoles() {
  if (ResultCode(EcgRecordCode::kSupraventricularTiming) != EctopyTiming::kPOnT &&
      ResultCode(EcgRecordCode::kAberrantTiming) != EctopyTiming::kPOnT) {
    return 0;
  }
  int sum = 0;
  int count = 0;
  for (const Cycle cycle : CyclesOfRecord(kWithPrevious)) {
    if (!IsAmong(cycle.Type(), {kPrematureCycle, kAberrantCycle}) || cycle.RRAfter() <= RecordMeanRR) continue;
    sum += cycle.RRBefore() + cycle.RRAfter();
    ++count;
  }
  return RoundedMean(sum, count);
}

}  // namespace

bool PausesHideBlockedExtrasystole() {
  const int span = SpanOfConductedExtrasystoles();
  const auto too_long = [&](Cycle cycle) {
    const int pause = cycle.RRBefore();
    return cycle.Pattern() == kAfterPausePattern && (pause > 2.1 * RecordMeanRR || (span > 0 && pause > 1.15 * span));
  };
  const auto follows_blocked_beat = [&](Cycle cycle) {
    const int pause = cycle.RRBefore();
    const bool fits = (pause > 0.9 * span && pause < 1.1 * span) || pause > 1.75 * RecordMeanRR;
    return cycle.HasLatePattern() && cycle.Previous().IsOrdinary() && fits &&
           TWaveHidesPWave(cycle.pass, cycle.number - 1);
  };
  const std::vector<Cycle> cycles = CyclesOfRecord(kWithPrevious);
  return std::ranges::none_of(cycles, too_long) && std::ranges::any_of(cycles, follows_blocked_beat);
}

}  // namespace ecg
