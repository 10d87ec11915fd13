// Shows what the analysis of the ECG at rest finds in recordings: for the builders of this library, who compare it with
// the marks of cardiologists.
//
//     find_waves RECORD.ecg... > found.csv
//
// A record holds 10 seconds of 12 leads as the host delivers them. The table has a line for each lead and beat:
// record,lead,wave,onset,peak,end, with samples counted from 0 and an empty field where nothing was found. Cycles that
// the analysis excludes, such as a complex cut by the record's edge, are left out.

#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <string>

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

}  // namespace
}  // namespace ecg

int main(int argc, char** argv) {
  if (argc < 2) {
    std::cerr << "usage: find_waves RECORD.ecg... > found.csv\n";
    return 1;
  }
  const std::filesystem::path home = std::filesystem::current_path();
  std::cout << "record,lead,wave,onset,peak,end\n";
  for (int i = 1; i < argc; ++i) {
    const std::filesystem::path path = home / argv[i];
    const ecg::WorkingDirectory directory;
    std::filesystem::current_path(directory.Path());  // the log goes there too
    if (ecg::InitializeRecording(directory.Path(), ecg::ReadFile(path)).empty()) {
      std::cerr << path << " can't be started\n";
      return 1;
    }
    ecg::PrintQrsComplexes(path.stem());
  }
}
