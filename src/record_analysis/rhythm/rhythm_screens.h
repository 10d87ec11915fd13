#pragma once

namespace ecg {

// What InterpretRecord settles before AnalyzeRhythm, each as soon as what it needs is known. In the order of the calls:

/// Ordinary cycles that clearly come early become premature ones, so that the leads aren't measured on them.
void MarkPrematureByIntervals();

/// At a fast rate every second flutter wave passes for a P wave, and the others hide in the T waves. Leads that show
/// this add to the atrial waves and raise RhythmFinding::kDoubtfulFlutter. Also sums PAmplitudeSum and
/// NonFlutterPAmplitudeSum.
void ScreenFlutterWaves();

/// After AnalyzeMigration: a cycle with another P wave is premature even when it comes only a little early.
void MarkPrematureByPWaves();

/// Below 65 beats a minute, frequent P waves without a QRS raise the finding of an AV block. Does nothing at faster
/// rates.
void ScreenConductionBlocks();

}  // namespace ecg
