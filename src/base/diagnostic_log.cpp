#include "base/diagnostic_log.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "base/record_file.h"

namespace ecg {
namespace {

constexpr int kMaxLines = 1000;
/// The start answer, the longest entry, takes less than 25 KB. Longer ones repeat what a broken host has sent, which
/// may be megabytes a second.
constexpr std::size_t kMaxLineLength = 32 * 1024;

/// Writes a text over what a file holds. The file is never emptied first: a crash or a full disk costs a line or two,
/// not the log, and this is many times faster than a new file for each line. What a crash leaves of a longer old file
/// begins behind the last line of a full log: the next log doesn't read it.
void Overwrite(const std::string& path, std::string_view text) {
  BinaryFile file;
  IoResult result = file.Open(path);
  if (result == IoResult::kNotFound) result = file.Create(path);
  if (result != IoResult::kOk || file.Write(text.data(), text.size()) != IoResult::kOk) return;
  if (file.Size() == static_cast<std::int64_t>(text.size())) return;
  std::error_code ignored;
  std::filesystem::resize_file(path, text.size(), ignored);
}

}  // namespace

std::string LogFileName;
std::unique_ptr<TMyLog> ActiveLog;

TMyLog::TMyLog() noexcept {
  try {
    if (LogFileName.empty()) LogFileName = std::filesystem::current_path() / "log" / "monitoring.log";
    std::error_code ignored;
    std::filesystem::create_directory(std::filesystem::path(LogFileName).parent_path(), ignored);
    if (!IsRegularFile(LogFileName)) return;
    std::ifstream file(LogFileName);
    for (std::string line; line_count_ < kMaxLines && std::getline(file, line); ++line_count_) {
      text_ += line.substr(0, kMaxLineLength) + '\n';
    }
  } catch (const std::exception&) {
    // The log starts with what could be read.
  }
}

void TMyLog::Add(std::string_view line) noexcept {
  try {
    std::string entry(line.substr(0, kMaxLineLength));
    std::replace_if(
        entry.begin(), entry.end(), [](char c) { return c == '\n' || c == '\r'; }, ' ');
    text_.insert(0, entry + '\n');
    if (line_count_ < kMaxLines) {
      ++line_count_;
    } else {
      text_.resize(text_.rfind('\n', text_.size() - 2) + 1);
    }
    Overwrite(LogFileName, text_);
  } catch (const std::exception&) {
    // Without memory for it the line is lost.
  }
}

std::string LogTimeText(const std::tm& time) {
  std::array<char, 100> text;
  std::snprintf(text.data(), text.size(), "%d-%d-%02d", time.tm_mday, time.tm_mon + 1, time.tm_year % 100);
  std::string result = text.data();
  if (time.tm_hour == 0 && time.tm_min == 0 && time.tm_sec == 0) return result;
  std::snprintf(text.data(), text.size(), " %02d:%02d:%02d", time.tm_hour, time.tm_min, time.tm_sec);
  return result + text.data();
}

void WriteLog(std::string_view message, std::string_view subject) noexcept {
  if (ActiveLog == nullptr) return;
  try {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    std::string line = LogTimeText(local) + " monitorind ver" + std::to_string(InternalVersion()) + ' ';
    ActiveLog->Add(line.append(message).append(subject));
  } catch (const std::exception&) {
    // Without memory for it the line is lost.
  }
}

}  // namespace ecg
