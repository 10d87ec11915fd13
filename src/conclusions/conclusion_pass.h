#pragma once

namespace ecg {

// The conclusion on an analysed ECG, from the rule base that LoadRules (rule_base.h) has read:
//
//   evaluation/          conditions are tested, rules combine them, and statements are made of the rules
//   interactions/        fixed rules settle which statements stand together
//   conclusion_report    they are listed, with their texts (texts/), and rated for urgency
//   comparison/          where a previous ECG is given, what has changed since
//
// It leaves the status of every statement in ConclusionState, the summary in conclusion_codes.h and the text in the
// report on one ECG. Of all that the monitoring uses three statements, on conduction in the ventricles.

/// Applies the loaded rules to EcgResult. Without rules no statement is chosen, and neither for a paced ECG.
void ApplyConclusionRules();

}  // namespace ecg
