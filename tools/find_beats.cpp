// Shows what the monitoring finds in long recordings: for the builders of this library, who compare it with the marks
// of cardiologists.
//
//     find_beats [--passes] [--leads 2,7,11] [--bad hum 1] FOLDER [RECORD...] > found.csv
//
// The folder has a file RECORD.ecg for each recording, and "records.csv" with their numbers of leads and pacemakers
// (see support/real_recordings.h). All recordings, or those named, are played as a host would, in portions of one
// second; with --leads as if only these of their leads had been recorded. With --bad, leads of the result are disturbed
// by 1 mV after 20 seconds: by hum, muscle, wander or jumps (see support/bad_electrode.h).
//
// The table has a line for each beat, as it stands when the recording has ended: record,sample,class,af,pq,qrs,qt. The
// sample is that of the QRS onset, counted from 0; af is 1 in a block that was graded as fibrillation; intervals are in
// milliseconds. An empty field = not measured. Standard error has a line for each recording with the number of errors
// that the guard around the analysis caught.
//
// With --passes the passes over the stored beats run at the end of each recording, and class and af are what they
// leave. Standard error then also has the rhythms, their durations and the variability of the heart rate. Lines and ST
// episodes only come from passes over parts, so for these the recording is played once more.

#include <exception>
#include <filesystem>
#include <iostream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "base/number_text.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/data_blocks.h"
#include "record_passes/durations/rhythm_durations.h"
#include "recording/beat_tables.h"
#include "recording/monitoring_events.h"
#include "recording/monitoring_result.h"
#include "support/bad_electrode.h"
#include "support/played_passes.h"
#include "support/real_recordings.h"
#include "support/test_host.h"

