/*
 * Runs the analysis on real recordings and compares it with beats marked in a table and with
 * results stored earlier. One test checks the cycles against the marks, one the first stage
 * against stored values, and one the complete analysis, including shorter sets of leads and a lead
 * switched off. Large tables are condensed into fingerprints, which show that something changed
 * but not where; the plain columns beside them help to narrow it down. Results live in global
 * tables that the next run overwrites, so they have to be collected before it starts.
 */
#include "support/real_recordings.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "base/rounding.h"
#include "host/answers.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/build_cycles.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"
#include "support/rest_records.h"
#include "support/stored_results.h"
#include "support/synthetic_ecg.h"
#include "support/test_host.h"

namespace ecg {
namespace {

class RealRecordings : public testing::Test {
 protected:
  void SetUp() override {
    // Skipping in SetUp keeps the test body from running, so a checkout without the recordings
    // doesn't fail.
    if (!std::filesystem::exists(folder_)) GTEST_SKIP() << "no recordings";
  }

  const std::filesystem::path folder_ = RecordingsFolder("rest");
};

/// Runs the first stage alone, which later stages therefore can't disturb, on some of the twelve leads.
void BuildCyclesOf(const RealRecording& recording, const std::vector<int>& leads = kAllLeads) {
  // The order matters: the reset would wipe the signal, and the setup derives lengths and limits
  // from the record length and the number of leads, so both must be in place before it.
  ResetRecordedData();
  UseAsRecord(WithLeads(recording, leads).signal, leads);
  WorkMode = 4;
  SetupRecordAnalysis();
  BuildCycles();
}

/// Marked R peaks of all leads together, by record.
std::map<std::string, std::vector<int>> ReadMarkedPeaks(const std::filesystem::path& folder) {
  std::map<std::string, std::vector<int>> peaks;
  for (CsvRow& row : ReadCsv(folder / "waves.csv")) {
    // Rows without a peak are skipped, as std::stoi would throw on an empty text. Adding 1 moves
    // the positions to the record's own count, which starts at 1.
    if (row["wave"] == "QRS" && !row["peak"].empty()) peaks[row["record"]].push_back(std::stoi(row["peak"]) + 1);
  }
  return peaks;
}

TEST_F(RealRecordings, HaveACycleAtEveryMarkedBeatAndNoOther) {
  // At 4 ms a sample this is 100 ms, which leaves room for the distance between the middle of a
  // complex and its R peak.
  constexpr int kTolerance = 25;  // samples
  for (const auto& [record, marked] : ReadMarkedPeaks(folder_)) {
    BuildCyclesOf(ReadRecording(folder_ / (record + ".ecg")));

    std::vector<int> found;  // middle of each complex
    for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
      // An excluded cycle counts as not found: a marked beat that the analysis excluded is
      // reported as missed.
      if (CycleType[1][cycle] == kExcludedCycle) continue;
      found.push_back((CommonQrsOnset[1][cycle] + CommonQrsEnd[1][cycle]) / 2);
    }
    const auto has_near = [](const std::vector<int>& peaks, int peak) {
      return std::ranges::any_of(peaks, [peak](int other) { return std::abs(other - peak) <= kTolerance; });
    };
    for (const int peak : marked) EXPECT_TRUE(has_near(found, peak)) << record << " misses the beat at " << peak;
    // The minimum of an empty range would be undefined, but a record enters the map only together
    // with its first peak. The marks of the leads are pooled without sorting, hence the search for
    // both ends.
    const auto [first, last] = std::ranges::minmax(marked);  // the beats beside them were not marked
    for (const int peak : found) {
      if (peak < first || peak > last) continue;
      EXPECT_TRUE(has_near(marked, peak)) << record << " has no beat at " << peak;
    }
  }
}

/// Adds the entries of all cycles from tables that have a row for each pass (row 1) or for each lead.
void AddCycles(Fingerprint& fingerprint, int row, const auto&... tables) {
  // The fold adds the entries of one cycle from the given tables, in the order of the arguments,
  // before it goes on to the next cycle. Only the cycles found are read, so entries behind the
  // last one don't matter.
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) (fingerprint.Add(tables[row][cycle]), ...);
}

