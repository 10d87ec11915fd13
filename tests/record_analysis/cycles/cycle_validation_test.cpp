/*
 * Checks how ValidateCycle sorts a single cycle into ordinary, of another form, or excluded. Each
 * test starts from a cycle that equals the reference in every lead, then changes amplitudes,
 * widths, intervals or state, and reads the verdict from CycleType. MakeOrdinaryCycle has to come
 * first, because it writes all these values anew. Many cases come in pairs on both sides of a
 * limit, so a shifted threshold makes one of the two fail.
 */
#include "record_analysis/cycles/cycle_validation.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/reference_cycles.h"
#include "support/pulses.h"

namespace ecg {
namespace {

constexpr int kCycle = 3;

/// Cycle 3 of 5 in regular rhythm. In every lead its complex is the same as the reference.
void MakeOrdinaryCycle(int lead_count) {
  StartFlatRecord(lead_count);
  Cikl[1] = 5;
  RRInterval[1].Fill(200);
  RecordMeanRR = 200;
  ValidationStage = 1;
  TypicalQrsWidth = 20;
  // Filled for all leads, not just those in use, so that a test may put other leads into LeadList
  // afterwards.
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    QrsPointTable[kRPeak][lead][kCycle] = 600;
    RefQrsAmplitude[lead] = QrsAmplitude[lead][kCycle] = 200;
    RefRAmplitude[lead] = RAmplitude[lead][kCycle] = 150;
    RefSAmplitude[lead] = SAmplitude[lead][kCycle] = 50;
    RefQrsWidth[lead] = QrsWidth[lead][kCycle] = 20;
    RefRWidth[lead] = RWidth[lead][kCycle] = 8;
    RefSWidth[lead] = SWidth[lead][kCycle] = 6;
  }
}

void MakeTall(int lead) {
  QrsAmplitude[lead][kCycle] = 500;
  RAmplitude[lead][kCycle] = 450;
}

void MakeWide(int lead) {
  QrsWidth[lead][kCycle] = 40;
  RWidth[lead][kCycle] = 16;
}

void SetIntervals(int before, int behind) {
  // An interval is stored under the cycle where it begins, so the one before this cycle belongs to
  // its predecessor.
  RRInterval[1][kCycle - 1] = before;
  RRInterval[1][kCycle] = behind;
}

TEST(ValidateCycle, RecognisesAnotherForm) {
  // Height alone is not enough here, it takes width as well. With twelve leads the chest leads,
  // from 7 on, decide: {5, 6, 7} holds one of them and needs a premature beat too, {6, 7, 8} holds
  // two and needs none.
  const struct {
    const char* what;
    int lead_count;
    std::vector<int> tall;
    std::vector<int> wide;
    int before;
    bool other_form;
  } cases[] = {
      {"the reference form", 3, {}, {}, 100, false},
      {"tall and wide in one of three leads", 3, {1}, {1}, 200, true},
      {"only tall", 3, {1, 2}, {}, 200, false},
      {"in the limb leads only", 12, {1, 2, 3, 4, 5, 6}, {1, 2, 3, 4, 5, 6}, 100, false},
      {"in one chest lead", 12, {5, 6, 7}, {5, 6, 7}, 200, false},
      {"in one chest lead and premature", 12, {5, 6, 7}, {5, 6, 7}, 100, true},
      {"in two chest leads", 12, {6, 7, 8}, {6, 7, 8}, 200, true},
  };
  for (const auto& c : cases) {
    MakeOrdinaryCycle(c.lead_count);
    for (const int lead : c.tall) MakeTall(lead);
    for (const int lead : c.wide) MakeWide(lead);
    SetIntervals(c.before, 200);

    ValidateCycle(1, kCycle);

    EXPECT_EQ(CycleType[1][kCycle], c.other_form ? kOtherFormCycle : kOrdinaryCycle) << c.what;
    // Finding another form also has to set the state for the record, which the second stage takes
    // into account.
    EXPECT_EQ(EctopyState, c.other_form) << c.what;
  }
}

TEST(ValidateCycle, ATallPrematureComplexHasAnotherFormWhenAllAreWide) {
  // At 250 samples per second 24 samples are 96 ms and 25 are 100 ms. The width has to be reached
  // in all three leads, though just two are tall.
  for (const int width : {24, 25}) {  // 100 ms; neither counts as wider than the reference
    MakeOrdinaryCycle(3);
    MakeTall(1);
    MakeTall(2);
    for (int lead = 1; lead <= 3; ++lead) QrsWidth[lead][kCycle] = width;
    SetIntervals(100, 200);
    ValidateCycle(1, kCycle);
    EXPECT_EQ(CycleType[1][kCycle] == kOtherFormCycle, width == 25);
  }
}

TEST(ValidateCycle, TellsPrematureBeatsByTheIntervals) {
  // With a mean of 200, 159 before the cycle is early enough by itself, even if the interval
  // behind is unknown (0). An interval of 169 needs 211 behind it, and 180 needs 220. After 165, a
  // very short interval behind counts too, from 5 to 95. An unknown interval before proves
  // nothing.
  const struct {
    int before;
    int behind;
    bool premature;
  } cases[] = {
      {200, 200, false}, {160, 200, false}, {159, 200, true},  {169, 210, false}, {169, 211, true},
      {180, 219, false}, {180, 220, true},  {181, 220, false}, {165, 96, false},  {165, 95, true},
      {165, 5, true},    {165, 4, false},   {159, 0, true},    {0, 100, false},
  };
  for (const auto& c : cases) {
    MakeOrdinaryCycle(1);
    // The R wave is 12 wide instead of 8. This deviation tips the scales just for a premature
    // beat, so the type of the cycle shows whether it was taken for one.
    RWidth[1][kCycle] = 12;  // too little to count in regular rhythm
    SetIntervals(c.before, c.behind);
    ValidateCycle(1, kCycle);
    EXPECT_EQ(CycleType[1][kCycle] == kOtherFormCycle, c.premature) << c.before << ", " << c.behind;
  }
}

TEST(ValidateCycle, GradesSmallWavesMoreStrictly) {
  // The smaller the usual wave, the larger the change in proportion that is accepted: 200 may grow
  // to 260, by 30 percent, but 20 may grow to 45, more than double. A premature beat has narrower
  // limits: 33 instead of 10 passes in regular rhythm, but not there. Without a reference no
  // amplitude deviates.
  const struct {
    int usual;
    int amplitude;
    bool premature;
    bool deviates;
  } cases[] = {
      {200, 260, false, false}, {200, 261, false, true}, {180, 239, false, false}, {180, 240, false, true},
      {60, 89, false, false},   {60, 90, false, true},   {20, 45, false, false},   {20, 46, false, true},
      {300, 231, false, false}, {300, 230, false, true}, {100, 71, false, false},  {100, 70, false, true},
      {40, 15, false, false},   {40, 14, false, true},   {10, 33, false, false},   {10, 33, true, true},
      {10, 32, true, false},    {30, 7, false, false},   {30, 7, true, true},      {kNoReference, 100, false, false},
  };
  for (const auto& c : cases) {
    MakeOrdinaryCycle(1);
    QrsWidth[1][kCycle] = 10;  // the second deviation that a single lead needs
    RefRAmplitude[1] = c.usual;
    RAmplitude[1][kCycle] = c.amplitude;
    SetIntervals(c.premature ? 100 : 200, 200);
    ValidateCycle(1, kCycle);
    EXPECT_EQ(CycleType[1][kCycle] == kOtherFormCycle, c.deviates) << c.usual << ", " << c.amplitude;
  }
}

TEST(ValidateCycle, SecondStageMarksLeadsAndExcludesExtraCycles) {
  // The mean interval is 200, and the second stage asks for 1.2 times that between the neighbours:
  // 120 + 120 = 240 is enough, 119 + 119 = 238 is not. An interval of 0 is unknown and excludes
  // nothing. Of twelve leads, three have to deviate.
  const struct {
    const char* what;
    int lead_count;
    std::vector<int> tall;
    int stage;
    int interval;  // on both sides
    int ectopy;
    int type;
    int status;  // of the tall leads
  } cases[] = {
      {"first stage", 3, {1}, 1, 100, 0, kOrdinaryCycle, 0},
      {"room for a beat", 3, {1}, 2, 120, 0, kOrdinaryCycle, kLeadFormDeviates},
      {"no room for a beat", 3, {1}, 2, 119, 0, kExcludedCycle, kLeadFormDeviates},
      {"no room, in a record with ectopic beats", 3, {1}, 2, 119, 1, kOtherFormCycle, kLeadFormDeviates},
      {"an interval is missing", 3, {1}, 2, 0, 0, kOrdinaryCycle, kLeadFormDeviates},
      {"two of twelve leads", 12, {1, 2}, 2, 100, 0, kOrdinaryCycle, kLeadFormDeviates},
      {"three of twelve leads", 12, {1, 2, 3}, 2, 100, 0, kExcludedCycle, kLeadFormDeviates},
  };
  for (const auto& c : cases) {
    MakeOrdinaryCycle(c.lead_count);
    for (const int lead : c.tall) MakeTall(lead);
    SetIntervals(c.interval, c.interval);
    // Both have to be set after MakeOrdinaryCycle, which puts the stage back to 1.
    ValidationStage = c.stage;
    EctopyState = c.ectopy;

    ValidateCycle(1, kCycle);

    EXPECT_EQ(CycleType[1][kCycle], c.type) << c.what;
    for (const int lead : c.tall) EXPECT_EQ(CycleLeadStatus[lead][kCycle], c.status) << c.what;
    // The last lead is not among the tall ones in any case, so a mark here would mean that leads
    // are marked without cause.
    EXPECT_EQ(CycleLeadStatus[c.lead_count][kCycle], 0) << c.what;
  }
}

TEST(ValidateCycle, LeavesOutLeadsWithObjections) {
  for (const int status : {kLeadFormDeviates, kLeadFarTooLarge}) {
    MakeOrdinaryCycle(3);
    MakeTall(1);
    MakeWide(1);
    // Just the lead that is far too large loses its vote; one whose form deviates still counts,
    // and here decides.
    CycleLeadStatus[1][kCycle] = status;
    ValidateCycle(1, kCycle);
    EXPECT_EQ(CycleType[1][kCycle] == kOtherFormCycle, status == kLeadFormDeviates);
  }
}

TEST(ValidateCycle, ANoisyLeadNeedsMoreThanASmallDeviation) {
  for (const int noise : {100, 101}) {
    MakeOrdinaryCycle(1);
    QrsAmplitude[1][kCycle] = 500;
    // The same amplitude is judged at the limit and just above it: 500 instead of 200 suffices at
    // a noise of 100, but no longer at 101.
    CycleNoise[kCycle] = noise;
    ValidateCycle(1, kCycle);
    EXPECT_EQ(CycleType[1][kCycle] == kOtherFormCycle, noise == 100);
  }
}

TEST(ValidateCycle, ChecksDoubtfulCyclesOfTheFourLeadLayout) {
  for (const int second_lead : {kLeadAvf, kLeadAvl}) {
    MakeOrdinaryCycle(4);
    int place = 0;
    // The two rounds differ in the second lead alone, so the check must depend on which leads are
    // in the record, not just on there being four.
    for (const int lead : {kLeadI, second_lead, kLeadV2, kLeadV5}) LeadList[++place] = lead;
    // V5 shows a tenth of its usual amplitude, which makes the cycle doubtful.
    QrsAmplitude[kLeadV5][kCycle] = 20;
    RAmplitude[kLeadV5][kCycle] = 15;
    SetIntervals(100, 150);
    ValidateCycle(1, kCycle);
    EXPECT_EQ(CycleType[1][kCycle] == kExcludedCycle, second_lead == kLeadAvf);
  }
}

}  // namespace
}  // namespace ecg
