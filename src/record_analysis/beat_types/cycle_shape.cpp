/*
 * Grades lead by lead how far the R, S, R width and ST-T level of a cycle lie from a reference,
 * and sums the grades into a ShapeDifference. Both CompareCycleShape overloads supply the
 * reference values and leave the grading to AddLead, which measures the ST-T level of the cycle
 * itself. The reference is either the averaged cycle in EcgResult or another cycle, whose levels
 * ShapeReference measures once for many comparisons. The QRS points, lead states and cycle
 * parameters must be in their tables before any of this runs.
 */
#include "record_analysis/beat_types/cycle_shape.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

/// A QT behind the R wave, unless the next cycle or the end of the record comes first.
int EndOfStT(int pass, int lead, int cycle) {
  const int end = std::min<int>(QrsPointTable[kTroughAfterR][lead][cycle] + ExpectedQt, RecordLength);
  // 0 for the last cycle or an unknown onset, which then sets no limit.
  const int next_onset = cycle < Cikl[pass] ? int{QrsPointTable[kQrsOnset][lead][cycle + 1]} : 0;
  return next_onset > 0 ? std::min(end, next_onset) : end;
}

// Two phases count only when each exceeds 0.3 of the other: 30 up and 10 down give 40, but 30 up
// and 8 down give 30. The sum of two phases is positive whichever is larger.
int LevelOfPhases(int height, int depth) {
  const bool two_phases =
      height > 0 && depth > 0 && static_cast<double>(height) / depth > 0.3 && static_cast<double>(depth) / height > 0.3;
  if (two_phases) return height + depth;
  return depth < height ? height : -depth;
}

/// Differences that the grades 1, 2 and 3 ask for, so that small waves don't differ by their ratio alone.
struct Margins {
  double slight;
  double marked;
  double strong;
};
constexpr Margins kAmplitudeMargins{4, 8, 12};
constexpr Margins kWidthMargins{0.02, 0.04, 0.06};

// With a reference of 10 and the amplitude margins, 15 gets grade 1, 19 grade 2 and 23 grade 3.
// From 2 to 5 is grade 0 despite the ratio, as the rise is only 3.
int GradeOfRise(float value, float reference, const Margins& margins) {
  const float rise = value - reference;
  if (value <= 1.3 * reference || rise <= margins.slight) return 0;
  if (value > 2 * reference) return rise > margins.strong ? 3 : 2;
  return value > 1.6 * reference && rise > margins.marked ? 2 : 1;
}

// The counterpart for a loss: from 30, a value of 20 gets grade 1, 14 grade 2 and 9 grade 3.
int GradeOfFall(float value, float reference, const Margins& margins) {
  const float fall = std::fabs(value - reference);
  if (value >= reference * (1 / 1.4) || fall <= margins.slight) return 0;
  if (value < reference * (1.0F / 3)) return fall > margins.strong ? 3 : 2;
  return value < 0.5F * reference && fall > margins.marked ? 2 : 1;
}

int AmplitudeGrade(float value, float reference) {
  return std::max(GradeOfRise(value, reference, kAmplitudeMargins), GradeOfFall(value, reference, kAmplitudeMargins));
}

int WidthGrade(float value, float reference) {
  // With a reference near 0 the ratios would be met by almost any R, so only the margins would
  // decide.
  const bool has_r_to_widen = reference >= 0.02;
  return std::max(has_r_to_widen ? GradeOfRise(value, reference, kWidthMargins) : 0,
                  GradeOfFall(value, reference, kWidthMargins));
}

int StTGrade(int level, int reference) {
  const int difference = std::abs(reference - level);
  // A change of sign counts even when the difference is small: from 20 to -40 is grade 1, to -100
  // grade 2. Without it, grade 1 is the most.
  const bool reversed = (reference > 10 && level < -30) || (reference < -10 && level > 30);
  if (reversed) return difference > 110 ? 2 : 1;
  return difference > 60 ? 1 : 0;
}

/// What one lead of a cycle is compared with.
struct LeadShape {
  float r;
  float s;
  int st_t_level;
};

