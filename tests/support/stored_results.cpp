/*
 * Compares values found in real recordings with a stored CSV table, or rewrites that table when
 * RENEW_RESULTS is set. AddRecord and Add collect the lines in memory, the first record fixing the
 * columns, and Differences turns them into text and reads or writes the file.
 */
#include "support/stored_results.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "base/errors.h"
#include "base/record_file.h"
#include "support/real_recordings.h"

namespace ecg {
namespace {

std::string LineOf(const std::vector<std::string>& fields) {
  std::string line;
  for (const std::string& field : fields) line += field + ',';
  if (!line.empty()) line.back() = '\n';
  return line;
}

}  // namespace

StoredResults::StoredResults(const std::string& table) : path_(PROJECT_FOLDER "/tests/results/" + table + ".csv") {}

void StoredResults::AddRecord(const std::string& name) {
  lines_.emplace_back();
  Add("record", name);
}

void StoredResults::Add(const std::string& column, const std::string& text) {
  // The first record defines the columns; each later one has to repeat them in that order or Add
  // throws. AddRecord has to come first, since lines_.back() needs a line.
  if (lines_.size() == 1) columns_.push_back(column);
  std::vector<std::string>& line = lines_.back();
  if (line.size() >= columns_.size() || columns_[line.size()] != column) throw Error(column + " is out of place");
  line.push_back(text);
}

std::string StoredResults::Differences() const {
  if (std::getenv("RENEW_RESULTS") != nullptr) {
    return ReplaceFile(path_, Text()) == IoResult::kOk ? "" : path_ + " can't be written";
  }
  const std::string advice = path_ + " is not what was found. If that is meant: scripts/renew-results";
  if (!std::filesystem::exists(path_)) return advice;
  if (ReadWholeFile(path_) == Text()) return "";

  std::string differences;
  std::vector<CsvRow> stored = ReadCsv(path_);
  for (const std::vector<std::string>& line : lines_) {
    const auto old = std::ranges::find_if(stored, [&](CsvRow& row) { return row["record"] == line.front(); });
    for (std::size_t i = 0; i < line.size(); ++i) {
      const std::string was = old == stored.end() ? "" : (*old)[columns_[i]];
      if (was != line[i]) differences += line.front() + ": " + columns_[i] + " was " + was + ", is " + line[i] + '\n';
    }
  }
  // The advice follows even when no value is listed, as when the table still has a record that
  // wasn't run.
  return differences + advice;
}

std::string StoredResults::Text() const {
  std::string text = LineOf(columns_);
  for (const std::vector<std::string>& line : lines_) text += LineOf(line);
  return text;
}

void Fingerprint::Add(double number) { Add(std::string_view(reinterpret_cast<const char*>(&number), sizeof number)); }

void Fingerprint::Add(std::string_view text) {
  // Without the cast a negative char would flip the upper 24 bits too.
  for (const char byte : text) hash_ = (hash_ ^ static_cast<unsigned char>(byte)) * 16'777'619U;
}

std::string Fingerprint::Text() const {
  std::array<char, 7> digits;
  // Folds the top byte into the lower 24 bits so that it counts too: a fresh hash, 0x811C9DC5,
  // gives 1c9d44.
  std::snprintf(digits.data(), digits.size(), "%06x", (hash_ ^ hash_ >> 24) & 0xFFFFFFU);
  return digits.data();
}

}  // namespace ecg
