/*
 * Measures the mean heart rate over five windows that all end at BeatCursor. MeasureRecentRates
 * goes from the shortest window to the longest and keeps one running sum, to which each window
 * adds the intervals older than the last one's. The rates are cleared first, so a window that ends
 * the loop early leaves itself and the longer ones at 0.
 */
#include "record_passes/alarms/recent_rates.h"

#include "monitoring/beat_classes.h"
#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "record_passes/alarms/rhythm_minutes.h"
#include "record_passes/alarms/rule_events.h"
#include "record_passes/pass_position.h"

namespace ecg {
namespace {

struct Span {
  int minutes;
  /// With so many minutes of ventricular rhythm it has no rate.
  float ventricular_minutes;
  SmallInt& rate;
};

// Blocks without a beat hold 0 and are skipped. PassEndBlock ends the search, and the caller has
// made sure that it has a beat.
int FirstBeatFrom(int block) {
  while (block < PassEndBlock && DataBlockTable[block].first == 0) ++block;
  return DataBlockTable[block].first;
}

}  // namespace

void ClearRecentRates() {
  MeanRate2Min = 0;
  MeanRate10Min = 0;
  MeanRate15Min = 0;
  MeanRate30Min = 0;
  MeanRate60Min = 0;
}

void MeasureRecentRates() {
  ClearRecentRates();
  const int last_beat = BeatCursor;
  if (DataBlockTable[PassEndBlock].first < 1 || last_beat < 1) return;

  const Span spans[]{{2, 1, MeanRate2Min},
                     {10, 5, MeanRate10Min},
                     {15, 7, MeanRate15Min},
                     {30, 15, MeanRate30Min},
                     {60, 30, MeanRate60Min}};
  ValueSum intervals;  // each span adds those that lie before the shorter one
  int summed_from = last_beat;
  for (const Span& span : spans) {
    const int first_block = PassEndBlock - kBlocksPerMinute * span.minutes + 1;
    if (first_block < 1) return;
    if (EpisodeMinutesInWindow(static_cast<float>(span.minutes), kWideRhythms).minutes >= span.ventricular_minutes)
      return;

    const int first_beat = FirstBeatFrom(first_block);
    intervals.Add(CleanIntervalsBetween(first_beat, summed_from));
    summed_from = first_beat;
    // Of 100 intervals at least 51 must be clean. Failing here leaves just this span at 0, and the
    // longer ones are still tried.
    const bool mostly_clean = 2 * intervals.count > last_beat - DataBlockTable[first_block].first;
    if (mostly_clean && intervals.sum > 0)
      span.rate = WholeRate(static_cast<float>(PortionLength2 / intervals.ExactMean()));
  }
}

}  // namespace ecg
