#pragma once

#include "monitoring/beat_pass.h"

// What the steps of AnalyzeSvtEpisodes share. `rhythm` is the value of RhythmMarks in force at the beat. The beats that
// they review have five stored beats on either side.
namespace ecg::svt {

/// What the P wave and the timing of a beat say about an origin in the sinus node.
enum class SinusEvidence { kAgainst, kCompatible, kSupporting };

SinusEvidence RateSinusEvidence(int beat, int rhythm);

/// Tells whether many supposed extrasystoles of this recording have turned out to be sinus beats.
inline bool SinusArrhythmiaIsEstablished() { return SvtPatternRelabelCount + SvtTimingEvidenceCount > 40; }

/// Makes sure that RRPatternTable reaches at least so many beats ahead, as far as there are any.
void RenewRRPatterns(int beat, int reach);
/// Number of its runs of one kind with a step above the limit.
int CountSteepRuns(int kind, int step_limit);
/// Number of its runs of one kind that are part of a wave and have at least this span.
int CountSwings(int kind, int least_span);

/// Makes a normal or a doubtful beat of a supraventricular extrasystole that fits into the swings of the rhythm.
void ReviewSupraventricularBeat(int beat, int rhythm);

/// Marks a long interval that closes a Wenckebach period, and takes back a pause that is only the slow phase of the
/// rhythm. Returns the last beat that it has settled: the beat itself, or a later one.
int ReviewLongRR(int beat, int rhythm);

}  // namespace ecg::svt
