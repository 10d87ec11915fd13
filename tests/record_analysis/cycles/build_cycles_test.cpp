/*
 * Runs the setup and the cycle search on synthetic records and compares the tables they leave with
 * what was put in: positions, intervals, heart rate, form and rhythm codes. UseRecord has to come
 * first, because it resets the globals; a test may then change the signal or the modes before the
 * analysis reads them. The later tests turn to hard cases, such as cut complexes, several passes,
 * too few beats and arbitrary signals.
 */
#include "record_analysis/cycles/build_cycles.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <utility>
#include <vector>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/lead_passes.h"
#include "record_analysis/record_setup.h"
#include "recording/processing_options.h"
#include "recording/rest_ecg.h"
#include "recording/working_files.h"
#include "support/synthetic_ecg.h"

namespace ecg {
namespace {

const std::vector<std::vector<int>> kLeadSets = {{2}, {1, 2, 3}, kAllLeads};

/// Also tells the analysis of the pacing spikes in it, as a recorder does.
void UseRecord(const SyntheticEcg& ecg) {
  ResetRecordedData();
  UseAsRecord(ecg);
  WorkMode = 4;
  // Both flags are written in either case, so that a record without spikes doesn't count as paced.
  PacemakerFlag = !ecg.spikes.empty();
  PacingFileOpen = !ecg.spikes.empty();
  int spike = 0;
  // Spikes are stored from index 1, in samples: one at 0.42 s becomes sample 105.
  for (const double time : ecg.spikes) RestStimulusPositions[++spike] = std::lround(250 * time);
}

void Build() {
  SetupRecordAnalysis();
  BuildCycles();
}

/// Expects a cycle at each beat, in every lead that works, and no other.
void ExpectCycles(const SyntheticEcg& ecg, const char* what) {
  constexpr int kTolerance = 25;  // samples: where a wide QRS points down, the peak before it counts
  const std::vector<SyntheticBeat>& beats = ecg.beats;
  ASSERT_EQ(AbortFlag, 0) << what;
  ASSERT_EQ(Cikl[1], static_cast<int>(beats.size())) << what << ", " << ecg.leads.size() << " leads";
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
    const double time = beats[cycle - 1].time;
    for (const int lead : ecg.leads) {
      const int r_peak = QrsPointTable[kRPeak][lead][cycle];
      if (std::ranges::count(ecg.missing_leads, lead) > 0) {
        // A missing lead has to hold 0, not a position taken over from the other leads.
        EXPECT_EQ(r_peak, 0) << what << ": cycle " << cycle << ", lead " << lead;
      } else {
        EXPECT_NEAR(r_peak, 250 * time, kTolerance) << what << ": cycle " << cycle << ", lead " << lead;
      }
    }
    // Interval n runs from cycle n to cycle n + 1, so the last cycle has no beat to compare with.
    if (cycle == Cikl[1]) break;
    EXPECT_NEAR(RRInterval[1][cycle], 250 * (beats[cycle].time - time), kTolerance) << what << ": cycle " << cycle;
  }
}

SyntheticEcg PacedEcg() {
  SyntheticEcg ecg{.beats = RegularBeats(10.0, 0.8)};
  for (SyntheticBeat& beat : ecg.beats) {
    // All beats get the same ventricular form at regular times. The case expects ordinary cycles,
    // since none differs from the others.
    beat.kind = BeatKind::kVentricularPremature;
    ecg.spikes.push_back(beat.time - 0.08);
  }
  return ecg;
}

TEST(BuildCycles, FindsAndJudgesEveryBeat) {
  const std::vector<SyntheticBeat> regular = RegularBeats(10.0, 0.8);
  const std::vector<SyntheticBeat> irregular = {{0.6}, {1.3}, {2.3}, {2.9}, {3.9}, {4.5},
                                                {5.3}, {6.4}, {7.0}, {7.9}, {8.5}, {9.4}};
  const std::vector<SyntheticBeat> extrasystole = BeatsWith(regular, 5, {4.25, BeatKind::kVentricularPremature});
  std::vector<SyntheticBeat> couplet = regular;
  couplet[5] = {4.2, BeatKind::kVentricularPremature};
  couplet[6] = {4.7, BeatKind::kVentricularPremature};
  constexpr int kEarly = kPrematureWithPausePattern;
  constexpr int kLate = kAfterLongIntervalPattern;
  // A code goes by the interval before its cycle. The beat at 1.3 s comes 175 samples after the
  // first and 250 before the next, so cycle 2 is early; cycle 8 follows the longest interval, 275
  // samples, and is late.
  const std::vector<int> irregular_codes = {0, kEarly, 0, kEarly, 0, kEarly, 0, kLate, kEarly, 0, kEarly};
  const struct {
    const char* what;
    SyntheticEcg ecg;
    // In beats per minute: with 0.8 s from beat to beat it is 60 / 0.8 = 75.
    int heart_rate;
    std::vector<int> codes = {};        // RRPatternCode of the first cycles, 0 for the others
    std::vector<int> other_forms = {};  // cycles whose QRS has another form
  } cases[] = {
      {"slow", {.beats = RegularBeats(10.0, 1.2)}, 50},
      {"normal", {.beats = regular}, 75},
      {"fast", {.beats = RegularBeats(10.0, 0.4)}, 150},
      {"noise", {.beats = regular, .noise = 50.0}, 75},
      {"missing leads", {.beats = regular, .missing_leads = {3, 7, 8, 9}}, 75},
      {"paced", PacedEcg(), 75},
      {"irregular", {.beats = irregular}, 72, irregular_codes},
      {"irregular with noise", {.beats = irregular, .noise = 30.0}, 72, irregular_codes},
      {"a supraventricular extrasystole has the form of the others",
       {.beats = BeatsWith(regular, 5, {4.25, BeatKind::kSupraventricularPremature})},
       75,
       {0, 0, 0, 0, 0, kEarly, kLate}},
      {"a ventricular extrasystole has not", {.beats = extrasystole}, 75, {}, {6}},
      {"two of them in a row", {.beats = couplet}, 75, {}, {6, 7}},
      {"a beat drops out", {.beats = BeatsWithout(regular, 5)}, 75, {0, 0, 0, 0, 0, kAfterPausePattern}},
  };
  for (const auto& c : cases) {
    for (const std::vector<int>& leads : kLeadSets) {
      SyntheticEcg ecg = c.ecg;
      ecg.leads = leads;
      UseRecord(ecg);
      Build();

      ExpectCycles(ecg, c.what);
      EXPECT_EQ(RecordHeartRate, c.heart_rate) << c.what;
      std::vector<int> codes = c.codes;
      // Cases list the codes up to the last one that isn't 0, and the resize adds the zeros. It
      // goes by Cikl[1] because a failed ASSERT in ExpectCycles leaves just that function, and the
      // loop below still needs a code for each cycle found.
      codes.resize(Cikl[1]);
      for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
        const bool other_form = std::ranges::count(c.other_forms, cycle) > 0;
        EXPECT_EQ(CycleType[1][cycle], other_form ? kOtherFormCycle : kOrdinaryCycle) << c.what << ", cycle " << cycle;
        EXPECT_EQ(RRPatternCode[1][cycle], codes[cycle - 1]) << c.what << ", cycle " << cycle;
      }
    }
  }
}

