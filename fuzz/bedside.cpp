/*
 * Runs the library's two calls, the start of a recording and the delivery of a portion, under
 * Watched and sums up their outcome in the global totals. Start checks its own answer and then
 * notes what the call has left in the library's globals. Deliver only measures its call and leaves
 * the check of the answer to its caller.
 */
#include "bedside.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <nlohmann/json.hpp>

#include "host/portion_intake.h"
#include "host/recording_start.h"
#include "recording/lead_list.h"
#include "recording/processing_options.h"
#include "support/working_directory.h"
#include "watch.h"

namespace ecg::fuzz {

Totals totals;

const Directories& Home() {
  static const WorkingDirectory home;
  static const Directories directories{home.Path(), home.Path() + "recording/", home.Path() + "us/",
                                       home.Path() + "log/"};
  return directories;
}

void CheckAnswer(const std::string& answer) {
  if (answer.empty() || nlohmann::json::accept(answer)) return;
  std::fprintf(stderr, "An answer is no JSON: %s\n", answer.c_str());
  std::abort();
}

bool Start(std::string_view signal) {
  std::string answer;
  const bool returned = Watched("start", [&] { answer = InitializeRecording(Home().work, signal); });
  // The answer stays empty if the call ends before the assignment, and CheckAnswer lets an empty
  // one pass.
  CheckAnswer(answer);
  NoteStart();
  return returned && MonitoringReady != 0;
}

void NoteStart() {
  totals.input_had_signal |= RecordLeadCount > 0;
  totals.starts += MonitoringReady != 0;
}

std::string Deliver(std::string_view portion, int st_level, const std::function<void()>& analyze) {
  // This is processor time, so a wait for other processes doesn't make a portion look slow.
  const std::clock_t begin = std::clock();
  std::string answer;
  totals.input_had_signal |= Watched("portion", [&] { answer = ReceivePortion(portion, st_level, analyze); });
  const double seconds = static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC;
  totals.slowest_portion = std::max(totals.slowest_portion, seconds);
  return answer;
}

}  // namespace ecg::fuzz
