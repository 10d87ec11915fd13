// Makes a recording to replay: a working directory as a recorder leaves it, and beside it the signal that its host
// delivers, "signal.ecg" (16-bit little-endian samples in microvolts, 12 leads, 250 frames a second). The first 10
// seconds are the initial signal of the recording, the rest comes in portions.
//
//     make_recording DIRECTORY [SECONDS]
//     make_recording DIRECTORY FILE.ecg LEADS    with the signal of this file, which has so many leads

#include <exception>
#include <filesystem>
#include <iostream>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/number_text.h"
#include "base/record_file.h"
#include "recording/lead_list.h"
#include "support/real_recordings.h"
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

/// A number from 1 to `largest`; 0 for any other text.
int ParseCount(const char* text, int largest) {
  const int count = ecg::ParseNumber<int>(text).value_or(0);
  return count >= 1 && count <= largest ? count : 0;
}

std::string MadeSignal(int seconds) {
  return ecg::EcgSignal({.seconds = static_cast<double>(seconds), .beats = Beats(seconds), .noise = 8.0});
}

void WriteRecording(const std::string& directory, const std::string& signal, int lead_count) {
  std::filesystem::create_directories(directory);
  ecg::WriteRecorderFiles(directory, lead_count);
  const std::string path = directory + "/signal.ecg";
  if (ecg::ReplaceFile(path, signal) != ecg::IoResult::kOk) throw std::runtime_error("can't write " + path);
}

}  // namespace

int main(int argc, char** argv) {
  const bool signal_is_given = argc == 4;
  const int seconds = argc == 3 ? ParseCount(argv[2], kMaxSeconds) : 60;
  const int lead_count = signal_is_given ? ParseCount(argv[3], ecg::kMaxLeads) : ecg::kMaxLeads;
  if (argc < 2 || argc > 4 || seconds == 0 || lead_count == 0) {
    std::cerr << "usage: make_recording DIRECTORY [SECONDS | FILE.ecg LEADS], with 1 to 12 leads\n";
    return 2;
  }
  try {
    WriteRecording(argv[1], signal_is_given ? ecg::ReadWholeFile(argv[2]) : MadeSignal(seconds), lead_count);
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
