/*
 * Gathers the intervals between ordinary beats into two running sums, one for the open five-minute
 * period and one for the recording. StartRrPeriods has to come first; AddToRrPeriod then feeds
 * both sums, and EndRrPeriod empties the period sum while RecordRr runs on.
 */
#include "record_passes/trends/rr_periods.h"

#include "monitoring/beat_classes.h"
#include "record_passes/pass_position.h"
#include "recording/monitoring_result.h"

namespace ecg {

void StartRrPeriods() {
  FiveMinuteIndex = 1;
  FiveMinuteRr = ValueSum{};
  RecordRr = ValueSum{};
}

int RegularityScore(int beat) {
  if (HasClass(beat, kEctopicClasses) || HasClass(beat - 1, kEctopicClasses)) return 0;
  const int rr = BeatRR[beat];
  const auto is_within = [rr](int other, double low, double high) {
    // Both bounds are exclusive: for an rr of 200, the factors 0.8 and 1.2 let 161 to 239 pass.
    return low * rr < BeatRR[other] && BeatRR[other] < high * rr;
  };
  const bool clean = !HasClass(beat - 2, kArtefactBeat) && !HasClass(beat + 1, kArtefactBeat);
  const bool like_previous = is_within(beat - 1, 0.8, 1.2);
  // The first interval of another rhythm says nothing against this one.
  const bool like_next =
      RhythmMarks[beat + 1] >= 0 || is_within(beat + 1, 0.9, 1.1) || (clean && is_within(beat + 1, 0.8, 1.2));
  return int{like_previous} + int{like_next};
}

void AddToRrPeriod(int beat, int regularity) {
  constexpr CodeSet kOrdinary{kNormalBeat, kLateBeat, kPacedBeat, kUnconfirmedPacedBeat, kPseudofusionBeat};
  const int rr = BeatRR[beat];
  // A pause may precede the beat but may not end the interval itself.
  if (rr <= 0 || !HasClass(beat, kOrdinary) || !HasClass(beat - 1, kOrdinary | kPauseBeat)) return;
  FiveMinuteRr.Add(rr);
  RecordRr.Add(rr);

  auto& shortest = MonitoringResult.FiveMinuteMinRr[FiveMinuteIndex];
  if (rr < shortest) shortest = rr;
  auto& most_regular = MonitoringResult.FiveMinuteMaxRegularity[FiveMinuteIndex];
  if (regularity > most_regular) most_regular = regularity;
}

void EndRrPeriod(int block) {
  // A call closes at most one period, namely FiveMinuteIndex once its last block is reached, so
  // blocks have to be reported in order.
  if (block < kBlocksPerFiveMinutes * FiveMinuteIndex) return;
  if (FiveMinuteRr.count > 20) {
    MonitoringResult.FiveMinuteMeanRr[FiveMinuteIndex] = FiveMinuteRr.Mean();
  } else {
    MonitoringResult.FiveMinuteMinRr[FiveMinuteIndex] = 0;
  }
  FiveMinuteRr = ValueSum{};
  ++FiveMinuteIndex;
}

void StoreRecordMeanRr() {
  if (RecordRr.count > 0) MonitoringResult.RecordMeanRR = RecordRr.Mean();
}

}  // namespace ecg
