/*
 * Turns one fuzz input into a freshly loaded library and a random series of calls to its Java
 * entry points. MakeHostCalls clears the library's global state and leaves an old log; a Host then
 * draws the calls, directories, settings and signal from the input. Each entry point runs through
 * Call, which ends the process when an exception gets out. Initialize and AddPortion first set the
 * directories that the library may touch.
 */
#include "host_calls.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "base/diagnostic_log.h"
#include "base/record_file.h"
#include "base/recorded.h"
#include "bedside.h"
#include "described_files.h"
#include "described_signal.h"
#include "host/portion_intake.h"
#include "support/java_machine.h"
#include "support/working_directory.h"
#include "watch.h"

namespace ecg::fuzz {
namespace {

namespace fs = std::filesystem;

constexpr int kMaxCalls = 24;

void Require(bool condition, const char* failure) {
  if (condition) return;
  std::fprintf(stderr, "%s\n", failure);
  std::abort();
}

std::string Repeated(std::string_view text, int count) {
  std::string result;
  for (; count > 0; --count) result += text;
  return result;
}

void LeaveOldLog(Input& input) {
  const auto put = [](const std::string& path, std::string_view bytes) {
    Require(ReplaceFile(path, bytes) == IoResult::kOk, "An old log can't be written");
  };
  const std::string directory = Home().home + "log";
  const std::string log = Home().log + "monitoring.log";
  fs::remove_all(directory);
  const int sort = input.Below(32);
  if (sort < 26) return;
  if (sort == 26) return put(directory, "no directory");
  fs::create_directory(directory);
  const int length = input.Below(10000);
  if (sort == 27) fs::create_directory(log);
  // length % 40 gives 980 to 1019 lines, on both sides of the 1000 that TMyLog keeps.
  if (sort == 28) put(log, Repeated("line\n", 980 + length % 40));  // about full
  if (sort == 29) put(log, Repeated(input.Rest(), length));
  if (sort >= 30) put(log, RandomBytes(length, sort));
}

class Host {
 public:
  // The members take their bytes from the input in the order of their declaration. calls_ comes
  // first with a block of its own, and lead_count_ must precede the files and the signal, which
  // are built from it.
  explicit Host(Input& input)
      : calls_(input.Bytes(160)),
        lead_count_(DescribeLeadCount(input)),
        files_(input.OneIn(8) ? DescribeOddWorkingFiles(input, lead_count_) : DescribeWorkingFiles(input, lead_count_)),
        signal_(input, lead_count_, 3 * kInitialFrames, /*of_a_patient=*/false) {}

  void MakeCalls() {
    if (!calls_.OneIn(8)) Initialize();
    for (int count = 0; count < kMaxCalls && !calls_.AtEnd(); ++count) {
      const int call = calls_.Below(32);
      if (call < 26) AddPortion();
      if (call == 26) Initialize();
      if (call == 27) Call([this] { Java_com_qel_processor_monitoring_TMONITORING_Finalize(&java_, nullptr); });
      if (call == 28) Call([this] { Java_com_qel_processor_monitoring_TMONITORING_getDescription(&java_, nullptr); });
      if (call == 29) Call([this] { Java_com_qel_processor_monitoring_TMONITORING_getVersion(&java_, nullptr); });
      if (call == 30) Sum();
      if (call == 31) java_.free_arrays = calls_.OneOf({1, 0, 2, kMaxCalls});
    }
    if (last_answer_ != nullptr) CheckAnswer(Bytes(last_answer_).bytes);
  }

 private:
  void Call(const std::function<void()>& call) {
    Require(Watched("call", call), "An exception has left an entry point");
    Require(java_.exception.empty(), "An entry point has left a Java exception pending");
  }

  jbyteArray ArrayOrNone(const std::string& bytes) {
    const int sort = calls_.Below(64);
    return sort == 63 ? nullptr : java_.Array(sort == 62 ? "" : bytes);
  }

  jbyteArray Signal(int usual_frames) {
    if (!calls_.OneIn(8)) return ArrayOrNone(signal_.Next(usual_frames));
    // The shift gives a modulus of 1 to 4096, so this asks for 1 to 4096 frames and favours short
    // portions. The cut then takes less than 2 * lead_count_ bytes: at most 5 with three leads.
    std::string bytes = signal_.Next(1 + calls_.Below(0x10000) % (1 << calls_.Below(13)));
    bytes.resize(bytes.size() - calls_.Below(2 * lead_count_));
    return ArrayOrNone(bytes);
  }

