#pragma once

#include "monitoring/qrs_descriptor.h"

// How far a wave of the candidate departs from that of the reference: 0 not at all, 0.5 slightly, 1 clearly, 2
// strongly, 3 (only amplitudes) very strongly. Above 0 the candidate is larger or wider, below 0 smaller or narrower.
// Every grade asks for a ratio and for a difference, so that neither noise on small waves nor breathing on large ones
// earns it.
namespace ecg::qrs_forms {

/// Sets A and C of an element; both 0 = there is no such wave.
struct Wave {
  int amplitude = 0;
  int duration = 0;
};

inline Wave WaveOf(const QrsDescriptor& descriptor, int lead, int element) {
  return {descriptor.SetA[lead][element], descriptor.SetC[lead][element]};
}

/// The amplitudes that are usual for a wave of a form, both bounds included.
struct AmplitudeRange {
  int low = 0;
  int high = 0;
};

// ---- Waves of the QRS

float GradeWaveDuration(Wave reference, Wave candidate);

/// A small wave counts as doubled or halved only if its width, by `duration_grade`, has gone the same way.
float GradeWaveAmplitude(int reference, int candidate, float duration_grade);

/// For a wave of the usual width: its amplitude against the nearer bound of the range.
float GradeAmplitudeToRange(AmplitudeRange usual, int candidate);

/// The width of the highest or the lowest peak, which is graded more finely than that of any wave.
float GradeMainPeakDuration(Wave reference, Wave candidate, bool same_amplitude);

// ---- Phases of T, whose amplitudes have a sign

float GradeTAmplitude(int reference, int candidate);

/// Each side has a phase that the other one lacks. The grade is never above 0.
float GradeUnpairedTPhases(int reference, int candidate);

}  // namespace ecg::qrs_forms
