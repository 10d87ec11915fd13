// Shows what the analysis of the ECG at rest finds in recordings: for the builders of this library, who compare it with
// the marks of cardiologists.
//
//     find_waves RECORD.ecg... > found.csv
//
// A record holds 10 seconds of 12 leads as the host delivers them. The table has a line for each lead and beat:
// record,lead,wave,onset,peak,end, with samples counted from 0 and an empty field where nothing was found. Cycles that
// the analysis excludes, such as a complex cut by the record's edge, are left out.

#include <exception>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <string>

#include "base/errors.h"
#include "host/recording_start.h"
#include "record_analysis/cycle_tables.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

constexpr Table<const char*, 1, kMaxLeads> kLeadColumn{"i",  "ii", "iii", "avr", "avl", "avf",
                                                       "v1", "v2", "v3",  "v4",  "v5",  "v6"};

std::string ReadFile(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

std::string Sample(int position) { return position > 0 ? std::to_string(position - 1) : ""; }

void PrintQrsComplexes(const std::string& record) {
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
      const auto point = [&](int number) { return Sample(QrsPointTable[number][lead][cycle]); };
      if (CycleType[1][cycle] == kExcludedCycle || point(kRPeak).empty()) continue;
      std::cout << record << ',' << kLeadColumn[lead] << ",QRS," << point(kQrsOnset) << ',' << point(kRPeak) << ','
                << point(kQrsEnd) << '\n';
    }
  }
}

void PrintRecord(const std::filesystem::path& path) {
  const std::string signal = ReadFile(path);
  const WorkingDirectory directory;
  if (signal.empty() || InitializeRecording(directory.Path(), signal).empty()) {
    throw Error(path.string() + " can't be analysed");
  }
  PrintQrsComplexes(path.stem());
}

}  // namespace
}  // namespace ecg

int main(int argc, char** argv) {
  if (argc < 2) {
    std::cerr << "usage: find_waves RECORD.ecg... > found.csv\n";
    return 2;
  }
  try {
    std::cout << "record,lead,wave,onset,peak,end\n";
    for (int i = 1; i < argc; ++i) ecg::PrintRecord(argv[i]);
  } catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
  }
}