  /// A host may name any directory, and that is then the library's. Here it has any name, but lies in Home().work.
  std::string DescribeDirectory() {
    std::string name(calls_.OneIn(2) ? calls_.Bytes(calls_.Below(12)) : "");
    if (calls_.OneIn(32)) name = Repeated(name, 500);
    // Keeps the name from climbing out of the work directory. Each pass replaces the first dot of
    // a pair: "..." becomes "_.." and then "__.".
    for (std::size_t dots; (dots = name.find("..")) != std::string::npos;) name[dots] = '_';
    return calls_.OneOf<std::string>({Home().work, "recording/", "./us/../recording//"}) + name;
  }

  void Initialize() {
    const std::string directory = DescribeDirectory();
    std::error_code impossible_name;
    // The comma creates the directory first and then tests the error code. When this fails, the
    // library still gets the path, but no files are put there.
    const bool exists = directory.size() < 200 && directory.find('\0') == std::string::npos &&
                        (fs::create_directories(directory, impossible_name), !impossible_name);
    if (exists && !calls_.OneIn(16)) PutFiles(directory + '/', files_);
    AllowDirectories({directory, Home().rules, Home().log});

    // Path and data are drawn in separate statements because C++ leaves open in which order the
    // arguments of one call are evaluated, and an input must repeat exactly.
    const jbyteArray path = ArrayOrNone(calls_.OneOf({"", "", " ", "\t\n"}) + directory);
    const jbyteArray data = Signal(kInitialFrames);
    jbyteArray answer = nullptr;
    Call([&] { answer = Java_com_qel_processor_monitoring_TMONITORING_Initialize(&java_, nullptr, path, data); });
    if (answer == nullptr) return;
    CheckAnswer(Bytes(answer).bytes);
    NoteStart();
  }

  std::string DescribeSettings() {
    const int sort = calls_.Below(16);
    // A sort of 13 gives 13e-1, which is 1.3.
    if (sort < 14) return "{\"stLevel\":" + std::to_string(sort) + "e-1}";
    std::string bytes(calls_.Bytes(calls_.Below(8)));
    if (calls_.OneIn(32)) bytes = Repeated(bytes, 6000);  // more than a line of the log takes
    return sort == 14 ? "{\"stLevel\":" + bytes + '}' : bytes;
  }

  void AddPortion() {
    const jbyteArray portion = Signal(kSecond);
    const jbyteArray settings = ArrayOrNone(DescribeSettings());
    AllowDirectories({Home().log});
    Call([&] {
      last_answer_ = Java_com_qel_processor_monitoring_TMONITORING_AddPortion(&java_, nullptr, portion, settings);
    });
  }

  void Sum() {
    // Multiples of 2^24 make it easy to leave the range of int: 127 and 1 already add up to 2^31.
    const auto number = [this] { return calls_.Between(-128, 127) * 0x1000000; };
    const int a = number();
    const int b = number();
    Call([&] {
      Java_com_qel_processor_monitoring_TMONITORING_summ(&java_, nullptr, a, b);
      // This has to happen inside the lambda, as Call looks for a pending exception right after
      // it.
      java_.exception.clear();  // the one call that may throw
    });
  }

  JavaMachine java_;
  Input calls_;
  const int lead_count_;
  const Files files_;
  DescribedSignal signal_;
  jbyteArray last_answer_ = nullptr;
};

}  // namespace

void MakeHostCalls(Input& input) {
  ResetRecordedData();
  ActiveLog.reset();
  // An empty name makes the next TMyLog work out its path from the current directory, as in a new
  // process.
  LogFileName.clear();
  PortionCounter = 0;
  PutFiles(Home().work, {});
  // The log gets 7 bytes to itself, so what Host reads doesn't depend on how many of them
  // LeaveOldLog uses.
  Input of_log(input.Bytes(7));
  LeaveOldLog(of_log);
  Host(input).MakeCalls();
}

}  // namespace ecg::fuzz
