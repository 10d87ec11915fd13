/*
 * Writes the lead part of a condition or rule into the report. The mode of the scope decides the
 * wording and whether the leads come from FoundLeads or from the list in the scope. Both ways end
 * in one helper that prints a lead and, for a pair of ECGs, also marks it for the statement, so
 * writing text here changes the lead tables too.
 */
#include "conclusions/texts/statement_leads.h"

#include <string>

#include "conclusions/compared_ecgs.h"
#include "conclusions/evaluation/lead_lists.h"
#include "conclusions/rule_stack.h"
#include "conclusions/texts/listing_words.h"

namespace ecg {
namespace {

using namespace rule_listing;

/// Leads that a wording names as exceptions don't show the finding.
void WriteLead(int statement, int lead, bool shows_finding) {
  ReportText(NameOfLead(lead) + " ");
  if (!shows_finding) return;
  if (EcgSelector == EcgChoice::kFirstOfPair) FirstEcgStatementLeads[statement][lead] = 1;
  if (EcgSelector == EcgChoice::kSecondOfPair) SecondEcgStatementLeads[statement][lead] = 1;
}

bool CountsLeads(int mode) {
  return mode == LeadMode::kSome || mode == LeadMode::kSomeListed || mode == LeadMode::kSomeButListed ||
         mode == LeadMode::kSomeReciprocal;
}

void WriteFoundLeads(int statement, int mode) {
  ReportText(Words(kInLeads));
  for (const int lead : FoundLeads) {
    // Zero entries are empty places, not leads, and are passed over.
    if (lead != 0) WriteLead(statement, lead, mode != LeadMode::kSomeButListed);
  }
}

void WriteListedLeads(int statement, const LeadScope& scope) {
  const int mode = scope.LeadMode;
  ReportText(' ' + TextOf(LeadScopeTexts, mode));
  if (CountsLeads(mode)) ReportText(IntToPaddedStr(scope.LeadCount, 0));
  if (mode == LeadMode::kSomeListed) ReportText(Words(kOfListed));
  if (mode == LeadMode::kSomeButListed) ReportText(Words(kButListed));
  if (mode == LeadMode::kSomeReciprocal) ReportText(Words(kOppositeToThis));
  ReportText(Words(kLeads));
  for (const int lead : scope.ListedLeads) {
    // A rule can list leads that this record lacks; they are neither printed nor marked.
    if (RecordHasLead(lead)) WriteLead(statement, lead, mode != LeadMode::kAllButListed);
  }
}

}  // namespace

void WriteStatementLeads(int statement, int kind, int use_mark, const LeadScope& scope) {
  const int mode = scope.LeadMode;
  if (mode == LeadMode::kRecord) return;
  if (IsFullListing()) {
    if (kind != ConditionKind::kRule && (use_mark > 0 || mode > LeadMode::kFirst)) {
      // Depth 0 gives 8 blanks, depth 1 gives 16 and depth 2 gives 20.
      const int indentation = 8 + (STEK.depth > 0 ? 4 * (STEK.depth + 1) : 0);
      ReportText(std::string(static_cast<std::size_t>(indentation), ' '));
    }
    // The full listing shows the scope's own leads even for modes that count leads, where the
    // short form shows the found ones.
    WriteListedLeads(statement, scope);
  } else if (CountsLeads(mode)) {
    WriteFoundLeads(statement, mode);
  } else if (mode != LeadMode::kLeadOfRule) {
    WriteListedLeads(statement, scope);
  }
}

}  // namespace ecg
