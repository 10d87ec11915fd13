/*
 * Tests how the extrasystoles of a record are summed up in a row of codes for ventricular,
 * aberrant and supraventricular origin. One shared routine builds the cycles, applies an optional
 * change, runs the grading function it was given and joins the codes into a digit string. A wrong
 * digit thus shows by its place which property was misjudged.
 */
#include "record_analysis/beat_types/extrasystole_grading.h"

#include <gtest/gtest.h>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "support/measured_cycles.h"

namespace ecg {
namespace {

using namespace measured;

struct Case {
  const char* types;
  std::vector<int> intervals;
  /// The record codes of the origin in their order: pattern, origin, forms (not for supraventricular ones), timing,
  /// escape beats.
  std::string codes;
  // The change runs after the cycles are built and before grading; by default it does nothing.
  void (*prepare)() = [] {};
};

void ExpectCodes(const std::vector<Case>& cases, void (*grade)(), int first_code) {
  for (const Case& c : cases) {
    StartCycles(3, c.types, c.intervals);
    c.prepare();
    grade();
    std::string codes;
    // Reading goes on from the first code until the string is as long as the expected one, so the
    // shorter supraventricular strings stop earlier. This relies on codes of one digit.
    for (int code = first_code; codes.size() < c.codes.size(); ++code) codes += std::to_string(Code(code));
    EXPECT_EQ(codes, c.codes) << c.types << ", case " << &c - cases.data();
  }
}

void Fibrillate() { RhythmFindings[RhythmFinding::kFibrillation] = 1; }
// In the sequences that use it, cycles 2 and 5 are the extrasystoles, so enlarging one of them
// gives two forms and a 2 in the third place.
void EnlargeCycle5() { SetValue(5, EcgParameter::kR, 25); }

// Coupling intervals of 150 and 171 differ enough for origin code 2. In the last two cases the
// ectopic beats are cycles 2, 4 and 8. First they are 240 + 160 = 400 and 4 * 200 = 800 samples
// apart, a multiple, which gives origin 4; shortening one interval by 100 makes the second
// distance 700 and the code 2.
TEST(GradeExtrasystoles, Ventricular) {
  ExpectCodes(
      {
          {"0040", {200, 150, 250}, "21111"},
          {"04040", {}, "61111"},
          {"0404040", {}, "41111"},
          {"04004004", {}, "31111"},
          {"4400", {}, "51111"},
          {"040040", {150, 250, 200, 171, 230}, "62111"},
          {"040040", {}, "61211", EnlargeCycle5},
          {"0040", {200, 90, 310}, "21121"},
          {"0040", {200, 100, 110}, "21141"},
          {"0040", {200, 250}, "11112"},
          {"0040", {200, 250}, "22111", Fibrillate},
          {"00440", {200, 250, 150}, "51113"},
          {"00A0", {}, "13111"},
          // The focus fires every 400 samples, and once in vain.
          {"040400040", {130, 240, 160, 200, 200, 200, 200}, "64111"},
          {"040400040", {130, 240, 160, 200, 200, 100, 200}, "62111"},
      },
      GradeVentricularExtrasystoles, EcgRecordCode::kVentricular);
}

// Aberrant beats are type 5, and a type 1 beside them counts towards the pattern: 01050 grades
// like alternating beats and 0510 like a pair. An interval of 380 in front makes the beat an
// escape beat, seen in the last digit.
TEST(GradeExtrasystoles, Aberrant) {
  ExpectCodes(
      {
          {"0050", {200, 150}, "21111"},
          {"01050", {}, "41111"},
          {"0510", {}, "51111"},
          {"050050", {110, 250, 200, 150}, "62131"},
          {"050050", {}, "61211", EnlargeCycle5},
          {"0050", {200, 380}, "11114"},
          {"0050", {200, 150}, "22111", Fibrillate},
      },
      GradeAberrantExtrasystoles, EcgRecordCode::kAberrant);
}

// An interval of 81 gives timing code 2. At 110 the code is 3 because the T wave of cycle 2, just
// before the early beat, has grown.
TEST(GradeExtrasystoles, Supraventricular) {
  ExpectCodes(
      {
          {"0000", {}, "111"},
          {"1100", {}, "211"},
          {"0110", {}, "511"},
          {"01010", {}, "411"},
          {"0010010", {200, 150, 200, 200, 120}, "621"},
          {"0010", {200, 81}, "212"},
          {"0010", {200, 110}, "213", [] { SetValue(2, EcgParameter::kPositiveT, 1); }},
      },
      GradeSupraventricularExtrasystoles, EcgRecordCode::kSupraventricular);
}

}  // namespace
}  // namespace ecg
