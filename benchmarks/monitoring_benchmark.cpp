// Time and memory of the two calls that a host waits for: the start of a recording and a portion of one second.
// They are made through the entry points and timed by the clock, with a log that is as full as after an hour's work.
//
//     apt-get install libbenchmark-dev
//     cmake -S . -B build/release && cmake --build build/release --target monitoring_benchmark
//     build/release/monitoring_benchmark

#include <benchmark/benchmark.h>

#include <fstream>
#include <string>
#include <utility>

#include "support/java_machine.h"
#include "support/synthetic_ecg.h"
#include "support/test_log.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

constexpr std::size_t kBytesPerSecond = 250 * 12 * 2;

/// Resident memory of this process in megabytes.
double ResidentMemory() {
  std::ifstream status("/proc/self/status");
  std::string word;
  while (status >> word) {
    double kilobytes = 0;
    if (word == "VmRSS:" && status >> kilobytes) return kilobytes / 1024;
  }
  return 0;
}

std::string Signal(double seconds) { return EcgSignal({.seconds = seconds, .beats = RegularBeats(seconds, 0.8)}); }

/// A host with a working directory and a log.
class Host {
 public:
  Host() {
    for (int portion = 2601; portion <= 3600; ++portion) WriteLog("portionindex: ", std::to_string(portion));
    full_log_ = log_.Text();
  }

  /// Hundreds of starts in a row would leave a log of nothing but their long answers, which no device has.
  void RestoreLog() const { directory_.Write("log/monitoring.log", full_log_); }

  /// These say whether the library did the work.
  bool Initialize(const std::string& rest) {
    const std::string answer = Take(Java_com_qel_processor_monitoring_TMONITORING_Initialize(
        &java_, nullptr, java_.Array(directory_.Path()), java_.Array(rest)));
    return answer.find(R"("exitcode" : "0")") != std::string::npos;
  }
  bool AddPortion(const std::string& portion) {
    const std::string answer = Take(Java_com_qel_processor_monitoring_TMONITORING_AddPortion(
        &java_, nullptr, java_.Array(portion), java_.Array(R"({"stLevel": 1})")));
    return !answer.empty() && answer.find(R"("LOG")") == std::string::npos;
  }

 private:
  std::string Take(jbyteArray array) {
    std::string answer = array == nullptr ? "" : std::move(Bytes(array).bytes);
    java_.arrays.clear();
    return answer;
  }

  JavaMachine java_;
  const WorkingDirectory directory_;
  const TestLog log_{directory_};
  std::string full_log_;
};

/// The memory that the first recording of the process takes. Signal and directory exist before.
double MemoryOfFirstRecording(Host& host, const std::string& rest) {
  const double before = ResidentMemory();
  host.Initialize(rest);
  return ResidentMemory() - before;
}

void StartRecording(benchmark::State& state) {
  Host host;
  const std::string rest = Signal(10);
  static const double first = MemoryOfFirstRecording(host, rest);
  const double before = ResidentMemory();
  for (auto _ : state) {
    state.PauseTiming();
    host.RestoreLog();
    state.ResumeTiming();
    if (!host.Initialize(rest)) return state.SkipWithError("the recording did not start");
  }
  state.counters["first_adds_MB"] = first;
  state.counters["later_add_MB"] = ResidentMemory() - before;
}
BENCHMARK(StartRecording)->Unit(benchmark::kMillisecond)->UseRealTime();

void PortionOfOneSecond(benchmark::State& state) {
  Host host;
  const std::string signal = Signal(600);
  std::size_t position = 10 * kBytesPerSecond;
  host.Initialize(signal.substr(0, position));
  const double before = ResidentMemory();
  for (auto _ : state) {
    if (!host.AddPortion(signal.substr(position, kBytesPerSecond))) return state.SkipWithError("a portion failed");
    position += kBytesPerSecond;
  }
  state.counters["adds_MB"] = ResidentMemory() - before;
}
// As many seconds as the signal has behind the ECG at rest.
BENCHMARK(PortionOfOneSecond)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(590);

}  // namespace
}  // namespace ecg

BENCHMARK_MAIN();
