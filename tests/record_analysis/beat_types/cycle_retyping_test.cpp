/*
 * Tests how cycle types are corrected once the rhythm of the record is known. Each case builds a
 * sequence of cycles from RR intervals, overwrites types, widths and amplitudes in the global
 * tables, and calls `RetypeCyclesAfterRhythm` once. The type digits are given in cycle order, so
 * the third digit belongs to cycle 3, which most cases are about. Besides the types, the call also
 * updates state flags and the mean QRS width.
 */
#include "record_analysis/beat_types/cycle_retyping.h"

#include <gtest/gtest.h>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/measurement/qt_interval.h"
#include "support/cycle_sequence.h"

namespace ecg {
namespace {

TEST(CycleRetyping, EarlyCyclesJoinARunUnlessTheyAreTheEscapeRhythm) {
  // Cycles at an interval of 150 are early against an atrial interval of 200, so cycles 3 and 4
  // join their neighbours in a run. Against 180 they are not early enough and nothing changes. In
  // complete AV block the same cycles are the escape rhythm: their types are cleared, and so is
  // the supraventricular state.
  const struct {
    int atrial_interval;
    int rhythm;
    const char* types;
  } cases[] = {{200, 0, "011110"}, {180, 0, "010010"}, {180, RhythmFinding::kCompleteAvBlock, "000000"}};
  for (const auto& c : cases) {
    StartCycleSequence({200, 150, 150, 150, 150, 280});
    SetCycleDigits(CycleType, "010010");
    SetCycleDigits(RRPatternCode, "000800");
    MeanAtrialInterval = c.atrial_interval;
    EcgResult.RecordCodes[EcgRecordCode::kRhythm] = c.rhythm;
    SupraventricularState = 2;
    RetypeCyclesAfterRhythm();
    EXPECT_EQ(CycleTypeDigits(), c.types);
    EXPECT_EQ(SupraventricularState, c.rhythm == 0 ? 2 : 0);
  }
}

TEST(CycleRetyping, BesideAWideQrsAnotherFormThatMatchesIsNoVentricularBeat) {
  // Widths count samples of 4 ms, so 30 is 0.12 s and 25 is 0.1 s. Only the wider ordinary QRS
  // lets type 4 be withdrawn; the interval of 150 or 190 then decides between types 1 and 3.
  // Without known ectopy the type stays 4.
  const struct {
    int ordinary_width;
    int before;
    int ectopy;
    const char* types;
  } cases[] = {{30, 150, 1, "0010"}, {30, 190, 1, "0030"}, {25, 150, 1, "0040"}, {30, 150, 0, "0040"}};
  for (const auto& c : cases) {
    StartCycleSequence({200, 200, c.before, 250});
    SetCycleDigits(CycleType, "004");
    CycleQrsDuration.Fill(c.ordinary_width);
    CycleRejected.Fill(kCycleNotDelineated);  // no lead tells the forms apart
    EctopyState = c.ectopy;
    RetypeCyclesAfterRhythm();
    EXPECT_EQ(CycleTypeDigits(), c.types);
    EXPECT_EQ(IrregularRRFlag, CycleType[1][3] == kPrematureCycle);
    EXPECT_FLOAT_EQ(OrdinaryQrsMean, c.ordinary_width * 0.004F);
  }
}

TEST(CycleRetyping, TheLeadsAndTheWidthDecideOnAFormThatDoesNotMatch) {
  constexpr int kSinus = RhythmFinding::kNone;
  constexpr int kFibrillation = RhythmFinding::kFibrillation;
  const struct {
    const char* what;
    int lead_count;
    std::string_view r_grades;  // of the leads that can be compared: 0 = as usual, 1 = a little taller, 3 = far taller
    int ordinary_width;
    int width;
    int rhythm;
    int type;
  } cases[] = {
      {"no lead changed", 12, "000", 30, 40, kSinus, kExcludedCycle},
      {"one changed, as narrow", 12, "311100", 30, 30, kSinus, kExcludedCycle},
      {"one changed, too few alike", 12, "31110", 30, 30, kSinus, kOtherFormCycle},
      {"one changed, wider", 12, "300000", 30, 34, kSinus, kOtherFormCycle},
      {"the same in fibrillation", 12, "300000", 30, 34, kFibrillation, kAberrantCycle},
      {"surely ventricular", 12, "3300000", 30, 30, kFibrillation, kOtherFormCycle},
      {"too narrow to be sure", 12, "3300000", 30, 26, kFibrillation, kAberrantCycle},
      {"both leads alike, hardly wider", 2, "00", 30, 34, kSinus, kAberrantCycle},
      {"both leads alike, much wider", 2, "00", 30, 37, kSinus, kOtherFormCycle},
      {"one of two changed", 2, "30", 30, 30, kSinus, kOtherFormCycle},
      {"the same in a bundle branch block", 2, "30", 36, 36, kSinus, kAberrantCycle},
  };
  for (const auto& c : cases) {
    StartCycleSequence({200, 200, 190, 250}, 200, c.lead_count);
    SetCycleDigits(CycleType, "004");
    CycleQrsDuration.Fill(c.ordinary_width);
    CycleQrsDuration[1][3] = c.width;
    EcgResult.RecordCodes[EcgRecordCode::kRhythm] = c.rhythm;
    EctopyState = 1;
    ExpectedQt = 90;
    // Only leads named in the string get a trough and a QRS end. The others have just an R peak
    // and so drop out of the comparison.
    for (int lead = 1; lead <= std::ssize(c.r_grades); ++lead) {
      QrsPointTable[kTroughAfterR][lead][3] = QrsPointTable[kQrsEnd][lead][3] = 610;
    }
    for (int lead = 1; lead <= c.lead_count; ++lead) {
      const int grade = lead <= std::ssize(c.r_grades) ? c.r_grades[lead - 1] - '0' : 0;
      QrsPointTable[kRPeak][lead][3] = 600;
      // The grades 0, 1 and 3 become R waves of 10, 15 and 25 against the usual 10.
      CycleParameters[lead][3][EcgParameter::kR] = 10 + 5 * grade;
      EcgResult.Parameters[lead][EcgParameter::kR] = 10;
      CycleParameters[lead][kRepresentativeCycle][EcgParameter::kR] = 2;  // keeps the cycle from matching
    }
    RetypeCyclesAfterRhythm();
    // Guards the setup: a cycle that matched the representative one would be decided by other
    // rules, and the type below would prove nothing.
    EXPECT_EQ(RepresentativeMatch[1][3], 0) << c.what;
    EXPECT_EQ(CycleType[1][3], c.type) << c.what;
  }
}

}  // namespace
}  // namespace ecg