std::string FingerprintOfLeads(const auto&... tables) {
  Fingerprint fingerprint;
  // Goes through the rows of all possible leads, so that something written to a lead outside the
  // record changes the fingerprint too.
  for (int lead = 1; lead <= kMaxLeads; ++lead) AddCycles(fingerprint, lead, tables...);
  return fingerprint.Text();
}

std::string RhythmFingerprint() {
  Fingerprint fingerprint;
  AddCycles(fingerprint, 1, RRInterval, RRPatternCode, CycleType, CommonQrsOnset, CommonQrsEnd);
  return fingerprint.Text();
}

std::string QrsPointsFingerprint() {
  Fingerprint fingerprint;
  // Each point gets a fingerprint over its leads and cycles, and those texts are condensed once
  // more.
  for (const auto& point : QrsPointTable) fingerprint.Add(FingerprintOfLeads(point));
  return fingerprint.Text();
}

void AddCycleColumns(StoredResults& results) {
  std::string types;  // a digit for each cycle
  int widths = 0;
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
    types += std::to_string(CycleType[1][cycle]);
    // Widths are in samples of 4 ms and the mean is taken only at the end: 22, 23 and 24 samples
    // add up to 69, and 276 / 3 gives 92 ms. Excluded cycles are part of it.
    widths += CommonQrsEnd[1][cycle] - CommonQrsOnset[1][cycle];
  }
  results.Add("heart_rate", RecordHeartRate);
  results.Add("qrs_ms", RoundedMean(4 * widths, Cikl[1]));
  results.Add("cycle_types", types);
  results.Add("rhythm", RhythmFingerprint());
  results.Add("qrs_points", QrsPointsFingerprint());
  results.Add("qrs_measures",
              FingerprintOfLeads(CycleLeadStatus, QrsAmplitude, RAmplitude, SAmplitude, QrsWidth, RWidth, SWidth));
  results.Add("isolines", FingerprintOfLeads(IsolinePoint, IsolineLength, IsolineSlope));
}

TEST_F(RealRecordings, GiveTheStoredCycles) {
  // Recorders with few leads have rules of their own.
  const std::map<std::string, std::vector<int>> few_leads = {{"one_lead", {2}}, {"three_leads", {2, 8, 11}}};

  StoredResults results("rest_cycles");
  for (const std::filesystem::path& path : ListRecordings(folder_)) {
    const RealRecording recording = ReadRecording(path);
    results.AddRecord(recording.name);
    BuildCyclesOf(recording);
    // Has to come before the loop below, whose runs replace the tables of the full set of leads.
    AddCycleColumns(results);
    for (const auto& [column, leads] : few_leads) {
      BuildCyclesOf(recording, leads);
      Fingerprint fingerprint;
      // The short sets of leads are held to their rhythm and QRS points alone, in one column each.
      fingerprint.Add(RhythmFingerprint() + QrsPointsFingerprint());
      results.Add(column, fingerprint.Text());
    }
  }
  // Compared once behind the loop, so a recording that differs doesn't keep the others from being
  // analysed.
  EXPECT_EQ(results.Differences(), "");
}

// ---- The whole analysis, and the start

std::string WavesFingerprint() {
  Fingerprint fingerprint;
  // These three tables have one row for the whole record, while those below are read for each lead
  // and cycle.
  AddCycles(fingerprint, 1, CycleQrsOnset, CycleQrsDuration, CycleTEnd);
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
      fingerprint.Add(CycleRejected[lead][cycle]);
      fingerprint.AddAll(CycleLandmarkTable[lead][cycle]);
      fingerprint.AddAll(CycleParameters[lead][cycle]);
      fingerprint.AddAll(CycleFormCodes[lead][cycle]);
    }
  }
  return fingerprint.Text();
}

