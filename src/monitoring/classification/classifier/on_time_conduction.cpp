// Beats of another form that come on time and like each other are beats of the basic rhythm: their conduction has
// changed.

#include <cstdlib>

#include "monitoring/classification/classifier/class_rules.h"

namespace ecg::classifier {
namespace {

// ---- Is the beat one of a series?

/// A ventricular rhythm is such a series too, but fast, irregular, or of a form that extrasystoles have shown.
bool MayBeVentricularRhythm(const BeatEvidence& beat) {
  const int form = CurrentComplex().BestForm;
  const int form_count = BestFormRecord().ComplexCount;
  const bool fast = CurrentRR() <= Dur450 || (CurrentRR() < Dur500 && EctopicFormMargin > 0 && form_count > 3);
  if (fast) return true;
  if (!HasMatch(kFurtherFormMatch)) return false;

  const bool clear_match =
      EctopicFormMargin > ScaledLimit800 && EctopicFormMargin > beat.other_form_margin + ScaledLimit800;
  const bool has_come_early = form > kMainForm && FormPrematureCount[form] > 0;
  const bool form_of_extrasystoles =
      (form_count > 20 && CurrentRR() < ReferenceRR) || (form_count > 2 && has_come_early);
  const auto is_regular = [](int interval) { return IsBetween(interval, 0.85, 1.15, CurrentRR()); };
  const bool regular = is_regular(PreviousRR()) && is_regular(NextRR()) && is_regular(SecondNextRR());
  return (clear_match && form_of_extrasystoles) || !regular;
}

bool LeadDiffersFrom(const QrsComplex& neighbour, int lead) {
  if (neighbour.LeadCodes[lead] <= kMissingLead) return false;
  const int width = CurrentComplex().SetB[lead][kQrsEndElement];
  const int other_width = neighbour.SetB[lead][kQrsEndElement];
  const auto peak_differs = [&](int element) {
    const int height = CurrentComplex().SetA[lead][element];
    const int other = neighbour.SetA[lead][element];
    return (height > 1.4 * other || height < 0.7142857142857143 * other) && std::abs(height - other) > 40;
  };
  return width > 1.3 * other_width || width < 0.7692307692307692 * other_width || peak_differs(kTopElement) ||
         peak_differs(kBottomElement);
}

/// Number of leads that differ from at least two of the three neighbours. Noise makes every beat differ, so only good
/// leads count.
int CountOutstandingLeads() {
  int count = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!IsGoodLead(lead)) continue;
    int differing = 0;
    for (const int neighbour : {kNewComplex, kLatestComplex, kPreviousComplex}) {
      if (LeadDiffersFrom(ComplexWindow[neighbour], lead)) ++differing;
    }
    if (differing >= 2) ++count;
  }
  return count;
}

// ---- Has the conduction changed?

/// The stronger the change of form, the less the QRS has to have widened. A T wave that an extrasystole cuts short is
/// no such change: at least one QRS has to differ.
bool LeavesNormalConduction(const BeatEvidence& beat) {
  const int widening = QrsExcessOver(kMainForm);
  const bool widened = widening > Dur20 || (widening >= Dur15 && beat.change >= ClassLimit20) ||
                       (widening > 1 && beat.change > ClassLimit36);
  const bool change_shows_in_width = ConductionChangeEstablished != 0 && ChangedFormIsWider();
  return widened || (beat.change >= LeadFactor10 && beat.changed_leads > 0 && !change_shows_in_width);
}

/// Likewise on the way back: the stronger the change of form, the less the QRS has to have narrowed.
bool ReturnsToNormalConduction(const BeatEvidence& beat) {
  const int narrowing = -QrsExcessOver(kChangedForm);
  const bool change_shows_in_width = ChangedFormIsWider() && QrsWidthOfForm(kMainForm) != 0;
  const bool nearly_narrow =
      QrsOfComplex() < Dur150 && narrowing > Dur25 && (!change_shows_in_width || QrsExcessOver(kMainForm) < Dur25);
  const bool narrow_enough = QrsOfComplex() <= Dur125 || nearly_narrow;
  const float change = beat.change_with_narrowing;
  if (!narrow_enough || change <= WeakLeadScoreLimit) return false;

  const bool narrower_and_changed = narrowing >= Dur15 && (HasMatch(kOtherMainFormMatch) || change > ClassLimit16);
  const bool changed_in_form_only = narrowing >= 2 && change > ClassLimit24 && !change_shows_in_width;
  return narrowing > Dur20 || narrower_and_changed || changed_in_form_only;
}

bool HasWidthOfNormalConduction() {
  return QrsExcessOver(kChangedForm) <= -Dur25 && (QrsExcessOver(kMainForm) <= Dur25 || QrsWidthOfForm(kMainForm) <= 0);
}

}  // namespace

bool AgreesWithNeighbours(const BeatEvidence& beat) {
  if (MayBeVentricularRhythm(beat)) return false;
  const bool all_alike = IsLikePrevious(kNewComplex) && IsLikePrevious(kLatestComplex) && IsLikePrevious();
  return all_alike || CountOutstandingLeads() <= LeadQuorumMin;
}

void JudgeConductionOfOnTimeBeat(const BeatEvidence& beat) {
  if (CurrentForm == kMainForm) {
    if (LeavesNormalConduction(beat)) {
      SetClass(kConductionBeat);
    } else {
      EctopyMarks[CurrentBeat] = kConductionSignsMark;
    }
  } else if (ReturnsToNormalConduction(beat)) {
    SetClass(kConductionBeat);
    EctopyMarks[CurrentBeat] = kNormalConduction;
  } else if (HasWidthOfNormalConduction()) {
    EctopyMarks[CurrentBeat] = kConductionSignsMark;
  } else {
    SetClass(kNormalBeat);
  }
}

}  // namespace ecg::classifier
