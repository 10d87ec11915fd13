#include "record_analysis/r_peaks/r_peak_search.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "recording/processing_options.h"
#include "support/pulses.h"
#include "support/synthetic_ecg.h"

namespace ecg {
namespace {

TEST(FindRPeaks, FindsEveryBeatInEveryLead) {
  const std::vector<SyntheticBeat> regular = RegularBeats(10.0, 0.8);
  const struct {
    const char* what;
    SyntheticEcg ecg;
  } cases[] = {
      {"regular", {.beats = regular}},
      {"one lead", {.beats = regular, .leads = {2}}},
      {"three leads", {.beats = regular, .leads = {1, 2, 3}}},
      {"fast", {.beats = RegularBeats(10.0, 0.35)}},
      {"slow", {.beats = RegularBeats(10.0, 1.8)}},
      {"irregular", {.beats = {{0.6}, {1.2}, {2.3}, {2.8}, {3.7}, {4.2}, {5.6}, {6.2}, {7.3}, {8.0}, {9.3}}}},
      {"early beat", {.beats = BeatsWith(regular, 5, {4.2, BeatKind::kSupraventricularPremature})}},
      {"ventricular beat", {.beats = BeatsWith(regular, 5, {4.2, BeatKind::kVentricularPremature})}},
      {"ventricular beat in one lead",
       {.beats = BeatsWith(regular, 5, {4.2, BeatKind::kVentricularPremature}), .leads = {2}}},
      {"pause", {.beats = BeatsWithout(regular, 5)}},
      {"noise", {.beats = regular, .noise = 50.0}},
      {"missing leads", {.beats = regular, .missing_leads = {1, 8, 11}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ResetRecordedData();
    UseAsRecord(c.ecg);
    SetupRecordAnalysis();

    FindRPeaks(1, 1);

    EXPECT_EQ(AbortFlag, 0);
    ASSERT_EQ(Cikl[1], c.ecg.beats.size());
    for (const int lead : c.ecg.leads) {
      const bool missing = std::ranges::find(c.ecg.missing_leads, lead) != c.ecg.missing_leads.end();
      for (std::size_t i = 0; i < c.ecg.beats.size(); ++i) {
        const int r_peak = QrsPointTable[kRPeak][lead][i + 1];
        if (missing) {
          EXPECT_EQ(r_peak, 0);
        } else {
          EXPECT_NEAR(r_peak, 250 * c.ecg.beats[i].time, 25) << "lead " << lead;
        }
      }
    }
  }
}

TEST(FindRPeaks, GivesUpWithoutThreeBeats) {
  StartFlatRecord(3);
  for (int lead = 1; lead <= 3; ++lead) {
    AddQrs(RecordSignal[lead], 500, 100);
    AddQrs(RecordSignal[lead], 1500, 100);
  }
  FindRPeaks(1, 1);
  EXPECT_EQ(AbortFlag, 1);
  EXPECT_EQ(Cikl[1], 0);
}

// Leads 1 and 2 have the most complexes, so they name the beats. The beat at 1100 shows only in the others, and in
// leads 4 and 5 two waves lie close enough to it. Both must not become this beat: the later cycles would move by one
// slot. The farther one is no beat of its own either.
TEST(FindRPeaks, TakesOneCandidatePerLeadForABeatOutsideTheReferenceLeads) {
  StartFlatRecord(5);
  const std::vector<int> beats = {300, 500, 700, 900, 1300, 1500, 1700, 1900, 2100};
  const int heights[] = {100, 95, 90, 60, 60};
  for (int lead = 1; lead <= 5; ++lead) {
    for (const int beat : beats) AddQrs(RecordSignal[lead], beat, heights[lead - 1]);
  }
  for (const int artefact : {390, 800}) AddQrs(RecordSignal[1], artefact, 100);
  for (const int artefact : {600, 1800}) AddQrs(RecordSignal[2], artefact, 95);
  AddQrs(RecordSignal[3], 1100, 90);
  for (const int lead : {4, 5}) {
    AddQrs(RecordSignal[lead], 1067, 60);
    AddQrs(RecordSignal[lead], 1130, 60);
  }

  FindRPeaks(1, 1);

  ASSERT_EQ(Cikl[1], 10);
  const std::vector<int> in_lead_4 = {300, 500, 700, 900, 1130, 1300, 1500, 1700, 1900, 2100};
  for (int cycle = 1; cycle <= 10; ++cycle) {
    EXPECT_EQ(QrsPointTable[kRPeak][4][cycle], in_lead_4[cycle - 1]);
    EXPECT_EQ(QrsPointTable[kRPeak][1][cycle], cycle == 5 ? 0 : in_lead_4[cycle - 1]);
  }
}

// R and S of the sixth beat are equal and far apart, so either could stand for it. No beat may be lost over that, for
// it would move the later ones to the wrong slot.
TEST(FindRPeaks, KeepsEveryCandidateOfASingleLead) {
  StartFlatRecord(1);
  LeadSignal& signal = RecordSignal[1];
  for (int beat = 200; beat < 2400; beat += 200) {
    if (beat != 1200) AddQrs(signal, beat, 100);
  }
  AddWave(signal, 1200, 80, 20);
  AddWave(signal, 1240, -80, 20);

  FindRPeaks(1, 1);

  ASSERT_EQ(Cikl[1], 11);
  EXPECT_EQ(RAmplitude[1][6], SAmplitude[1][6]);
  for (int cycle = 1; cycle <= 11; ++cycle) EXPECT_EQ(QrsPointTable[kRPeak][1][cycle], 200 * cycle);
}

// No other lead can tell a small beat from a small wave between beats. The rhythm does.
TEST(FindRPeaks, FindsSmallBeatsOfASingleLead) {
  StartFlatRecord(1);
  for (int beat = 200; beat < 2400; beat += 200) AddWave(RecordSignal[1], beat, beat % 600 == 0 ? 20 : 100, 6);
  AddWave(RecordSignal[1], 1340, 20, 6);

  FindRPeaks(1, 1);

  ASSERT_EQ(Cikl[1], 11);
  for (int cycle = 1; cycle <= 11; ++cycle) EXPECT_EQ(QrsPointTable[kRPeak][1][cycle], 200 * cycle);
}

// In the pause before the beat at 1050, lead 4 shows another one at 1010. Lead 3 has two wide complexes there: by its
// trough the first is the one of 1050, by its peak the second is the one of 1010. The later cycles must keep their
// slots: in lead 3 they come so early that a search around the other leads' peaks would miss them.
TEST(FindRPeaks, KeepsCyclesInOrderWhenCandidatesCross) {
  StartFlatRecord(4);
  constexpr int kEarlier = 32;
  const std::vector<int> beats = {100, 300, 500, 1050, 1250, 1450, 1650, 1850, 2050, 2250};
  for (const int beat : beats) {
    for (const int lead : {1, 2}) AddQrs(RecordSignal[lead], beat, 200);
    if (beat == 1050) continue;
    AddQrs(RecordSignal[3], beat - kEarlier, 150);
    AddQrs(RecordSignal[4], beat, 150);
  }
  AddQrs(RecordSignal[4], 1010, 150);
  for (const int peak : {1000, 1049}) {
    DrawLines(RecordSignal[3], {{peak - 12, 0}, {peak, 30}, {peak + 30, -80}, {peak + 36, 0}});
  }

  FindRPeaks(1, 1);

  ASSERT_EQ(Cikl[1], 11);
  for (int cycle = 6; cycle <= 11; ++cycle) {
    EXPECT_EQ(QrsPointTable[kRPeak][1][cycle], beats[cycle - 2]);
    EXPECT_EQ(QrsPointTable[kRPeak][3][cycle], beats[cycle - 2] - kEarlier);
  }
}

/// Signals that no heart makes.
int StrangeSample(int kind, int sample, std::mt19937& generator) {
  const auto random = [&](int from, int to) { return from + static_cast<int>(generator() % (to - from + 1U)); };
  switch (kind) {
    case 0:
      return random(-30, 30);
    case 1:
      return random(-3000, 3000);
    case 2:
      return 3276;
    case 3:
      return sample / 7 % 2 == 0 ? 32'767 : -32'768;
    case 4:
      return random(0, 40) == 0 ? kMissingSample : random(-200, 2000);
    default:
      return sample % 23 * random(1, 8);
  }
}

TEST(FindRPeaks, EndsWithAnySignal) {
  std::mt19937 generator;
  for (int record = 0; record < 140; ++record) {
    const int lead_count = record % 12 + 1;
    StartFlatRecord(lead_count);
    RecordLength = record % 5 == 0 ? static_cast<int>(generator() % 15'000) : 2500;
    SetupRecordAnalysis();
    const int kind = record % 7;
    for (int lead = 1; lead <= lead_count; ++lead) {
      for (int i = 1; i <= RecordLength; ++i) RecordSignal[lead][i] = StrangeSample(kind, i, generator);
    }
    EXPECT_NO_THROW(FindRPeaks(1, 1)) << "record " << record;
  }
}

}  // namespace
}  // namespace ecg
