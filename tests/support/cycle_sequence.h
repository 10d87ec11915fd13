#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "recording/working_files.h"
#include "support/pulses.h"

namespace ecg {

// Cycles for the rules on rhythm, which read tables and no signal. Types and patterns are written one digit a cycle.

/// Starts the ten-second record of an adult. `intervals` are those before its cycles; the means are `mean_rr`.
inline void StartCycleSequence(const std::vector<int>& intervals, int mean_rr = 200, int lead_count = 12) {
  StartFlatRecord(lead_count);
  ClearEcgResult();
  PatientAge = 50;
  Cikl[1] = intervals.size();
  int onset = 0;
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
    RRInterval[1][cycle - 1] = intervals[cycle - 1];
    CycleQrsOnset[1][cycle] = onset += intervals[cycle - 1];
  }
  RRInterval[1][Cikl[1]] = PassMeanRR[1] = RecordMeanRR = RegularMeanRR = mean_rr;
  RecordHeartRate = InitialHeartRate = LowestHeartRate = HighestHeartRate = 15'000 / mean_rr;
}

inline void SetCycleDigits(Table<Byte, 1, kMaxPasses, 1, kMaxCycles>& table, std::string_view digits) {
  for (std::size_t i = 0; i < digits.size(); ++i) table[1][static_cast<int>(i) + 1] = digits[i] - '0';
}

inline std::string CycleTypeDigits() {
  std::string digits;
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) digits += std::to_string(CycleType[1][cycle]);
  return digits;
}

/// The RhythmFindings that are raised, in ascending order.
inline std::vector<int> RaisedFindings() {
  std::vector<int> findings;
  for (int finding = 0; finding <= RhythmFindings.kLast; ++finding) {
    if (RhythmFindings[finding] != 0) findings.push_back(finding);
  }
  return findings;
}

}  // namespace ecg
