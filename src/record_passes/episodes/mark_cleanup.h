#pragma once

namespace ecg::episodes {

// What is put right once all rhythms are marked, from PassStartBeat on.

/// Where a sinus, atrial or undetermined rhythm begins, the change of rate explains what looked like an extrasystole
/// before its first beat, or like a short pause at it.
void CorrectRhythmStartBeats();

/// Gives a rhythm of only a few beats to one of its neighbours. A first mark within the first beats of the recording
/// moves to beat 1 and becomes PassStartRhythm.
void ConsolidateRhythmMarks();

/// A changed conduction of one or two beats is no episode: they become beats of class kConductionBeat. A first mark
/// within the first beats of the recording moves to beat 1 and becomes PassStartConduction.
void ConsolidateConductionMarks();

}  // namespace ecg::episodes
