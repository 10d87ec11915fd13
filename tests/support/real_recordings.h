#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

namespace ecg {

// Real ECGs with the marks of cardiologists, for tests and tools. scripts/import-recordings makes them: recordings/ has
// a folder for each collection, and in that "records.csv" and a file NAME.ecg for each record.

/// The folder of a collection, such as "rest". A test is skipped where it doesn't exist.
std::filesystem::path RecordingsFolder(const std::string& collection);

struct RealRecording {
  std::string name;
  int lead_count = 12;
  /// Whether the patient is described as having a pacemaker; the collection of resting ECGs doesn't say.
  bool paced = false;
  /// As the host delivers it.
  std::string signal;
};

/// The files NAME.ecg of a folder, in the order of their names.
std::vector<std::filesystem::path> ListRecordings(const std::filesystem::path& folder);

/// Reads a file NAME.ecg, and what "records.csv" beside it says of it, if anything. Raises an Error when it can't be
/// read, as all that follows does.
RealRecording ReadRecording(const std::filesystem::path& path);

/// The recording with only these of its leads (from 1, in the order of its frames), and with only its first seconds.
RealRecording WithLeads(RealRecording recording, const std::vector<int>& leads);
RealRecording CutAfter(RealRecording recording, int seconds);

/// A line of a table, by the names of the columns.
using CsvRow = std::map<std::string, std::string>;

/// The lines of a table whose first line names the columns. Every comma separates fields.
std::vector<CsvRow> ReadCsv(const std::filesystem::path& path);

std::string ReadWholeFile(const std::filesystem::path& path);

}  // namespace ecg
