#pragma once

#include <filesystem>

namespace ecg {

/// Starts a recording with a resting ECG (10 seconds of 12 leads, see real_recordings.h) as its initial signal, so that
/// the tables of the record analysis and EcgResult describe it; AbortFlag tells whether the analysis refused it. Where
/// a "records.csv" lies beside the file, its columns sex (M or F), age and pacing (any text = a pacemaker) describe the
/// patient. Raises an Error when the file can't be read or the recording can't be started.
void AnalyzeRestRecord(const std::filesystem::path& path);

}  // namespace ecg