TEST(BuildCycles, MeasuresTheRhythm) {
  UseRecord({.beats = RegularBeats(10.0, 0.8)});
  Build();
  for (int cycle = 1; cycle < Cikl[1]; ++cycle) EXPECT_EQ(RRInterval[1][cycle], 200);
  EXPECT_EQ(RecordHeartRate, 75);
  EXPECT_EQ(LowestHeartRate, 75);
  EXPECT_EQ(HighestHeartRate, 75);
  EXPECT_EQ(RegularMeanRR, 200);
  EXPECT_EQ(IrregularRRFlag, 0);
}

TEST(BuildCycles, FindsASmallBeatInAPause) {
  UseRecord({.beats = RegularBeats(10.0, 0.8)});
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    const int percent = lead == kLeadV2 ? 0 : 27;
    // The sixth R peak lies at 0.5 + 5 * 0.8 = 4.5 s, which is sample 1125. V2 loses the beat
    // altogether, the other leads keep 27 percent of it.
    for (int i = 1100; i <= 1150; ++i) RecordSignal[lead][i] = RecordSignal[lead][i] * percent / 100;  // the sixth beat
  }
  Build();

  ASSERT_EQ(Cikl[1], 12);
  EXPECT_NEAR(QrsPointTable[kRPeak][kLeadV5][6], 1125, 2);
  EXPECT_EQ(QrsPointTable[kRPeak][kLeadV2][6], 0);
  EXPECT_EQ(CycleType[1][6], kOtherFormCycle);
  EXPECT_EQ(RRPatternCode[1][6], 0);
  EXPECT_EQ(RRPatternCode[1][7], 0);
  EXPECT_NEAR(RRInterval[1][5], 200, 3);
  // The position of the small beat cancels out of the sum, which leaves the distance from the
  // fifth to the seventh beat. So this is exact, though the single interval may be off by 3.
  EXPECT_EQ(RRInterval[1][5] + RRInterval[1][6], 400);
}

TEST(BuildCycles, ExcludesComplexesAtTheEdges) {
  SyntheticEcg ecg{.beats = RegularBeats(10.0, 0.8)};
  for (SyntheticBeat& beat : ecg.beats) beat.time -= 0.42;  // the first R peak lies in sample 20
  // The last shifted beat is at 8.88 s, so this one continues the rhythm and is conspicuous just
  // by its place near the end.
  ecg.beats.push_back({9.68});
  UseRecord(ecg);
  Build();

  ExpectCycles(ecg, "cut complexes");
  EXPECT_EQ(CycleType[1][1], kExcludedCycle);
  EXPECT_EQ(CycleType[1][2], kOrdinaryCycle);
  EXPECT_EQ(CycleType[1][Cikl[1] - 1], kOrdinaryCycle);
  EXPECT_EQ(CycleType[1][Cikl[1]], kExcludedCycle);
}

