#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"
#include "recording/lead_list.h"

namespace ecg {

// When the pacemaker of the heart wanders through the atria, the P waves change from beat to beat. AnalyzeMigration
// compares the P wave of every cycle with the characteristic one and grades the changes. The search for migration
// episodes, the rhythm analysis and the sorting of the beats build on the grades.

/// How the P wave of a cycle differs in a lead.
struct PChange {
  enum : int {
    kUnusable = -1,  ///< the signal or a T wave nearby may have changed it
    kNone = 0,       ///< also: not examined
    kSmaller = 1,    ///< or higher in one phase and lower in the other
    kSmall = 2,      ///< hardly any P wave is left
    kTaller = 3,
    kNegative = 4,
    kPq = 5,  ///< it comes earlier or later, or PQ or duration couldn't be measured
  };
  /// Whether a mark says that the heights of the P wave have changed.
  static constexpr bool IsOfHeight(int mark) { return mark >= kSmaller && mark <= kNegative; }
};
/// PChangeMarks[lead][cycle]. AnalyzeRhythm compares the P waves in its own way and replaces the marks where it does.
RECORDED(Table<Integer, 1, kMaxLeads, 1, kMaxCycles>) PChangeMarks;

/// P waves of the cycle, summed over the leads in the unit of EcgResult: by how much their heights differ, and the
/// height of those that don't.
RECORDED(Table<Single, 1, kMaxPasses, 1, kMaxCycles>) wes_m;
RECORDED(Table<Single, 1, kMaxPasses, 1, kMaxCycles>) wes_a;
/// What that says about the cycle: 1 to 3 = its beat comes from another place, 3 being the surest; 0 = it doesn't, -1 =
/// a weak sign or an escape beat.
RECORDED(Table<SmallInt, 1, kMaxPasses, 1, kMaxCycles>) Mig10;

/// Number of leads whose P wave is stable, which speaks against a migration, and how many of them have a tall one.
RECORDED(Byte) Amig;
RECORDED(Byte) Amig2;

/// Sets all of the above and IzmPq. SummarizePP comes first, and PAmplitudeSum is known.
void AnalyzeMigration();

}  // namespace ecg
