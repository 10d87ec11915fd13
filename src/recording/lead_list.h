#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// Leads have fixed numbers: 1 to 6 are I, II, III, aVR, aVL and aVF, 7 to 12 are V1 to V6. Tables of the analysis of
// the ECG at rest are indexed by lead number, those of the monitoring by the lead's position in LeadList.

inline constexpr int kMaxLeads = 12;
inline constexpr int kLeadI = 1;
inline constexpr int kLeadII = 2;
inline constexpr int kLeadIII = 3;
inline constexpr int kLeadAvr = 4;
inline constexpr int kLeadAvl = 5;
inline constexpr int kLeadAvf = 6;
inline constexpr int kLeadV1 = 7;
inline constexpr int kLeadV2 = 8;
inline constexpr int kLeadV3 = 9;
inline constexpr int kLeadV4 = 10;
inline constexpr int kLeadV5 = 11;
inline constexpr int kLeadV6 = 12;

/// The leads (by number) that face the right ventricle, and the left one.
inline bool IsRightLead(int lead) { return lead == kLeadV1 || lead == kLeadV2; }
inline bool IsLeftLead(int lead) { return lead == kLeadI || lead == kLeadAvl || lead == kLeadV5 || lead == kLeadV6; }

/// Names of the leads of a three-lead recorder.
inline constexpr Table<const char*, 1, 3> ThreeLeadNames{" V2", " V5", "aVF"};

/// Number of leads that the recorder delivers, 1..12, unusable ones included.
RECORDED(Byte) RecordedLeadCount;
/// Number of leads under analysis: the used entries of LeadList.
RECORDED(SmallInt) LeadCount;
/// Number of leads of a short record over all passes of its analysis.
RECORDED(Byte) RecordLeadCount;
/// Lead numbers in the order of the analysis; 0 = empty. Entries beyond LeadCount keep old numbers: never search the
/// whole list.
RECORDED(Table<SmallInt, 1, kMaxLeads>) LeadList;
/// LeadList before unusable leads were taken out.
RECORDED(Table<SmallInt, 1, kMaxLeads>) LeadListCopy;
/// For each position of LeadList its position before unusable leads were taken out.
RECORDED(Table<Byte, 1, kMaxLeads>) LeadIndexMap;
/// Number of leads that the file of the ECG at rest holds; see StoredLeadsOf.
RECORDED(SmallInt) StoredLeadCount;

/// Sum of `value(position)` over the positions of the leads under analysis.
auto SumOverLeads(const auto& value) {
  decltype(+value(1)) sum = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) sum += value(lead);
  return sum;
}

/// Number of these leads for which `holds(position)` is true.
int CountLeadsWhere(const auto& holds) {
  return SumOverLeads([&](int lead) { return holds(lead) ? 1 : 0; });
}

/// How many leads of a recording of `lead_count` leads (1..12) are stored as its ECG at rest. Of 6 or more leads these
/// are I, II and the chest leads: the other limb leads follow from I and II. 2 leads get a third one without signal.
int StoredLeadsOf(int lead_count);

/// Sets the numbers of leads, and LeadList to the leads that a recorder of so many leads (1..12) has. With 7 to 11
/// leads the description of the recording has listed them already.
void ListRecordedLeads(int lead_count);

/// Takes the leads that are marked as unusable (BadLeadFlags) out of LeadList, which holds all RecordedLeadCount leads
/// of the recorder before.
void ExcludeBadLeads();

/// The position in LeadList, and so the row of the tables that go by it, of a lead of the recorder (1, 2, ... in the
/// order of its frames); 0 = the lead is unusable or doesn't exist.
int RowOfLead(int lead);

}  // namespace ecg
