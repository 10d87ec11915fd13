// Time and memory of the two calls that a host waits for: the start of a recording and a portion of one second.
// They are made through the entry points, with a log that is as full as after an hour's work. On a desktop core a start
// should stay under 50 ms, every portion under 10 ms, a day of 12 leads under 30 s and its analysis under 20 s. Where
// the machine has other work, read the column "CPU".
//
//     apt-get install libbenchmark-dev
//     cmake -S . -B build/release && cmake --build build/release --target monitoring_benchmark
//     build/release/monitoring_benchmark

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "host/portion_intake.h"
#include "support/java_machine.h"
#include "support/test_log.h"
#include "support/ward_signal.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

constexpr std::size_t kBytesPerSecond = 250 * 12 * 2;
constexpr int kSecondsAtRest = 10;
constexpr int kSecondsPerDay = 24 * 60 * 60;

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

/// Seconds that this thread has spent on a processor, in the system or outside.
double CpuTime() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec + time.tv_nsec * 1e-9;
}

/// So many seconds of a patient on a ward, from this one on.
std::string Signal(int first_second, int seconds) {
  static const std::string round = WardSignal().signal;
  return round.substr(first_second % (round.size() / kBytesPerSecond) * kBytesPerSecond, seconds * kBytesPerSecond);
}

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
  const std::string rest = Signal(0, kSecondsAtRest);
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

/// All portions of a day, one second each. It is played twice and each portion counts with its better time: a moment
/// in which the machine was busy doesn't strike the same one again.
void WholeDay(benchmark::State& state) {
  Host host;
  std::vector<double> costs(kSecondsPerDay - kSecondsAtRest, HUGE_VAL);
  for (auto _ : state) {
    host.Initialize(Signal(0, kSecondsAtRest));
    const double before = ResidentMemory();
    int second = kSecondsAtRest;
    for (double& cost : costs) {
      const double start = CpuTime();
      if (!host.AddPortion(Signal(second++, 1))) return state.SkipWithError("a portion failed");
      cost = std::min(cost, CpuTime() - start);
    }
    state.counters["adds_MB"] = ResidentMemory() - before;
  }
  state.counters["slowest_portion_ms"] = 1000 * std::ranges::max(costs);
}
BENCHMARK(WholeDay)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(2);

/// The share of the analysis in that day: without intake, answers and log. The column "Time" is its CPU time.
void AnalysisOfADay(benchmark::State& state) {
  Host host;
  host.Initialize(Signal(0, kSecondsAtRest));
  double spent = 0;
  const auto timed_analysis = [&spent] {
    const double start = CpuTime();
    RRst();
    spent += CpuTime() - start;
  };
  for (auto _ : state) {
    for (int second = kSecondsAtRest; second < kSecondsPerDay; ++second) {
      ReceivePortion(Signal(second, 1), /*st_level=*/10, timed_analysis);
    }
    state.SetIterationTime(spent);
  }
}
BENCHMARK(AnalysisOfADay)->Unit(benchmark::kSecond)->UseManualTime()->Iterations(1);

}  // namespace
}  // namespace ecg

BENCHMARK_MAIN();
