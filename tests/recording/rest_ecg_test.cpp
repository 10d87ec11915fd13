/*
 * Checks the way of the ECG at rest from raw sample bytes to a block, from there into Tven.dta and
 * back into RecordSignal. SaveRestEcg reports its outcome as a result, while LoadRestEcg reports
 * failure through the globals AbortFlag and ExitCode. Both depend on lead counts and flags that
 * StartWith sets up first, so a test that needs a bad lead or a pacemaker changes the globals
 * after StartWith and before loading.
 */
#include "recording/rest_ecg.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/record_signal.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"
#include "support/synthetic_ecg.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

class RestEcg : public testing::Test {
 protected:
  /// A recording of so many leads, ready to load its ECG at rest.
  void StartWith(int lead_count) {
    ResetRecordedData();
    WorkDirectory = directory_.Path();
    PacientInfo.LeadsCount = lead_count;
    SetupAnalysisConstants();
    // The list starts with each lead at its own number, because ExcludeBadLeads closes the gaps of
    // bad leads and has to begin from a full list.
    for (int lead = 1; lead <= kMaxLeads; ++lead) LeadList[lead] = lead;
    ExcludeBadLeads();
  }

  WorkingDirectory directory_;
};

TEST_F(RestEcg, IsLoadedAsItWasSaved) {
  for (const int lead_count : {1, 2, 3, 5, 6, 8, 12}) {
    StartWith(lead_count);
    SyntheticEcg ecg{.beats = RegularBeats(10, 0.8), .noise = 30};
    ecg.leads.resize(lead_count);
    const RestEcgBlock block = RestEcgFromSignal(EcgSignal(ecg), lead_count);

    ASSERT_EQ(SaveRestEcg(block, lead_count), IoResult::kOk);
    // The size follows StoredLeadCount and not lead_count, since from six leads on leads 3 to 6
    // are derived from the first two when loading.
    EXPECT_EQ(directory_.Read("Tven.dta").size(), 2813U * StoredLeadCount) << lead_count;
    LoadRestEcg();

    EXPECT_EQ(AbortFlag, 0) << lead_count;
    for (int lead = 1; lead <= lead_count; ++lead) {
      const int tolerance = lead_count >= 6 && lead >= 3 && lead <= 6 ? 2 : 0;  // these are derived and rounded anew
      int largest_difference = 0;
      for (int i = 1; i <= kRestEcgLength; ++i) {
        largest_difference = std::max(largest_difference, std::abs(RecordSignal[lead][i] - block[lead][i]));
      }
      EXPECT_LE(largest_difference, tolerance) << lead_count << " leads, lead " << lead;
    }
  }
}

TEST_F(RestEcg, SpreadsJumpsOverSeveralSamples) {
  StartWith(1);
  RestEcgBlock block{};
  block[1].Fill(-1000);
  ASSERT_EQ(SaveRestEcg(block, 1), IoResult::kOk);
  LoadRestEcg();
  // One step changes the signal by at most 255, so -1000 is reached by way of -255, -510 and -765
  // at the fourth sample. That is why other tests compare constant signals at sample 2500.
  EXPECT_EQ(RecordSignal[1][1], -255);
  EXPECT_EQ(RecordSignal[1][3], -765);
  EXPECT_EQ(RecordSignal[1][4], -1000);
  EXPECT_EQ(RecordSignal[1][2500], -1000);
}

TEST_F(RestEcg, DerivesTheLimbLeads) {
  struct Case {
    int i, ii, bad_lead;
    std::vector<int> limb_leads;
  };
  // For 100 and 300 the derived leads are 300 - 100 = 200, -(100 + 300) / 2 = -200, 100 - 150 =
  // -50 and 300 - 50 = 250. The small values pin down the rounding: 2.5 goes to 2 but 3.5 to 4.
  // The exact fourth lead is -2.5 for both {0, 5} and {5, 0}, yet -2 and -3 are expected, so it
  // matters which term is rounded. A bad first or second lead counts as zero in the sums.
  const Case cases[] = {
      {100, 300, 0, {100, 300, 200, -200, -50, 250}},
      {0, 5, 0, {0, 5, 5, -2, -2, 5}},
      {0, 7, 0, {0, 7, 7, -4, -4, 7}},
      {5, 0, 0, {5, 0, -5, -3, 5, -2}},
      {100, 300, 1, {0, 300, 300, -150, -150, 300}},
      {100, 300, 2, {100, 0, -100, -50, 100, -50}},
  };
  for (const Case& c : cases) {
    StartWith(12);
    if (c.bad_lead > 0) BadLeadFlags[c.bad_lead] = 1;
    RestEcgBlock block{};
    block[1].Fill(c.i);
    block[2].Fill(c.ii);
    ASSERT_EQ(SaveRestEcg(block, 12), IoResult::kOk);
    LoadRestEcg();
    for (int lead = 1; lead <= 6; ++lead) {
      EXPECT_EQ(RecordSignal[lead][2500], c.limb_leads[lead - 1]) << c.i << " " << c.ii << " lead " << lead;
    }
  }
}

