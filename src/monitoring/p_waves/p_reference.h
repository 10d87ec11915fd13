#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/beat_numbers.h"
#include "recording/lead_list.h"
#include "recording/start_references.h"

namespace ecg {

// What a P wave looks like: up to three kinds, each known by its PQ and by its shape in every lead. They tell whether a
// beat begins in the sinus node, elsewhere in the atria or without any P wave.

// The P types. CurrentPType (start_references.h) is that of the present rhythm.
inline constexpr int kSinusP = 1;      ///< upright
inline constexpr int kLowAtrialP = 2;  ///< inverted
inline constexpr int kOtherAtrialP = 3;

/// One P type. Leads are positions in LeadList, amplitudes are in signal units, intervals and durations in samples.
struct PReference {
  /// 0 = the type isn't known yet.
  SmallInt RefPQ;
  SmallInt RefPDuration;
  /// 1 = the lead's values are known.
  Table<SmallInt, 1, kMaxLeads> RefLeadValid;
  /// Height of the positive phase, depth of the negative phase, and both together.
  Table<SmallInt, 1, kMaxLeads> RefPositive;
  Table<SmallInt, 1, kMaxLeads> RefNegative;
  Table<SmallInt, 1, kMaxLeads> RefSwing;
  /// The unrounded means behind the first two.
  Table<Single, 1, kMaxLeads> RefPositiveMean;
  Table<Single, 1, kMaxLeads> RefNegativeMean;
  /// The first two summed over the known leads.
  SmallInt RefPositiveSum;
  SmallInt RefNegativeSum;
  /// How far the phases have moved in the type's own direction, and the middle between that and the saved copy: up to
  /// there the type may follow the beats towards another one.
  Table<SmallInt, 1, kMaxLeads> RefPositiveExtreme;
  Table<SmallInt, 1, kMaxLeads> RefNegativeExtreme;
  Table<SmallInt, 1, kMaxLeads> RefPositiveMid;
  Table<SmallInt, 1, kMaxLeads> RefNegativeMid;
  /// Duration of the P wave in the lead.
  Table<SmallInt, 1, kMaxLeads> RefLeadPDuration;
  /// How regularly the P wave has two humps, 0..10.
  Table<SmallInt, 1, kMaxLeads> RefNotchVotes;
};

using PReferences = Table<PReference, 1, 3>;

/// The types as the beats show them now.
RECORDED(PReferences) PReferenceTable;
/// The types as they were at the start of the monitoring. Later only a supposed sinus P that has turned out to be of
/// the third type is saved again; the types learnt from the beats are not.
RECORDED(PReferences) PReferenceCopy;

/// Number of types that were learnt. With 3 no further one is.
RECORDED(StartsAt<SmallInt, 1>) LearnedPTypeCount;
/// The type that is to be saved in PReferenceCopy at the next change of type, when PendingCopyFlag is 1.
RECORDED(StartsAt<SmallInt, 1>) PendingCopyType;
RECORDED(Byte) PendingCopyFlag;
/// 1 = types have changed places and may not do so again. Only set when a recording is processed as a whole (OnlineMode
/// 0).
RECORDED(SmallInt) PTypeSwitchLock;
/// Number of beats that follow a regular train of atrial waves.
RECORDED(Integer) AtrialTrainBeatCount;
/// Tells whether these are more than 6 % of the counted beats, as in a patient who flutters or fibrillates.
inline bool AtrialTrainShareIsHigh() {
  return BeatCount > 0 && static_cast<double>(AtrialTrainBeatCount) / BeatCount > 0.06;
}

/// Tells whether the recording has shown so much flutter or fibrillation that more of it is to be expected.
inline bool AtrialTrainsAreFrequent() { return AtrialTrainBeatCount > 1'000 || AtrialTrainShareIsHigh(); }

inline bool IsKnownPType(int type) { return PReferenceTable[type].RefPQ > 0; }

/// The P type of the present rhythm.
inline PReference& CurrentPReference() { return PReferenceTable[CurrentPType]; }

/// Tells whether the lead's P wave of the present type has two humps in most beats.
inline bool IsUsuallyNotched(int lead) { return CurrentPReference().RefNotchVotes[lead] >= 5; }

/// Lets the current P type follow the P wave that AnalyzeComplexPWaves found in the beat under analysis.
void UpdatePReference();

}  // namespace ecg
