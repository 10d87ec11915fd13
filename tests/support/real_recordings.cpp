/*
 * Reads recordings and their tables into memory and cuts signals down to some leads or seconds. A
 * signal is a string of frames, each with one sample of two bytes per lead, so lead_count must fit
 * the bytes whenever either changes. ReadRecording joins a file with the lines of "records.csv"
 * that bear its name.
 */
#include "support/real_recordings.h"

#include <algorithm>
#include <fstream>
#include <sstream>

#include "base/errors.h"

namespace ecg {
namespace {

constexpr std::size_t kSampleSize = 2;

std::vector<std::string> FieldsOf(std::string line) {
  // Files are read as binary, so a line that ended in CR LF still has its CR here.
  if (line.ends_with('\r')) line.pop_back();
  // Starting with one field keeps empty ones: "a,,b" gives three fields, and an empty line gives
  // one.
  std::vector<std::string> fields(1);
  for (const char c : line) {
    if (c == ',') {
      fields.emplace_back();
    } else {
      fields.back() += c;
    }
  }
  return fields;
}

}  // namespace

std::filesystem::path RecordingsFolder(const std::string& collection) {
  return std::filesystem::path(PROJECT_FOLDER) / "recordings" / collection;
}

std::vector<std::filesystem::path> ListRecordings(const std::filesystem::path& folder) {
  std::vector<std::filesystem::path> paths;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    if (entry.path().extension() == ".ecg") paths.push_back(entry.path());
  }
  // A directory_iterator has no defined order.
  std::ranges::sort(paths);
  return paths;
}

RealRecording ReadRecording(const std::filesystem::path& path) {
  RealRecording recording{.name = path.stem(), .signal = ReadWholeFile(path)};
  const std::filesystem::path list = path.parent_path() / "records.csv";
  if (!std::filesystem::exists(list)) return recording;
  for (CsvRow& row : ReadCsv(list)) {
    if (row["record"] != recording.name) continue;
    // A column that the table lacks reads as empty text, so the default of 12 leads stays.
    if (!row["leads"].empty()) recording.lead_count = std::stoi(row["leads"]);
    recording.paced = row["paced"] == "1";
  }
  return recording;
}

RealRecording WithLeads(RealRecording recording, const std::vector<int>& leads) {
  const auto is_recorded = [&recording](int lead) { return lead >= 1 && lead <= recording.lead_count; };
  if (!std::ranges::all_of(leads, is_recorded)) throw Error(recording.name + " doesn't have these leads");

  // Taken from the old lead count, before that is replaced below. With 12 leads a frame has 24
  // bytes, and lead 8 starts at its byte 14. An incomplete last frame is dropped.
  const std::size_t frame_size = recording.lead_count * kSampleSize;
  std::string signal;
  for (std::size_t frame = 0; frame + frame_size <= recording.signal.size(); frame += frame_size) {
    for (const int lead : leads) signal.append(recording.signal, frame + (lead - 1) * kSampleSize, kSampleSize);
  }
  recording.signal = signal;
  recording.lead_count = static_cast<int>(leads.size());
  return recording;
}

RealRecording CutAfter(RealRecording recording, int seconds) {
  // At 250 frames per second, 10 seconds of 12 leads are 60000 bytes. A shorter signal stays as it
  // is, since resize would otherwise fill it up with zeros.
  recording.signal.resize(std::min(recording.signal.size(), kSampleSize * recording.lead_count * 250 * seconds));
  return recording;
}

std::vector<CsvRow> ReadCsv(const std::filesystem::path& path) {
  std::istringstream lines(ReadWholeFile(path));
  std::string line;
  std::getline(lines, line);
  const std::vector<std::string> columns = FieldsOf(line);

  std::vector<CsvRow> rows;
  while (std::getline(lines, line)) {
    std::vector<std::string> fields = FieldsOf(line);
    // Short lines get empty fields and surplus ones are cut, so that the loop below finds a field
    // for each column.
    fields.resize(columns.size());
    CsvRow& row = rows.emplace_back();
    for (std::size_t i = 0; i < columns.size(); ++i) row[columns[i]] = fields[i];
  }
  return rows;
}

std::string ReadWholeFile(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw Error(path.string() + " can't be read");
  std::ostringstream bytes;
  bytes << file.rdbuf();
  return bytes.str();
}

}  // namespace ecg
