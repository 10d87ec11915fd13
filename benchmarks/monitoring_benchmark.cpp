// Time and memory of the two calls that a host waits for: the start of a recording and a portion of one second.
//
//     apt-get install libbenchmark-dev
//     cmake -S . -B build/release && cmake --build build/release --target monitoring_benchmark
//     build/release/monitoring_benchmark

#include <benchmark/benchmark.h>

#include <fstream>
#include <string>

#include "host/portion_intake.h"
#include "host/recording_start.h"
#include "support/synthetic_ecg.h"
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

/// The memory that the first recording of the process takes. Signal and directory exist before.
double MemoryOfFirstRecording(const WorkingDirectory& directory, const std::string& rest) {
  const double before = ResidentMemory();
  InitializeRecording(directory.Path(), rest);
  return ResidentMemory() - before;
}

void StartRecording(benchmark::State& state) {
  const WorkingDirectory directory;
  const std::string rest = Signal(10);
  static const double first = MemoryOfFirstRecording(directory, rest);
  const double before = ResidentMemory();
  for (auto _ : state) benchmark::DoNotOptimize(InitializeRecording(directory.Path(), rest));
  state.counters["first_adds_MB"] = first;
  state.counters["later_add_MB"] = ResidentMemory() - before;
}
BENCHMARK(StartRecording)->Unit(benchmark::kMillisecond);

void PortionOfOneSecond(benchmark::State& state) {
  const WorkingDirectory directory;
  const std::string signal = Signal(600);
  InitializeRecording(directory.Path(), signal.substr(0, 10 * kBytesPerSecond));
  const double before = ResidentMemory();
  std::size_t position = 10 * kBytesPerSecond;
  for (auto _ : state) {
    benchmark::DoNotOptimize(ReceivePortion(std::string_view(signal).substr(position, kBytesPerSecond), 10));
    position += kBytesPerSecond;
  }
  state.counters["adds_MB"] = ResidentMemory() - before;
}
// As many seconds as the signal has behind the ECG at rest.
BENCHMARK(PortionOfOneSecond)->Unit(benchmark::kMillisecond)->Iterations(590);

}  // namespace
}  // namespace ecg

BENCHMARK_MAIN();
