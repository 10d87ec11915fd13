/*
 * Tests how cycles first marked as type 4 are sorted into ventricular beats, changed conduction
 * and aberrant beats, and how mixed types are then brought together. Type digits stand for the
 * cycles in order, with letters for the types above 9. Helpers build the measured cycles, a case
 * changes the one feature it is about, and the test reads back types, record codes and state
 * flags. Timing, P waves and QRS form all take part in the decision.
 */
#include "record_analysis/beat_types/ectopic_cycles.h"

#include <gtest/gtest.h>

#include "record_analysis/beat_types/aberrant_cycles.h"
#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/ectopic_unification.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "support/measured_cycles.h"

namespace ecg {
namespace {

using namespace measured;

void Notch(int cycle, const std::vector<int>& leads) {
  for (const int lead : leads) CycleFormCodes[lead][cycle][EcgLeadCode::kRs] = WaveCode::kNotchedQrs;
}

TEST(ClassifyEctopicCycles, SortsByTimingAndForm) {
  struct Case {
    const char* what;
    std::vector<int> intervals;
    void (*prepare)();
    const char* types;
    int escape_code = 1;
  };
  // Cycle 3 is the one judged, and the second interval leads up to it. When it comes early it
  // stays type 4 even with notches in leads 7 and 8, which at normal timing make it type 7. Late
  // cycles also stay 4 but raise the escape code, to 2 after 250 and to 4 after 380.
  const Case cases[] = {
      {"early",
       {200, 150, 250},
       [] {
         Notch(3, {7, 8});
       },
       "00400"},
      {"late", {200, 250}, [] {}, "00400", 2},
      {"after a long pause", {200, 380}, [] {}, "00400", 4},
      {"changed P", {}, [] { Mig10[1][3] = 1; }, "00400"},
      {"right leads",
       {},
       [] {
         Notch(3, {7, 8});
       },
       "00700"},
      {"one right lead is too few", {}, [] { Notch(3, {7}); }, "00B00"},
      {"a left lead", {}, [] { Notch(3, {12}); }, "00800"},
      {"delta waves", {}, [] { SetCode(3, EcgLeadCode::kWpw, WaveCode::kDeltaWave); }, "00900"},
      {"short PQ", {}, [] { Dpq[1][3] = 0.1; }, "00A00"},
      {"like the others", {}, [] { RepresentativeMatch[1][3] = 1; }, "00000"},
  };
  for (const Case& c : cases) {
    StartCycles(12, "00400", c.intervals);
    // The normal PQ and PP values are filled in before `prepare` runs, since a case may then
    // overwrite the value of cycle 3, as the short PQ of 0.1 does.
    Dpq.Fill(dpq0 = 0.16);
    PPInterval.Fill(200);
    c.prepare();
    ClassifyEctopicCycles();
    EXPECT_EQ(Types(), c.types) << c.what;
    EXPECT_EQ(Code(EcgRecordCode::kVentricularEscape), c.escape_code) << c.what;
    EXPECT_EQ(EctopyState, IsVentricularType(CycleType[1][3]) ? 2 : 0) << c.what;
  }
}

TEST(ClassifyEctopicCycles, LeavesOneKindOfChangedConduction) {
  // A single 9 takes over every 7 and 8. Otherwise the more frequent type wins, so two 7s absorb
  // an 8 and an A. Where 7 and 8 occur once each, both fall back to 4, whereas the A and B beside
  // them remain.
  const char* cases[][2] = {{"778A", "7777"}, {"78AB", "44AB"}, {"77889", "99999"}, {"AA7", "AA4"}, {"0A0", "0A0"}};
  for (const auto& [before, after] : cases) {
    StartCycles(12, before);
    ClassifyEctopicCycles();
    EXPECT_EQ(Types(), after) << before;
  }
}

TEST(FindAberrantCycles, FindsThePWaveInTheOpenOrInTheTWave) {
  struct Case {
    const char* what;
    int interval;
    double p_height, t_growth;
    const char* types;
    int timing_code;
  };
  // An open P wave needs room in front of the QRS: an interval of 150 leaves enough, 105 does not.
  // A P wave hidden in the T wave is accepted at 110 but no longer at 116, and is told by timing
  // code 3.
  const Case cases[] = {
      {"open P", 150, 1, 0, "0050", 1},
      {"no P", 150, 0, 0, "0040", 1},
      {"no room for an open P", 105, 1, 0, "0040", 1},
      {"P on T", 110, 0, 1.3, "0050", 3},
      {"a changed T too far before", 116, 0, 1.3, "0040", 1},
  };
  for (const Case& c : cases) {
    StartCycles(12, "0040", {200, c.interval});
    SetPHeights(3, c.p_height, 0);
    // The growth goes to the T wave of cycle 2, because a P wave belonging to the early cycle 3
    // would fall on it.
    SetValue(2, EcgParameter::kPositiveT, c.t_growth);
    FindAberrantCycles(false);
    EXPECT_EQ(Types(), c.types) << c.what;
    EXPECT_EQ(Code(EcgRecordCode::kAberrantTiming), c.timing_code) << c.what;
    EXPECT_EQ(AberrancyState, CycleType[1][3] == kAberrantCycle ? 2 : 0) << c.what;
  }
}

TEST(FindAberrantCycles, TakesBackWhatLooksVentricular) {
  // Cycle 2 loses its P wave while cycle 4 keeps one, so the two early beats contradict each
  // other. Without the flag both stay type 4 and `RevertState` records this; the second call works
  // on the same data, and with the flag set cycle 4 becomes aberrant.
  StartCycles(12, "040400", {150, 250, 150, 250});
  SetPHeights(2, 0, 0);
  FindAberrantCycles(false);
  EXPECT_EQ(Types(), "040400");
  EXPECT_EQ(RevertState, 1);

  FindAberrantCycles(true);
  EXPECT_EQ(Types(), "040500");
  EXPECT_EQ(RevertState, 0);
}

TEST(UnifyEctopicTypes, JoinsCyclesOfOneForm) {
  struct Case {
    const char* before;
    std::vector<int> of_other_form;
    const char* after;
  };
  // Two cycles of one type draw in a third of the same form, whereas two single ones, as in 0470,
  // are left alone. Between equal pairs, 8 wins over 7 and 7 wins over A. A cycle with an R wave
  // of 25 has another form and keeps its type.
  const Case cases[] = {
      {"04470", {}, "04440"},   {"04470", {4}, "04470"},   {"05570", {}, "05550"},   {"0470", {}, "0470"},
      {"077880", {}, "088880"}, {"0774A0", {5}, "0777A0"}, {"0AA770", {}, "077770"},
  };
  for (const Case& c : cases) {
    StartCycles(3, c.before);
    for (const int cycle : c.of_other_form) SetValue(cycle, EcgParameter::kR, 25);
    UnifyEctopicTypes();
    EXPECT_EQ(Types(), c.after) << c.before;
  }
}

}  // namespace
}  // namespace ecg
