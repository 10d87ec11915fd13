// In how many leads, and how much, a complex or a form differs from a form.

#include <cmath>

#include "monitoring/complex_window.h"
#include "monitoring/forms/form_matching.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

enum class LeadDistance { kSame, kSlight, kDifferent, kMarked };

/// Sums of the sizes of a lead's AmplitudeGrades.
struct Departures {
  float qrs_waves;
  float t_phases;
  float main_peaks;
};

Departures DeparturesOf(const FormMatchRecord& match, int lead) {
  // Adds absolute values over an inclusive range of elements, so that a larger and a smaller wave
  // in the same lead can't cancel each other out.
  const auto sum = [&](int first, int last) {
    float total = 0.0F;
    for (int element = first; element <= last; ++element) total += std::fabs(match.AmplitudeGrades[lead][element]);
    return total;
  };
  return {sum(kQElement, kSecondSElement), sum(kFirstTElement, kSecondTElement), sum(kTopElement, kBottomElement)};
}

/// The main peak of a QRS in one direction, and that in the other one.
struct Dominance {
  int peak;
  int opposite;

  // Multiplying instead of dividing lets `opposite` be 0: a peak of 90 against 0 exceeds any
  // ratio, while 0 against 0 exceeds none.
  bool Exceeds(double ratio) const { return peak > ratio * opposite; }
};

Dominance Upward(const LeadElements& amplitudes) { return {amplitudes[kTopElement], amplitudes[kBottomElement]}; }
Dominance Downward(const LeadElements& amplitudes) { return {amplitudes[kBottomElement], amplitudes[kTopElement]}; }

// A nearly balanced lead has no direction: 120 against 100 fails, as 120 is below 150, and the
// lead is then graded by its departures alone.
bool BothDominate(Dominance first, Dominance second) { return first.Exceeds(1.5) && second.Exceeds(1.5); }

/// The two sides point in opposite directions.
LeadDistance GradeReversal(Dominance first, Dominance second, const Departures& departures, bool may_be_marked) {
  const auto both_above = [&](int amplitude) { return first.peak > amplitude && second.peak > amplitude; };
  // Here both sides must be clearly one-directional, whereas one is enough for the next grade.
  // Peaks of 500 and 450, each against 100, can be marked; 300 and 200, each against 100, give
  // kDifferent through the first one.
  if (may_be_marked && first.Exceeds(4) && second.Exceeds(4) && both_above(100)) return LeadDistance::kMarked;
  if ((first.Exceeds(2.5) || second.Exceeds(2.5)) && both_above(50)) return LeadDistance::kDifferent;

  // Reversals that are small or weakly directed fall back on the grades, but never to kSame. QRS
  // waves of 1.5 with T phases of 1.2 give kDifferent, with T phases of 0.5 only kSlight.
  const bool waves_differ = departures.qrs_waves > 2.0F || (departures.qrs_waves > 1.0F && departures.t_phases > 1.0F);
  return waves_differ ? LeadDistance::kDifferent : LeadDistance::kSlight;
}

/// Less than a strong departure of the QRS waves counts only when two of the three parts show it.
LeadDistance GradeDepartures(const Departures& departures) {
  const auto [qrs_waves, t_phases, main_peaks] = departures;
  const bool differs = qrs_waves >= 2.0F || (qrs_waves > 0.0F && (t_phases > 0.0F || main_peaks > 1.0F)) ||
                       (t_phases > 1.0F && main_peaks > 1.0F);
  if (!differs) return LeadDistance::kSame;

  // A QRS sum of 2 alone gives kSlight; 1 with T phases of 1 and main peaks of 1.5 makes 3.5, so
  // kDifferent. Totals of exactly 3 and 5 stay in the lower grade.
  const float total = qrs_waves + t_phases + main_peaks;
  if (total > 5.0F) return LeadDistance::kMarked;
  return total > 3.0F ? LeadDistance::kDifferent : LeadDistance::kSlight;
}

LeadDistance GradeLead(const LeadElements& subject, const LeadElements& form, const Departures& departures) {
  if (BothDominate(Upward(subject), Downward(form))) {
    return GradeReversal(Upward(subject), Downward(form), departures, true);
  }
  if (BothDominate(Downward(subject), Upward(form))) {
    // In this direction, a reversal can be marked only if the T phases depart as well.
    return GradeReversal(Downward(subject), Upward(form), departures, departures.t_phases > 0.0F);
  }
  return GradeDepartures(departures);
}

ComparatorLeadCounts FormDistance(const QrsDescriptor& subject, const FormRecord& form, const FormMatchRecord& match,
                                  const auto& subject_has_lead) {
  ComparatorLeadCounts counts;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // A lead to which no complex of the form has contributed is left out entirely, not even
    // counted as skipped.
    if (form.LeadComplexCounts[lead] <= 0) continue;
    if (!subject_has_lead(lead)) {
      ++counts.LeadsSkipped;
      continue;
    }
    const LeadDistance distance = GradeLead(subject.SetA[lead], form.SetA[lead], DeparturesOf(match, lead));
    // LeadsAlike takes the slight differences, which weigh 1 in Weighted(); a lead graded kSame
    // raises no counter.
    if (distance == LeadDistance::kSlight) ++counts.LeadsAlike;
    if (distance == LeadDistance::kDifferent) ++counts.LeadsDifferent;
    if (distance == LeadDistance::kMarked) ++counts.LeadsMarkedlyDifferent;
  }
  return counts;
}

}  // namespace

ComparatorLeadCounts FormDistanceFor(DistanceOf kind, int subject, int form) {
  if (kind == DistanceOf::kComplex) {
    const QrsComplex& complex = ComplexWindow[subject];
    // The grades are those that MatchComplexToForms left in the complex, so it has to run first.
    return FormDistance(complex, FormTable[form], complex.FormMatches[form],
                        [&](int lead) { return complex.LeadCodes[lead] >= kGoodLead; });
  }
  // Has to come before the grades are read below, since it fills the very MatchRecords entry that
  // FormDistance gets.
  if (subject == kChangedForm) CompareFormDescriptors(subject, form, true);
  const FormRecord& first = FormTable[subject];
  return FormDistance(first, FormTable[form], first.MatchRecords[form],
                      [&](int lead) { return first.LeadComplexCounts[lead] > 0; });
}

}  // namespace ecg
