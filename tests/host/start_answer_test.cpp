// What the start makes of whole signals.

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <functional>
#include <random>
#include <sstream>
#include <string>
#include <vector>

#include "recording/lead_list.h"
#include "support/synthetic_ecg.h"
#include "support/test_host.h"

namespace ecg {
namespace {

/// Gives the new value of a sample, in microvolts, from its frame (from 1), its lead (from 1) and its old value.
using Change = std::function<int(int frame, int lead, int value)>;

// Samples run frame by frame, so with 12 leads index 12 is frame 2, lead 1. A change may leave the
// range of 16 bits; clamping flattens the signal at the limit, where a plain conversion would wrap
// to the other sign.
std::vector<std::int16_t> SamplesOf(const SyntheticEcg& ecg, const Change& change) {
  const std::string signal = EcgSignal(ecg);
  std::vector<std::int16_t> samples(signal.size() / sizeof(std::int16_t));
  std::memcpy(samples.data(), signal.data(), signal.size());
  const int leads = std::ssize(ecg.leads);
  for (int i = 0; i < std::ssize(samples); ++i) {
    samples[i] = std::clamp(change(i / leads + 1, i % leads + 1, samples[i]), -32'768, 32'767);
  }
  return samples;
}

std::vector<int> AveragedBeatOf(const HostAnswer& answer, int lead) {
  std::vector<int> beat;
  std::istringstream numbers(answer.Value("lead" + std::to_string(lead)));
  for (std::string number; std::getline(numbers, number, ';');) beat.push_back(std::stoi(number));
  // Cuts the list to the length that the answer gives; a shorter list would be filled up with
  // zeros.
  beat.resize(static_cast<std::size_t>(answer.Number("AverageQRSlength")));
  return beat;
}

TEST(StartAnswer, HasTheRateTheStLevelsAndTheBeatOfTheSignal) {
  constexpr int kFirstRPeak = 125;
  constexpr int kInterval = 200;
  // In microvolts; the leads without a shift show that the levels of V2 and V5 don't spill over.
  const auto st_shift = [](int lead) { return lead == kLeadV2 ? 200 : lead == kLeadV5 ? -150 : 0; };
  const auto shift_st = [&](int frame, int lead, int value) {
    // It sets in with the S wave and fades with the T wave.
    const int behind_r = (frame + kInterval - kFirstRPeak) % kInterval;
    // Frame 195 is 70 frames behind the peak at 125: min(350, 15) gives half of the shift, 100
    // microvolts in V2. The full shift holds from 6 to 55 frames behind the peak and is gone at
    // 85. Adding kInterval above keeps the remainder positive for frames before the first peak.
    return value + st_shift(lead) * std::clamp(std::min(5 * behind_r, 85 - behind_r), 0, 30) / 30;
  };
  SyntheticEcg ecg{.beats = RegularBeats(10, 0.8)};
  // The expected samples are taken before the extrasystole and the offset of 500 go in, so they
  // show the plain beat.
  const std::vector<std::int16_t> clean = SamplesOf(ecg, shift_st);
  // Neither an extrasystole nor the level of the baseline may show in the answer.
  ecg.beats[5] = {4.25, BeatKind::kVentricularPremature};
  const auto disturb = [&](int frame, int lead, int value) { return shift_st(frame, lead, value) + 500; };

  TestHost host;
  ASSERT_TRUE(host.Start(SampleBytes(SamplesOf(ecg, disturb))));

  const HostAnswer& answer = host.StartAnswer();
  EXPECT_EQ(answer.Number("heartRate"), 75);
  const std::vector<int> second_lead = AveragedBeatOf(answer, kLeadII);
  const int r_peak = std::ranges::max_element(second_lead) - second_lead.begin();
  EXPECT_GE(r_peak, 50) << "the beat has its P wave";
  EXPECT_GE(std::ssize(second_lead) - r_peak, 80) << "and its T wave";
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    // One unit is 100 microvolts, so V2 should give 2 and V5 -1.5.
    EXPECT_NEAR(answer.Number("val" + std::to_string(lead)), st_shift(lead) / 100.0, 0.25) << lead;
    // The averaged beat starts r_peak frames before its peak and is laid over the second beat,
    // whose peak is at frame 325. A peak at index 60 would start the comparison at frame 265.
    int frame = kFirstRPeak + kInterval - r_peak;
    for (const int value : AveragedBeatOf(answer, lead)) {
      ASSERT_NEAR(value, clean[(frame - 1) * kMaxLeads + lead - 1], 30) << "lead " << lead << ", frame " << frame;
      ++frame;
    }
  }
}

TEST(StartAnswer, AndThePortionsOweNothingToTheRecordingBefore) {
  const SyntheticEcg slow{.seconds = 20, .beats = RegularBeats(20, 1.2), .leads = {1, 2, 3}, .noise = 10};
  SyntheticEcg paced{.seconds = 20, .beats = RegularBeats(20, 0.7)};
  for (SyntheticBeat& beat : paced.beats) {
    beat.kind = BeatKind::kVentricularPremature;
    // The stimulus comes 40 ms ahead of the beat.
    paced.spikes.push_back(beat.time - 0.04);
  }
  const auto answers_to = [](const SyntheticEcg& ecg) {
    std::string answers;
    TestHost host(std::ssize(ecg.leads), /*paced=*/!ecg.spikes.empty());
    // Has to be set before Play, which brings the answers. The string is declared before the host,
    // so it outlives the callback that refers to it.
    host.on_answer = [&answers](const HostAnswer& answer) { answers += answer.text; };
    EXPECT_TRUE(host.Play(EcgSignal(ecg)));
    EXPECT_EQ(host.Errors(), "");
    return host.StartAnswer().text + answers;
  };

  // The recordings share the globals of the process. In the order slow, paced, paced, slow each
  // ECG is played twice with something different before it, and its answers have to be the same to
  // the letter.
  const std::string slow_first = answers_to(slow);
  const std::string paced_after_slow = answers_to(paced);
  EXPECT_TRUE(answers_to(paced) == paced_after_slow);
  EXPECT_TRUE(answers_to(slow) == slow_first);
}

TEST(StartAnswer, AcceptsOrRefusesAnySignalWithoutAnError) {
  std::mt19937 generator;
  // Gives values from -size to size: for 300, a remainder of 0 to 600, less 300. The generator has
  // its default seed, so the noise is the same in every run.
  const auto noise = [&generator](int size) { return static_cast<int>(generator() % (2 * size + 1)) - size; };
  const struct {
    const char* what;
    Change damage;
    bool has_no_beats = false;
  } cases[] = {
      {"constant", [](int, int, int) { return -32'768; }, true},
      {"a ramp", [](int frame, int, int) { return 13 * frame; }, true},
      {"random", [&](int, int, int) { return noise(32'768); }},
      {"a square wave", [](int frame, int, int) { return frame / 40 % 2 * 3000; }},
      {"tremor", [&](int, int, int value) { return value + noise(300); }},
      {"hum", [](int frame, int, int value) { return value + frame % 5 * 150; }},
      {"far too large", [](int, int, int value) { return 40 * value; }},
      {"tiny", [](int, int, int value) { return value / 10; }},
      {"steps of the baseline", [](int frame, int, int value) { return value + frame / 330 % 2 * 5000; }},
      {"spikes", [](int frame, int, int value) { return frame % 77 == 0 ? 30'000 : value; }},
      {"a gap", [](int frame, int, int value) { return frame > 700 && frame < 1900 ? 0 : value; }},
      {"a loose electrode", [&](int, int lead, int value) { return lead == 2 ? noise(5000) : value; }},
  };
  for (const auto& c : cases) {
    // A change counts places in the frame, not lead numbers: with lead 2 alone its place is 1, and
    // the loose electrode changes nothing.
    for (const std::vector<int>& leads : {kAllLeads, {1, 2, 3}, {2}}) {
      SCOPED_TRACE(testing::Message() << c.what << ", " << leads.size() << " leads");
      TestHost host(std::ssize(leads));
      const bool started =
          host.Start(SampleBytes(SamplesOf({.beats = RegularBeats(10, 0.8), .leads = leads}, c.damage)));
      // A signal without beats has to be refused. For the others either outcome will do, as long
      // as the answer agrees with what Start returned.
      EXPECT_EQ(host.StartAnswer().Value("exitcode"), started && !c.has_no_beats ? "0" : "1");
    }
  }
}

}  // namespace
}  // namespace ecg
