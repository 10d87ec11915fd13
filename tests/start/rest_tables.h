#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "monitoring/forms/form_table.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/qt_interval.h"
#include "recording/monitoring_result.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"
#include "start/patient_limits.h"
#include "start/rest_cycles.h"
#include "start/start_pass.h"

namespace ecg::start_pass {

// The tables of an analysed ECG at rest, filled by hand: a man of 40 with ten ordinary cycles at 75 a minute, PQ 160,
// QRS 96 and QT 400 ms. The signal is flat but for an R peak of 100 units. A test changes what it is about.

inline constexpr int kRestCycles = 10;

inline int OnsetOf(int cycle) { return 200 * cycle - 100; }

inline void UseRecorder(int lead_count, bool has_250_hz = true) {
  Recorder250Hz = has_250_hz;
  PacientInfo.LeadsCount = lead_count;
  SetupAnalysisConstants();
}

inline void FillRestTables(const std::vector<int>& leads = {2, 7, 11}, bool has_250_hz = true) {
  ResetRecordedData();
  UseRecorder(static_cast<int>(leads.size()), has_250_hz);
  std::ranges::copy(leads, LeadList.begin());
  PatientAge = 40;
  PacientInfo.Gender = true;
  SetPatientLimits();

  WorkLength = 2500;
  RecordCycleCount = kRestCycles;
  RecordHeartRate = 75;
  EcgResult.Parameters[kRecordRow][EcgParameter::kPq] = 0.16F;
  EcgResult.Parameters[kRecordRow][EcgParameter::kQrs] = 0.096F;
  EcgResult.Parameters[kRecordRow][EcgParameter::kQt] = 0.4F;
  for (int cycle = 1; cycle <= kRestCycles; ++cycle) {
    CycleQrsOnset[kRestPass][cycle] = OnsetOf(cycle);
    CycleQrsDuration[kRestPass][cycle] = 24;
    CycleQt[kRestPass][cycle] = 100;
    for (const int lead : leads) {
      QrsPointTable[kRPeak][lead][cycle] = OnsetOf(cycle) + 10;
      QrsPointTable[kTroughAfterR][lead][cycle] = OnsetOf(cycle) + 18;
      RecordSignal[lead][OnsetOf(cycle) + 10] = 100;
      CycleParameters[lead][cycle][EcgParameter::kQrs] = 0.096F;
    }
  }
}

/// Adds a level to samples first..last, counted from the QRS onset, of a cycle or (0) of all.
inline void AddLevel(int lead, int first, int last, int level, int only_cycle = 0) {
  for (int cycle = 1; cycle <= kRestCycles; ++cycle) {
    if (only_cycle != 0 && cycle != only_cycle) continue;
    for (int i = first; i <= last; ++i) RecordSignal[lead][OnsetOf(cycle) + i] += level;
  }
}

inline void SetParameters(auto& row, std::initializer_list<std::pair<int, float>> values) {
  for (const auto& [parameter, value] : values) row[parameter] = value;
}

/// The marks of the cycles as digits, and back.
inline std::string TextOf(const CycleMarks& marks) {
  std::string text;
  for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) text += static_cast<char>('0' + marks[cycle]);
  return text;
}
inline CycleMarks MarksOf(std::string_view text) {
  CycleMarks marks{};
  for (std::size_t i = 0; i < text.size(); ++i) marks[i + 1] = text[i] - '0';
  return marks;
}

using Numbers = std::vector<int>;
inline Numbers NumbersOf(const auto& table) { return Numbers(table.begin(), table.end()); }

}  // namespace ecg::start_pass
