#pragma once

#include <map>
#include <string>
#include <vector>

#include "../../monitoring/forms/described_beats.h"
#include "monitoring/current_beat.h"
#include "recording/processing_options.h"
#include "support/hand_filled_beats.h"
#include "support/working_directory.h"

namespace ecg::described_beats {

inline ComplexRecord RecordOf(const Shape& shape, int timing_grade = 0) {
  ComplexRecord record{};
  Describe(record.Descriptor, shape);
  record.LeadCodes.Fill(kCleanLead);
  record.TimingGrade = timing_grade;
  return record;
}

/// Writes "Param.tmp" for all beats but the last: normal complexes, except for the given beats.
inline void StoreComplexes(const WorkingDirectory& directory, const std::map<int, ComplexRecord>& special = {}) {
  const ComplexRecord normal = RecordOf(kNormal);
  std::string bytes;
  for (int beat = 1; beat < BeatCount; ++beat) {
    const ComplexRecord& record = special.contains(beat) ? special.at(beat) : normal;
    bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
  }
  directory.Write("Param.tmp", bytes);
  WorkDirectory = directory.Path();
}

/// The entries of a per-beat table from `first` to `last`.
inline std::vector<int> Entries(const auto& table, int first, int last) {
  std::vector<int> entries;
  for (int beat = first; beat <= last; ++beat) entries.push_back(table[beat]);
  return entries;
}

}  // namespace ecg::described_beats
