#pragma once

#include <memory>
#include <string>

#include "base/diagnostic_log.h"
#include "support/working_directory.h"

namespace ecg {

/// A new diagnostic log in a working directory. At the end of its scope the process is as it was before its first log.
class TestLog {
 public:
  explicit TestLog(const WorkingDirectory& directory) : directory_(directory) {
    LogFileName = directory.Path() + "log/monitoring.log";
    ActiveLog = std::make_unique<TMyLog>();
  }
  ~TestLog() {
    ActiveLog.reset();
    LogFileName.clear();
  }
  TestLog(const TestLog&) = delete;
  TestLog& operator=(const TestLog&) = delete;

  /// All lines of the file, the newest first.
  std::string Text() const { return directory_.Read("log/monitoring.log"); }

 private:
  const WorkingDirectory& directory_;
};

}  // namespace ecg
