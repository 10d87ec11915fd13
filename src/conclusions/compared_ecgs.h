#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "conclusions/conclusion_state.h"

namespace ecg {

// What the comparison with a previous ECG of the patient needs, beside PreviousEcgResult. Nothing chooses ECGs to
// compare: EcgSelector stays 0, and so does everything about the previous ECG.

struct EcgChoice {
  static constexpr int kSingle = 0;
  static constexpr int kFirstOfPair = 1;
  static constexpr int kSecondOfPair = 2;  ///< it is compared with the first
};
/// Which ECG is under analysis.
RECORDED(SmallInt) EcgSelector;

/// What remains of a conclusion for a later comparison.
struct ConclusionCopy {
  Table<Byte, 1, kMaxStatements> Statuses;
  GroupMarkTable GroupMarks;
  PhraseMarkTable PhraseMarks;
};
/// Of the ECG under analysis, before the comparison changes anything.
RECORDED(ConclusionCopy) ConclusionCodeRecord;
RECORDED(ConclusionCopy) PreviousConclusionCodeRecord;

/// Leads by number; 13 is aVF in a lead set that counts it apart.
inline constexpr int kLeadSlots = 13;
inline constexpr int kLeadSetWithAvfApart = 6;
/// The lead set of the ECG under analysis; always 0.
RECORDED(SmallInt) LeadSetCode;

RECORDED(Byte) PreviousLeadCount;
/// 1 = the previous ECG has the lead.
RECORDED(Table<Byte, 1, kLeadSlots>) PreviousLeadsPresent;
RECORDED(Integer) PreviousEcgNumber;
/// Days since 30 December 1899.
RECORDED(Double) PreviousEcgDate;

/// 1 = the statement was explained with that lead: [statement][lead].
RECORDED(Table<Byte, 1, kMaxStatements, 1, kLeadSlots>) FirstEcgStatementLeads;
RECORDED(Table<Byte, 1, kMaxStatements, 1, kLeadSlots>) SecondEcgStatementLeads;

/// 1 = the ECG under analysis has a finding in the region, as far as the leads of both ECGs show it. Statement 74 is
/// only made for such regions.
RECORDED(Table<Byte, 1, kHeartRegions>) CurrentRegions;

/// Urgency of the changes, 0..7.
RECORDED(Byte) DynamicsUrgency;

}  // namespace ecg
