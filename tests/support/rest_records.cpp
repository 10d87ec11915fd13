/*
 * Starts a recording from the file of a resting ECG, in a working directory made for this one
 * call. The patient is described there first, because InitializeRecording gets nothing but the
 * path and the signal.
 */
#include "support/rest_records.h"

#include <string>

#include "base/errors.h"
#include "host/recording_start.h"
#include "support/real_recordings.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

void DescribePatient(const std::filesystem::path& record, const WorkingDirectory& directory) {
  const std::filesystem::path list = record.parent_path() / "records.csv";
  if (!std::filesystem::exists(list)) return;
  for (CsvRow& row : ReadCsv(list)) {
    if (row["record"] != record.stem()) continue;
    if (!row["sex"].empty()) directory.DescribeSex(row["sex"] == "M");
    // Text without a digit leaves the age undescribed; std::stoi would raise an exception on it.
    if (const auto digits = row["age"].find_first_of("0123456789"); digits != std::string::npos) {
      directory.DescribeAge(std::stoi(row["age"].substr(digits)));  // a great age may be given as ">89"
    }
    if (!row["pacing"].empty()) directory.Describe("APMFlag=1");
  }
}

}  // namespace

void AnalyzeRestRecord(const std::filesystem::path& path) {
  const std::string signal = ReadWholeFile(path);
  const WorkingDirectory directory;
  DescribePatient(path, directory);
  // An empty answer means that the start failed. An empty signal isn't even passed on.
  if (signal.empty() || InitializeRecording(directory.Path(), signal).empty()) {
    throw Error(path.string() + " can't be analysed");
  }
}

}  // namespace ecg