void AddLead(int pass, int lead, int cycle, const LeadShape& reference, int width_grade, ShapeDifference& difference) {
  if (!IsAcceptedIn(lead, cycle)) return;
  const int level = MeasureStTLevel(pass, lead, cycle);
  if (level == 0) return;

  const auto& values = CycleParameters[lead][cycle];
  const int r_grade = AmplitudeGrade(values[EcgParameter::kR], reference.r);
  const int s_grade = AmplitudeGrade(values[EcgParameter::kS], reference.s);
  const int st_t_grade = StTGrade(level, reference.st_t_level);
  const int sum = r_grade + s_grade + st_t_grade + width_grade;
  // Two grades of 1 make the lead neither changed nor similar, yet they still add 2 to the score.
  if (std::max({r_grade, s_grade, st_t_grade, width_grade}) > 1 || sum > 2) {
    ++difference.changed_leads;
  } else if (sum < 2) {
    ++difference.similar_leads;
  }
  difference.score += sum;
}

}  // namespace

int MeasureStTLevel(int pass, int lead, int cycle) {
  const int qrs_end = QrsPointTable[kQrsEnd][lead][cycle];
  if (CycleLeadStatus[lead][cycle] > kLeadFormDeviates || qrs_end <= 0) return 0;
  const int onset = QrsPointTable[kQrsOnset][lead][cycle];
  // Without an onset the baseline starts at the QRS end.
  const int start = onset > 0 ? onset : qrs_end;
  const int end = EndOfStT(pass, lead, cycle);
  if (end <= start) return 0;

  const auto& signal = RecordSignal[lead];
  // The baseline is a straight line between both ends, so a drifting signal doesn't pass for a
  // deflection.
  const auto slope = static_cast<float>(static_cast<double>(signal[end] - signal[start]) / (end - start));
  int height = 0;
  int depth = 0;
  // Averaging three samples damps noise; the last one read is just before `end`.
  for (int i = qrs_end; i <= end - 3; ++i) {
    const int baseline = signal[start] + RoundHalfEven(slope * static_cast<float>(i - start));
    const int deviation = RoundHalfEven((signal[i] + signal[i + 1] + signal[i + 2]) / 3.0 - baseline);
    height = std::max(height, deviation);
    depth = std::max(depth, -deviation);
  }
  const int level = LevelOfPhases(height, depth);
  // A flat ST-T becomes 1, since 0 means not measured.
  return level != 0 ? level : 1;
}

ShapeReference::ShapeReference(int pass, int reference_cycle) : cycle(reference_cycle) {
  for (const int lead : LeadsOfPass(pass)) st_t_levels[lead] = MeasureStTLevel(pass, lead, cycle);
}

ShapeDifference CompareCycleShape(int pass, int cycle) {
  ShapeDifference difference;
  for (const int lead : LeadsOfPass(pass)) {
    const auto& result = EcgResult.Parameters[lead];
    // Scaled to the units of MeasureStTLevel. Here 0 is a valid level, and the lead is still
    // compared.
    const int level = RoundHalfEven((result[EcgParameter::kPositiveT] - result[EcgParameter::kNegativeT]) * 10);
    const int width_grade =
        WidthGrade(CycleParameters[lead][cycle][EcgParameter::kRWidth], result[EcgParameter::kRWidth]);
    AddLead(pass, lead, cycle, {result[EcgParameter::kR], result[EcgParameter::kS], level}, width_grade, difference);
  }
  return difference;
}

ShapeDifference CompareCycleShape(int pass, int cycle, const ShapeReference& reference) {
  ShapeDifference difference;
  for (const int lead : LeadsOfPass(pass)) {
    const int level = reference.st_t_levels[lead];
    // The reference cycle must show the lead too, or its values mean nothing.
    if (!IsAcceptedIn(lead, reference.cycle) || level == 0) continue;
    const auto& values = CycleParameters[lead][reference.cycle];
    AddLead(pass, lead, cycle, {values[EcgParameter::kR], values[EcgParameter::kS], level}, 0, difference);
  }
  return difference;
}

bool IsSameShape(const ShapeDifference& difference) {
  return difference.changed_leads <= LeadLimit4 && difference.score < LeadCountLimit;
}

}  // namespace ecg
