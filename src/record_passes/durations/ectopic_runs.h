#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/stored_beats.h"
#include "recording/recorder_constants.h"

namespace ecg {

// The runs of extrasystoles that the walk of RhythmDurationsSummary follows. Intervals are in samples.

struct EctopicRun {
  /// Its bounds, and the rhythm out of which it began. These stay for the next part of the recording when the run is
  /// left open.
  Integer FirstBeat;
  Integer LastBeat;
  SmallInt BaseRhythm;
  /// Number of its extrasystoles, 0 = there is no run; and the sum of their intervals.
  Integer Beats;
  Integer RrSum;
  /// Beats behind LastBeat: those that interrupt the run, the slow ones among them, and (only in a supraventricular
  /// run) fast ones that might belong to it.
  Integer OtherBeats;
  Integer SlowBeats;
  Integer FastBeats;

  int MeanRr() const { return RoundedMean(RrSum, Beats); }
  int HeartRate() const { return MeanRr() > 0 ? RoundHalfEven(static_cast<double>(PortionLength2) / MeanRr()) : 0; }
};

/// The supraventricular and the ventricular one.
RECORDED(EctopicRun) SvRun;
RECORDED(EctopicRun) VRun;

/// Setting: fewest extrasystoles that make a run an episode. Nothing raises it above 0, which counts as 1.
RECORDED(Byte) ParoxysmRunLength;
/// Settings: so many interrupting beats end a run. Nothing raises them above 0, so the first one does. SvRunGapLimit
/// above 1 would also let a run grow over fitting beats behind it, and 1 keep a fibrillation from being widened.
RECORDED(SmallInt) SvRunGapLimit;
RECORDED(SmallInt) VRunGapLimit;

/// By so much an interval may exceed the mean one of a supraventricular run and still fit it. A run that ends beside a
/// ventricular one takes the value of the run before it.
RECORDED(SmallInt) RrTolerance;

namespace durations {

/// Marks of three extrasystoles or more in a row.
inline constexpr CodeSet kRunMarks{kRunMark, kParoxysmMark};

/// What the rules of this room ask of a beat. One that doesn't exist has none of it.
struct AtrialBeat {
  explicit AtrialBeat(int beat)
      : rr(AtBeat(BeatRR, beat)),
        reference_rr(AtBeat(BeatReferenceRR, beat)),
        p_type(AtBeat(PWaveTypes, beat)),
        p_wave(AtBeat(BeatPAmplitudeSum, beat)),
        other_waves(AtBeat(BeatAtrialWaveSum, beat)),
        has_changed_p(AtBeat(BeatPRecurrence, beat) == kUnlikeRecentP) {}

  bool HasSinusPType() const { return p_type == kSinusP; }
  bool HasNoPType() const { return p_type == 0; }
  /// Tells whether P is of the sinus type, higher than `least`, and more than `factor` times the other waves.
  bool HasSinusP(int factor, int least) const {
    return HasSinusPType() && factor * other_waves < p_wave && p_wave > least;
  }

  int rr;
  int reference_rr;
  int p_type;
  /// Amplitudes, summed over the leads, of the P wave and of the atrial waves that compete with it.
  int p_wave;
  int other_waves;
  bool has_changed_p;
};

inline int QrsDuration(int beat) { return BeatQrsEnd[beat] - BeatOnset[beat]; }

/// Tells whether the rhythm or the conduction changes at the beat.
inline bool IsMarkedBeat(int beat) { return RhythmMarks[beat] >= 0 || BeatConductionCodes[beat] >= 0; }

}  // namespace durations
}  // namespace ecg
