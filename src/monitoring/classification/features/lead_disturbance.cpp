// A heartbeat is steep, begins and ends in all leads together, stands out of its surroundings and has a T wave. Each of
// these that a lead lacks adds to its disturbance.

#include <algorithm>
#include <cstdlib>

#include "monitoring/classification/features/lead_features.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "recording/working_files.h"

namespace ecg::classifier {
namespace {

// ---- The surroundings

/// The PQ segment is flat, unless the previous T wave reaches into it.
void EnterStepBeforeOnset(const LeadView& view) {
  const int before = view.Onset() - Dur50;
  if (before <= PreviousComplex().TEnd || Dur50 + CurrentQt >= CurrentRR()) return;
  const int excess = std::abs(view.signal[view.Onset()] - view.signal[before]) - 15;
  if (excess > 0) AddInterbeatDeflection(view.lead, excess, kCurrentComplex);
}

/// 0 to 3 for the waves around the complex. For a wedged beat, which may be one of those waves itself, a deflection
/// before it counts too, and so does each complex nearby that the lead shows less than very well.
int ActivityGrade(const LeadView& view) {
  int grade = 0;
  if (view.NoiseMaxNear() > 80) {
    grade = 3;
  } else if (view.NoiseMaxNear() > 30 && view.NoiseMaxNear() > 0.5F * view.Swing()) {
    grade = 2;
  }
  if (!HasGrade(kWedgedGrades)) return grade;

  if (view.DeflectionBefore() > 80) return 3;
  int weak_complexes = 0;
  for (int complex = kLatestComplex; complex <= kPreviousComplex; ++complex) {
    if (ComplexWindow[complex].LeadCodes[view.lead] < kVeryGoodLead) ++weak_complexes;
  }
  return std::max({grade, weak_complexes, view.DeflectionBefore() > 30 ? 2 : 0});
}

// ---- The T wave

/// When the next beat comes early, its P wave and even its Q wave may have been measured as T.
void FreeTWaveOfNextBeat(const LeadView& view) {
  const PReference& p_wave = CurrentPReference();
  const int next_p_onset = LatestComplex().Onset - p_wave.RefPQ;
  const int t_end = view.points[kTEndPoint];
  if (next_p_onset + Dur50 >= t_end) return;

  const int usual_q = view.form_amplitudes[kQElement];
  const bool holds_next_q = usual_q > 0 && LatestComplex().Onset - Dur20 <= t_end && view.amplitudes[kQElement] < 10;
  for (const int phase : {kFirstTElement, kSecondTElement}) {
    if (next_p_onset + 2 >= view.points[phase]) continue;
    SmallInt& amplitude = CurrentComplex().SetA[view.lead][phase];
    if (amplitude > 0) {
      amplitude = std::max(amplitude - p_wave.RefPositive[view.lead] - (holds_next_q ? usual_q : 0), 0);
    } else if (amplitude < 0) {
      amplitude = std::min(amplitude + p_wave.RefNegative[view.lead], 0);
    }
  }
}

bool LacksTWave(const LeadView& view) {
  const int t_wave = TWaveSize(view.amplitudes);
  const bool flat =
      t_wave < 0.5F * TWaveSize(view.form_amplitudes) && (t_wave < 25 || (t_wave < 50 && view.NoiseMaxMid() > t_wave));
  const bool cut_off_by_next_beat = NextRR() < TrackedQt - Dur75;
  const int t_end = view.points[kTEndPoint];
  const bool ends_too_soon = !IsPosition(t_end) || t_end < CurrentComplex().Onset + TrackedQt - Dur100;
  return flat || cut_off_by_next_beat || ends_too_soon;
}

/// With no other lead to confirm the beat, its T wave has to stand out of the other waves behind the QRS.
int SingleLeadTGrade(const LeadView& view, int largest_wave, int sharpness) {
  const int prominence = TWaveSize(view.amplitudes) - largest_wave;
  const bool crowded = (NextRR() < TrackedQt + Dur50 && NextRR() < 0.8F * ReferenceRR) || HasGrade(kWedgedGrades);
  if (prominence >= (crowded ? 20 : 12)) return 0;
  const bool within_qt = NextRR() < TrackedQt || CurrentRR() < TrackedQt - Dur25;
  return within_qt && (sharpness < 40 || view.Height() < 60) ? 3 : 1;
}

// ---- The bounds of the QRS

int OffsetGrade(const LeadView& view) {
  const int onset = std::abs(CurrentComplex().Onset - view.Onset());
  const int end = std::abs(view.QrsEnd() - CurrentComplex().QrsEnd);
  if (onset > Dur100 || end > Dur150 || onset + end > Dur200) return 3;
  if (onset >= Dur75 || end > Dur100 || onset + end > Dur150) return 2;
  return onset > Dur35 || end > Dur50 || onset + end > Dur75 ? 1 : 0;
}

/// From its last trough the signal takes long to come back, and creeps or has hardly left the baseline.
bool HasSlowTail(const LeadView& view) {
  const int trough = view.points[view.Onset() < view.points[kSecondSPoint] ? kSecondSPoint : kSPoint];
  const int length = view.QrsEnd() - trough;
  const bool wider_than_usual =
      view.widths[kBottomElement] > FormTable[CurrentForm].SetC[view.lead][kBottomElement] + Dur15;
  if (trough <= view.Onset() || length <= Dur110 || !wider_than_usual) return false;

  const auto slope = static_cast<float>(static_cast<double>(view.signal[view.QrsEnd()] - view.signal[trough]) / length);
  return slope < 3.5F || view.signal[view.Onset()] - view.signal[trough] < 20;
}

float MisalignmentGrade(const LeadView& view, float narrowing) {
  if (HasSlowTail(view)) return 3;
  const bool far_too_wide = view.QrsWidth() > 1.8 * QrsWidthOfForm(view.form) && view.QrsWidth() > Dur225;
  const auto grade = static_cast<float>(far_too_wide ? 3 : OffsetGrade(view));
  // No beat is narrower than a normally conducted one.
  const bool narrowing_is_suspect = CurrentForm == kMainForm || view.QrsWidth() < Dur50;
  return narrowing_is_suspect ? grade - narrowing : grade;
}

// ---- Size and steepness of the QRS

/// The largest curvature within the QRS.
int Sharpness(const LeadView& view) {
  int sharpness = 0;
  for (int position = view.Onset() + 2; position < view.QrsEnd() - 2; ++position) {
    sharpness = std::max(sharpness, std::abs(view.signal.Curvature(position)));
  }
  return sharpness;
}

/// The fall from the top to the bottom of the QRS, notches left out, is slower than 7 units in 5 ms.
bool FallsSlowly(const LeadView& view) {
  const WavePointTable& points = view.points;
  const int top = points[kTopPoint];
  const int bottom = points[kBottomPoint];
  if (!IsPosition(top) || top >= bottom) return false;

  int length = bottom - top - view.widths[kNotchElement];
  const bool rises_in_between = top < points[kSecondRPoint] && top < points[kSPoint] && points[kSPoint] < bottom;
  if (rises_in_between) length -= points[kSecondRPoint] - points[kSPoint];
  if (length <= 0) return false;
  return SlopePer5Ms(view.signal[top] - view.signal[bottom], length) < 7;
}

/// A complex wedged into an undisturbed rhythm may be a T wave or noise. Returns `grade` when nothing speaks for that.
int WedgedComplexGrade(const LeadView& view, bool poor_repolarization, int grade) {
  const int swing = view.Swing();
  if (LeadCount == 1 && HasMatch(kNoFormMatch)) {
    const int widest_peak = std::max<int>(view.widths[kTopElement], view.widths[kBottomElement]);
    const bool tiny = 3 * swing < view.FormSwing() && swing < 70;
    if (widest_peak > Dur110) {
      grade = 3;
    } else if (poor_repolarization && (widest_peak > Dur100 || tiny)) {
      grade = 2;
    }
  }

  const int distance = view.Onset() - PreviousComplex().Onset;
  const bool rises_slowly_on_t = view.Onset() < view.points[kTopPoint] - Dur25 && distance < TrackedQt - Dur25;
  if (rises_slowly_on_t) grade = 2;
  if (distance < TrackedQt - Dur50) {
    const LeadElements& paced = FormTable[kChangedForm].SetA[view.lead];
    const bool within_paced_beat = PacemakerFlag != 0 && BeatClasses[PreviousBeat] >= kPacedBeat &&
                                   view.amplitudes[kTopElement] < paced[kTopElement] + 30 &&
                                   view.amplitudes[kBottomElement] < paced[kBottomElement] + 30;
    if (within_paced_beat) grade = 2;
    if (view.Height() < 0.6 * view.FormSwing() && FallsSlowly(view)) return 3;
  }

  // A low complex has to stand out of the noise.
  if (1.5F * swing >= view.FormSwing()) return grade;
  if (swing < 2 * view.NoiseMaxNear() || swing < 1.5F * view.NoiseMaxMid()) return 3;
  return swing < 3 * view.NoiseMaxNear() || swing < 2 * view.NoiseMaxMid() ? 2 : grade;
}

/// Grades a swing that is out of proportion to the form's; one more for a complex without any sharp bend.
int AmplitudeGrade(const LeadView& view, int sharpness, bool poor_repolarization) {
  const int swing = view.Swing();
  const int usual = view.FormSwing();
  const bool odd_width = view.QrsWidth() < 0.75F * QrsWidthOfForm(view.form) || view.QrsWidth() > Dur225;
  const bool huge = 2 * usual < swing && odd_width;
  const bool small = swing < 45 && 2 * swing < usual;
  const bool tiny = swing < 35 && 2.5F * swing < usual;
  const bool low = 2 * swing < usual || (1.6 * swing < usual && HasGrade(kWedgedGrades | kOverlongPauseGrade));

  int grade = huge || small ? 1 : 0;
  if (tiny || (low && sharpness < 50 && FallsSlowly(view))) grade = 2;
  if (HasGrade(kWedgedGrades) && HasOtherClass(PreviousBeat, kEctopicClasses)) {
    grade = WedgedComplexGrade(view, poor_repolarization, grade);
  }
  return sharpness < 30 ? grade + 1 : grade;
}

}  // namespace

LeadDisturbance GradeDisturbance(const LeadView& view, const LeadSurroundings& surroundings, float narrowing) {
  EnterStepBeforeOnset(view);
  FreeTWaveOfNextBeat(view);

  const int sharpness = Sharpness(view);
  int t_grade = LacksTWave(view) ? 1 : 0;
  if (LeadCount == 1) t_grade = std::max(t_grade, SingleLeadTGrade(view, surroundings.largest_wave, sharpness));
  const bool poor_repolarization = t_grade > 0;

  const int grades =
      surroundings.extra_waves + ActivityGrade(view) + AmplitudeGrade(view, sharpness, poor_repolarization) + t_grade;
  float total = grades + MisalignmentGrade(view, narrowing) + surroundings.drift;

  if (view.Code() == kGoodLead && CurrentComplex().MatchStatus < kFurtherFormMatch) total += 1;
  const bool spike =
      narrowing < 0 && view.QrsWidth() < Dur60 && CurrentComplex().Measures[kQrsMeasure] < QrsWidthOfForm(CurrentForm);
  if (spike && poor_repolarization) total += 1;
  return {total, poor_repolarization};
}

}  // namespace ecg::classifier
