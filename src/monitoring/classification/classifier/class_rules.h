#pragma once

#include "monitoring/classification/classifier/beat_evidence.h"

namespace ecg::classifier {

// The steps of ClassifyComplex (classify_complex.cpp). It gathers the evidence and sorts out beats of a fast
// ventricular run and plain artefacts. One set of rules, chosen by TimingGrade, then gives the beat a class, and the
// revisions weigh that against the rhythm and the beats before it.
//
// The beat can bring a class along from the driver. Where no rule decides, that class stays.

// ---- By timing

/// On time: normal, an artefact, a late ventricular beat or a change of conduction. May set `in_basic_rhythm`, and the
/// mark of the beat.
void ClassifyOnTimeBeat(BeatEvidence& beat);
/// Tells whether an on-time beat of another form is one of a regular series of that form.
bool AgreesWithNeighbours(const BeatEvidence& beat);
/// Decides whether such a beat shows another conduction, or only signs of it.
void JudgeConductionOfOnTimeBeat(const BeatEvidence& beat);

/// Early, but without a pause that proves an extrasystole.
void ClassifyEarlyBeat(const BeatEvidence& beat);

enum class ClassState { kOpenToRevision, kFinal };

/// Interpolated, or within the QT of a neighbour.
ClassState ClassifyWedgedBeat(const BeatEvidence& beat);

/// Early, with a pause behind it. Always decides.
void ClassifyBeatWithPause(const BeatEvidence& beat);

// ---- Revisions, in their order; each sees the class that the one before it has left

/// May also set ReferenceRR and MeanRR, and clears the mark of an extrasystole.
void ReviseClass(const BeatEvidence& beat);
/// Patients with a pacemaker: the changed form is that of paced beats.
void ReviseClassWithPacemaker(const BeatEvidence& beat);
/// All others. Marks the kind of a changed conduction, and lowers the codes of leads with an unsteady baseline.
void ReviseClassWithoutPacemaker(const BeatEvidence& beat);
/// Beats of one form belong to one group: may change the class of the previous beat, too.
void ReconcileWithPreviousBeat(const BeatEvidence& beat);

}  // namespace ecg::classifier
