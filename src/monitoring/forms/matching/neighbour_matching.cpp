// A complex against the one before it. Fast runs of complexes that are alike are a tachycardia or a flutter, though no
// form knows them, and must not be taken for noise or T waves.

#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/forms/comparison/comparator.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_terms.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

using namespace qrs_forms;

bool MatchesMainForm(const QrsComplex& complex) {
  return complex.MatchStatus == kCurrentFormMatch || complex.MatchStatus == kOtherMainFormMatch;
}

bool IsForeignToMainForms(const QrsComplex& complex) {
  return complex.MatchStatus == kNoFormMatch || complex.MatchStatus == kFurtherFormMatch ||
         complex.MatchStatus == kFurtherOverMainMatch;
}

/// A lead that is alive but doesn't show the complex takes part.
CodesOfLeads CodesWithLiveLeads(const QrsComplex& complex) {
  CodesOfLeads codes = complex.LeadCodes;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (codes[lead] == kMissingLead && complex.SlotSelectionFlags[lead] == 0) codes[lead] = kGoodLead;
  }
  return codes;
}

bool CompareNeighbours(const QrsComplex& newer, QrsComplex& older, FormMatchRecord& match) {
  const CodesOfLeads newer_codes = CodesWithLiveLeads(newer);
  const CodesOfLeads older_codes = CodesWithLiveLeads(older);
  const bool both_wide = newer.Measures[kQrsMeasure] > Dur90 && older.Measures[kQrsMeasure] > Dur90;
  return CompareDescriptorSets({older, older_codes, newer, newer_codes}, {.width_lenient = both_wide}, match);
}

/// Tells whether the complex follows a like one at the rate of a tachycardia, and neither is an ordinary beat.
bool IsFastRepetition(int complex) {
  const QrsComplex& newer = ComplexWindow[complex];
  const QrsComplex& older = ComplexWindow[complex + 1];
  const bool is_fast = newer.RR > Dur175 && newer.RR < ShortRRLimit && newer.RR < CurrentQt + 2 * Dur50;
  if (newer.SameAsPrevious != 1 || !is_fast || !IsForeignToMainForms(newer) || !IsForeignToMainForms(older))
    return false;

  const bool continues_main_form = older.EarlyPairFlag == 0 && older.SameAsPrevious == 1 &&
                                   ComplexWindow[complex + 2].MatchStatus == kCurrentFormMatch;
  return !continues_main_form;
}

/// Ventricular complexes have large T waves; the faster they come, the less is asked.
bool HasLargeTWaves(const QrsComplex& complex) {
  int sum = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] <= kNoisyLead) continue;
    sum += std::abs(complex.SetA[lead][kFirstTElement]) + std::abs(complex.SetA[lead][kSecondTElement]);
  }
  return sum > RecentMatchLimit450 || (sum > RecentMatchLimit230 && complex.RR < ShortRRLimit - Dur50);
}

/// The swings of a flutter are never quite the same: it is enough that they aren't utterly different.
bool AreRoughlyAlike(const FormMatchRecord& match) {
  const int opposed_leads = CountLeadsWhere([&](int lead) {
    const int like = match.LeadSimilarity[lead];
    const int unlike = match.LeadDifference[lead];
    return unlike - like > MatchLimit145 && unlike > 5 * like;
  });
  return opposed_leads < RescanQuorum &&
         (match.Margin() > -MatchScoreMargin || 2 * match.Similarity > match.Difference);
}

bool DifferInManyLeads(const FormMatchRecord& match) {
  const bool little_in_all = match.Difference <= MatchScoreMargin && 3 * match.Difference <= match.Similarity;
  return match.DifferentLeads >= LeadQuorum && !little_in_all;
}

}  // namespace

void MatchComplexToRecentComplexes(int complex) {
  QrsComplex& newer = ComplexWindow[complex];
  QrsComplex& older = ComplexWindow[complex + 1];
  if (MatchesMainForm(newer)) newer.EarlyPairFlag = 0;
  if (MatchesMainForm(older)) older.EarlyPairFlag = 0;
  newer.SameAsPrevious = 0;
  PreviousComplexMatch.Similarity = 0;
  PreviousComplexMatch.Difference = 0;

  const bool is_swing = CountLeadsWhere([&](int lead) { return newer.LeadCodes[lead] == kSwingLead; }) > 0;
  if (is_swing) {
    SwingSlotMode = 1;
  } else if (LacksManyLeads(newer.LeadCodes) || LacksManyLeads(older.LeadCodes)) {
    return;
  }

  FormMatchRecord scratch;
  FormMatchRecord& match = complex == kCurrentComplex ? PreviousComplexMatch : scratch;
  newer.SameAsPrevious = CompareNeighbours(newer, older, match) ? 1 : 0;

  const bool repeats_fast = IsFastRepetition(complex);
  if (repeats_fast && HasLargeTWaves(newer)) {
    newer.EarlyPairFlag = 1;
    older.EarlyPairFlag = 1;
  }
  if (is_swing && (repeats_fast || older.EarlyPairFlag != 0 || AreRoughlyAlike(match))) newer.EarlyPairFlag = 1;
  if (newer.EarlyPairFlag == 0 && DifferInManyLeads(match)) newer.SameAsPrevious = 0;
}

}  // namespace ecg
