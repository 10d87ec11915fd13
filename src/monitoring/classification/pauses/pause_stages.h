#pragma once

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "recording/beat_tables.h"

namespace ecg::pauses {

// ClassifyPause examines the interval before the beat under analysis, unless the classes around it explain its length.
// It looks for a P wave that wasn't conducted, decides between pause, late beat and neither, reviews that, and
// remembers the pauses and their runs. What is left behind are the beat's class, mark, subtype and PauseKind.

/// What is known of the interval under examination, besides its length CurrentRR().
struct Interval {
  /// The beat came with one of the classes of paced beats.
  bool paced = BeatClasses[CurrentBeat] >= kPacedBeat;

  /// Its length against the latest usable interval, and against ReferenceRR.
  float over_previous = 0.0F;
  float over_reference = 0.0F;

  /// HiddenAtrialWaveCode of the beat: an atrial wave in the interval, besides the beat's P wave.
  int wave = 0;
  /// The way from the previous P wave to that wave against the way on to the next one; 0 = unknown.
  float wave_place = 0.0F;
  /// The wave continues the atrial rhythm of the interval before.
  bool wave_keeps_rhythm = false;
  /// PQ has grown from beat to beat up to this interval, as it does before a beat is dropped in the AV node.
  bool av_block_sign = false;

  bool HasWave() const { return wave > 0; }
};

/// Searches the T wave before the interval for a hidden P wave, and fills in what the atrial waves say.
void ExamineAtrialWaves(Interval& interval);

/// Makes the beat a pause, a late beat or an artefact, or leaves it as it is.
void DecidePause(const Interval& interval);

/// Tells whether the atrial wave of the interval is an extrasystole that wasn't conducted.
bool ShowsBlockedExtrasystole(const Interval& interval);

/// Corrects that decision.
void ReviewPause(const Interval& interval);

/// The beat is pause-like: enters it into the history, and opens or extends a run of pauses.
void RememberPause(const Interval& interval);

/// The beat was not found to be pause-like: closes a run of pauses that is over.
void CheckEndOfPauseRun();

// ---- Shared by the stages

/// The hidden waves that keep the time of the sinus node, while the ventricles don't follow.
inline constexpr CodeSet kWavesOfABlock{kHiddenHalfwayWave, kHiddenThirdwayWave};

/// From the P wave of the beat before to the hidden atrial wave of a beat, and from there to its own P wave.
inline int WayToHiddenWave(int beat) { return HiddenAtrialWavePosition[beat] - BeatOnset[beat - 1] + BeatPQ[beat - 1]; }
inline int WayFromHiddenWave(int beat) { return BeatOnset[beat] - BeatPQ[beat] - HiddenAtrialWavePosition[beat]; }

/// Makes a beat a late one, with kPauseLikeMark or kNoMark.
inline void MarkAsLate(int beat, int mark) {
  BeatClasses[beat] = kLateBeat;
  EctopyMarks[beat] = mark;
}

}  // namespace ecg::pauses
