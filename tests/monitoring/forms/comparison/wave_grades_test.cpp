/*
 * Tabulates the grades that waves get for differing in size, width or T phase, with cases on
 * either side of the limits. A larger or wider second wave gives a positive grade, and for
 * amplitudes and T phases swapping the two turns the sign around.
 */
#include "monitoring/forms/comparison/wave_grades.h"

#include <gtest/gtest.h>

#include "../described_beats.h"

namespace ecg::qrs_forms {
namespace {

// From 0, a difference of 25 is ignored and 26 gives 0.5. At 200 even 52 is ignored, because the
// ratio is still too low.
TEST(WaveGrades, AmplitudeNeedsARatioAndADifference) {
  const struct {
    int smaller, larger;
    float wider, grade;
  } cases[] = {{0, 25, 0, 0},  {0, 25, 0.5, 0.5}, {0, 26, 0, 0.5},  {0, 36, 0, 1},      {0, 41, 0, 2},
               {0, 121, 0, 3}, {60, 100, 0, 0.5}, {200, 252, 0, 0}, {200, 253, 0, 0.5}, {130, 211, 0, 2}};
  for (const auto& c : cases) {
    EXPECT_EQ(GradeWaveAmplitude(c.smaller, c.larger, c.wider), c.grade) << c.larger;
    EXPECT_EQ(GradeWaveAmplitude(c.larger, c.smaller, -c.wider), -c.grade) << c.larger;
  }
}

// 40 lies 30 above the range of 5 to 10 and still gives 0, whereas 26 against a single value of 0
// already gives 0.5.
TEST(WaveGrades, ARangeIsMoreTolerantThanAMean) {
  EXPECT_EQ(GradeAmplitudeToRange({10, 100}, 100), 0);
  EXPECT_EQ(GradeAmplitudeToRange({5, 10}, 40), 0);
  EXPECT_EQ(GradeAmplitudeToRange({5, 10}, 55), 2);
  EXPECT_EQ(GradeAmplitudeToRange({55, 60}, 10), -1);
  EXPECT_EQ(GradeAmplitudeToRange({100, 120}, 30), -2);
}

// Each wave is a size followed by a width. Going from 20 to 33 gives 2 at size 50 but 0 at size
// 15, and a reference width of 0 gives no grade.
TEST(WaveGrades, WidthsCountOnlyInWavesThatAreLargeEnough) {
  described_beats::StartMonitoring();
  const struct {
    Wave reference, candidate;
    float wave, peak;
  } cases[] = {
      {{50, 20}, {50, 24}, 0, 0},  {{50, 20}, {50, 25}, 0, 0.5},  {{50, 20}, {50, 26}, 0.5, 0.5},
      {{50, 20}, {50, 29}, 1, 1},  {{50, 20}, {50, 33}, 2, 2},    {{50, 20}, {40, 33}, 1, 2},
      {{15, 20}, {15, 33}, 0, 0},  {{20, 20}, {50, 33}, 2, 0},    {{50, 7}, {50, 4}, -0.5, -0.5},
      {{50, 12}, {50, 4}, -2, -2}, {{50, 10}, {50, 4}, -0.5, -2}, {{50, 0}, {50, 20}, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    EXPECT_EQ(GradeWaveDuration(c.reference, c.candidate), c.wave);
    EXPECT_EQ(GradeMainPeakDuration(c.reference, c.candidate, false), c.peak);
  }
  EXPECT_EQ(GradeMainPeakDuration({20, 20}, {50, 33}, true), 2);
}

// A step of 40 counts from -100 to -60 but not from 200 to 240. A step of 120 gives 3 across zero
// and 2 from 40 to 160.
TEST(WaveGrades, TPhasesHaveASign) {
  const struct {
    int lower, higher;
    float grade;
  } cases[] = {{10, 32, 0}, {2, 30, 0.5}, {10, 75, 2}, {-100, -60, 0.5}, {200, 240, 0}, {-60, 60, 3}, {40, 160, 2}};
  for (const auto& c : cases) {
    EXPECT_EQ(GradeTAmplitude(c.lower, c.higher), c.grade) << c.higher;
    EXPECT_EQ(GradeTAmplitude(c.higher, c.lower), -c.grade) << c.higher;
  }
  EXPECT_EQ(GradeUnpairedTPhases(70, -25), -2.5);
  EXPECT_EQ(GradeUnpairedTPhases(120, 70), -3);
}

}  // namespace
}  // namespace ecg::qrs_forms
