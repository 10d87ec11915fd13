#pragma once

#include "base/table.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/beat_findings.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/lead_limits.h"

namespace ecg::atrial {

// The steps of ConcludePWave in their order. The P waves of the leads are stored with the beat, summed up and compared
// with the known types. A beat without atrial activity ends there. Otherwise three beats in a row may teach a new type
// or bring back a known one, the beat gets its type, and it is noted whether its P wave repeats those before it.
//
// The types lie on one scale, as the origin of the beat moves down the atria: the sinus P wave is the most upright one,
// the low atrial one the most inverted, and the other type lies between them.

/// The beat's P wave against one type, summed over the leads that are quiet enough.
struct TypeComparison {
  /// By how much it is more positive, and more negative, than the type.
  int TypeShiftPositive = 0;
  int TypeShiftNegative = 0;
  /// What speaks for and against the type, each lead weighted by how well it tells the types apart.
  int TypeMatchSum = 0;
  int TypeMismatchSum = 0;

  int Margin() const { return TypeMatchSum - TypeMismatchSum; }
  /// Above 0 when the P wave is more upright than the type, below 0 when it is more inverted.
  int Shift() const { return TypeShiftPositive - TypeShiftNegative; }
};

/// The beat's P wave over all leads that have one.
struct BeatPShape {
  /// The positive and the negative phases, and the number of leads in which the negative one prevails.
  int PosSum = 0;
  int NegSum = 0;
  int NegativeLeadCount = 0;
  Table<TypeComparison, kSinusP, kOtherAtrialP> Against{};

  /// One direction clearly prevails, and its sum exceeds `least`.
  bool IsUpright(int least) const { return PosSum > least && PosSum > 1.5 * NegSum; }
  bool IsInverted(int least) const { return NegSum > least && NegSum > 1.5 * PosSum; }
};

inline bool EnoughLeadsShowP(const BeatFindings& findings) {
  return CurrentComplex().ComplexPLeadCount > LeadQuorum && findings.PLeadWeight > PWaveFactor;
}

/// Tells whether the leads that were compared with the types outweigh those that were left out.
inline bool MostLeadsWereCompared(const QrsComplex& complex) {
  return complex.ComplexPExcludedWeight < 0.5 * LeadCount;
}

/// Fills the beat's tables of the leads and ComplexPLeadCount. From here on the phases of a lead without a P wave are
/// -1, and all values are cut to the range of these tables.
BeatPShape StoreLeadPWaves();

/// Fills shape.Against; sets LeadPRefMatch, ComplexPExcludedWeight and ComplexPShift.
void CompareWithPTypes(const BeatFindings& findings, BeatPShape& shape);

/// The beat's BeatPMatch: the type that its P wave is like, known or not; 0 = undecided.
int MatchingPType(const BeatFindings& findings, const BeatPShape& shape);

/// Tells whether the leads should have shown a P wave of the current type, and show none.
bool PWaveIsAbsent();

/// Learns a new type or returns to a known one, when the beat and the two before it agree on that. A change of
/// CurrentPType is noted in PTypeChangeCodes and gives all three beats the new type.
void FollowAtrialRhythm(const BeatFindings& findings, const BeatPShape& shape);

/// Sets the beat's BeatPRecurrence, if the leads allow a verdict.
void JudgePRecurrence(const BeatFindings& findings, const BeatPShape& shape);

}  // namespace ecg::atrial
