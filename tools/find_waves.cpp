// Shows what the analysis of the ECG at rest finds in recordings: for the builders of this library, who compare it with
// the marks of cardiologists.
//
//     find_waves RECORD.ecg... > found.csv
//
// A record holds 10 seconds of 12 leads as the host delivers them. Where a "records.csv" lies beside it, the columns
// sex (M or F), age and pacing (any text = a pacemaker) of its line describe the patient.
//
// The table has a line for each P wave, QRS complex and T wave of each lead: record,lead,wave,onset,peak,end, with
// samples counted from 0 and an empty field where nothing was found. Cycles that the analysis excludes, such as a
// complex cut by the record's edge, are left out. Of a cycle that a lead could not delineate there is only the QRS
// complex, as the search for cycles found it.
//
// The bounds are the landmarks of the lead (cycle_landmarks.h). That of the P end is a bend of the polyline and often
// lies within the PQ segment: the P duration is measured to an earlier sample, which isn't kept.

#include <cstdlib>
#include <exception>
#include <filesystem>
#include <initializer_list>
#include <iostream>
#include <string>

#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/cycle_tables.h"
#include "support/rest_records.h"

namespace ecg {
namespace {

constexpr Table<const char*, 1, kMaxLeads> kLeadColumn{"i",  "ii", "iii", "avr", "avl", "avf",
                                                       "v1", "v2", "v3",  "v4",  "v5",  "v6"};

std::string Sample(int position) { return position > 0 ? std::to_string(position - 1) : ""; }

/// The one among these apexes of a wave that lies farthest from the level at the QRS onset, 0 = there is none.
int MainApex(int lead, int cycle, std::initializer_list<int> apexes) {
  const auto& landmarks = CycleLandmarkTable[lead][cycle];
  const auto height = [&](int x) {
    return std::abs(RecordSignal[lead][x] - RecordSignal[lead][landmarks[Landmark::kQrsOnset]]);
  };
  int found = 0;
  for (const int apex : apexes) {
    const int x = landmarks[apex];
    if (x > 0 && (found == 0 || height(x) > height(found))) found = x;
  }
  return found;
}

void PrintCycle(const std::string& record, int lead, int cycle) {
  const auto print = [&](const char* wave, int onset, int peak, int end) {
    if (peak <= 0) return;
    std::cout << record << ',' << kLeadColumn[lead] << ',' << wave << ',' << Sample(onset) << ',' << Sample(peak) << ','
              << Sample(end) << '\n';
  };
  const auto& landmarks = CycleLandmarkTable[lead][cycle];
  if (CycleRejected[lead][cycle] != kCycleAccepted || landmarks[Landmark::kQrsOnset] <= 0) {
    const auto point = [&](int number) -> int { return QrsPointTable[number][lead][cycle]; };
    print("QRS", point(kQrsOnset), point(kRPeak), point(kQrsEnd));
    return;
  }
  const auto print_wave = [&](const char* wave, int onset, std::initializer_list<int> apexes, int end) {
    print(wave, landmarks[onset], MainApex(lead, cycle, apexes), landmarks[end]);
  };
  if (landmarks[Landmark::kPApex] > 0) {
    print_wave("P", Landmark::kPOnset, {Landmark::kFirstPApex, Landmark::kPApex}, Landmark::kPEnd);
  }
  print_wave("QRS", Landmark::kQrsOnset,
             {Landmark::kQApex, Landmark::kRApex, Landmark::kSApex, Landmark::kSecondRApex, Landmark::kLastSApex},
             Landmark::kJPoint);
  print_wave("T", Landmark::kTOnset, {Landmark::kTApex, Landmark::kSecondTApex}, Landmark::kTEnd);
}

void PrintRecord(const std::filesystem::path& path) {
  AnalyzeRestRecord(path);
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
      if (CycleType[1][cycle] != kExcludedCycle) PrintCycle(path.stem(), lead, cycle);
    }
  }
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
