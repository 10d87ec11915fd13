#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// What kind of beat the one under analysis (complex 2) is. Its timing is graded first (reference_rr.h). A lasting
// change of the QRS switches the main form (conduction_change.h); otherwise the classifier weighs timing, form and
// noise. Then the interval before the beat may make it a pause (pauses.h), and extrasystoles are searched for patterns
// (ectopy_patterns.h). What is left behind are BeatClasses, BeatSubtype and EctopyMarks.

/// Gives the beat its class, and may correct those of the beats before it. Where no rule decides, the class stays.
void ClassifyComplex();

/// The margin against a form that there is no comparison with. Real margins can be lower.
inline constexpr int kNoMargin = -1'000;

/// Margins of the beat that was classified last against the present main form, and against its best further form.
RECORDED(Integer) CurrentFormMargin;
RECORDED(Integer) EctopicFormMargin;

// ---- How the leads differ from a form

// Entries of LeadFeatureCounts.
inline constexpr int kChangedLeads = 0;
inline constexpr int kSimilarLeads = 1;
inline constexpr int kDisturbedLeads = 2;  ///< unusable, but not in both beats around it, unless no other lead is left
inline constexpr int kLeftOutLeads = 3;    ///< with a very wide QRS or much activity between the beats
inline constexpr int kWiderLeads = 4;
inline constexpr int kCleanChangedLeads = 5;  ///< changed, and hardly disturbed
inline constexpr int kDisturbedLookingLeads = 6;
inline constexpr int kQuietGoodLeads = 7;
inline constexpr int kNarrowerLeads = 8;

/// Numbers of leads of the beat that was classified last.
RECORDED(Table<SmallInt, 0, 8>) LeadFeatureCounts;
/// How much its leads have changed, summed over them: by the down score of each, and by the up score where that holds.
RECORDED(Single) LeadChangeScoreSum;
RECORDED(Single) LeadChangeScoreSumAdj;

/// Adds the leads of the beat to these counts and sums, which the caller has cleared. Reads the two margins above.
void ComputeFormFeatures(int form);

/// Tells whether the baseline of a lead (position in LeadList) around the beat is steeper or more changeable than
/// `limit` allows.
bool LeadBaselineUnsteady(int lead, float limit);

}  // namespace ecg
