/*
 * Chooses the words for the place of a finding from the regions marked for its statement. A fixed
 * combination of regions is tried first, then the number of leads that show an anterior finding,
 * and last a plain list of regions. The leads are gathered only when the first step fails and the
 * anterior region is involved. Working out the list may first change GroupMarks, and that change
 * outlasts the call.
 */
#include "conclusions/texts/localisation.h"

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <string>

#include "conclusions/conclusion_state.h"
#include "conclusions/heart_regions.h"
#include "conclusions/statement_terms.h"
#include "conclusions/texts/statement_evidence.h"
#include "conclusions/texts/statement_notes.h"

namespace ecg {
namespace {

using namespace statement_notes;
using conclusion::In;
using conclusion::InOrDoubtful;
using Region = HeartRegion;

// The first match wins. Regions in doubt count both as covered and as not spared, so a doubtful
// extra region is enough to rule out a name.
std::optional<std::string> NameOfCombination(int statement) {
  const auto holds = [&](int region) { return InOrDoubtful(statement, region); };
  const auto covers = [&](std::initializer_list<int> regions) { return std::ranges::all_of(regions, holds); };
  const auto spares = [&](std::initializer_list<int> regions) { return std::ranges::none_of(regions, holds); };

  if (covers({Region::kInferior, Region::kApical}) &&
      spares({Region::kAnterior, Region::kAnteroseptal, Region::kLateral, Region::kHighLateral})) {
    return TextOf(InfarctZoneNames, Region::kApical) + NoteText(kRegion);
  }
  if (covers({Region::kLateral, Region::kHighLateral}) &&
      spares({Region::kAnterior, Region::kInferior, Region::kAnteroseptal, Region::kApical})) {
    return ' ' + TextOf(InfarctZoneNames, Region::kHighLateral) + NoteText(kRegion);
  }
  if (covers({Region::kAnterior, Region::kInferior, Region::kLateral})) {
    // The anteroseptal region decides between the two names when front, inferior and side are all
    // involved.
    return NoteText(holds(Region::kAnteroseptal) ? kExtensiveAnteroinferior : kCircularApical);
  }
  // Doubtful neighbours don't count here. Anteroseptal and apical without lateral make 2, which is
  // enough.
  const int neighbours =
      In(statement, Region::kAnteroseptal) + In(statement, Region::kApical) + In(statement, Region::kLateral);
  if (holds(Region::kAnterior) && neighbours >= 2) return NoteText(kExtensiveAnterior);
  return std::nullopt;
}

/// An anterior finding in four or more leads of the front and the side is more than anterior.
std::optional<std::string> NameOfWideAnterior(const EvidenceLeads& leads) {
  const auto front_and_side = {kLeadI, kLeadAvl, kLeadV1, kLeadV2, kLeadV3, kLeadV4, kLeadV5, kLeadV6};
  // Leads V2 to V5 make four and give the extensive name, since V2 is among them. I, aVL, V5 and
  // V6 also make four, but without V2 and V3 they give the anterolateral one.
  if (std::ranges::count_if(front_and_side, [&](std::size_t lead) { return leads[lead]; }) < 4) return std::nullopt;
  const bool lies_at_side = !leads[kLeadV2] && !leads[kLeadV3] && leads[kLeadV5];
  return NoteText(lies_at_side ? kAnterolateral : kExtensiveAnterior);
}

/// "Anteroseptal" includes "anterior".
std::string ListOfRegions(int statement) {
  std::string list;
  for (int region = 1; region <= kHeartRegions; ++region) {
    if (!In(statement, region)) continue;
    // Skipping the anterior region depends on the anteroseptal mark, so clearing that mark brings
    // "anterior" back into the list.
    if (region == Region::kAnterior && In(statement, Region::kAnteroseptal)) continue;
    list += (list.empty() ? " " : ", ") + TextOf(InfarctZoneNames, region);
  }
  // An empty list stays empty, so the word for the region never stands alone.
  return list.empty() ? list : list + NoteText(kRegion);
}

}  // namespace

void WriteLocalisation(const Statement& statement) {
  const int number = statement.Number;
  std::optional<std::string> name = NameOfCombination(number);
  if (!name && InOrDoubtful(number, Region::kAnterior)) {
    const EvidenceLeads leads = LeadsOfEvidence(statement);
    name = NameOfWideAnterior(leads);
    // Has to happen before ListOfRegions reads the marks. It is skipped when a name was found, as
    // the list isn't needed then.
    if (!name && In(number, Region::kAnteroseptal) && !leads[kLeadV1]) {
      GroupMarks[number][Region::kAnteroseptal] = GroupMark::kOutside;
    }
  }
  ReportText(name ? *name : ListOfRegions(number));
}

}  // namespace ecg