TEST_F(RestEcg, TakesSignalsOfAnyLength) {
  // Samples are interleaved by lead and divided by ten: -25 and 25 become -2 and 2. The second
  // round holds only 50 and 60, so the third lead stays at 40 / 10 = 4, and the odd last byte is
  // dropped.
  const RestEcgBlock cut_off = RestEcgFromSignal(SampleBytes({-25, 25, 40, 50, 60}) + "x", 3);
  EXPECT_EQ(cut_off[1][1], -2);
  EXPECT_EQ(cut_off[2][1], 2);
  EXPECT_EQ(cut_off[1][2500], 5) << "a lead stays at its last sample";
  EXPECT_EQ(cut_off[3][2500], 4);
  EXPECT_EQ(cut_off[4][1], 0);

  const RestEcgBlock empty = RestEcgFromSignal("", 12);
  EXPECT_EQ(empty[1][1], 0);

  std::vector<std::int16_t> minute(15'000, 100);
  minute[2499] = 200;
  minute[2500] = 300;
  EXPECT_EQ(RestEcgFromSignal(SampleBytes(minute), 1)[1][2500], 20) << "what follows the first 10 seconds is left out";
}

TEST_F(RestEcg, MissingOrShortFilesStopTheAnalysis) {
  StartWith(3);
  LoadRestEcg();
  EXPECT_EQ(AbortFlag, 1);
  EXPECT_EQ(ExitCode, kRestEcgUnreadable);

  StartWith(3);
  // Two whole leads and the beginning of a third: a partly readable file must stop the analysis
  // just as a missing one does.
  directory_.Write("Tven.dta", RandomBytes(2 * 2813 + 100));
  LoadRestEcg();
  EXPECT_EQ(AbortFlag, 1);
  EXPECT_EQ(ExitCode, kRestEcgUnreadable);

  StartWith(3);
  ASSERT_EQ(SaveRestEcg({}, 3), IoResult::kOk);
  // The ECG itself is readable now, so the exit code can only come from the stimulus file, which
  // is looked for when both flags are set.
  PacemakerFlag = 1;
  PacingFileOpen = 1;
  LoadRestEcg();
  EXPECT_EQ(AbortFlag, 1);
  EXPECT_EQ(ExitCode, kPacingMeasurementsMissing);
}

TEST_F(RestEcg, AFullDiskLeavesNoHalfFile) {
  StartWith(12);
  directory_.Write("Tven.dta", "old");

  rlimit usual{};
  getrlimit(RLIMIT_FSIZE, &usual);
  const rlimit little_room{.rlim_cur = 1000, .rlim_max = usual.rlim_max};
  // With the signal ignored, writing past the limit fails with an error instead of ending the test
  // process. The hard limit is kept, so that the soft one can be raised again, and both settings
  // are restored before anything is checked.
  const auto usual_handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &little_room);
  const IoResult result = SaveRestEcg({}, 12);
  setrlimit(RLIMIT_FSIZE, &usual);
  std::signal(SIGXFSZ, usual_handler);

  EXPECT_EQ(result, IoResult::kWriteFailed);
  EXPECT_EQ(directory_.Read("Tven.dta"), "old");
  EXPECT_FALSE(directory_.Has("Tven.dta.new"));
}

TEST_F(RestEcg, KeepsStimuliOfThreeLeads) {
  std::string records;
  for (std::int16_t position = 100; position <= 2500; position += 100) {
    // In the first nine values the units digit is the lead and the tens digit the last index of
    // RestStimulusValues, so 32 belongs at [20][2][3]. The three values after them go by lead, and
    // the position follows.
    records += SampleBytes({11, 12, 13, 21, 22, 23, 31, 32, 33, 1, 2, 3, position, 0});
  }
  directory_.Write("Peism_pok.dta", records);

  for (const int lead_count : {2, 3, 12}) {
    StartWith(lead_count);
    ASSERT_EQ(SaveRestEcg({}, lead_count), IoResult::kOk);
    PacemakerFlag = 1;
    PacingFileOpen = 1;
    LoadRestEcg();
    EXPECT_EQ(AbortFlag, 0);
    EXPECT_EQ(RestStimulusPositions[20], 2000);
    EXPECT_EQ(RestStimulusValues[20][2][3], 32);
    EXPECT_EQ(RestStimulusLeadValues[1][3], lead_count == 2 ? 0 : 3);
  }

  // The flags and files of the last round, with 12 leads, are still in place, so only the list of
  // leads differs in this second load.
  BadLeadFlags[1] = 1;
  ExcludeBadLeads();
  LoadRestEcg();
  EXPECT_EQ(RestStimulusValues[20][2][3], 33) << "the third lead is now the second";
}

}  // namespace
}  // namespace ecg
