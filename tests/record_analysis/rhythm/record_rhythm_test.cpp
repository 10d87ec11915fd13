/*
 * Checks the rhythm analysis of a record, from the evidence for single rhythms to the one rhythm
 * that is named and the final heart rate. Most tests start a sequence of RR intervals, enter P
 * waves or atrial waves by hand and call a single phase; two run the whole of AnalyzeRhythm.
 * Phases hand on their results through global tables and RhythmFindings, so a sequence has to be
 * started before anything else is entered. Rates are 15'000 divided by an interval in samples of 4
 * ms.
 */
#include "record_analysis/rhythm/record_rhythm.h"

#include <gtest/gtest.h>

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/rhythm_phases.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "support/cycle_sequence.h"

namespace ecg::rhythm {
namespace {

using Finding = RhythmFinding;
using Findings = std::vector<int>;

void SetPWave(int lead, int cycle, float height, int shape = WaveCode::kUprightP) {
  auto& values = CycleParameters[lead][cycle];
  values[EcgParameter::kPositiveP] = values[EcgParameter::kP] = height;
  values[EcgParameter::kPDuration] = 0.1F;
  values[EcgParameter::kPq] = 0.16F;
  // The representative cycle gets values only; codes and landmarks below are tied to the QRS onset
  // of a beat.
  if (cycle == kRepresentativeCycle) return;
  CycleFormCodes[lead][cycle][EcgLeadCode::kPShape] = shape;
  // 40 samples of 4 ms agree with the PQ of 0.16 s above. Both have to be changed together.
  CycleLandmarkTable[lead][cycle][Landmark::kPOnset] = CycleQrsOnset[1][cycle] - 40;
  CycleLandmarkTable[lead][cycle][Landmark::kTEnd] = CycleQrsOnset[1][cycle] + 90;
}

/// Every cycle has an upright P wave of height 1 and a PQ of 0.16 s in every lead.
void AddSinusPWaves() {
  // Needs a started sequence, as it reads the leads, the number of cycles and the QRS onsets. A
  // test that wants a deviating wave must overwrite it afterwards.
  dpq0 = 0.16F;
  wespq = 5;
  for (const int lead : LeadsOfRecord()) {
    EcgResult.Parameters[lead][EcgParameter::kPositiveP] = EcgResult.Parameters[lead][EcgParameter::kP] = 1;
    EcgResult.LeadCodes[lead][EcgLeadCode::kPShape] = WaveCode::kUprightP;
    MeanAp1[lead] = 1;
    for (int cycle = 0; cycle <= Cikl[1]; ++cycle) SetPWave(lead, cycle, 1);
  }
  for (const Cycle cycle : CyclesOfRecord()) cycle.In(Dpq) = 0.16F;
}

TEST(RecordRhythm, NamesWholeRecords) {
  const std::vector<int> regular(12, 200);
  const std::vector<int> irregular{200, 150, 260, 180, 140, 240, 190, 270, 160, 210};
  const struct {
    const char* what;
    const std::vector<int>& intervals;
    bool p_waves;
    int age;
    int waves;
    int rhythm;
  } cases[] = {
      {"sinus rhythm", regular, true, 50, 0, Finding::kNone},
      {"sinus arrhythmia is left to the final heart rate", irregular, true, 50, 0, Finding::kNone},
      {"irregular without P waves", irregular, false, 16, 0, Finding::kFibrillation},
      {"a child", irregular, false, 15, 0, Finding::kNone},
      {"regular without P waves", regular, false, 50, 0, Finding::kNone},
      {"4:1 flutter", regular, false, 50, 20, Finding::kRegularFlutter},
      {"varying conduction", irregular, false, 50, 20, Finding::kIrregularFlutter},
  };
  for (const auto& c : cases) {
    StartCycleSequence(c.intervals);
    PatientAge = c.age;
    // The rates have to match the intervals: 270 and 140 samples give 55 and 107.
    LowestHeartRate = 15'000 / std::ranges::max(c.intervals);
    HighestHeartRate = 15'000 / std::ranges::min(c.intervals);
    if (c.p_waves) AddSinusPWaves();
    LargestAtrialWaveAmplitude = c.waves;
    AtrialWaveAmplitudeSum = 4 * c.waves;
    // Against intervals of 200, which are a rate of 75, 300 waves a minute make the 4:1 conduction
    // of the regular flutter.
    AtrialWaveRate = c.waves > 0 ? 300 : 0;
    AnalyzeRhythm();
    EXPECT_EQ(RhythmCode(), c.rhythm) << c.what;
    // Without atrial waves both sides are 0, so a rate must not be invented.
    EXPECT_EQ(ResultValue(EcgParameter::kAtrialRate), AtrialWaveRate) << c.what;
  }
}

TEST(RecordRhythm, CountsTheLeadsWithASteadyPWave) {
  StartCycleSequence(std::vector(10, 200));
  AddSinusPWaves();
  EXPECT_EQ(PRRStatistics().Amerc, 8) << "without V2 to V5";

  // Three leads lose their steady P wave in different ways: smaller waves in four of ten cycles of
  // I, extra P waves in as many of II, and atrial waves in III. That leaves 5 of 8.
  for (int cycle = 2; cycle <= 5; ++cycle) {
    SetPWave(kLeadI, cycle, 0.2F);
    CycleFormCodes[kLeadII][cycle][EcgLeadCode::kFibrillation] = WaveCode::kExtraP;
  }
  LeadAtrialWaveAmplitude[kLeadIII] = 5;
  EXPECT_EQ(PRRStatistics().Amerc, 5);
  EXPECT_EQ(PRRStatistics().AmercPSum, 5);

  LeadCount = 1;
  LeadList[1] = kLeadAvf;
  EXPECT_EQ(PRRStatistics().Amerc, 1);
}

TEST(RecordRhythm, NamesAtrialWavesByHeightAndRate) {
  // Waves of 12 are flutter up to a rate of 330, waves of 15 still at 360. At 400 the age decides,
  // with fibrillation from 16 on. Waves of 5 are doubtful, and steady P waves rule out any
  // finding.
  const struct {
    int largest;
    int rate;
    int age;
    float steady_p_waves;
    Findings findings;
  } cases[] = {
      {12, 200, 50, 0, {Finding::kAtrialTachycardia}}, {12, 330, 50, 0, {Finding::kRegularFlutter}},
      {12, 331, 50, 0, {Finding::kFibrillation}},      {15, 360, 50, 0, {Finding::kRegularFlutter}},
      {15, 400, 16, 0, {Finding::kFibrillation}},      {15, 400, 15, 0, {Finding::kRegularFlutter}},
      {5, 300, 50, 0, {Finding::kDoubtfulFlutter}},    {15, 300, 50, 3, {}},
  };
  for (const auto& c : cases) {
    // With no cycles at all, the verdict rests on the values entered below.
    StartCycleSequence({});
    AtrialWaveAmplitudeSum = LargestAtrialWaveAmplitude = c.largest;
    AtrialWaveRate = c.rate;
    PatientAge = c.age;
    JudgeAtrialWaves({}, {.AmercPSum = c.steady_p_waves});
    EXPECT_EQ(RaisedFindings(), c.findings) << c.largest << " " << c.rate;
  }
}

TEST(RecordRhythm, WeighsEachCycleForOrAgainstFibrillation) {
  // Three leads are weighed and only lead II is altered. In place they come to 3, and when the
  // wave in II changes, the other two leave a sinus score of 2. Behind a long interval the same
  // waves weigh three times as much, 9.
  const struct {
    const char* what;
    int interval;
    float height;
    int shape;
    int wave_code;
    int mark;
    float fibrillation;
    float sinus;
  } cases[] = {
      {"in place", 200, 1, WaveCode::kUprightP, 0, PChange::kNone, 0, 3},
      {"in place behind a long interval", 250, 1, WaveCode::kUprightP, 0, PChange::kNone, 0, 9},
      {"larger", 200, 2, WaveCode::kUprightP, 0, PChange::kSmaller, 0.5F, 2},
      {"vanished", 200, 0.2F, WaveCode::kSmallP, 0, PChange::kSmall, 1.5F, 2},
      {"waves in a pause", 300, 1, WaveCode::kUprightP, WaveCode::kMarkedWaves, PChange::kNone, 15, 10},
  };
  for (const auto& c : cases) {
    StartCycleSequence({200, c.interval}, 200, 3);
    AddSinusPWaves();
    SetPWave(kLeadII, 2, c.height, c.shape);
    CycleFormCodes[kLeadII][2][EcgLeadCode::kFibrillation] = c.wave_code;
    const FibrillationEvidence evidence = GatherFibrillationEvidence({});
    EXPECT_EQ(PChangeMarks[kLeadII][2], c.mark) << c.what;
    EXPECT_EQ(evidence.FibrillationScore, c.fibrillation) << c.what;
    EXPECT_EQ(evidence.SinusScore, c.sinus) << c.what;
    EXPECT_EQ(evidence.WaveCycleCount, c.wave_code != 0) << c.what;
  }
}

TEST(RecordRhythm, ASingleLeadIsJudgedByItsOwnNoise) {
  StartCycleSequence({200, 200}, 200, 1);
  LeadList[1] = kLeadV1;
  AddSinusPWaves();
  // The P wave is in place, yet a moving baseline in the only lead takes away its weight.
  CycleLeadStatus[kLeadV1][2] = kLeadBaselineMoves;
  EXPECT_EQ(GatherFibrillationEvidence({}).SinusScore, 0);

  ArrhythmiaScore = 1;
  // Findings are not reset between the two runs, so the one that must raise nothing comes first.
  for (const int noise : {41, 40}) {
    AtrialActivityLevel[kLeadV1] = noise;
    DecideFibrillation({}, {}, {10, 0, 5, 0, 3});
    EXPECT_EQ(Found(Finding::kFibrillation), noise == 40);
  }
}

TEST(RecordRhythm, AsksForLessEvidenceTheMoreIrregularTheRecordIs) {
  // The evidence is given by position, so the order of the members of FibrillationEvidence matters
  // here. With the second figure at 10, a regular record needs 31 as the first, while 15 is enough
  // at irregularity 1. {5, 10, 3, 4, 1} is accepted at 2 but not at 1, and in the last two cases
  // only the final figure differs.
  const struct {
    int irregularity;  // 1 = ArrhythmiaScore, 2 = IrregularRRFlag too
    int steady_leads;
    FibrillationEvidence evidence;
    bool fibrillation;
  } cases[] = {
      {0, 2, {31, 10, 7, 2, 0}, true},  {0, 2, {30, 10, 7, 2, 0}, false}, {1, 2, {15, 10, 5, 5, 0}, true},
      {1, 2, {14, 10, 5, 5, 0}, false}, {2, 1, {5, 10, 3, 4, 1}, true},   {1, 1, {5, 10, 3, 4, 1}, false},
      {2, 0, {6, 10, 2, 5, 0}, true},   {2, 0, {4, 10, 2, 5, 0}, false},  {2, 0, {4, 10, 2, 5, 1}, true},
  };
  for (const auto& c : cases) {
    StartCycleSequence({});
    wespq = 5;
    // Each step of irregularity includes the one before, so a 2 sets both flags.
    ArrhythmiaScore = c.irregularity >= 1;
    IrregularRRFlag = c.irregularity >= 2;
    DecideFibrillation({}, {.Amerc = c.steady_leads}, c.evidence);
    EXPECT_EQ(Found(Finding::kFibrillation), c.fibrillation) << &c - cases;
  }
}

TEST(RecordRhythm, ExtraPWavesGiveThePqWhenNoneIsVisible) {
  // A wave 70 samples ahead of the QRS onset is 0.28 s away, and the PQ expected is 0.04 s longer.
  // At 140 samples no PQ is derived and the second-degree block is withdrawn, while the flutter
  // stays.
  for (const auto& [ahead, pq] : {std::pair{70, 0.32F}, {140, 0.0F}}) {
    StartCycleSequence(std::vector(12, 200));
    Raise(Finding::kMobitz2);
    Raise(Finding::kRegularFlutter);
    for (const Cycle cycle : CyclesOfRecord()) cycle.In(CycleExtraPWave) = cycle.In(CycleQrsOnset) - ahead;
    EXPECT_EQ(SettleRecordPq({}), pq > 0);
    EXPECT_FLOAT_EQ(ResultValue(EcgParameter::kPq), pq);
    EXPECT_EQ(Found(Finding::kMobitz2), pq > 0);
    EXPECT_TRUE(Found(Finding::kRegularFlutter));
  }

  StartCycleSequence({});
  // A P wave longer than the PQ itself can't stand. PQ becomes 0.112 s, which is 28 whole samples
  // of 4 ms, and the P wave is shortened to 0.11 s to fit into it.
  dpq0 = 0.115F;
  RecordPDuration = 0.13F;
  EXPECT_TRUE(SettleRecordPq({}));
  EXPECT_FLOAT_EQ(ResultValue(EcgParameter::kPq), 0.112F);
  EXPECT_FLOAT_EQ(ResultValue(EcgParameter::kPDuration), 0.11F);
}

TEST(RecordRhythm, LongIntervalsShowEscapeBeatsAndTransientBlocks) {
  const struct {
    int age;
    int interval;
    float pq;
    int escape_code;
    Findings findings;
  } cases[] = {{50, 320, 0.16F, 2, {}},
               {10, 320, 0.16F, 1, {}},
               {50, 400, 0.16F, 4, {Finding::kSinoatrialBlock}},
               {50, 320, 0.4F, 1, {Finding::kTransientAvBlock}}};
  for (const auto& c : cases) {
    StartCycleSequence({200, 200, c.interval, 200});
    // Marks the third cycle, the one behind the long interval, as the place to look at.
    SetCycleDigits(RRPatternCode, "006");
    PatientAge = c.age;
    dpq0 = 0.16F;
    // Against the usual 0.16 s a PQ of 0.4 s turns the same interval of 320 from an escape beat
    // into a transient block.
    Dpq[1][3] = c.pq;
    wes[1][3] = 7;
    Mig10[1][3] = 2;
    ScanForBlocks({});
    EXPECT_EQ(ResultCode(EcgRecordCode::kSupraventricularEscape), c.escape_code) << &c - cases;
    EXPECT_EQ(RaisedFindings(), c.findings) << &c - cases;
  }
}

TEST(RecordRhythm, ATwoToOneBlockGetsItsAtrialRate) {
  StartCycleSequence(std::vector(6, 360), 360);
  AddSinusPWaves();
  for (const Cycle cycle : CyclesOfRecord()) {
    cycle.In(wes) = 8;
    cycle.In(CyclePPosition) = cycle.In(CycleQrsOnset) - 30;
    // The extra wave lies halfway between two P waves 360 samples apart. Atrial waves every 180
    // samples give 15'000 / 180 = 83, twice the ventricular rate, hence the ratio of 2.
    cycle.In(CycleExtraPWave) = cycle.In(CyclePPosition) - 180;
  }
  AnalyzeRhythm();
  EXPECT_EQ(RhythmCode(), Finding::kMobitz2);
  EXPECT_EQ(ResultValue(EcgParameter::kAtrialRate), 83);
  EXPECT_EQ(ResultCode(EcgRecordCode::kConductionRatio), 2);
}

TEST(RecordRhythm, OneFindingPrevails) {
  // The higher number doesn't simply win: 15 gives way to 8 but prevails over 7, and 6 prevails
  // over 8 but not over 9.
  const std::pair<Findings, int> cases[] = {{{}, 0},       {{1, 9}, 9},  {{6, 8}, 6},   {{6, 9}, 9},
                                            {{9, 12}, 12}, {{8, 15}, 8}, {{7, 15}, 15}, {{15}, 15}};
  for (const auto& [findings, code] : cases) {
    StartCycleSequence({});
    for (const int finding : findings) Raise(finding);
    NameRhythm();
    EXPECT_EQ(RhythmCode(), code);
  }
}

TEST(RecordRhythm, TheFinalRateLeavesOutEctopicBeats) {
  // The lowest rate comes from the longest counted interval: 15'000 / 225 gives 67. The 280 behind
  // an extrasystole is left out and would have given 54, which is what fibrillation reports.
  // Without any spread the lowest rate stays 0.
  const struct {
    const char* what;
    std::vector<int> intervals;
    const char* types;
    int rhythm_before;
    int rate;
    int lowest;
    int rhythm;
  } cases[] = {
      {"perfectly regular", {200, 200, 200, 200}, "", 0, 75, 0, Finding::kNone},
      {"no counted interval", {200, 250}, "", 0, 75, 0, Finding::kNone},
      {"a tenth of spread", {200, 200, 200, 225}, "", 0, 71, 67, Finding::kArrhythmia},
      {"an extrasystole", {200, 200, 200, 120, 280, 225}, "0001", 1, 71, 67, Finding::kNone},
      {"in fibrillation it counts", {200, 200, 200, 120, 280}, "0001", 9, 75, 54, Finding::kFibrillation},
  };
  for (const auto& c : cases) {
    StartCycleSequence(c.intervals);
    SetCycleDigits(CycleType, c.types);
    // Derived from the types just entered, so that the count of premature cycles agrees with them.
    SupraventricularState = CountCyclesOfType(kPrematureCycle);
    RhythmCode() = c.rhythm_before;
    MeasureFinalHeartRate();
    EXPECT_EQ(RecordHeartRate, c.rate) << c.what;
    EXPECT_EQ(LowestHeartRate, c.lowest) << c.what;
    EXPECT_EQ(RhythmCode(), c.rhythm) << c.what;
  }
}

TEST(RecordRhythm, WavesHalfwayBetweenFastPWavesRaiseTheSuspicionOfFlutter) {
  for (const int lead : {kLeadI, kLeadII}) {
    StartCycleSequence(std::vector(10, 100), 100);
    AddSinusPWaves();
    for (int cycle = 1; cycle <= 5; ++cycle) {
      // P waves are 100 samples apart, at 70, 170 and so on, and the waves entered next at 120,
      // 220 and so on lie exactly between them. Half of the ten cycles are enough, but only in
      // lead II.
      CycleLandmarkTable[lead][cycle][Landmark::kPApex] = 100 * cycle - 30;
      CycleTPoint[lead][cycle] = 100 * cycle + 20;
      CycleTAmplitude[lead][cycle] = 6;
    }
    MeasureFinalHeartRate();
    EXPECT_EQ(RhythmCode(), lead == kLeadII ? Finding::kDoubtfulFlutter : Finding::kNone);
  }
}

}  // namespace
}  // namespace ecg::rhythm
