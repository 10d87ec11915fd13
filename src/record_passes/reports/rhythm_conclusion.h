#pragma once

namespace ecg {

// The conclusion on a recording, from its stored beats:
//
//   trends/beat_walk   follows rhythm and conduction from beat to beat, and fills the 5-second trends
//   trends/trend_files keeps these trends
//   alarms/            the event rules on heart rates, ventricular rhythms, extrasystoles and pauses
//   st_episodes/       the ST episodes of every lead, from the trends
//   alarm_lines        with AlarmMode: a line for each event that no graver one hides
//   block_summary      the figures of the last block
//   record_lines       without AlarmMode: lines on rhythms, rates, conduction, ectopy, intervals, ST and T
//
// The lines are collected in conclusion_record.h. Without TextLogOn only the trends, the ST episodes and the figures of
// MonitoringResult are made.

/// Builds the conclusion on the blocks PassStartBlock to PassEndBlock, and leaves the rhythm and conduction in force at
/// their end for the next part of the recording. Raises an Error when a file can't be written.
void BuildRhythmConclusion();

}  // namespace ecg
