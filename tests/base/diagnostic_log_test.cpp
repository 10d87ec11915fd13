/*
 * Checks the log through the text it keeps: the order and form of its lines, its limits on count
 * and length, and the choice of its file. The fixture gives each test its own directory and log.
 * Tests replace ActiveLog to see what a new log takes over from the file.
 */
#include "base/diagnostic_log.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <regex>

#include "support/test_log.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

class DiagnosticLog : public testing::Test {
 protected:
  std::string Text() const { return log_.Text(); }

  // Declared before log_, which is built from it and destroyed first.
  const WorkingDirectory directory_;
  const TestLog log_{directory_};
};

TEST_F(DiagnosticLog, ShowsTheNewestLineFirst) {
  WriteLog("StartLogging");
  // CR and LF each become a blank, so one call stays one line.
  WriteLog("first\r\nsecond ", "line");

  const std::string mark = R"(\d{1,2}-\d{1,2}-\d\d( \d\d:\d\d:\d\d)? monitorind ver20230410 )";
  EXPECT_TRUE(std::regex_match(Text(), std::regex(mark + "first  second line\n" + mark + "StartLogging\n"))) << Text();
}

TEST_F(DiagnosticLog, KeepsTheNewestThousandLinesAcrossLogs) {
  ActiveLog->Add("the oldest");
  // With the oldest this makes exactly 1000 lines, so nothing is dropped yet.
  for (int i = 0; i < 999; ++i) ActiveLog->Add("line");
  EXPECT_TRUE(Text().ends_with("\nthe oldest\n"));

  ActiveLog = std::make_unique<TMyLog>();  // as the next recording or the next process does
  ActiveLog->Add("new");

  const std::string text = Text();
  EXPECT_TRUE(text.starts_with("new\nline\n"));
  EXPECT_TRUE(text.ends_with("\nline\n"));
  EXPECT_EQ(std::ranges::count(text, '\n'), 1000);
}

TEST_F(DiagnosticLog, CutsEndlessLines) {
  // The file holds one line without an end, so the limit must also work on reading.
  directory_.Write("log/monitoring.log", std::string(1'000'000, 'x'));
  ActiveLog = std::make_unique<TMyLog>();
  WriteLog("no JSON: ", std::string(1'000'000, 'x'));
  EXPECT_LT(Text().size(), 100'000U);
  EXPECT_EQ(std::ranges::count(Text(), '\n'), 2);
}

// Passes if nothing throws, neither with an unusable path nor without an active log.
TEST_F(DiagnosticLog, NeedsNoFileToWriteTo) {
  LogFileName = "/proc/nowhere/monitoring.log";
  ActiveLog = std::make_unique<TMyLog>();
  WriteLog("nowhere to go");
  ActiveLog.reset();
  WriteLog("nobody there");
}

TEST_F(DiagnosticLog, LiesBelowTheDirectoryThatWasCurrentFirst) {
  const auto directory = std::filesystem::current_path();
  // An empty name makes the next log choose one; the second log, built elsewhere, must keep it.
  LogFileName.clear();
  std::filesystem::current_path(directory_.Path());
  TMyLog();
  std::filesystem::current_path(directory);
  TMyLog();
  EXPECT_EQ(LogFileName, std::filesystem::canonical(directory_.Path()) / "log/monitoring.log");
}

TEST(LogTimeText, LeavesOutMidnight) {
  std::tm time{};
  // tm_year counts from 1900 and tm_mon from 0, hence 2023 and March.
  time.tm_year = 123;
  time.tm_mon = 2;
  time.tm_mday = 7;
  EXPECT_EQ(LogTimeText(time), "7-3-23");
  time.tm_hour = 9;
  time.tm_min = 5;
  time.tm_sec = 41;
  EXPECT_EQ(LogTimeText(time), "7-3-23 09:05:41");
}

}  // namespace
}  // namespace ecg
