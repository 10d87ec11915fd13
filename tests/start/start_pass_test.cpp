/*
 * Runs the whole start pass and checks the state that it leaves for the monitoring. Some tests
 * enter through Nac_hol with a synthetic signal, which is analysed first; the others fill the
 * tables of an analysed ECG by hand and call DeriveFromRestEcg. Both report a refusal through
 * AbortFlag and their results through globals such as FormTable, CurrentForm and MonitoringResult.
 * Each case therefore refills the tables before it changes them.
 */
#include "start/start_pass.h"

#include "host/answers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "rest_tables.h"
#include "start/monitoring_start.h"
#include "support/synthetic_ecg.h"

namespace ecg::start_pass {
namespace {

void UseEcg(const SyntheticEcg& ecg) {
  ResetRecordedData();
  UseRecorder(12);
  PatientAge = 40;
  UseAsRecord(ecg);
}

TEST(StartPass, LearnsFromTheSignal) {
  UseEcg({.beats = RegularBeats(10, 1.0), .noise = 5});
  // A count left by an earlier recording, which the start has to clear.
  FormTable[5].ComplexCount = 3;
  Nac_hol(0, 0, 0);

  ASSERT_EQ(AbortFlag, 0);
  EXPECT_EQ((Numbers{RecordHeartRate, ReferenceRR, CurrentForm, CurrentPType}), (Numbers{60, 250, kMainForm, kSinusP}));
  EXPECT_EQ(FormTable[5].ComplexCount, 0);
  EXPECT_GE(FormTable[kMainForm].ComplexCount, 8);
  EXPECT_EQ(CurrentQt, 100);  // the 0.40 s expected of a woman at this rate
  EXPECT_NEAR(std::ranges::max(NumbersOf(MonitoringResult.StartComplex[kLeadII])),
              std::ranges::max(NumbersOf(RecordSignal[kLeadII])), 5);
}

TEST(StartPass, RefusesAFlatSignalAndAnUnknownRun) {
  UseEcg({.beats = {}});
  Nac_hol(0, 0, 0);
  EXPECT_EQ(AbortFlag, 1);

  UseEcg({.beats = RegularBeats(10, 1.0)});
  // The signal is good this time, so only the run number can be the cause. The heart rate of 0
  // shows that the record wasn't analysed.
  Nac_hol(2, 0, 0);
  EXPECT_EQ(AbortFlag, 1);
  EXPECT_EQ(RecordHeartRate, 0);
}

TEST(StartPass, RefusesARecordThatIsNoReference) {
  // A recording that goes on is held to stricter rules: it refuses all five, while a new one still
  // starts with two cycles or a disturbed ST segment.
  const struct {
    const char* what;
    std::function<void()> damage;
    bool refused_at_start;
  } cases[] = {
      {"no downstroke", [] { QrsPointTable[kTroughAfterR].Fill(0); }, true},
      {"no accepted cycle", [] { CycleRejected.Fill(kCycleRejected); }, true},
      {"no heart rate", [] { RecordHeartRate = 0; }, true},
      {"two cycles", [] { RecordCycleCount = 2; }, false},
      {"a disturbed ST segment", [] { AddLevel(2, 25, 50, 30, 4); }, false},
  };
  for (const auto& c : cases) {
    for (const bool continued : {false, true}) {
      FillRestTables();
      c.damage();
      DeriveFromRestEcg({.continued = continued});
      EXPECT_EQ(AbortFlag, continued || c.refused_at_start) << c.what;
    }
  }
}

TEST(StartPass, AnswersWithTheFormThatItStartsWith) {
  // With ten cycles, five changed ones aren't a majority and the main form starts; six are, and
  // the changed form does.
  for (const int changed_cycles : {5, 6}) {
    FillRestTables();
    ExcludeBadLeads();
    RecordHeartRate = 137;
    EcgResult.RecordCodes[EcgRecordCode::kTransientConduction] = WideQrsKind::kRightBundleBranchBlock;
    // Unchanged cycles get an ST level of 8 and changed ones 8 - 20 = -12. The answer must show
    // 0.8 or -1.2, never a mixture, as each form is averaged from its own cycles.
    AddLevel(2, 24, 60, 8);
    for (int cycle = 1; cycle <= changed_cycles; ++cycle) {
      CycleClass[kRestPass][cycle] = WideQrsKind::kRightBundleBranchBlock;
      AddLevel(2, 24, 60, -20, cycle);
    }

    DeriveFromRestEcg({});
    ResetPortionResults();

    const bool changed = changed_cycles > 5;
    EXPECT_EQ(ConductionCode, kRightBundleBranchBlock);
    EXPECT_EQ(CurrentForm, changed ? kChangedForm : kMainForm);
    EXPECT_EQ(MonitoringResult.StartHeartRate, changed ? 0 : 137);
    // 15000 / 137 is rounded to 109 samples, and 15000 / 109 gives 138.
    EXPECT_EQ(HeartRate, 138) << "the rate of an interval of whole samples";
    EXPECT_EQ(NumbersOf(changed ? MonitoringResult.StartOffsetsChanged : MonitoringResult.StartOffsets),
              (Numbers{-44, 0, 24, 41, 100, 40}));
    const std::string answer = BuildStartAnswer();
    EXPECT_NE(answer.find(changed ? R"("val1" : "-1.2")" : R"("val1" : "0.8")"), std::string::npos) << answer;
    EXPECT_NE(answer.find(changed ? ";-120;" : ";80;"), std::string::npos);
  }
}

TEST(StartPass, StartsAPacedRhythmWithTheChangedForm) {
  FillRestTables();
  PacemakerFlag = 1;
  PacientInfo.VHFlag = 3;
  CyclePacingKind.Fill(kVentricularStimulus);
  DeriveFromRestEcg({});

  EXPECT_EQ((Numbers{CurrentForm, StartPacedState, PacedRR}), (Numbers{kChangedForm, kVentricularPacing, 200}));
  EXPECT_EQ((Numbers{FormTable[kChangedForm].ComplexCount, FormTable[kMainForm].ComplexCount}), (Numbers{10, 0}));
  // Sample 55 is the R peak: 44 samples lie before the onset, which is sample 45, and the peak
  // follows 10 later.
  EXPECT_EQ(MonitoringResult.StartComplex[1][55], 100) << "pacing is no change of the conduction";
  EXPECT_EQ((Numbers{MonitoringResult.AverageQrsMinAgree, MonitoringResult.AverageQrsStTolerance}), (Numbers{2, 12}));
}

TEST(StartPass, TakesMoreThanFortyCycles) {
  FillRestTables({2});
  RecordCycleCount = 45;
  // FillRestTables lays out only ten cycles. Filling the whole rows gives the other 35 an R peak
  // and a downstroke too, without which they would not count.
  QrsPointTable[kRPeak][2].Fill(110);
  QrsPointTable[kTroughAfterR][2].Fill(118);
  DeriveFromRestEcg({});
  EXPECT_EQ(FormTable[kMainForm].ComplexCount, 45);
}

TEST(StartPass, KeepsTheFormsOfARecordingThatGoesOn) {
  FillRestTables();
  DeriveFromRestEcg({});
  // These changes tell apart what is kept from what is learned again. The QT of 95 has to come
  // from the stored form and not from the record, whose QT is 100 samples.
  FormTable[kMainForm].Measures[kQtMeasure] = 95;
  EcgResult.Parameters[kRecordRow][EcgParameter::kPq] = 0.2F;
  RecordHeartRate = 60;
  ConductionState = kWorseConduction;

  DeriveFromRestEcg({.continued = true});

  EXPECT_EQ((Numbers{MonitoringResult.StartHeartRate, MonitoringResult.StartHeartRateChanged}), (Numbers{75, 60}));
  EXPECT_EQ((Numbers{ReferenceRR, TrackedQt, MonitorExpectedQt}), (Numbers{250, 95, 92}));
  // The new PQ of 0.2 s would be 50 samples, so 40 shows that the P reference of the first start
  // is kept.
  EXPECT_EQ(CurrentPReference().RefPQ, 40);
  // The second start must not enter its beat into the histograms again.
  EXPECT_EQ(FormTable[kMainForm].HistogramsA[1][kQrsEndElement].Count, 1);
}

TEST(StartPass, AdjustsToBandsOnlyWhenAsked) {
  for (const bool adjust : {false, true}) {
    FillRestTables(kAllLeads);
    SetParameters(EcgResult.Parameters[kRecordRow], {{EcgParameter::kPq, 0.172F}, {EcgParameter::kQt, 0.42F}});
    EcgResult.Parameters[kLeadII][EcgParameter::kPositiveP] = 2.75F;
    // Nine units below the baseline are an ST level of -0.9, which is reported as measured unless
    // the adjustment is asked for.
    for (const int lead : {kLeadI, kLeadIII, kLeadAvf}) AddLevel(lead, 24, 60, -9);
    DeriveFromRestEcg({.adjust_to_bands = adjust});

    EXPECT_NEAR(MonitoringResult.RestQt, adjust ? 0.46 : 0.42, 1e-6);
    EXPECT_NEAR(MonitoringResult.RestPQ, adjust ? 0.162 : 0.172, 1e-6) << "down, then up again";
    EXPECT_NEAR(MonitoringResult.RestPNegative[kLeadAvr], adjust ? -1.325 : 0, 1e-6);
    EXPECT_NEAR(MonitoringResult.StartStLevels[kLeadI], adjust ? -1.0 : -0.9, 1e-6);
    EXPECT_NEAR(MonitoringResult.StartStLevels[kLeadIII], -0.9, 1e-6);
    EXPECT_NEAR(MonitoringResult.StartStLevels[kLeadAvf], adjust ? -0.7 : -0.9, 1e-6);
  }
}

}  // namespace
}  // namespace ecg::start_pass
