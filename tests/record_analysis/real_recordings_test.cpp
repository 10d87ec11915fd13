#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/build_cycles.h"
#include "record_analysis/record_setup.h"
#include "recording/processing_options.h"
#include "support/synthetic_ecg.h"

namespace ecg {
namespace {

// Resting ECGs whose waves cardiologists have marked. They belong to others and lie beside the project, not in it.
const std::filesystem::path kRecordings =
    std::filesystem::path(__FILE__).parent_path() / "../../../shared/recordings/rest";

/// Marked R peaks of all leads together, by record.
std::map<std::string, std::vector<int>> ReadMarkedPeaks() {
  std::map<std::string, std::vector<int>> peaks;
  std::ifstream file(kRecordings / "waves.csv");
  for (std::string line; std::getline(file, line);) {
    std::istringstream fields(line);
    std::string record, lead, wave, onset, peak;
    for (std::string* field : {&record, &lead, &wave, &onset, &peak}) std::getline(fields, *field, ',');
    if (wave == "QRS" && !peak.empty()) peaks[record].push_back(std::stoi(peak) + 1);
  }
  return peaks;
}

void UseRecording(const std::string& name) {
  std::ifstream file(kRecordings / (name + ".ecg"), std::ios::binary);
  ResetRecordedData();
  UseAsRecord(std::string(std::istreambuf_iterator<char>(file), {}), kAllLeads);
  WorkMode = 4;
}

TEST(RealRecordings, HaveACycleAtEveryMarkedBeatAndNoOther) {
  if (!std::filesystem::exists(kRecordings)) GTEST_SKIP() << "no recordings beside the project";
  constexpr int kTolerance = 25;  // samples
  for (const auto& [record, marked] : ReadMarkedPeaks()) {
    UseRecording(record);
    SetupRecordAnalysis();
    BuildCycles();

    std::vector<int> found;  // middle of each complex
    for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
      if (CycleType[1][cycle] == kExcludedCycle) continue;
      found.push_back((CommonQrsOnset[1][cycle] + CommonQrsEnd[1][cycle]) / 2);
    }
    const auto has_near = [](const std::vector<int>& peaks, int peak) {
      return std::ranges::any_of(peaks, [peak](int other) { return std::abs(other - peak) <= kTolerance; });
    };
    for (const int peak : marked) EXPECT_TRUE(has_near(found, peak)) << record << " misses the beat at " << peak;
    const auto [first, last] = std::ranges::minmax(marked);  // the beats beside them were not marked
    for (const int peak : found) {
      if (peak < first || peak > last) continue;
      EXPECT_TRUE(has_near(marked, peak)) << record << " has no beat at " << peak;
    }
  }
}

}  // namespace
}  // namespace ecg
