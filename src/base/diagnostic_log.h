#pragma once

#include <ctime>
#include <memory>
#include <string>
#include <string_view>

namespace ecg {

/// The number of the build, as every line of the log shows it. It is not the version that hosts are told.
constexpr int InternalVersion() { return 20230410; }

/// The diagnostic log: a file with one line for each entry, the newest first. It goes on from where earlier logs and
/// earlier processes left it.
///
/// Nothing here fails: a log that can't be read or written is no reason to lose a portion of signal.
class TMyLog {
 public:
  TMyLog() noexcept;
  /// Puts a line on top, drops the oldest one when there are too many and writes the file.
  void Add(std::string_view line) noexcept;

 private:
  std::string text_;  // of the whole file
  int line_count_ = 0;
};

/// "log/monitoring.log" below the directory that was the current one when the process made its first log.
extern std::string LogFileName;

/// The log that WriteLog writes to. Every start of a recording makes a new one; there is none before the first.
extern std::unique_ptr<TMyLog> ActiveLog;

/// Writes a message to the log, with date and time before it and what it is about behind it.
void WriteLog(std::string_view message, std::string_view subject = {}) noexcept;

/// Date and time as in "7-3-23 09:05:41"; at midnight sharp only the date.
std::string LogTimeText(const std::tm& time);

}  // namespace ecg
