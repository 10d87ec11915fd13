#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace ecg::fuzz {

// What all kinds of input have in common.

constexpr int kSecond = 250;
constexpr int kInitialFrames = 10 * kSecond;

/// A temporary directory, which is the current one; and the library's directories in it. All end in "/".
struct Directories {
  std::string home, work, rules, log;
};
const Directories& Home();

struct Totals {
  long long inputs;
  long long with_signal;  ///< inputs of whose signal the library has analysed something
  long long starts, seconds, beats, passes;
  double slowest_portion;
  bool input_had_signal;
};
extern Totals totals;

/// Ends the process unless the answer is JSON, or none.
void CheckAnswer(const std::string& answer);

/// Result: whether the recording has started.
bool Start(std::string_view signal);
/// Counts a start in the totals, by what it has left.
void NoteStart();
std::string Deliver(std::string_view portion, int st_level, const std::function<void()>& analyze);

}  // namespace ecg::fuzz
