#pragma once

namespace ecg {

// The start of the monitoring, once the ECG at rest was analysed. ResetRecordedData() has emptied all tables before
// that; these steps give them what the monitoring starts from. They are made in this order.

/// Keeps what the P wave looks like in the ECG at rest: the reference table will follow the beats.
void CopyStartTemplates();

/// Prepares the tables of the beat-by-beat analysis.
void StartSession();

/// A step of StartSession: what the analysis of pacing stimuli and of QRS forms starts from.
void ResetPortionCounters();

/// A step of StartSession when the analysis begins with the first beat: marks the recording as processed in "hol.dta".
/// An error is raised when that fails.
void InitBeatWindow();

/// Gives the answers their first values, those of the ECG at rest.
void ResetPortionResults();

}  // namespace ecg