namespace ecg {
namespace {

struct Options {
  bool passes = false;
  /// Empty = all.
  std::vector<int> leads;
  BadElectrode bad_electrode;
  std::filesystem::path folder;
  std::vector<std::string> records;
};

/// What is no number becomes 0, a lead that no recording has.
std::vector<int> ParseLeads(const std::string& list) {
  std::vector<int> leads;
  std::istringstream fields(list);
  for (std::string field; std::getline(fields, field, ',');) leads.push_back(ParseNumber<int>(field).value_or(0));
  return leads;
}

const std::map<std::string, Disturbance> kDisturbances = {{"hum", Disturbance::kHum},
                                                          {"muscle", Disturbance::kMuscle},
                                                          {"wander", Disturbance::kWander},
                                                          {"jumps", Disturbance::kJumps}};

/// The folder stays empty when the arguments make no sense.
Options ParseOptions(const std::vector<std::string>& arguments) {
  Options options;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    if (arguments[i] == "--passes") {
      options.passes = true;
    } else if (arguments[i] == "--leads" && i + 1 < arguments.size()) {
      options.leads = ParseLeads(arguments[++i]);
    } else if (arguments[i] == "--bad" && i + 2 < arguments.size() && kDisturbances.contains(arguments[i + 1])) {
      options.bad_electrode.disturbance = kDisturbances.at(arguments[++i]);
      options.bad_electrode.leads = ParseLeads(arguments[++i]);
    } else if (arguments[i].starts_with("--")) {
      return {};
    } else if (options.folder.empty()) {
      options.folder = arguments[i];
    } else {
      options.records.push_back(arguments[i]);
    }
  }
  return options;
}

std::string Milliseconds(int samples) {
  return samples > 0 ? std::to_string(samples * 1000 / TestHost::kFramesPerSecond) : "";
}

/// The field "af" by beat number.
std::vector<std::string> FibrillationOfBlocks() {
  std::vector<std::string> fields(BeatCount + 1);
  for (int block = 1; block <= kMaxDataBlocks; ++block) {
    const DataBlock& beats = DataBlockTable[block];
    const int grade = BlockIrregularityGrades[block];
    if (grade == 0 || beats.first == 0) continue;
    for (int beat = beats.first; beat <= beats.last && beat <= BeatCount; ++beat) {
      fields[beat] = grade == kFibrillationBlock ? '1' : '0';
    }
  }
  return fields;
}

std::vector<std::string> FibrillationOfEpisodes(const TestHost& host) {
  std::vector<std::string> fields(1);
  for (const MarkedRhythm& marked : MarkedRhythms(host)) {
    fields.resize(marked.last_beat + 1, marked.rhythm == kFibrillationRhythm ? "1" : "0");
  }
  return fields;
}

void PrintBeats(const std::string& record, int frames_before, const std::vector<std::string>& fibrillation) {
  for (int beat = 1; beat <= BeatCount; ++beat) {
    const int onset = BeatOnset[beat];
    std::cout << record << ',' << frames_before + onset - 1 << ',' << int{BeatClasses[beat]} << ','
              << fibrillation[beat] << ',' << Milliseconds(BeatPQ[beat]) << ','
              << Milliseconds(BeatQrsEnd[beat] - onset) << ',' << Milliseconds(BeatTEnd[beat] - onset) << '\n';
  }
}

void PrintRhythms(const TestHost& host) {
  for (const MarkedRhythm& marked : MarkedRhythms(host)) {
    std::cerr << "  " << FixedText(marked.from, 1) << " to " << FixedText(marked.to, 1) << " s: rhythm "
              << marked.rhythm << ", " << RhythmNames[marked.rhythm] << '\n';
  }
  for (int rhythm = kUndeterminedRhythm; rhythm <= kSinusArrhythmia; ++rhythm) {
    if (RhythmEpisodeCounts[rhythm] == 0) continue;
    std::cerr << "  runs of rhythm " << rhythm << ": " << RhythmDurationLine(rhythm) << '\n';
  }
  std::cerr << "  SDNN " << int{MonitoringResult.Sdnn} << " ms, RMSSD " << int{MonitoringResult.Rmssd} << " ms, pNN50 "
            << int{MonitoringResult.Pnn50} << " %\n";
}

void PrintLinesOfParts(const RealRecording& recording) {
  TestHost host(recording.lead_count, recording.paced);
  std::vector<TimedLine> lines;
  RunPassesInParts(host, lines);
  host.Play(recording.signal);
  for (const TimedLine& line : lines) std::cerr << "  at " << FixedText(line.time, 0) << " s: " << line.text << '\n';
  for (const Ep_st_& episode : StoredStEpisodes(host.Directory())) std::cerr << "  " << StEpisodeText(episode) << '\n';
  std::cerr << "  in parts: " << host.ErrorCount() << " errors\n" << host.Errors();
}

void PlayRecording(const RealRecording& recording, bool passes) {
  TestHost host(recording.lead_count, recording.paced);
  if (!host.Play(recording.signal)) {
    std::cerr << recording.name << ": every start was refused\n";
    return;
  }
  std::cerr << recording.name << ": " << int{BeatCount} << " beats, " << host.ErrorCount() << " errors\n"
            << host.Errors();
  if (passes) RunPassesOverRecording();
  PrintBeats(recording.name, host.FramesBefore(), passes ? FibrillationOfEpisodes(host) : FibrillationOfBlocks());
  if (!passes) return;
  PrintRhythms(host);
  PrintLinesOfParts(recording);
}

void FindBeats(const Options& options) {
  std::vector<std::filesystem::path> paths;
  for (const std::string& record : options.records) paths.push_back(options.folder / (record + ".ecg"));
  if (paths.empty()) paths = ListRecordings(options.folder);

  std::cout << "record,sample,class,af,pq,qrs,qt\n";
  for (const std::filesystem::path& path : paths) {
    RealRecording recording = ReadRecording(path);
    if (!options.leads.empty()) recording = WithLeads(recording, options.leads);
    recording.signal = WithBadElectrode(recording.signal, recording.lead_count, options.bad_electrode);
    PlayRecording(recording, options.passes);
  }
}

}  // namespace
}  // namespace ecg

int main(int argc, char** argv) {
  try {
    const ecg::Options options = ecg::ParseOptions({argv + 1, argv + argc});
    if (options.folder.empty()) {
      std::cerr << "usage: find_beats [--passes] [--leads 2,7,11] [--bad hum 1] FOLDER [RECORD...] > found.csv\n";
      return 2;
    }
    ecg::FindBeats(options);
  } catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
  }
}
