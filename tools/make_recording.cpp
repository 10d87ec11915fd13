// Makes a recording to replay: a working directory as a recorder leaves it, and beside it the signal that its host
// delivers, "signal.ecg" (16-bit little-endian samples in microvolts, 12 leads, 250 frames a second). The first 10
// seconds are the initial signal of the recording, the rest comes in portions.
//
//     make_recording DIRECTORY [SECONDS]
//     make_recording DIRECTORY FILE.ecg LEADS    with the signal of this file, which has so many leads
//     make_recording DIRECTORY ward | racing     with a signal that can be played over and over; "events.txt" gives the
//                                                extrasystoles (ventricular, supraventricular) and pauses of a round

#include <exception>
#include <filesystem>
#include <iostream>
#include <stdexcept>
#include <string>

#include "base/number_text.h"
#include "base/record_file.h"
#include "recording/lead_list.h"
#include "support/real_recordings.h"
#include "support/synthetic_ecg.h"
#include "support/synthetic_rhythm.h"
#include "support/ward_signal.h"
#include "support/working_directory.h"

namespace {

constexpr int kMaxSeconds = 24 * 60 * 60;

/// A number from 1 to `largest`; 0 for any other text.
int ParseCount(const char* text, int largest) {
  const int count = ecg::ParseNumber<int>(text).value_or(0);
  return count >= 1 && count <= largest ? count : 0;
}

void WriteFile(const std::string& path, const std::string& bytes) {
  if (ecg::ReplaceFile(path, bytes) != ecg::IoResult::kOk) throw std::runtime_error("can't write " + path);
}

void WriteRecording(const std::string& directory, const std::string& signal, int lead_count) {
  std::filesystem::create_directories(directory);
  ecg::WriteRecorderFiles(directory, lead_count);
  WriteFile(directory + "/signal.ecg", signal);
}

void WriteEndlessRecording(const std::string& directory, const ecg::EndlessSignal& round) {
  WriteRecording(directory, round.signal, ecg::kMaxLeads);
  std::string counts;
  for (const int count : {round.ventricular, round.supraventricular, round.pauses}) {
    counts += std::to_string(count) + '\n';
  }
  WriteFile(directory + "/events.txt", counts);
}

}  // namespace

int main(int argc, char** argv) {
  const bool signal_is_given = argc == 4;
  const std::string kind = argc == 3 ? argv[2] : "";
  const bool is_endless = kind == "ward" || kind == "racing";
  const int seconds = argc == 3 && !is_endless ? ParseCount(argv[2], kMaxSeconds) : 60;
  const int lead_count = signal_is_given ? ParseCount(argv[3], ecg::kMaxLeads) : ecg::kMaxLeads;
  if (argc < 2 || argc > 4 || seconds == 0 || lead_count == 0) {
    std::cerr << "usage: make_recording DIRECTORY [SECONDS | ward | racing | FILE.ecg LEADS], with 1 to 12 leads\n";
    return 2;
  }
  try {
    if (is_endless) {
      WriteEndlessRecording(argv[1], kind == "ward" ? ecg::WardSignal() : ecg::RacingSignal());
    } else {
      WriteRecording(argv[1],
                     signal_is_given ? ecg::ReadWholeFile(argv[2]) : ecg::EcgSignal(ecg::SampleRecording(seconds)),
                     lead_count);
    }
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