TEST(BuildCycles, DropsTheRestOfAComplexAtTheStart) {
  for (const std::vector<int>& leads : kLeadSets) {
    SyntheticEcg ecg{.beats = RegularBeats(10.0, 0.8), .leads = leads};
    // This R peak lies in sample 20 too, but the next follows after 105 samples instead of 200.
    // Here the complex has to vanish, while in the test before it stays as an excluded cycle.
    ecg.beats.insert(ecg.beats.begin(), {0.08});
    UseRecord(ecg);
    Build();

    // Taken out again for the comparison, so that cycle 1 is expected at the beat at 0.5 s.
    ecg.beats.erase(ecg.beats.begin());
    ExpectCycles(ecg, "without the first complex");
    EXPECT_EQ(CycleType[1][1], kOrdinaryCycle);
  }
}

TEST(BuildCycles, AnalysesPassByPass) {
  const SyntheticEcg ecg{.beats = RegularBeats(10.0, 0.8)};
  for (const auto& [work_mode, leads_of_pass] : {std::pair{0, 6}, {2, 4}}) {
    UseRecord(ecg);
    // Mode and lead count have to be replaced after UseRecord, which sets the mode itself, and
    // before the lead order and the setup are made.
    WorkMode = work_mode;
    LeadCount = leads_of_pass;
    SetLeadOrderByMode();
    Build();

    ExpectCycles(ecg, "in passes");
    // ExpectCycles looks at the count and the intervals of pass 1, so those of the other passes
    // are checked here.
    for (int pass = 1; pass <= PassCount; ++pass) {
      EXPECT_EQ(Cikl[pass], 12);
      EXPECT_EQ(RRInterval[pass][5], 200);
    }
    EXPECT_EQ(RecordHeartRate, 75);
  }
}

TEST(BuildCycles, GivesUpWithoutEnoughBeats) {
  UseRecord({.beats = {{2.0}, {4.0}}});
  Build();
  EXPECT_EQ(AbortFlag, 1);

  UseRecord({});
  for (LeadSignal& signal : RecordSignal) {  // calibration pulses are no beats
    // The two loops make a pulse every 400 samples: it climbs by 25 per sample to 200, stays
    // there, and from sample 200 of the period falls back to 0 within 8 samples.
    for (int i = 1; i <= RecordLength; ++i) signal[i] = std::clamp(25 * (i % 400), 0, 200);
    for (int i = 1; i <= RecordLength; ++i) signal[i] -= std::clamp(25 * (i % 400 - 200), 0, 200);
  }
  Build();
  EXPECT_EQ(AbortFlag, 1);
}

TEST(BuildCycles, ExcludesACycleToWhichEnoughLeadsObject) {
  for (const int objecting_leads : {2, 3}) {
    UseRecord({.beats = RegularBeats(10.0, 0.8)});
    SetupRecordAnalysis();
    // The amplitudes are entered between setup and search, which is why this test doesn't call
    // Build. Two objecting leads leave cycle 6 ordinary, a third one excludes it.
    for (int i = 0; i < objecting_leads; ++i) OnsetSpikeAmplitude[kLeadV1 + i][6] = 30;
    BuildCycles();
    EXPECT_EQ(CycleType[1][6], objecting_leads == 3 ? kExcludedCycle : kOrdinaryCycle);
    EXPECT_EQ(CycleType[1][7], kOrdinaryCycle);
  }
}

// Whatever the electrodes deliver: every search has to end within the record.
TEST(BuildCycles, SurvivesAnySignal) {
  // Without a seed the generator yields the same numbers in each run, so a round that fails can be
  // repeated.
  std::mt19937 generator;
  const auto random = [&](int from, int to) { return from + static_cast<int>(generator() % (to - from + 1)); };
  for (int round = 0; round < 300; ++round) {
    UseRecord({.beats = RegularBeats(10.0, 0.8), .leads = kLeadSets[round % 3]});
    // Lead sets and disturbances combine to 15 pairs, each of which comes 20 times with new random
    // values. Round 10 takes the three leads (10 % 3 = 1) and the gap of missing samples (10 / 3 %
    // 5 = 3).
    const int disturbance = round / 3 % 5;
    const int size = random(1, 32'000);
    for (LeadSignal& signal : RecordSignal) {
      // Drawn anew for each lead, so the leads needn't fail at the same time. A gap that starts
      // less than 300 samples before the end is cut off there.
      const int gap = random(1, RecordLength);
      for (int i = 1; i <= RecordLength; ++i) {
        if (disturbance == 0) signal[i] = random(-size, size);
        if (disturbance == 1) signal[i] = size;
        if (disturbance == 2) signal[i] = i / 100 % 2 == 0 ? size : -size;
        if (disturbance == 3 && i >= gap && i < gap + 300) signal[i] = kMissingSample;
        if (disturbance == 4 && random(0, 99) == 0) signal[i] = random(-size, size);
      }
    }
    // Such signals have no right answer to compare with, so it is enough that the analysis returns
    // without an exception.
    EXPECT_NO_THROW(Build()) << "round " << round;
  }
}

}  // namespace
}  // namespace ecg
