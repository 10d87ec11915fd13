/*
 * Feeds a signal to the library and keeps its answers and errors for a test. Play looks for ten
 * seconds that Start gets accepted, then Deliver cuts the rest into portions. DeliverPortion hands
 * each one over together with the analysis to run, and turns an exception that gets out into an
 * error answer. HostAnswer finds members by searching the text.
 */
#include "support/test_host.h"

#include <cstdint>
#include <exception>

#include "base/number_text.h"
#include "host/answers.h"
#include "host/portion_intake.h"
#include "host/recording_start.h"

namespace ecg {

// Answers hold nothing but strings, and these have no quotation marks.
std::string HostAnswer::Value(std::string_view name) const {
  // With its quotation marks the name matches only as a whole: "val" doesn't find "val2".
  const std::string key = std::string("\"").append(name).append("\"");
  const std::size_t member = text.find(key);
  if (member == std::string::npos) return "";
  const std::size_t first = text.find('"', member + key.size()) + 1;
  return text.substr(first, text.find('"', first) - first);
}

double HostAnswer::Number(std::string_view name) const { return ParseNumber<double>(Value(name)).value_or(0); }

std::vector<std::string> HostAnswer::Phrases() const {
  std::vector<std::string> phrases;
  for (int line = 1; line <= Number("textscount"); ++line) phrases.push_back(Value("text" + std::to_string(line)));
  return phrases;
}

TestHost::TestHost(int lead_count, bool paced)
    : frame_size_(lead_count * sizeof(std::int16_t)), directory_(lead_count) {
  if (paced) directory_.Describe("APMFlag=1");
}

bool TestHost::Play(std::string_view signal, int portion_frames) {
  constexpr int kMaxTries = 6;
  for (int tries = 0; tries < kMaxTries && !signal.empty(); ++tries) {
    const std::string_view initial_signal = signal.substr(0, kInitialFrames * frame_size_);
    signal.remove_prefix(initial_signal.size());
    if (!Start(initial_signal)) continue;
    // Start has counted only its own ten seconds. When the third try is accepted, the two refused
    // ones add 5000 frames to its 2500.
    frames_before_ += tries * kInitialFrames;
    Deliver(signal, portion_frames);
    return true;
  }
  return false;
}

bool TestHost::Start(std::string_view initial_signal) {
  frames_before_ = static_cast<int>(initial_signal.size() / frame_size_);
  frames_delivered_ = 0;
  answer_ = {};
  start_answer_ = {InitializeRecording(directory_.Path(), initial_signal)};
  // Compared as text, because Number would turn a missing exit code into 0 and so into success.
  return start_answer_.Value("exitcode") == "0";
}

void TestHost::Deliver(std::string_view signal, int portion_frames) {
  // portion_frames must be at least 1, or the signal never gets shorter. The last portion may be
  // smaller.
  while (!signal.empty()) {
    const std::string_view portion = signal.substr(0, portion_frames * frame_size_);
    signal.remove_prefix(portion.size());
    DeliverPortion(portion);
    if (on_answer) on_answer(answer_);
  }
}

void TestHost::DeliverPortion(std::string_view portion) {
  const auto watched_analysis = [this] {
    try {
      RRst();
    } catch (const std::exception& error) {
      // Noted here and thrown on, so that ReceivePortion still meets the failure itself.
      NoteError(error.what());
      throw;
    }
  };
  frames_delivered_ += static_cast<int>(portion.size() / frame_size_);
  try {
    answer_ = {ReceivePortion(portion, st_level, watched_analysis)};
  } catch (const std::exception& error) {
    NoteError(error.what());
    answer_ = {BuildErrorAnswer(error.what())};
  }
}

void TestHost::NoteError(const char* message) {
  constexpr int kMaxLines = 10;
  if (++error_count_ <= kMaxLines) errors_ += FixedText(Seconds(), 1) + " s: " + message + '\n';
}

}  // namespace ecg
