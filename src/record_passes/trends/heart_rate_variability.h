#pragma once

namespace ecg {

/// Measures how the intervals between sinus beats vary, over the HolHeader.BlockCount blocks of the recording: the
/// usual figures of the whole day (SDNN, SDNN index, SDANN, RMSSD, pNN50), and a grade of the short-term variability
/// against norms for the heart rate and the time of day. All of it goes into MonitoringResult, whose FiveMinuteMeanRr
/// and RecordMeanRR have to be there already. A figure for which there are no beats keeps its value.
void ComputeHeartRateVariability();

}  // namespace ecg
