/*
 * Checks that cycles are found where a synthetic record has its beats, whatever the rhythm, the
 * noise and the number of leads. Each round builds a new record, runs the setup and the cycle
 * search on it, and compares the global tables with the beats that went in. Build has to come
 * before ExpectCycles, because results pass between them through those globals.
 */
#include "record_analysis/build_cycles.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/record_analysis.h"
#include "record_analysis/record_setup.h"
#include "recording/processing_options.h"
#include "support/synthetic_ecg.h"

namespace ecg {
namespace {

void Build(const SyntheticEcg& ecg) {
  ResetRecordedData();
  UseAsRecord(ecg);
  WorkMode = 4;
  PassCount = 1;
  RecordLeadCount = LeadCount;
  SetupRecordAnalysis();
  BuildCycles();
}

std::vector<SyntheticBeat> BeatsAt(const std::vector<double>& times) {
  std::vector<SyntheticBeat> beats;
  for (const double time : times) beats.push_back({time});
  return beats;
}

/// Expects a cycle at each beat in each lead, and no other.
void ExpectCycles(const SyntheticEcg& ecg, const char* what) {
  constexpr int kTolerance = 12;  // samples; in some leads S is larger than R
  ASSERT_EQ(AbortFlag, 0) << what;
  // The count has to match before the loop: cycle n is compared with beats[n - 1], and a surplus
  // cycle would read past the end.
  ASSERT_EQ(Cikl[1], static_cast<int>(ecg.beats.size())) << what;
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
    // Beat times are in seconds and the tables in samples, 250 to the second: a beat at 1.3 s is
    // due at sample 325.
    const double r_peak = 250 * ecg.beats[cycle - 1].time;
    for (int i = 1; i <= LeadCount; ++i) {
      const int lead = LeadList[i];
      if (std::ranges::find(ecg.missing_leads, lead) != ecg.missing_leads.end()) continue;
      EXPECT_NEAR(QrsPointTable[kRPeak][lead][cycle], r_peak, kTolerance)
          << what << ": cycle " << cycle << ", lead " << lead;
    }
  }
}

const std::vector<std::vector<int>> kLeadSets = {{2}, {1, 2, 3}, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}};

TEST(BuildCycles, FindsEveryBeat) {
  const std::vector<SyntheticBeat> irregular = BeatsAt({0.6, 1.3, 2.3, 2.9, 3.9, 4.5, 5.3, 6.4, 7.0, 7.9, 8.5, 9.4});
  for (const std::vector<int>& leads : kLeadSets) {
    for (const auto& [what, beats] : {std::pair{"slow", RegularBeats(10.0, 1.2)},
                                      {"normal", RegularBeats(10.0, 0.8)},
                                      {"fast", RegularBeats(10.0, 0.4)},
                                      {"irregular", irregular}}) {
      for (const double noise : {0.0, 30.0}) {
        const SyntheticEcg ecg{.beats = beats, .leads = leads, .noise = noise};
        Build(ecg);
        ExpectCycles(ecg, what);
      }
    }
  }
}

}  // namespace
}  // namespace ecg
