/*
 * Rewrites CycleType so that cycles of like shape within a pass end with one type. The prevailing
 * kind of changed conduction is chosen once, at the start, but the cycles are counted anew before
 * each step, because the step before may have retyped some. Changed conduction first gives way to
 * more frequent ventricular cycles, then to more frequent aberrant ones. What is left of the
 * prevailing kind spreads last.
 */
#include "record_analysis/beat_types/ectopic_unification.h"

#include <initializer_list>
#include <vector>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/ectopic_signs.h"
#include "record_analysis/rhythm/rhythm_terms.h"

namespace ecg {
namespace {

using namespace ectopy;

using Types = std::initializer_list<int>;

constexpr Types kChangedConduction = {kRightBundleBranchCycle, kLeftBundleBranchCycle, kPreExcitationCycle,
                                      kUnclearFormCycle};

bool HasType(int pass, int cycle, Types types) { return IsAmong(CycleType[pass][cycle], types); }

int CountCyclesOf(Types types) {
  int count = 0;
  for (const int type : types) count += rhythm::CountCyclesOfType(type);
  return count;
}

/// Of equally frequent kinds the last one.
int PrevailingConduction() {
  // Counts of 2, 2, 0 and 1 in the order of kChangedConduction give the second kind. If all are 0
  // the last kind comes out, which does no harm, as the caller checks the count before each step.
  int prevailing = kRightBundleBranchCycle;
  for (const int type : kChangedConduction) {
    if (CountCyclesOf({type}) >= CountCyclesOf({prevailing})) prevailing = type;
  }
  return prevailing;
}

/// Cycles of changed conduction that look like a cycle of `model_types` get `new_type`; they don't become models.
void ReturnLookalikes(Types model_types, int new_type) {
  for (int pass = 1; pass <= PassCount; ++pass) {
    // The models of the whole pass are collected first, since a lookalike may stand before its
    // model.
    std::vector<ShapeReference> models;
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      if (HasType(pass, cycle, model_types)) models.emplace_back(pass, cycle);
    }
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      if (HasType(pass, cycle, kChangedConduction) && HasShapeOfAny(pass, cycle, models)) {
        CycleType[pass][cycle] = new_type;
      }
    }
  }
}

void SpreadTypeToLookalikes(int pass, int type) {
  FormTemplates templates(pass);
  // The last cycle of the pass is never offered as a template, yet the loop below may still retype
  // it.
  for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] == type && IsClearOfRecordStart(pass, cycle)) templates.Offer(cycle);
  }
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] >= kOtherFormCycle && templates.Match(cycle)) CycleType[pass][cycle] = type;
  }
}

}  // namespace

void UnifyEctopicTypes() {
  const int prevailing = PrevailingConduction();
  const auto is_outnumbered_by = [&](Types types) {
    const int count = CountCyclesOf({prevailing});
    return count > 0 && CountCyclesOf(types) > count;
  };

  // All three types count against the prevailing kind, so 2 + 1 cycles outnumber 2, but cycles
  // with a short PQ don't serve as models.
  if (is_outnumbered_by({kOtherFormCycle, kShortPqCycle, kVentricularEpisodeCycle})) {
    ReturnLookalikes({kOtherFormCycle, kVentricularEpisodeCycle}, kOtherFormCycle);
  }
  if (is_outnumbered_by({kAberrantCycle})) ReturnLookalikes({kAberrantCycle}, kAberrantCycle);
  // A single cycle is too little to spread its type to others.
  if (CountCyclesOf({prevailing}) > 1) {
    for (int pass = 1; pass <= PassCount; ++pass) SpreadTypeToLookalikes(pass, prevailing);
  }
}

}  // namespace ecg