std::string MeasurementsFingerprint() {
  Fingerprint fingerprint;
  fingerprint.AddAll(EcgResult.Parameters);
  fingerprint.AddAll(EcgResult.LeadCodes);
  return fingerprint.Text();
}

std::string FindingsFingerprint() {
  Fingerprint fingerprint;
  fingerprint.AddAll(EcgResult.RecordCodes);
  fingerprint.AddAll(RhythmFindings);
  // CycleType is taken again here, after the rhythm analysis, which can change the type of a
  // cycle.
  AddCycles(fingerprint, 1, CycleType, Dpq, Mig10);
  return fingerprint.Text();
}

std::string StartFingerprint() {
  Fingerprint fingerprint;
  // Covers the text sent to the host as well as the tables behind it.
  fingerprint.Add(BuildStartAnswer());
  fingerprint.AddAll(MonitoringResult.StartOffsets);
  fingerprint.AddAll(MonitoringResult.StartOffsetsChanged);
  return fingerprint.Text();
}

/// All of the above in one, with leads that the recorder calls bad (from 1).
std::string ResultOfStart(const RealRecording& recording, const std::vector<int>& bad_leads = {}) {
  TestHost host(recording.lead_count);
  // The leads must be off before the start, which runs the analysis.
  host.Directory().SwitchLeadsOff(bad_leads);
  // A refusal is returned as a result of its own, so that a recording that begins or ceases to be
  // refused shows as a difference.
  if (!host.Start(recording.signal)) return "refused";
  // Leads switched off are no longer counted: twelve with one bad lead leave 11. std::ssize keeps
  // the subtraction signed.
  EXPECT_EQ(LeadCount, recording.lead_count - std::ssize(bad_leads));

  Fingerprint fingerprint;
  fingerprint.Add(WavesFingerprint() + MeasurementsFingerprint() + FindingsFingerprint() + StartFingerprint());
  return fingerprint.Text();
}

TEST_F(RealRecordings, GiveTheStoredResultsAtRest) {
  StoredResults results("rest_results");
  for (const std::filesystem::path& path : ListRecordings(folder_)) {
    const RealRecording recording = ReadRecording(path);
    AnalyzeRestRecord(path);
    EXPECT_EQ(AbortFlag, 0) << recording.name;

    // This is a reference into the global result, not a copy, so it describes this run only until
    // ResultOfStart below begins another.
    const auto& values = EcgResult.Parameters[kRecordRow];
    results.AddRecord(recording.name);
    // Read back from the answer to the host, which checks the way out as well as the value.
    results.Add("heart_rate", HostAnswer{BuildStartAnswer()}.Value("heartRate"));
    results.Add("rhythm_code", EcgResult.RecordCodes[EcgRecordCode::kRhythm]);
    results.Add("axis", RoundHalfEven(values[EcgParameter::kAxis]));
    // Intervals are kept in seconds; 0.16 becomes 160 ms.
    results.Add("pq_ms", RoundHalfEven(values[EcgParameter::kPq] * 1000.0));
    results.Add("qrs_ms", RoundHalfEven(values[EcgParameter::kQrs] * 1000.0));
    results.Add("qt_ms", RoundHalfEven(values[EcgParameter::kQt] * 1000.0));
    results.Add("waves", WavesFingerprint());
    results.Add("measurements", MeasurementsFingerprint());
    results.Add("rhythm", FindingsFingerprint());
    results.Add("start", StartFingerprint());

    // The three starts come last because they replace the results that the columns above are read
    // from.
    results.Add("one_lead", ResultOfStart(WithLeads(recording, {kLeadII})));
    results.Add("three_leads", ResultOfStart(WithLeads(recording, {kLeadII, kLeadV1, kLeadV5})));
    results.Add("bad_lead", ResultOfStart(recording, {kLeadV2}));
  }
  EXPECT_EQ(results.Differences(), "");
}

}  // namespace
}  // namespace ecg
