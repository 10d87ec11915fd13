#pragma once

#include <string_view>

#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// Texts that go into the reports of conclusion_text.h. The tables are empty in operation, since nobody reads these
// reports; LoadTextTables fills them for somebody who wants to see what the conclusion rules write.
// Most names of the values of codes are there for such a reader alone: the rules use few of them.

template <int First, int Last>
using TextTable = Table<std::string_view, First, Last>;

// ---- Messages

/// Messages of the record analysis and of the comparison with an earlier ECG.
RECORDED(TextTable<1, 100>) AnalysisMessages;
/// Notes that belong to a conclusion.
RECORDED(TextTable<1, 15>) InfarctTexts;
/// Regions of the heart muscle by group of a statement.
RECORDED(TextTable<1, 10>) InfarctZoneNames;
/// Recommendations that go with a conclusion, and verdicts on the change since an earlier ECG. Only some have a text.
RECORDED(TextTable<0, 8>) AdviceTexts;
RECORDED(TextTable<0, 7>) DynamicsAdviceTexts;
/// What a patient may complain of.
RECORDED(TextTable<0, 4>) SymptomNames;

// ---- What the explanation of a rule is made of

RECORDED(TextTable<1, 59>) RuleTextFragments;
RECORDED(TextTable<1, 5>) ComparisonTexts;
RECORDED(TextTable<1, 3>) NegationTexts;
RECORDED(TextTable<0, 3>) PresenceTexts;
RECORDED(TextTable<0, 1>) EcgOrderTexts;
/// In which leads a condition has to hold.
RECORDED(TextTable<1, 10>) LeadScopeTexts;

// ---- Entries of EcgResult

/// Short names of the parameters.
RECORDED(TextTable<1, 46>) ParameterNames;
/// Long names of parameters 15 to 21.
RECORDED(TextTable<1, 7>) ExtraParameterNames;
/// Short names of the codes: 15 lead codes, then 34 record codes.
RECORDED(TextTable<1, 49>) CodeNames;
/// Long names of all codes from the eighth on.
RECORDED(TextTable<1, 42>) FindingGroupNames;

// ---- Values of the codes

RECORDED(TextTable<1, 11>) WaveShapeNames;
RECORDED(TextTable<1, 5>) FlutterNames;
RECORDED(TextTable<1, 2>) SharpnessNames;
RECORDED(TextTable<1, 5>) StShapeNames;
RECORDED(TextTable<1, 3>) StConvexityNames;
RECORDED(TextTable<1, 6>) RepolarizationSyndromeNames;
RECORDED(TextTable<1, 2>) SymmetryNames;
RECORDED(TextTable<1, 2>) SexNames;
RECORDED(TextTable<0, 8>) AxisNames;
RECORDED(TextTable<0, 2>) BloodPressureNames;
/// By number of the rhythm finding.
RECORDED(TextTable<0, 15>) RhythmFindingNames;
RECORDED(TextTable<0, 6>) RhythmSourceNames;
RECORDED(TextTable<0, 6>) HeartPositionNames;
RECORDED(TextTable<1, 9>) MedicationNames;
RECORDED(TextTable<0, 2>) ConstitutionNames;
RECORDED(TextTable<1, 6>) ExtrasystolePatternNames;
RECORDED(TextTable<1, 4>) EctopyTimingNames;
RECORDED(TextTable<1, 4>) EctopyOriginNames;
RECORDED(TextTable<1, 3>) SeverityNames;
RECORDED(TextTable<1, 3>) DegreeNames;
RECORDED(TextTable<1, 4>) ConductionDisorderNames;
RECORDED(TextTable<1, 4>) ConductionRatioNames;
RECORDED(TextTable<1, 3>) RateClassNames;
RECORDED(TextTable<1, 4>) PacingNames;

void LoadTextTables();
void ClearTextTables();

}  // namespace ecg
