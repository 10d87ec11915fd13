/*
 * Stands between the library and four functions: the throwing of exceptions, open, unlink and
 * rename. Watched sets current_call while a call runs, and only then do the wrappers check paths
 * or record errors before they pass the call on. The findings directory, the input and the allowed
 * directories are shared state, to be set before the call that they are meant for.
 */
#include "watch.h"

#include <execinfo.h>
#include <sys/types.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>

extern "C" void __sanitizer_print_stack_trace();

namespace ecg::fuzz {
namespace {

std::vector<std::string> allowed_directories;
std::string findings_directory;
// Only a view: the bytes must stay alive as long as errors may be recorded.
std::string_view current_input;
/// Null outside the library.
thread_local const char* current_call = nullptr;
std::map<std::string, int> error_counts;

// Gives one spelling to each directory, absolute and with a slash at the end: in /w, both
// "recording" and "./us/../recording//" become "/w/recording/". Symbolic links aren't resolved.
std::string PlainDirectory(const std::string& directory) {
  return (std::filesystem::current_path() / (directory + '/')).lexically_normal();
}

void CheckPath(std::string_view path) {
  if (current_call == nullptr) return;
  const auto is_allowed = [](const std::string& directory) {
    return std::ranges::find(allowed_directories, directory) != allowed_directories.end();
  };
  // Without a slash, rfind gives npos, and adding 1 wraps to 0: the directory is empty and stands
  // for the current one. The match is exact, so a subdirectory needs its own entry.
  const std::string directory(path.substr(0, path.rfind('/') + 1));
  if (is_allowed(directory) || is_allowed(PlainDirectory(directory.empty() ? "." : directory))) return;
  std::fprintf(stderr, "A file outside the directories: %s\n", path.data());
  std::abort();
}

/// A place is told by the few innermost calls, counted from this function so that every run gives it the same name.
[[gnu::noinline]] void NoteError() {
  if (current_call == nullptr) return;
  void* frames[5]{};
  backtrace(frames, std::size(frames));
  std::uint32_t place = 0;
  // Frames 0 and 1 are this function and the throw wrapper. Three more are needed because
  // RaiseRangeError throws on behalf of many callers.
  for (int i = 2; i < 5; ++i) {
    place = place * 31 + (reinterpret_cast<std::uintptr_t>(frames[i]) - reinterpret_cast<std::uintptr_t>(&NoteError));
  }
  const std::string name = std::string("error-") + current_call + '-' + std::to_string(place);
  if (++error_counts[name] > 1) return;
  std::fprintf(stderr, "Raised: %s\n", name.c_str());
  __sanitizer_print_stack_trace();
  std::ofstream(findings_directory + '/' + name, std::ios::binary) << current_input;
}

}  // namespace

void StartWatching(const std::string& findings) { findings_directory = findings; }

void AllowDirectories(const std::vector<std::string>& directories) {
  allowed_directories.clear();
  for (const std::string& directory : directories) allowed_directories.push_back(PlainDirectory(directory));
}

void WatchInput(std::string_view input) { current_input = input; }

bool Watched(const char* what, const std::function<void()>& call) {
  current_call = what;
  bool returned = true;
  try {
    call();
  } catch (const std::exception&) {
    returned = false;
  }
  current_call = nullptr;
  return returned;
}

void PrintErrorCounts() {
  for (const auto& [name, count] : error_counts) std::fprintf(stderr, "Count: %d %s\n", count, name.c_str());
}

}  // namespace ecg::fuzz

extern "C" {

[[noreturn]] void __real___cxa_throw(void* error, void* type, void (*destroy)(void*));
int __real_open(const char* path, int flags, mode_t mode);
int __real_unlink(const char* path);
int __real_rename(const char* from, const char* to);

// The error is noted first, while the stack still shows its origin; the real throw doesn't return.
[[noreturn]] void __wrap___cxa_throw(void* error, void* type, void (*destroy)(void*)) {
  ecg::fuzz::NoteError();
  __real___cxa_throw(error, type, destroy);
}

int __wrap_open(const char* path, int flags, mode_t mode) {
  ecg::fuzz::CheckPath(path);
  return __real_open(path, flags, mode);
}

int __wrap_unlink(const char* path) {
  ecg::fuzz::CheckPath(path);
  return __real_unlink(path);
}

int __wrap_rename(const char* from, const char* to) {
  ecg::fuzz::CheckPath(from);
  ecg::fuzz::CheckPath(to);
  return __real_rename(from, to);
}

}  // extern "C"
