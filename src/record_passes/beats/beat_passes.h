#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/forms/form_table.h"

namespace ecg {

// The passes that revise single beats, now that the QRS forms have learnt from the whole recording.
//
// First the further forms are held against the two main forms, to tell a changed conduction from extrasystoles. Then
// every doubtful beat is compared with the finished forms, and the forms are tidied up after the new classes. Pauses,
// escape beats and parasystole come last, because they depend on the rhythms. All of them rewrite the per-beat tables.

// ---- Changed conduction or extrasystoles

/// [main form][further form]: 1 = the two are alike.
RECORDED(Table<Integer, kFirstForm, 0, 1, kLastForm>) ConductionFormFlags;
/// 1 = the further form is like form -1, but its beats often come early.
RECORDED(Table<SmallInt, 1, kLastForm>) PrematureFormFlags;

/// Sets both. When what was taken for a changed conduction is mostly early, it takes that change back for good: its
/// episodes are removed, and their beats become ventricular ones.
void ClassifyConductionForms();

/// Makes conducted beats of the ventricular ones that are on time and like a main form, and names the kind of a worse
/// conduction where the first beats of its episode allow it. Needs "Param.tmp".
void SumTransientBlocks();

// ---- Classes and forms

/// Compares every doubtful beat with the forms and revises its class, form and mark; then makes episodes of the runs of
/// beats with changed conduction. Needs "Param.tmp": a beat without a record raises an Error.
void ReclassifyBeats();

/// Counts the beats of the further forms anew, drops the empty forms and merges those that are alike.
void MergeSimilarForms();

/// A form is aberrant or ventricular as a whole: the few beats that disagree with it follow the others.
void RelabelAberrantByForm();

/// Marks the pattern of every extrasystole (see MarkEctopyPattern).
void MarkEctopyAllCycles();

// ---- Once the rhythms stand

/// Settles which beats end a pause, and its PauseKind. Moves PreviousRhythm along with the rhythms that it meets.
void MarkPauses();

/// Finds parasystole, and the ventricular beats that end a long interval: escape beats. Sets BeatEscapeCode.
void MarkEscapeBeats();

}  // namespace ecg
