// Whole synthetic records with a known rhythm.

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/measurement/result_codes.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "recording/ecg_result.h"
#include "support/synthetic_ecg.h"
#include "support/test_host.h"

namespace ecg {
namespace {

/// A letter for each beat of a sinus rhythm of 75 a minute. N is a normal beat. A ventricular extrasystole V leaves the
/// sinus node alone, a supraventricular one S resets it. P is a P wave that isn't conducted; - is a beat that the sinus
/// node leaves out.
std::vector<SyntheticBeat> Beats(std::string_view letters, double longer_pq = 0) {
  constexpr double kInterval = 0.8;
  constexpr double kCoupling = 0.48;
  std::vector<SyntheticBeat> beats;
  double sinus_time = 0.5;
  for (const char letter : letters) {
    const double early = beats.empty() ? 0 : beats.back().time + kCoupling;
    if (letter == 'N') beats.push_back({sinus_time, BeatKind::kNormal, longer_pq});
    if (letter == 'P') beats.push_back({sinus_time, BeatKind::kBlockedP, longer_pq});
    if (letter == 'V') beats.push_back({early, BeatKind::kVentricularPremature});
    if (letter == 'S') beats.push_back({early, BeatKind::kSupraventricularPremature});
    if (letter == 'S') sinus_time = early + 0.1;
    if (letter != 'V' || sinus_time < early + 0.5) sinus_time += kInterval;
  }
  return beats;
}

/// Beats without P waves, at these intervals over and over.
std::vector<SyntheticBeat> BeatsAt(const std::vector<double>& intervals) {
  std::vector<SyntheticBeat> beats;
  for (double time = 0.5; time < 9.6; time += intervals[beats.size() % intervals.size()]) {
    beats.push_back({time, BeatKind::kWithoutP});
  }
  return beats;
}

/// The atria beat 80 times a minute, and the ventricles by themselves 36 times.
std::vector<SyntheticBeat> DissociatedBeats() {
  std::vector<SyntheticBeat> beats = BeatsAt({60.0 / 36});
  for (double time = 0.375; time < 9.9; time += 0.75) beats.push_back({time, BeatKind::kBlockedP});
  std::ranges::sort(beats, {}, &SyntheticBeat::time);
  return beats;
}

/// PQ grows from beat to beat, until every fourth P wave is blocked.
std::vector<SyntheticBeat> WenckebachBeats() {
  std::vector<SyntheticBeat> beats = Beats("NNNPNNNPNNNP");
  constexpr double kDelays[] = {0.0, 0.08, 0.12, 0.0};
  for (std::size_t i = 0; i < beats.size(); ++i) {
    beats[i].longer_pq = kDelays[i % 4];
    beats[i].time += kDelays[i % 4];
  }
  return beats;
}

using Code = EcgRecordCode;
using Value = EcgParameter;

struct Case {
  const char* what;
  SyntheticEcg ecg;
  /// By EcgRecordCode. A finding on rhythm or ectopy that isn't named has to be absent.
  std::map<int, int> codes = {};
  /// By EcgParameter, to a tenth.
  std::map<int, double> values = {};
  /// The final CycleType of each cycle, if it matters.
  std::string types = "";
};

void ExpectFindings(Case c) {
  SCOPED_TRACE(c.what);
  c.ecg.noise = 5;
  TestHost host(static_cast<int>(c.ecg.leads.size()));
  ASSERT_TRUE(host.Start(EcgSignal(c.ecg)));

  c.codes.insert({{Code::kRhythm, RhythmFinding::kNone},
                  {Code::kEpisode, 0},
                  {Code::kSupraventricular, 1},
                  {Code::kVentricular, 1},
                  {Code::kAberrant, 1},
                  {Code::kTransientConduction, 1}});
  for (const auto& [code, expected] : c.codes) EXPECT_EQ(EcgResult.RecordCodes[code], expected) << "code " << code;
  for (const auto& [value, expected] : c.values) {
    EXPECT_NEAR(EcgResult.Parameters[kRecordRow][value], expected, 0.1 * expected) << "parameter " << value;
  }
  if (c.types.empty()) return;
  std::string types;
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) types += std::to_string(CycleType[1][cycle]);
  EXPECT_EQ(types, c.types);
}

TEST(KnownRhythms, WithEctopicBeats) {
  using Pattern = ExtrasystolePattern;
  const Case cases[] = {
      {"an extrasystole of each kind",
       {.beats = Beats("NNNVNNNNSNNN")},
       {{Code::kVentricular, Pattern::kSingle}, {Code::kSupraventricular, Pattern::kSingle}},
       {{Value::kPq, 0.16}, {Value::kQrs, 0.085}, {Value::kQt, 0.37}},
       "000400001000"},
      {"a pair", {.beats = Beats("NNNNNVVNNNNNN")}, {{Code::kVentricular, Pattern::kPair}}, {}, "0000044000000"},
      {"trigeminy", {.beats = Beats("NNVNNVNNVNNV")}, {{Code::kVentricular, Pattern::kTrigeminy}}, {}, "004004004004"},
      {"bigeminy", {.beats = Beats("NVNVNVNVNVNV")}, {{Code::kVentricular, Pattern::kBigeminy}}, {}, "040404040404"},
      {"bigeminy in the limb leads",
       {.beats = Beats("NVNVNVNVNVNV"), .leads = {1, 2, 3, 4, 5, 6}},
       {{Code::kVentricular, Pattern::kBigeminy}},
       {},
       "040404040404"},
      {"atrial bigeminy",
       {.beats = Beats("NSNSNSNSNSNSNS")},
       {{Code::kSupraventricular, Pattern::kBigeminy}},
       {},
       "01010101010101"},
      {"a ventricular run",
       {.beats = Beats("NNNNVVVVNNNNN")},
       {{Code::kEpisode, EpisodeKind::kVentricular}},
       {{Value::kEpisodeRate, 125}},
       "0000666600000"},
      {"an atrial run",
       {.beats = Beats("NNNNSSSSNNNNN")},
       {{Code::kEpisode, EpisodeKind::kSupraventricular}, {Code::kRhythm, RhythmFinding::kArrhythmia}},
       {{Value::kEpisodeRate, 125}},
       "0000222200000"},
  };
  for (const Case& c : cases) ExpectFindings(c);
}

TEST(KnownRhythms, OfTheAtria) {
  const Case cases[] = {
      {"bradycardia", {.beats = RegularBeats(10, 1.5)}, {{Code::kRate, RateClass::kSlow}}, {{Value::kHeartRate, 40}}},
      {"tachycardia", {.beats = RegularBeats(10, 0.4)}, {{Code::kRate, RateClass::kFast}}, {{Value::kHeartRate, 150}}},
      // Beats after a short interval stay premature ones, whatever the rhythm.
      {"fibrillation",
       {.beats = BeatsAt({0.62, 0.95, 0.54, 0.78, 1.10, 0.58, 0.70, 0.88, 0.52}), .fibrillation = true},
       {{Code::kRhythm, RhythmFinding::kFibrillation}, {Code::kSupraventricular, ExtrasystolePattern::kPair}},
       {{Value::kHeartRate, 81}}},
      {"flutter 2:1",
       {.beats = BeatsAt({0.42}), .flutter_interval = 0.21},
       {{Code::kRhythm, RhythmFinding::kRegularFlutter}, {Code::kConductionRatio, 2}},
       {{Value::kHeartRate, 143}, {Value::kAtrialRate, 286}}},
      {"flutter 4:1",
       {.beats = BeatsAt({0.84}), .flutter_interval = 0.21},
       {{Code::kRhythm, RhythmFinding::kRegularFlutter}},
       {{Value::kHeartRate, 71}, {Value::kAtrialRate, 286}}},
  };
  for (const Case& c : cases) ExpectFindings(c);
}

TEST(KnownRhythms, WithBlocks) {
  const Case cases[] = {
      {"first degree", {.beats = Beats("NNNNNNNNNNNN", 0.1)}, {}, {{Value::kPq, 0.26}}},
      {"a dropped beat",
       {.beats = Beats("NNNNNPNNNNNN")},
       {{Code::kRhythm, RhythmFinding::kMobitz2}},
       {{Value::kAtrialRate, 75}}},
      {"complete",
       {.beats = DissociatedBeats()},
       {{Code::kRhythm, RhythmFinding::kCompleteAvBlock}},
       {{Value::kPq, 0}}},
      {"Wenckebach periods", {.beats = WenckebachBeats()}, {{Code::kRhythm, RhythmFinding::kMobitz1}}},
      {"a pause without a P wave",
       {.beats = Beats("NNNNN-NNNNNN")},
       {{Code::kRhythm, RhythmFinding::kSinoatrialBlock}}},
  };
  for (const Case& c : cases) ExpectFindings(c);
}

}  // namespace
}  // namespace ecg
