/*
 * Checks when CheckFourLeadCycle excludes a cycle because its complex can be explained by signals
 * that cancel out between leads. Each case starts from four equally strong complexes and weakens
 * or alters some leads before the check. Tables and signal are set separately, as the verdict
 * depends on both: a lead may look different in the tables and still follow another in the signal.
 */
#include "record_analysis/cycles/four_lead_check.h"

#include <gtest/gtest.h>

#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

constexpr int kCycle = 2;
constexpr int kLeads[] = {kLeadAvl, kLeadAvf, kLeadV2, kLeadV5};

void SetPoints(int lead, int onset, int r_peak, int end) {
  QrsPointTable[kQrsOnset][lead][kCycle] = onset;
  QrsPointTable[kRPeak][lead][kCycle] = r_peak;
  QrsPointTable[kQrsEnd][lead][kCycle] = end;
}

void SetAmplitude(int lead, int amplitude, int reference) {
  QrsAmplitude[lead][kCycle] = amplitude;
  RefQrsAmplitude[lead] = reference;
}

/// A jump to the given level that stays for eleven samples.
void SetSignal(int lead, int level) {
  // The samples lie around the R peak at 500 and well inside the complex, which runs from 490 to
  // 510.
  for (int i = 495; i <= 505; ++i) RecordSignal[lead][i] = level;
}

/// A cycle with strong, equal complexes in the four leads, as tables tell; in the signal only aVF shows something.
void MakeCycle() {
  ResetRecordedData();
  LeadCount = 4;
  for (const int lead : kLeads) {
    SetPoints(lead, 490, 500, 510);
    SetAmplitude(lead, 300, 300);
    RAmplitude[lead][kCycle] = 250;
    SAmplitude[lead][kCycle] = 50;
    RefQrsWidth[lead] = 20;
  }
  SetSignal(kLeadAvf, 100);
}

// Both helpers for V5 leave an amplitude of 39, but here that is 13 percent of the usual 300,
// while in WeakenV5 it is 65 percent of 60. The first is enough for a comparison of V2 with aVF,
// the second leads to aVL.
void HideV5() { SetAmplitude(kLeadV5, 39, 300); }
void WeakenV5() { SetAmplitude(kLeadV5, 39, 60); }
void WeakenV2() { SetAmplitude(kLeadV2, 39, 300); }
void MakeV2Taller() { RAmplitude[kLeadV2][kCycle] = 310; }

// With aVF at 100, V2 counts as the same at 139 and as different at 140. If its complex lasts from
// 478 to 524, 140 is still the same. An aVL of -100 mirrors aVF exactly, and a flat aVL does not.
TEST(CheckFourLeadCycle, ExcludesWhatCancelsOutBetweenLeads) {
  const struct {
    const char* what;
    // A plain function pointer is enough, as the lambdas capture nothing and change globals.
    void (*change)();
    bool excluded;
  } cases[] = {
      {"all leads show the complex", [] {}, false},
      {"V5 shows next to nothing, V2 and aVF the same", HideV5, true},
      {"V2 differs in the tables, but not in the signal", [] { HideV5(), MakeV2Taller(), SetSignal(kLeadV2, 139); },
       true},
      {"V2 differs in the signal too", [] { HideV5(), MakeV2Taller(), SetSignal(kLeadV2, 140); }, false},
      {"a little more is allowed in a long complex",
       [] { HideV5(), MakeV2Taller(), SetSignal(kLeadV2, 140), SetPoints(kLeadV2, 478, 500, 524); }, true},
      {"V5 is weak and aVL opposite to aVF", [] { WeakenV5(), SetSignal(kLeadAvl, -100); }, true},
      {"V5 is weak, but aVL is not opposite to aVF", WeakenV5, false},
      {"V5 lacks a cycle that its neighbour has",
       [] {
         // Position 0 means that the lead has no complex in this cycle, while the R peak of the
         // next cycle shows that the lead itself works.
         SetPoints(kLeadV5, 0, 0, 0);
         QrsPointTable[kRPeak][kLeadV5][kCycle + 1] = 700;
         SetSignal(kLeadAvl, -100);
       },
       true},
      {"V5 is flat for its width",
       [] { SetAmplitude(kLeadV5, 90, 180), SetPoints(kLeadV5, 480, 500, 511), SetSignal(kLeadAvl, -100); }, true},
      {"V2 is weak and V5 opposite to aVF", [] { WeakenV2(), SetSignal(kLeadV5, -133); }, true},
      {"V2 is weak, but V5 is like aVF", [] { WeakenV2(), SetSignal(kLeadV5, 100); }, false},
      {"V2 and aVL are weak and V5 is like aVF",
       [] { WeakenV2(), SetAmplitude(kLeadAvl, 39, 300), SetSignal(kLeadV5, 100); }, true},
  };
  for (const auto& c : cases) {
    MakeCycle();
    // Has to follow MakeCycle, which resets the tables and would wipe out the change.
    c.change();
    CheckFourLeadCycle(1, kCycle);
    EXPECT_EQ(CycleType[1][kCycle], c.excluded ? kExcludedCycle : kOrdinaryCycle) << c.what;
  }
}

TEST(CheckFourLeadCycle, BearsAMissingLeadAtTheStartOfTheRecord) {
  MakeCycle();
  WeakenV5();
  for (const int lead : kLeads) SetPoints(lead, 50, 60, 70);
  // Position 0 stands for no complex, and the others lie close to the start. A window counted back
  // from such a position would begin before the record.
  SetPoints(kLeadAvl, 0, 0, 0);
  CheckFourLeadCycle(1, kCycle);
  EXPECT_EQ(CycleType[1][kCycle], kOrdinaryCycle);
}

TEST(CheckFourLeadCycle, BearsAFullTable) {
  MakeCycle();
  // The last place in the table has no successor, although a weak V5 is also judged by the next
  // cycle. Nothing is stored for this cycle, and it has to stay ordinary.
  CheckFourLeadCycle(1, kMaxCycles);
  EXPECT_EQ(CycleType[1][kMaxCycles], kOrdinaryCycle);
}

}  // namespace
}  // namespace ecg
