/*
 * Decides whether two heartbeat descriptions are alike by letting each usable lead collect points
 * for and against. The QRS is compared first, and the T wave adds its points where the rhythm
 * allows, so that both enter the lead's result as one sum. The lead then votes alike, different or
 * neither, while its points also go into the totals of the record. Votes and totals together give
 * the verdict. Grades come last in a lead, since they build on the shifts and grades that the
 * comparison has left in the record.
 */
#include "monitoring/forms/comparison/comparator.h"

#include "monitoring/complex_window.h"
#include "monitoring/forms/comparison/qrs_comparison.h"
#include "monitoring/forms/comparison/t_phases.h"
#include "monitoring/forms/comparison/wave_grades.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::qrs_forms {
namespace {

/// The R wave grows and shrinks smoothly across the chest. A lead of V2 to V5 whose R is clearly lower than those on
/// both sides of it says more about its electrode than about the heart.
bool DipsBetweenChestLeads(const QrsDescriptor& descriptor, int lead) {
  if (LeadCount != kMaxLeads || lead < kLeadV2 || lead > kLeadV5) return false;

  const auto is_below = [&](int low, int high) {
    return descriptor.SetA[low][kTopElement] < descriptor.SetA[high][kTopElement] - 15;
  };
  // The dip may be two leads wide.
  const auto rises_towards = [&](int step) {
    const int next = lead + step;
    const int beyond = next + step;
    const bool beyond_is_chest_lead = beyond >= kLeadV1 && beyond <= kLeadV6;
    // With V2 to V5 at 100, 40, 45, 100, V3 isn't below V4 by more than 15, but V3 and V4 are both
    // below V5, so the dip is found from either of them.
    return is_below(lead, next) || (beyond_is_chest_lead && is_below(lead, beyond) && is_below(next, beyond));
  };
  return rises_towards(-1) && rises_towards(1);
}

bool IsComparable(const ComparatorSides& sides, int lead, int code_limit) {
  return sides.reference_codes[lead] > code_limit && sides.candidate_codes[lead] > code_limit &&
         !DipsBetweenChestLeads(sides.reference, lead) && !DipsBetweenChestLeads(sides.candidate, lead);
}

/// In a fast rhythm the T waves run into the next complex. The present rhythm decides, whatever is compared.
bool RhythmLeavesRoomForT() {
  // One short interval of the two is enough to drop the T wave in all leads.
  const auto is_long = [](int rr) { return rr > 0.9 * TrackedQt && rr > Dur300; };
  return is_long(CurrentComplex().RR) && is_long(LatestComplex().RR);
}

// Must run before a lead is compared: a duration grade is written only where both widths are
// known, and otherwise the old value would stay.
void ClearLead(FormMatchRecord& record, int lead) {
  record.LeadSimilarity[lead] = 0;
  record.LeadDifference[lead] = 0;
  record.ComponentShift[lead] = 0;
  record.TComponentShift[lead] = 0;
  record.AmplitudeGrades[lead] = {};
  record.PositionGrades[lead] = {};
}

void RecordPoints(FormMatchRecord& record, int lead, const MatchPoints& points) {
  record.LeadSimilarity[lead] = points.like;
  record.LeadDifference[lead] = points.unlike;
  record.Similarity += points.like;
  record.Difference += points.unlike;
  // Between the bounds a lead has no vote, yet its points count: 130 against 100 is neither above
  // 135 nor below 120. Nor does 10 against 40 vote, as 40 is too small a difference.
  if (points.like > 1.35 * points.unlike) {
    ++record.AlikeLeads;
  } else if (points.like < 1.2 * points.unlike && points.unlike > 50) {
    ++record.DifferentLeads;
  }
}

void GradeTPhases(const ComparatorSides& sides, int lead, FormMatchRecord& record) {
  const LeadElements& reference = sides.reference.SetA[lead];
  const LeadElements& candidate = sides.candidate.SetA[lead];
  const int shift = record.TComponentShift[lead];
  // If the T wave wasn't compared, the shift is still 0 and each phase is graded against its own
  // counterpart.
  for (const int element : {kFirstTElement, kSecondTElement}) {
    record.AmplitudeGrades[lead][element] =
        IsTPhase(element + shift) ? GradeTAmplitude(reference[element], candidate[element + shift])
                                  : GradeUnpairedTPhases(reference[element], candidate[UnpairedCandidatePhase(shift)]);
  }
}

void GradeMainPeakWidths(const ComparatorSides& sides, int lead, FormMatchRecord& record) {
  for (const int element : {kTopElement, kBottomElement}) {
    const bool same_amplitude = record.AmplitudeGrades[lead][element] == 0.0F;
    const float grade = GradeMainPeakDuration(WaveOf(sides.reference, lead, element),
                                              WaveOf(sides.candidate, lead, element), same_amplitude);
    // A result of 0 leaves the grade that CompareQrs may have set.
    if (grade != 0.0F) record.PositionGrades[lead][element] = grade;
  }
}

void CompareLead(const ComparatorSides& sides, const ComparatorOptions& options, int lead, bool with_t_wave,
                 FormMatchRecord& record) {
  MatchPoints points = CompareQrs(sides, options, lead, record);

  if (with_t_wave) {
    const WavePairing t_wave = CompareTWaveComponents(TPhasesOf(sides.reference, lead),
                                                      TPhasesOf(sides.candidate, lead), options.with_durations);
    record.TComponentShift[lead] = t_wave.shift;
    points += t_wave.points;
  }
  RecordPoints(record, lead, points);

  if (options.with_grades) {
    GradeTPhases(sides, lead, record);
    GradeMainPeakWidths(sides, lead, record);
  }
}

bool ShowsLikeness(const FormMatchRecord& record) {
  if (record.AlikeLeads < record.DifferentLeads) return false;
  // A tie of votes asks for more: 500 against 400 passes with a majority (480), but not with a tie
  // (520).
  const double factor = record.AlikeLeads > record.DifferentLeads ? 1.2 : 1.3;
  return record.Similarity > factor * record.Difference;
}

}  // namespace

bool CompareDescriptorSets(const ComparatorSides& sides, const ComparatorOptions& options, FormMatchRecord& record) {
  record.Similarity = 0;
  record.Difference = 0;
  record.AlikeLeads = 0;
  record.DifferentLeads = 0;

  const bool with_t_wave = RhythmLeavesRoomForT();
  int compared_leads = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    ClearLead(record, lead);
    if (!IsComparable(sides, lead, options.code_limit)) continue;
    ++compared_leads;
    CompareLead(sides, options, lead, with_t_wave, record);
  }
  // With too few leads the answer is no, though the record holds their sums.
  return compared_leads > LeadQuorum && ShowsLikeness(record);
}

}  // namespace ecg::qrs_forms
