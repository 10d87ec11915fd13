#pragma once

#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "recording/beat_tables.h"
#include "recording/monitoring_events.h"
#include "support/hand_filled_window.h"

namespace ecg {

// For tests of the passes over the stored beats, on tables that they fill themselves.
//
//     StartEmptyBeatTables();
//     AddBeats(20);
//     const int first = AddBeats(8, {.rr = 90, .beat_class = kVentricularBeat, .mark = kParoxysmMark});

/// Unless told otherwise a sinus beat at 75 a minute, with a clear P wave. Times are samples of 250 Hz.
struct HandBeat {
  int rr = 200;
  int beat_class = kNormalBeat;
  int mark = kNoMark;
  int subtype = kNoSubtype;
  int form = kMainForm;
  int qrs = 20;
  int reference_rr = 200;
  int p_type = 1;
  int pq = 40;
  /// BeatPAmplitudeSum and BeatAtrialWaveSum.
  int p_amplitude = 100;
  int atrial_waves = 0;
};

/// Starts a recording in sinus rhythm without beats, with the default alarm settings.
inline void StartEmptyBeatTables(int lead_count = 12) {
  StartEmptyWindow(lead_count);
  NormalRateLimit = 100;
  ShortRRLimit = 119;
  PassStartRhythm = kSinusRhythm;
  PrepareAlarmRules();
  SetAlarmDefaults();
  SetStAlarmThresholds();
}

/// Appends beats, enters them in DataBlockTable and lets the pass end with their block. Returns the first of them.
inline int AddBeats(int count, const HandBeat& like = {}) {
  const int first = BeatCount + 1;
  for (int beat = first; beat < first + count; ++beat) {
    const int onset = (beat > 1 ? int{BeatOnset[beat - 1]} : 0) + like.rr;
    BeatOnset[beat] = onset;
    BeatQrsEnd[beat] = onset + like.qrs;
    BeatRR[beat] = like.rr;
    BeatReferenceRR[beat] = like.reference_rr;
    BeatClasses[beat] = like.beat_class;
    EctopyMarks[beat] = like.mark;
    BeatSubtype[beat] = like.subtype;
    BeatForm[beat] = like.form;
    PWaveTypes[beat] = like.p_type;
    BeatPQ[beat] = like.pq;
    BeatPAmplitudeSum[beat] = like.p_amplitude;
    BeatAtrialWaveSum[beat] = like.atrial_waves;

    const int block = (onset - 1) / PortionLength + 1;
    if (DataBlockTable[block].first == 0) DataBlockTable[block].first = beat;
    DataBlockTable[block].last = beat;
    PassEndBlock = block;
    HolHeader.BlockCount = block;
  }
  SetBeatCount(first + count - 1);
  return first;
}

/// The same for as many beats as fit into so many seconds.
inline int AddSeconds(int seconds, const HandBeat& like = {}) { return AddBeats(seconds * Dur1000 / like.rr, like); }

}  // namespace ecg
