#include "monitoring/forms/comparison/wave_grades.h"

#include <algorithm>
#include <cstdlib>

#include "recording/recorder_constants.h"

namespace ecg::qrs_forms {
namespace {

constexpr float kNone = 0.0F;
constexpr float kSlight = 0.5F;
constexpr float kClear = 1.0F;
constexpr float kStrong = 2.0F;
constexpr float kVeryStrong = 3.0F;

/// Waves of the same width that are no further apart than this never depart from each other: no rule of
/// DepartsFromMean may ask for less.
constexpr int kLeastAmplitudeGap = 25;

/// A value that may be larger than another one.
struct Excess {
  int larger;
  int smaller;

  /// More than `ratio` times as large, and larger by more than `gap`.
  bool Exceeds(double ratio, int gap) const { return larger - smaller > gap && larger > ratio * smaller; }
  /// The same, but `gap` itself is enough.
  bool Reaches(double ratio, int gap) const { return Exceeds(ratio, gap - 1); }
};

/// The samples by which a wave has to be wider for each grade.
struct WidthGaps {
  int slight;
  int clear;
  int strong;
};

/// The bounds of a low wave are uncertain: each higher grade takes a taller wave as well as a wider one.
float GradeWiderWave(Wave wider, Wave narrower, WidthGaps gaps) {
  const Excess width{wider.duration, narrower.duration};
  if (wider.amplitude <= 15 || !width.Exceeds(1.25, gaps.slight)) return kNone;
  if (wider.amplitude > 40 && width.Exceeds(1.6, gaps.strong)) return kStrong;
  if (wider.amplitude > 20 && width.Exceeds(1.4, gaps.clear)) return kClear;
  return kSlight;
}

float GradeWiderPeak(Wave wider, Wave narrower, bool same_amplitude, WidthGaps gaps) {
  const Excess width{wider.duration, narrower.duration};
  const bool is_tall = narrower.amplitude > 40 || (same_amplitude && wider.amplitude > 40);
  if (!is_tall || narrower.duration <= 0 || !width.Reaches(1.2, gaps.slight)) return kNone;
  if (width.Reaches(1.5, gaps.strong)) return kStrong;
  if (width.Reaches(1.3, gaps.clear)) return kClear;
  return kSlight;
}

/// Tells whether a wave is there on one side only, or is a large one that has grown by a quarter.
bool IsNewOrFarLarger(Excess amplitude) {
  return (amplitude.larger > 30 && amplitude.smaller < 4) || amplitude.Exceeds(1.26, 40);
}

bool DepartsFromMean(Excess amplitude, bool also_wider) {
  return IsNewOrFarLarger(amplitude) || amplitude.Exceeds(1.6, 30) || amplitude.Exceeds(2, kLeastAmplitudeGap) ||
         (also_wider && amplitude.larger > 2 * amplitude.smaller);
}

/// Never laxer than DepartsFromMean: the range is only asked about a wave that departs from the mean.
bool DepartsFromRange(Excess amplitude) {
  return IsNewOrFarLarger(amplitude) || amplitude.Exceeds(1.6, 35) || amplitude.Exceeds(2, 30);
}

/// The grade of an amplitude that departs, for a wave that falls short of the usual range.
float GradeShortfall(Excess amplitude) {
  if (amplitude.Exceeds(2, 120)) return kVeryStrong;
  if (amplitude.Exceeds(1.6, 80) || amplitude.Exceeds(2, 60)) return kStrong;
  return amplitude.Exceeds(1.8, 35) ? kClear : kSlight;
}

/// For all others: a small wave that has tripled departs strongly, too.
float GradeExcess(Excess amplitude) {
  return std::max(GradeShortfall(amplitude), amplitude.Exceeds(3, 40) ? kStrong : kNone);
}

/// The amplitudes are signed. Up to 0.22 mV apart they are the same T wave; one that has turned over passes every
/// ratio, so that the gap alone grades it.
float GradeHigherT(int higher, int lower) {
  const int gap = higher - lower;
  if (gap <= 22) return kNone;
  const bool one_is_flat = std::abs(higher) < 4 || std::abs(lower) < 4;
  const bool by_a_quarter = higher > 0 ? higher > 1.26 * lower : 1.26 * higher > lower;
  if (!one_is_flat && !by_a_quarter) return kNone;

  const Excess level{higher, lower};
  if (level.Exceeds(5, 110)) return kVeryStrong;
  if (level.Exceeds(3, 110) || level.Exceeds(6, 60)) return kStrong;
  return gap > 40 ? kClear : kSlight;
}

/// A phase of T that the other side lacks counts by its size alone.
float GradeLonePhase(int amplitude) {
  const int size = std::abs(amplitude);
  if (size > 110) return kVeryStrong;
  if (size > 60) return kStrong;
  if (size > 40) return kClear;
  return size > 20 ? kSlight : kNone;
}

/// The grade for the reference being the larger side. None stays 0, not -0.
float Negated(float grade) { return kNone - grade; }

}  // namespace

float GradeWaveDuration(Wave reference, Wave candidate) {
  const auto is_measurable = [](Wave wave) { return wave.duration > 0 && wave.amplitude > 5; };
  if (!is_measurable(reference) || !is_measurable(candidate)) return kNone;
  if (candidate.duration > reference.duration) return GradeWiderWave(candidate, reference, {Dur20, Dur25, Dur40});
  return Negated(GradeWiderWave(reference, candidate, {2, Dur25, Dur30}));
}

float GradeWaveAmplitude(int reference, int candidate, float duration_grade) {
  // Most waves are too close for any of the rules.
  if (std::abs(candidate - reference) <= kLeastAmplitudeGap && duration_grade == kNone) return kNone;
  if (const Excess grown{candidate, reference}; DepartsFromMean(grown, duration_grade > kNone)) {
    return GradeExcess(grown);
  }
  const Excess shrunk{reference, candidate};
  return DepartsFromMean(shrunk, duration_grade < kNone) ? -GradeExcess(shrunk) : kNone;
}

float GradeAmplitudeToRange(AmplitudeRange usual, int candidate) {
  if (const Excess above{candidate, usual.high}; DepartsFromRange(above)) return GradeExcess(above);
  const Excess below{usual.low, candidate};
  return DepartsFromRange(below) ? -GradeShortfall(below) : kNone;
}

float GradeMainPeakDuration(Wave reference, Wave candidate, bool same_amplitude) {
  if (candidate.duration > reference.duration) {
    return GradeWiderPeak(candidate, reference, same_amplitude, {Dur15, Dur20, Dur30});
  }
  return Negated(GradeWiderPeak(reference, candidate, same_amplitude, {2, Dur15, Dur25}));
}

float GradeTAmplitude(int reference, int candidate) {
  return candidate > reference ? GradeHigherT(candidate, reference) : Negated(GradeHigherT(reference, candidate));
}

float GradeUnpairedTPhases(int reference, int candidate) {
  return Negated(std::min(GradeLonePhase(reference) + GradeLonePhase(candidate), kVeryStrong));
}

}  // namespace ecg::qrs_forms
