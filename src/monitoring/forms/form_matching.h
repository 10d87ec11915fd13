#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/forms/form_match_record.h"
#include "monitoring/forms/form_table.h"

namespace ecg {

// Which QRS form a complex has. Complexes and forms (form_table.h) are described alike and compared lead by lead; each
// comparison leaves a FormMatchRecord. form_upkeep.h lets the forms learn from the beats.
//
// comparison/ scores and grades any two descriptions; matching/ chooses what to compare and draws the conclusions.

// ---- Complexes of the window

/// Compares a complex with all forms: sets its FormMatches, MatchStatus, BestForm and BestFurtherForm. Leads with a
/// code up to `code_limit` are left out. With a limit of 0 only a complex that has changed is matched.
void MatchComplexToForms(int complex, int code_limit);

/// Compares a complex with the one before it: sets its SameAsPrevious and EarlyPairFlag.
void MatchComplexToRecentComplexes(int complex);
/// That comparison for complex 2; the one of any other complex sets its scores to 0. CompareWithReferenceComplex fills
/// it, too.
RECORDED(FormMatchRecord) PreviousComplexMatch;

/// Complex 0 has come early and could be the T wave of complex 1: sets its TWaveLikeness.
void MatchBySignal();

/// Sets the MeasureWeights of a complex.
void RateComplexMeasures(int complex);

// ---- ParamRecord (current_beat.h)

/// Its comparison with each form, and the further form that it is most like (0 = none).
RECORDED(Table<FormMatchRecord, kFirstForm, kLastForm>) RecordFormMatches;
RECORDED(SmallInt) BestRecordForm;
/// 1 = it is like ReferenceParamRecord. A result: the passes go by the scores in PreviousComplexMatch.
RECORDED(SmallInt) ReferenceMatchVerdict;

/// Compares it with the further forms in use, and sets BestRecordForm.
void MatchRecordToForms();
/// Compares it with one form.
void CompareRecordWithForm(int form);
/// Compares it with ReferenceParamRecord: sets PreviousComplexMatch and ReferenceMatchVerdict.
void CompareWithReferenceComplex();

// ---- Forms with each other

/// Compares form `other` with `form`, into FormTable[form].MatchRecords[other].
void CompareFormDescriptors(int form, int other, bool with_positions);

/// Compares a further form with the SavedFormDescriptors of form `reference`; a clear match sets its SavedFormLink.
/// Saved descriptions have no lead codes of their own: those of `main_form` stand in.
void MatchFormToSavedForms(int form, int reference, int main_form);

// ---- In how many leads two descriptions differ

/// Leads that are the same on both sides aren't counted.
struct ComparatorLeadCounts {
  int LeadsAlike = 0;
  int LeadsDifferent = 0;
  int LeadsMarkedlyDifferent = 0;
  /// Leads that the form has, but not what is compared with it.
  int LeadsSkipped = 0;

  /// The leads that differ at all, and the same with each of them weighted by its grade, 1 to 3.
  int Total() const { return LeadsAlike + LeadsDifferent + LeadsMarkedlyDifferent; }
  int Weighted() const { return LeadsAlike + 2 * LeadsDifferent + 3 * LeadsMarkedlyDifferent; }
};

enum class DistanceOf { kForm, kComplex };

/// Grades the leads of form or complex number `subject` against a form, from the comparison that was made of the two.
/// Only for form -1, which nobody else compares with further forms, that comparison is made here.
ComparatorLeadCounts FormDistanceFor(DistanceOf kind, int subject, int form);

}  // namespace ecg
