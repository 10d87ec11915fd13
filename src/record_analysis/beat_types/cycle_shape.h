#pragma once

#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// Whether a cycle looks like the others. Beats from one place in the heart have the same QRS and T in every lead, so
// the sorting of the beats joins the cycles that look alike and keeps those apart that don't.

/// Largest deflection of ST segment and T wave from the baseline in signal units, with its sign; from peak to peak when
/// there are two phases. 0 = the lead doesn't show the cycle; a measured level is never 0.
int MeasureStTLevel(int pass, int lead, int cycle);

/// In every lead that can be compared, R, S, the width of R and the ST-T level each differ by a grade of 0 to 3. All
/// members are 0 when no lead can be compared.
struct ShapeDifference {
  int score = 0;          ///< sum of all grades
  int changed_leads = 0;  ///< leads with a grade above 1, or with more than 2 in all
  int similar_leads = 0;  ///< leads with less than 2 in all
};

/// A cycle that others of its pass are compared with.
struct ShapeReference {
  ShapeReference(int pass, int reference_cycle);

  int cycle;
  /// MeasureStTLevel by lead number; leads with 0 are not compared.
  Table<int, 1, kMaxLeads> st_t_levels{};
};

/// Compares a cycle with the averaged cycles, as EcgResult has them.
ShapeDifference CompareCycleShape(int pass, int cycle);
/// Compares a cycle with another one. The width of R is left out.
ShapeDifference CompareCycleShape(int pass, int cycle, const ShapeReference& reference);

/// Whether the difference is so small that two ectopic cycles are of one form.
bool IsSameShape(const ShapeDifference& difference);

}  // namespace ecg
