#pragma once

#include <string>

#include "conclusions/conclusion_state.h"
#include "conclusions/report_lines.h"
#include "conclusions/rule_elements.h"
#include "recording/record_signal.h"
#include "recording/text_tables.h"

namespace ecg::rule_listing {

// What the explanations of rules and of conditions are both made of.

/// Entries of RuleTextFragments.
enum Fragment : int {
  kOfListed = 1,
  kButListed = 2,
  kOppositeToThis = 3,
  kDurationOf = 4,
  kLowerThan = 5,
  kMillimetres = 6,
  kYears = 7,
  kDegrees = 8,
  kSeconds = 9,
  kInPreviousEcg = 10,
  kBy = 11,
  kOfFirstEcg = 12,
  kOfSecondEcg = 13,
  kIn = 14,
  kEcg = 15,
  kInAnyRegion = 16,
  kWith = 17,
  kOr = 18,
  kAnd = 19,
  kBlank = 20,
  kStrong = 21,
  kWeak = 22,
  kNot = 23,
  kLeads = 36,
  kInLeads = 37,
  kParameterLabel = 39,
  kParameterPairLabel = 40,
  kLeadPairLabel = 41,
  kRuleLabel = 42,
  kCommentLabel = 44,
  kReplacementLabel = 45,
  kWrongNumber = 46,
  kStatementLabel = 47,
  kSubRuleLabel = 48,
  kAtLeastOpening = 49,
  kAtLeastClosing = 50,
};
inline std::string Words(Fragment fragment) { return TextOf(RuleTextFragments, fragment); }

/// Whether the rules are listed in full, whatever holds. Otherwise what holds is explained, once.
inline bool IsFullListing() { return RuleListingOff == 0; }

/// Whether an element is marked and so not yet explained. It loses its mark.
inline bool TakeMark(Byte& mark) {
  const bool was_marked = mark != 0;
  mark = 0;
  return was_marked;
}

inline std::string NameOfLead(int lead) { return BufferToString(RecordLeadNames[lead]); }

inline void WriteUseMark(int use_mark) {
  if (use_mark == 1) ReportLine(" ИСПОЛЬЗУЕТСЯ В ПРОГРАММЕ ! ");
}

/// Ends the heading of an element in a full listing. Stars point out a pass or a required count that can't be right.
inline void WriteHeadingRemarks(int pass_or_count, int use_mark) {
  if (pass_or_count < 1 || pass_or_count > 15) ReportText(" ******");
  WriteUseMark(use_mark);
}

}  // namespace ecg::rule_listing
