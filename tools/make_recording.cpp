// Makes a recording to replay: a working directory as a recorder leaves it, and beside it the signal that its host
// delivers, "signal.ecg" (16-bit little-endian samples in microvolts, 12 leads, 250 frames a second). The first 10
// seconds are the initial signal of the recording, the rest comes in portions.
//
//     make_recording DIRECTORY [SECONDS]

#include <charconv>
#include <cstring>
#include <exception>
#include <filesystem>
#include <iostream>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/record_file.h"
#include "support/synthetic_ecg.h"
#include "support/working_directory.h"

namespace {

constexpr double kRestSeconds = 10.0;
constexpr double kInterval = 0.8;
constexpr int kMaxSeconds = 24 * 60 * 60;

/// Normal beats, and in every half minute after the ECG at rest two ventricular extrasystoles, a supraventricular one
/// and a pause.
std::vector<ecg::SyntheticBeat> Beats(double seconds) {
  std::vector<ecg::SyntheticBeat> beats;
  double time = 0.5;
  for (int count = 0; time < seconds - 0.5; ++count) {
    beats.push_back({time});
    time += kInterval;
    if (time < kRestSeconds + 2) continue;
    switch (count % 36) {
      case 16:
      case 22:  // followed by a full compensatory pause
        beats.push_back({time - 0.3, ecg::BeatKind::kVentricularPremature});
        time += kInterval;
        break;
      case 28:
        beats.push_back({time - 0.25, ecg::BeatKind::kSupraventricularPremature});
        time += kInterval - 0.2;
        break;
      case 34:
        time += 1.7;
        break;
    }
  }
  return beats;
}

int ParseSeconds(const char* text) {
  int seconds = 0;
  const auto [end, error] = std::from_chars(text, text + std::strlen(text), seconds);
  return error == std::errc() && *end == '\0' && seconds >= 1 && seconds <= kMaxSeconds ? seconds : 0;
}

void MakeRecording(const std::string& directory, int seconds) {
  std::filesystem::create_directories(directory);
  ecg::WriteRecorderFiles(directory, 12);
  const std::string signal =
      ecg::EcgSignal({.seconds = static_cast<double>(seconds), .beats = Beats(seconds), .noise = 8.0});
  const std::string path = directory + "/signal.ecg";
  if (ecg::ReplaceFile(path, signal) != ecg::IoResult::kOk) throw std::runtime_error("can't write " + path);
}

}  // namespace

int main(int argc, char** argv) {
  const int seconds = argc == 3 ? ParseSeconds(argv[2]) : 60;
  if (argc < 2 || argc > 3 || seconds == 0) {
    std::cerr << "usage: make_recording DIRECTORY [SECONDS]\n";
    return 2;
  }
  try {
    MakeRecording(argv[1], seconds);
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
