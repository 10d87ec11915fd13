// Whole recordings through the monitoring, and then through the passes over their stored beats.

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "monitoring/beat_numbers.h"
#include "record_passes/durations/rhythm_durations.h"
#include "recording/lead_list.h"
#include "recording/monitoring_result.h"
#include "support/played_passes.h"
#include "support/real_recordings.h"
#include "support/synthetic_rhythm.h"

namespace ecg {
namespace {

constexpr int kLeads = 3;

/// Sinus rhythm at 60 a minute, and in it:
///
///      302 s          a pause of 2.5 s          1722 to 1731 s  twenty ventricular beats
///      600 to 1002 s  fibrillation              2034 s          a pause of 3.5 s
///     1301 to 1422 s  atrial tachycardia        2700 to 3000 s  ST 2.5 mm lower in the third lead
const std::string& MadeHour() {
  // Built once, on first use, and shared by the tests that play it.
  static const std::string signal = [] {
    Rhythm rhythm(60);
    rhythm.Then("300N").Pause(2.5).Then("298N");
    // At 90 a minute 600 beats last 400 s, and 320 beats at 160 a minute last 120 s; the times in
    // the table above follow from such sums.
    rhythm.Rate(90).Fibrillation(600).Rate(60).Then("300N");
    rhythm.Rate(160).Then("320I").Rate(60).Then("300N");
    rhythm.Then("20V 300N").Pause(3.5).Then("1570N");
    SyntheticEcg ecg = rhythm.Ecg();
    ecg.leads = {kLeadII, kLeadV1, kLeadV5};
    // Here -250 means 2.5 mm lower, so the unit is a hundredth of a millimetre.
    ecg.st_shifts = {{{2700, 3000}, {kLeadV5}, -250}};
    return EcgSignal(ecg);
  }();
  return signal;
}

// Compares the marked rhythms other than sinus with the three made ones, in order of time. The
// tolerance in seconds has two uses: it bounds the error of each border, and undetermined
// stretches shorter than it are dropped first. With 5.0 an undetermined stretch of 4 s is ignored;
// with 2.0 it would make the count wrong.
void ExpectEpisodesOfMadeHour(const TestHost& host, double tolerance) {
  const struct {
    int rhythm;
    double from;
    double to;
  } made[] = {{kFibrillationRhythm, 599.8, 1002.0},
              {kSupraventricularTachycardia, 1301.4, 1422.0},
              {kVentricularRhythm, 1721.7, 1731.0}};
  std::vector<MarkedRhythm> found = MarkedRhythms(host);
  std::erase_if(found, [tolerance](const MarkedRhythm& marked) {
    return marked.rhythm == kSinusRhythm ||
           (marked.rhythm == kUndeterminedRhythm && marked.to - marked.from < tolerance);
  });
  // Stops before the loop reads past the end of the made episodes. An ASSERT in a helper leaves
  // only the helper, so the calling test goes on.
  ASSERT_EQ(found.size(), std::size(made));
  for (std::size_t i = 0; i < found.size(); ++i) {
    EXPECT_EQ(found[i].rhythm, made[i].rhythm);
    EXPECT_NEAR(found[i].from, made[i].from, tolerance);
    EXPECT_NEAR(found[i].to, made[i].to, tolerance);
  }
}

TEST(PlayedPasses, FindTheEpisodesOfAMadeHour) {
  TestHost host(kLeads);
  ASSERT_TRUE(host.Play(MadeHour()));
  EXPECT_EQ(host.Errors(), "");
  RunPassesOverRecording();

  ExpectEpisodesOfMadeHour(host, 2.0);
  // The 120 s make 2 minutes; the 9 s of ventricular beats below still make 1.
  EXPECT_EQ(RhythmDurationLine(kSupraventricularTachycardia),
            "Продолжительность наджел. тахикардии 2 мин,  1 эпизодов");
  EXPECT_EQ(RhythmDurationLine(kVentricularRhythm), "Продолжительность желудочкового ритма 1 мин,  1 эпизодов");
  EXPECT_NEAR(MonitoringResult.LongestPauseRr, 3.5 * TestHost::kFramesPerSecond, 3);
  // This value is in tenths of a millimetre: 2.5 mm lower is -25.
  EXPECT_NEAR(MonitoringResult.StMin[3], -25, 2);
}

TEST(PlayedPasses, WordTheLinesOfAMadeHourPartByPart) {
  TestHost host(kLeads);
  std::vector<TimedLine> lines;
  // Has to come before Play, because the passes run and fill the lines while the recording is
  // played.
  RunPassesInParts(host, lines);
  ASSERT_TRUE(host.Play(MadeHour()));
  EXPECT_EQ(host.Errors(), "");

  // Without the next part to look at, the last beats of the fibrillation stay undetermined.
  ExpectEpisodesOfMadeHour(host, 5.0);

  // By the time of the event, and the beginning of its line. The leads of so small a recorder are called I, II, III.
  const std::vector<TimedLine> expected = {{302, "Паузы"},
                                           {302, "Максимальная пауза 2.50сек"},
                                           {600, "Фибрилляция (трепетание) предсердий"},
                                           {1301, "Наджелудочкова тахикардия"},
                                           {1722, "Желудочковый ритм"},
                                           {2034, "Брадикардия"},
                                           {2034, "Максимальная пауза 3.50сек"},
                                           {2715, "Снижение сегмента ST в отв.III на 2."}};
  ASSERT_EQ(lines.size(), expected.size());
  for (std::size_t i = 0; i < lines.size(); ++i) {
    EXPECT_TRUE(lines[i].text.starts_with(expected[i].text)) << lines[i].text;
    // The window is one-sided: a line for 302 s may come from 302 to 342 s, never earlier.
    EXPECT_NEAR(lines[i].time, expected[i].time + 20, 20) << lines[i].text;
  }

  const std::vector<Ep_st_> episodes = StoredStEpisodes(host.Directory());
  ASSERT_EQ(episodes.size(), 1U);
  // Turns a step of the stored episode into seconds: step 538 ends at 10 + 5 * 538 = 2700 s.
  const auto end_of_step = [](int step) { return 10 + 5 * step; };
  EXPECT_EQ(int{episodes[0].Lead}, 3);
  EXPECT_NEAR(float{episodes[0].Peak}, -2.5, 0.2);
  EXPECT_NEAR(end_of_step(episodes[0].StartStep), 2700, 20);
  EXPECT_NEAR(end_of_step(episodes[0].EndStep), 3000, 20);
}

TEST(PlayedPasses, LetFibrillationBeginBetweenTwoParts) {
  // The 114 beats at 70 a minute end after 114 / 70 * 60 = 97.7 s, where the first sinus rhythm is
  // expected to stop.
  SyntheticEcg ecg = Rhythm(70).Then("114N").Fibrillation(150).Then("60N").Ecg();
  ecg.leads = {kLeadII, kLeadV1, kLeadV5};
  TestHost host(kLeads);
  std::vector<TimedLine> lines;
  RunPassesInParts(host, lines);
  ASSERT_TRUE(host.Play(EcgSignal(ecg)));
  EXPECT_TRUE(std::ranges::any_of(lines, [](const TimedLine& line) { return line.text.starts_with("Фибрилляция"); }));
  const MarkedRhythm first = MarkedRhythms(host).front();
  EXPECT_EQ(first.rhythm, kSinusRhythm);
  EXPECT_NEAR(first.to, 98, 5);
}

TEST(PlayedPasses, FindNothingInARecordingThatEndsAtOnce) {
  const std::string signal = EcgSignal({.seconds = 16, .beats = RegularBeats(16, 1.0), .leads = {1, 2, 3}});
  for (int seconds = 10; seconds <= 16; ++seconds) {
    TestHost host(kLeads);
    // A sixteenth of the signal is one second, so each round plays the same beginning, one second
    // longer than the last, on a host of its own.
    ASSERT_TRUE(host.Play(signal.substr(0, signal.size() / 16 * seconds)));
    ASSERT_NO_THROW(RunPassesOverRecording()) << int{BeatCount} << " beats";
    for (const MarkedRhythm& marked : MarkedRhythms(host)) EXPECT_EQ(marked.rhythm, kSinusRhythm);
  }
}

TEST(PlayedPasses, PutRealEpisodesWhereCardiologistsDid) {
  const std::filesystem::path folder = RecordingsFolder("arrhythmia");
  if (!std::filesystem::exists(folder)) GTEST_SKIP() << "no recordings";
  const std::vector<CsvRow> beats = ReadCsv(folder / "beats.csv");

  // The shares of the marked beats that lie in the rhythm, and of the beats in the rhythm that are marked. A third of
  // the supraventricular beats of 209 are single ones.
  const struct {
    std::string record;
    int rhythm;
    std::string column;
    std::string mark;
    double found;
    double right;
  } cases[] = {{"201", kFibrillationRhythm, "af", "1", 0.9, 0.95},
               {"221", kFibrillationRhythm, "af", "1", 0.95, 0.95},
               {"209", kSupraventricularTachycardia, "label", "S", 0.5, 0.95}};
  for (const auto& c : cases) {
    const RealRecording recording = ReadRecording(folder / (c.record + ".ecg"));
    TestHost host(recording.lead_count);
    ASSERT_TRUE(host.Play(recording.signal));
    EXPECT_EQ(host.Errors(), "");
    RunPassesOverRecording();

    const std::vector<MarkedRhythm> rhythms = MarkedRhythms(host);
    int marked = 0;
    int found = 0;
    int both = 0;
    for (const CsvRow& beat : beats) {
      if (beat.at("record") != c.record) continue;
      // The sample numbers are taken as frames at the host's rate, which puts them on the time
      // scale of the marked rhythms.
      const double time = std::stod(beat.at("sample")) / TestHost::kFramesPerSecond;
      const bool is_marked = beat.at(c.column) == c.mark;
      // The end is left out, so a beat on the border of two rhythms belongs to the later one.
      const bool is_found = std::ranges::any_of(
          rhythms, [&](const MarkedRhythm& r) { return r.rhythm == c.rhythm && r.from <= time && time < r.to; });
      marked += is_marked;
      found += is_found;
      both += is_marked && is_found;
    }
    // Comparing products avoids dividing by a count of zero. Of 1000 marked beats in record 201
    // more than 900 have to be found. If none are marked or found, 0 > 0 fails as well.
    EXPECT_GT(both, c.found * marked) << c.record;
    EXPECT_GT(both, c.right * found) << c.record;
  }
}

}  // namespace
}  // namespace ecg
