#pragma once

namespace ecg {

// Patients with a pacemaker. Stimuli are found next to each complex and compared with their templates
// (pacing_state.h); the beat under analysis is classified by them; the pacing state follows the beats
// (pacing_state_change.h); and rates and delays are summed by pacing state.
//
// A beat is classified in this order: its form and its leads are judged (beat_evidence.h); where they leave too much
// in doubt, it is an artefact; a paced complex gets its onset and its class (paced_complex.h); and last come atrial
// stimuli, early beats, the upkeep of the templates, and stimuli that no complex followed (beat_review.h).

// ---- Stimuli

/// Searches the leads for an atrial stimulus before a complex. Sets its PCandidateDistance, and PCandidateLeadCount.
void FindPacingStimulus(int complex);

/// Compares stimulus 1 or 2 of a complex (0..4) with the templates and with those of the complex before it: sets its
/// PTemplateChoice and PPreviousMatch.
void MatchPWaveTemplate(int complex, int stimulus);

/// Completes the ventricular stimulus of a complex from the recorder's list, or makes it the atrial one. Only with such
/// a list (PacingFileOpen).
void ReassignStimulusCandidates(int complex);

/// Tells whether a complex is nothing but a stimulus.
bool IsStimulusArtefact(int complex);

// ---- Beats

/// Gives the beat under analysis one of the classes of paced beats, or makes it an artefact, where its stimuli say so.
/// FindPacingStimulus must have run for it last. May move its onset, lower its lead codes, and make the beat before it
/// a pseudofusion beat.
void ClassifyPacedBeat();

/// Gives the beat under analysis this class, as one paced in the ventricle, or in both chambers when a lead shows an
/// atrial stimulus.
void MarkAsPaced(int beat_class);

// ---- The paced rhythm

/// Counts the interval before a complex, which must be above 0, as one between two paced beats of a state (1..3).
void CountPacedRate(int state, int complex);

/// Counts the delay between the two stimuli of a complex, if a pacemaker can have it.
void CountAvDelay(int complex);

/// The last three beats have confirmed the change to a pacing state (1..3), `strong_beats` of them clearly: adds them
/// to PacingStatistics.
void UpdatePacingStatistics(int new_state, int strong_beats);

/// At the end of a recording: turns the sums of PacingStatistics into the means of MonitoringResult.
void StoreRhythmAverages();

}  // namespace ecg
