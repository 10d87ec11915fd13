#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/forms/form_table.h"

namespace ecg {

// How the forms of form_table.h learn from the beats. Leads are positions in LeadList.
//
// A main form follows its ordinary beats, slowly and only in leads that can be trusted. Further forms are opened for
// extrasystoles as they come, and merged when there is no room for another one. The sources are in upkeep/.

// ---- Main forms

enum class FormUpdate { kOrdinary, kConductionChange };

/// Moves the means of a form towards the beat under analysis, and TrackedQt towards its QT. Also sets the beat's TEnd,
/// BeatQtSpread and BeatRepolarizationChange.
void UpdateFormStatistics(int form, FormUpdate occasion);

/// Makes a form the mean of complexes `first` to `last` of the window.
void AverageComplexesIntoForm(int first, int last, int form);

/// Renews SavedFormDescriptors[main_form][form], the description halfway between the two.
void CompareFormAmplitudes(int main_form, int form);

// ---- Further forms

/// Gives a ventricular or aberrant beat, whose complex is still in the window, to the form that it is like, or opens a
/// form for it; when all are in use, two are merged. Sets its BeatForm and may change its class.
void UpdateFormTemplates(int beat, int complex);

/// The two further forms that are most alike, the lower number first (0 = none), and how different they are by their
/// scores (10000 = none) and by their leads (100 = none).
RECORDED(SmallInt) ClosestPairFirst;
RECORDED(SmallInt) ClosestPairSecond;
RECORDED(Integer) ClosestPairScore;
RECORDED(SmallInt) ClosestPairLeadScore;

/// Sets these four.
void FindClosestFormPair();

enum class FormMerge { kClosestPair, kOnlyCloseGaps };

/// The new number of each further form; 0 = it was empty.
using FormRenumbering = Table<int, 1, kLastForm>;

/// Merges the closest pair if asked to, moves the further forms together, and gives beats 1..last_beat the new numbers.
FormRenumbering MergeForms(int last_beat, FormMerge what);

// ---- The means and histograms of single elements

/// Moves them to another element of the lead; the first one becomes empty.
void MoveFormPointStats(int form, int lead, int from_element, int to_element);
/// Moves them to another form; the element of `source` becomes empty.
void CopyFormPointStats(int source, int target, int lead, int element);
/// Adds one lead of a further form to another further form, each weighted by its number of complexes.
void MergeFormStatistics(int source, int target, int lead);

}  // namespace ecg
