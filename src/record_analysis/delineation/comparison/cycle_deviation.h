#pragma once

namespace ecg {

/// How far a cycle lies from the representative cycle of its lead: 0 = within range, 1 = it deviates, 2 = markedly,
/// 3 = strongly.
struct DeviationGrades {
  /// As `amplitude`: one of the two cycles has neither R nor S. The other grades are 0 then.
  static constexpr int kNotComparable = -3;

  int amplitude = 0;  ///< R and S together
  int wave = 0;       ///< R or S, whichever deviates more
  int t = 0;          ///< the T wave
  int width = 0;      ///< the QRS; only a wider one counts
};

/// Compares the CycleParameters of a cycle with those of kRepresentativeCycle.
DeviationGrades CompareCycleWithRepresentative(int lead, int cycle);

/// For records of few leads, in which the search for cycles can hardly tell the forms apart: an ordinary cycle of the
/// first pass that deviates in enough leads becomes kOtherFormCycle (which sets EctopyState), the sooner when it comes
/// early. Where single leads deviate strongly, they become kLeadFormDeviates; such a cycle between two beats that leave
/// no room for it is an artefact, unless the record has ventricular beats.
void MarkDeviantCycles();

}  // namespace ecg
