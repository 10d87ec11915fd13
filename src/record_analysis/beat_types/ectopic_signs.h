#pragma once

#include <vector>

#include "record_analysis/beat_types/cycle_shape.h"
#include "record_analysis/cycle_tables.h"

// Signs in timing and form that several steps of the sorting of the beats look for.

namespace ecg::ectopy {

// ---- Timing

inline int IntervalBefore(int pass, int cycle) { return RRInterval[pass][cycle - 1]; }
inline int IntervalAfter(int pass, int cycle) { return RRInterval[pass][cycle]; }

/// Whether the cycle ends a pause, as an escape beat does.
bool ComesLate(int pass, int cycle);
/// The value of EscapeBeats for such a cycle.
int EscapeCodeOf(int pass, int cycle);

/// Whether the cycle can stand for its form: a first cycle may be cut by the start of the record.
bool IsClearOfRecordStart(int pass, int cycle);

// ---- Form

/// Number of leads in which the cycle begins with a delta wave.
int CountDeltaWaves(int pass, int cycle);

/// Whether the lead shows the cycle with a split or broad R and no deep S behind it: the ventricle under the lead is
/// excited late.
bool HasLateR(int lead, int cycle);

/// Up to two cycles of a pass that stand for one form. Both are given the mean of their ST-T levels.
class FormTemplates {
 public:
  explicit FormTemplates(int pass) : pass_(pass) {}

  /// Cycles beyond the second one are ignored.
  void Offer(int cycle);
  /// Whether the cycle has the shape of either.
  bool Match(int cycle) const;

 private:
  int pass_;
  std::vector<ShapeReference> templates_;
};

/// Whether the cycle has the shape of any of these cycles.
bool HasShapeOfAny(int pass, int cycle, const std::vector<ShapeReference>& references);

}  // namespace ecg::ectopy
