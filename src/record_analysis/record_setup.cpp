/*
 * Brings the working variables of the analysis into a defined state: it looks up limits by the
 * number of leads, clamps the lengths, checks the patient data and empties the cycle tables. The
 * results go to globals that the later stages read. The two lead counts are used separately,
 * RecordLeadCount first and LeadCount after it, and the second lookup may replace atrial wave
 * limits that the first has set.
 */
#include "record_analysis/record_setup.h"

#include <algorithm>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/pacing_windows.h"
#include "recording/processing_options.h"
#include "recording/record_signal.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr int kLongestRecord = 60 * kSamplesPerSecond;
// Ten seconds at 250 samples a second, the same unit that RecordTenSecondUnits counts in.
constexpr int kShortestWorkLength = 2'500;

// The table fills the members by position, so their order has to match its columns.
struct LeadLimits {
  int limit1, limit2, limit3, limit4, limit5, limit6, limit7;
  float count_limit, sum_limit;
};

/// By LeadCount.
constexpr Table<LeadLimits, 1, kMaxLeads> kLeadLimits{
    LeadLimits{0, 0, 0, 1, 1, 1, 1, 0.7F, 0.1F},   LeadLimits{0, 0, 0, 1, 1, 1, 2, 1.5F, 0.2F},
    LeadLimits{1, 0, 1, 1, 1, 2, 3, 2.0F, 0.3F},   LeadLimits{1, 0, 1, 1, 2, 2, 3, 3.0F, 0.5F},
    LeadLimits{1, 0, 1, 1, 2, 3, 4, 4.0F, 0.8F},   LeadLimits{2, 1, 2, 2, 3, 3, 5, 5.0F, 1.0F},
    LeadLimits{2, 1, 2, 2, 3, 4, 6, 6.0F, 1.0F},   LeadLimits{2, 1, 2, 2, 3, 4, 7, 7.0F, 1.0F},
    LeadLimits{3, 1, 2, 3, 4, 5, 8, 8.0F, 1.0F},   LeadLimits{3, 1, 2, 3, 4, 5, 9, 9.0F, 1.0F},
    LeadLimits{3, 1, 2, 3, 4, 6, 10, 10.0F, 1.0F}, LeadLimits{3, 1, 2, 3, 4, 6, 11, 11.0F, 1.0F},
};

// In every row limit1 < limit2 < limit3. AreWavesStrong and AreWavesSuspicious build on these
// steps.
struct AtrialWaveLimits {
  int limit1, limit2, limit3;
};

/// By RecordLeadCount.
constexpr Table<AtrialWaveLimits, 1, kMaxLeads> kAtrialWaveLimits{
    AtrialWaveLimits{4, 5, 6},    AtrialWaveLimits{4, 5, 6},    AtrialWaveLimits{5, 6, 9},
    AtrialWaveLimits{7, 8, 12},   AtrialWaveLimits{8, 10, 15},  AtrialWaveLimits{10, 13, 18},
    AtrialWaveLimits{12, 15, 21}, AtrialWaveLimits{13, 17, 23}, AtrialWaveLimits{15, 19, 26},
    AtrialWaveLimits{17, 21, 29}, AtrialWaveLimits{18, 23, 33}, AtrialWaveLimits{20, 25, 35},
};

void SetAtrialWaveLimits(int lead_count) {
  const AtrialWaveLimits& limits = kAtrialWaveLimits[lead_count];
  AtrialWaveLimit1 = limits.limit1;
  AtrialWaveLimit2 = limits.limit2;
  AtrialWaveLimit3 = limits.limit3;
}

// Needs a LeadCount that IsLeadCount accepts, since it indexes the table. With 12 leads in
// RecordLeadCount and 8 in LeadCount, the atrial wave limits change from 20, 25, 35 to 13, 17, 23.
void SetLeadLimits() {
  const LeadLimits& limits = kLeadLimits[LeadCount];
  LeadLimit1 = limits.limit1;
  LeadLimit2 = limits.limit2;
  LeadLimit3 = limits.limit3;
  LeadLimit4 = limits.limit4;
  LeadLimit5 = limits.limit5;
  LeadLimit6 = limits.limit6;
  LeadLimit7 = limits.limit7;
  LeadCountLimit = limits.count_limit;
  LeadSumLimit = limits.sum_limit;
  // Passes of eight leads keep to their own limits, whatever the record as a whole has.
  if (LeadCount == 8) SetAtrialWaveLimits(8);
}

// Both tables have rows for 1..kMaxLeads only. With a count outside this range the caller skips
// the lookup, and the limits keep their former values.
bool IsLeadCount(int count) { return count >= 1 && count <= kMaxLeads; }

void SetLengths() {
  // Clamped first, because the other lengths derive from it. 20000 samples become 15000, with
  // ExtendedLength 15200 and 6 units; 2000 samples stay 2000, with WorkLength 2500, ExtendedLength
  // 2700 and 0.8 units.
  RecordLength = std::min<int>(RecordLength, kLongestRecord);
  WorkLength = std::max<int>(RecordLength, kShortestWorkLength);
  ExtendedLength = WorkLength + 200;
  RecordTenSecondUnits = RecordLength * 0.0004;
}

void CheckPatientData() {
  if (EcgPatientData.Constitution < 0 || EcgPatientData.Constitution > 2) EcgPatientData.Constitution = 0;

  const auto changes_st_and_t = [](int diagnosis) { return diagnosis == 6 || diagnosis == 7 || diagnosis == 12; };
  // One matching code among the four is enough.
  StTConditionFlag = changes_st_and_t(EcgPatientData.DiagnosisCode1) ||
                     changes_st_and_t(EcgPatientData.DiagnosisCode2) || changes_st_and_t(ExtraDiagnosisCode1) ||
                     changes_st_and_t(ExtraDiagnosisCode2);
}

/// Without this, a second record within one recording would be searched at the positions of the first one's cycles.
void ForgetEarlierCycles() {
  Cikl.Fill(0);
  OnsetSpikeAmplitude.Fill(0);
  LeadLevelMax.Fill(0);
  // The list holds pointers, so that the tables themselves are cleared and not copies of them.
  for (auto* reference : {&RefQrsAmplitude, &RefRAmplitude, &RefSAmplitude, &RefQrsWidth, &RefRWidth, &RefSWidth}) {
    reference->Fill(0);
  }
}

// Called only when PacemakerFlag is set; otherwise the three values stay as they were.
void SetPacingWindows() {
  PacingIntervalMin = Dur70;
  PacingIntervalMax = Dur450;
  PacingLimit4 = Dur350;
}

}  // namespace

void SetupRecordAnalysis() {
  AbortFlag = 0;
  FileOpenError = 0;

  CheckPatientData();
  // Has to come before SetLeadLimits, whose limits for eight leads would otherwise be overwritten.
  if (IsLeadCount(RecordLeadCount)) SetAtrialWaveLimits(RecordLeadCount);
  if (IsLeadCount(LeadCount)) SetLeadLimits();
  SetLengths();
  if (PacemakerFlag != 0) SetPacingWindows();
  ForgetEarlierCycles();
}

}  // namespace ecg
