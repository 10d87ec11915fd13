// The whole monitoring on synthetic recordings: every beat is found, and nothing else.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "monitoring/beat_numbers.h"
#include "recording/beat_tables.h"
#include "recording/signal_window.h"
#include "support/played_ecg.h"
#include "support/synthetic_rhythm.h"

namespace ecg {
namespace {

// The rules of finding beats have to hold for each of these sets of leads, so most tests below go
// through all of them.
const std::vector<int> kRecorders[] = {kOneLead, kTwoLeads, kThreeLeads, kAllLeads};

std::string Named(const std::vector<int>& leads) { return std::to_string(leads.size()) + " leads"; }

TEST(MadeBeats, OfTheSampleRecordingAreCountedAndWorded) {
  for (const double seconds : {60.0, 180.0}) {
    const SyntheticEcg ecg = SampleRecording(seconds);
    int ventricular = 0;
    int supraventricular = 0;
    int pauses = 0;
    // Starts at 1, because a pause is known only from the beat before it. The expected numbers are
    // counted from the made beats, not written down, and so fit both lengths.
    for (std::size_t i = 1; i < ecg.beats.size(); ++i) {
      ventricular += ecg.beats[i].kind == BeatKind::kVentricularPremature;
      supraventricular += ecg.beats[i].kind == BeatKind::kSupraventricularPremature;
      pauses += ecg.beats[i].time - ecg.beats[i - 1].time > 2.0;
    }
    // The product is zero if one of the three kinds is absent, and then the comparisons below
    // would prove little.
    ASSERT_GT(ventricular * supraventricular * pauses, 0);

    const PlayedEcg played(ecg);
    EXPECT_EQ(played.Errors(), "");
    EXPECT_EQ(played.Answer().Number("vent_count"), ventricular) << seconds;
    EXPECT_EQ(played.Answer().Number("svent_count"), supraventricular) << seconds;
    EXPECT_EQ(played.Answer().Number("pause_count"), pauses) << seconds;
    // Single extrasystoles have no phrase while they are fewer than 4 in 30 beats.
    EXPECT_EQ(played.Answer().Phrases(), std::vector<std::string>(pauses, " - Пауза ")) << seconds;
    EXPECT_NEAR(played.Answer().Number("pq"), 0.16, 0.02) << seconds;
  }
}

TEST(MadeBeats, AreFoundAtEveryRate) {
  for (const auto& leads : kRecorders) {
    for (const int rate : {30, 50, 100, 150, 200}) {
      SCOPED_TRACE(Named(leads) + " at " + std::to_string(rate));
      // Three quarters of the rate make about 45 seconds of beats at each rate: 150 at 200 a
      // minute, 22 at 30.
      const PlayedEcg played(Rhythm(rate).Then(std::string(rate * 3 / 4, 'N')).Ecg(), {leads});
      EXPECT_EQ(played.Errors(), "");
      EXPECT_EQ(played.Events(), "");
      EXPECT_NEAR(played.Answer().Number("heartRate"), rate, 1);
      EXPECT_NEAR(played.Answer().Number("qrs"), 0.095, 0.02);
      // From the onset of Q to where T has faded.
      EXPECT_NEAR(played.Answer().Number("qt"), 0.045 + 0.375 * std::sqrt(std::min(60.0 / rate, 1.2)), 0.03);
    }
  }
}

TEST(MadeBeats, OfASlowHeartAreNoArtefactsOnAFlatBaseline) {
  for (const auto& leads : kRecorders) {
    SyntheticEcg ecg = Rhythm(50).Then("50N").Ecg();
    // Without breathing the baseline between two slow beats is quite flat, which must not pass for
    // a lost signal.
    ecg.breathing = 0.0;
    EXPECT_EQ(PlayedEcg(ecg, {leads}).Events(), "") << Named(leads);
  }
}

TEST(MadeBeats, OfADeeplyBreathingPatientAreNoArtefacts) {
  SyntheticEcg ecg = Rhythm(75).Then("50N").Ecg();
  ecg.breathing = 1100.0;
  EXPECT_EQ(PlayedEcg(ecg).Events(), "");
}

TEST(MadeBeats, OfARacingHeartAreNotLostWhenTheWindowMoves) {
  // The analysis is four seconds behind, and the T waves fill half of the lead's slots.
  const PlayedEcg played(Rhythm(195).Then("450N").Ecg(), {kOneLead});
  EXPECT_EQ(played.Errors(), "");
  EXPECT_EQ(played.Events(), "");
}

TEST(MadeBeats, FollowAChangeOfRate) {
  const struct { double from, to; } cases[] = {{70, 130}, {80, 40}};
  for (const auto& leads : kRecorders) {
    for (const auto& c : cases) {
      SCOPED_TRACE(Named(leads) + " to " + std::to_string(c.to));
      // The rate changes over 30 beats, and the 25 after them give the reported heart rate time to
      // settle.
      const PlayedEcg played(Rhythm(c.from).Then("20N").Towards(c.to, 30).Then("25N").Ecg(), {leads});
      EXPECT_EQ(played.Errors(), "");
      EXPECT_EQ(played.Events(), "");
      EXPECT_NEAR(played.Answer().Number("heartRate"), c.to, 1);
      // Both directions are checked in each case, so a phrase about the opposite change fails the
      // test as well.
      EXPECT_EQ(played.CountPhrases("увеличение ЧСС") > 0, c.to > c.from);
      EXPECT_EQ(played.CountPhrases("уменьшение ЧСС") > 0, c.to < c.from);
    }
  }
}

TEST(MadeBeats, TellOfABradycardiaThatDeepensAfterAPause) {
  const SyntheticEcg ecg = Rhythm(70).Then("30N").Pause(4).Rate(45).Then("20N").Rate(33).Then("20N").Ecg();
  for (const auto& leads : kRecorders) {
    const PlayedEcg played(ecg, {leads});
    EXPECT_EQ(played.Errors(), "") << Named(leads);
    // Each fall is measured from the rate before it: (70 - 45) / 70 is 36%, and (45 - 33) / 45 is
    // 27%. From 70 the second would be 53%. The pause itself has a phrase, but no share in these
    // numbers.
    const std::vector<std::string> phrases = {" - Пауза ", " - уменьшение ЧСС при брадиикардиии на 36%",
                                              " - уменьшение ЧСС при брадиикардиии на 27%"};
    EXPECT_EQ(played.Answer().Phrases(), phrases) << Named(leads);
  }
}

TEST(MadeBeats, AreTheSameInPortionsOfAnyLengthAndAcrossMovesOfTheWindow) {
  // A round is a little shorter than the step of the window, which so moves at another of its events each time.
  Rhythm rhythm(75);
  rhythm.Then("20N");
  for (int round = 0; round < 7; ++round) rhythm.Then("V 9N S 9N").Pause(2.5).Then("11N");
  const SyntheticEcg ecg = rhythm.Ecg();

  // The portions run from 50 to 6000 frames, some of them of uneven length, so that their ends
  // fall at ever different points of a beat.
  const Playback cases[] = {{kAllLeads, 50},  {kAllLeads, 6000}, {kThreeLeads, 77}, {kThreeLeads, 2500},
                            {kTwoLeads, 130}, {kTwoLeads, 6000}, {kOneLead, 50},    {kOneLead, 1001}};
  for (const Playback& playback : cases) {
    SCOPED_TRACE(Named(playback.leads) + " in portions of " + std::to_string(playback.portion_frames));
    const PlayedEcg played(ecg, playback);
    EXPECT_EQ(played.Errors(), "");
    // Makes sure that the window did move often enough. Otherwise the comparison below would say
    // nothing about its moves.
    EXPECT_GE(WindowNumber, 6);
    // Normal beats before the first event and after the last one are not written. The pause takes
    // the first of the 11 N, which leaves 10, and the last round ends at its "!".
    EXPECT_EQ(played.Events(), SpelledOut("6(V 9N S 9N ! 10N) V 9N S 9N !"));
  }
}

TEST(MadeBeats, AreNotDoubledByTallTWaves) {
  SyntheticEcg ecg = Rhythm(75).Then("25N S 10N S 12N").Ecg();
  ecg.t_height = 3.0;  // 12 mm in V3, where R has 8
  for (const auto& leads : kRecorders) {
    const PlayedEcg played(ecg, {leads});
    EXPECT_EQ(played.Errors(), "") << Named(leads);
    EXPECT_EQ(played.Events(), SpelledOut("S 10N S")) << Named(leads);
  }
}

TEST(MadeBeats, InNoiseAreNormalOrArtefacts) {
  for (const auto& leads : kRecorders) {
    for (const double noise : {40.0, 200.0}) {
      SCOPED_TRACE(Named(leads) + ", noise " + std::to_string(noise));
      SyntheticEcg ecg = Rhythm(75).Then("70N").Ecg();
      // The bursts lie 15 seconds apart, which is about 18 beats at this rate, enough for the row
      // of 15 normal ones looked for below.
      ecg.noise_bursts = {{{20, 23}, noise}, {{38, 42}, noise}};
      const PlayedEcg played(ecg, {leads});
      EXPECT_EQ(played.Errors(), "");
      for (const char* count : {"vent_count", "svent_count", "pause_count"})
        EXPECT_EQ(played.Answer().Number(count), 0);
      EXPECT_EQ(played.Answer().Phrases().size(), 0U);

      if (noise < 100) {
        EXPECT_EQ(played.Events(), "");
        // Weak noise must leave no trace at all, so the looser checks are only for the strong one.
        continue;
      }
      // Whatever is taken for a beat in a burst is an artefact, and a second later all is well.
      for (const int beat : played.Beats("+")) EXPECT_EQ(BeatClasses[beat], kArtefactBeat) << beat;
      EXPECT_NE(played.Letters().find(std::string(15, 'N') + '?'), std::string::npos) << played.Letters();
      EXPECT_TRUE(played.Letters().ends_with(std::string(10, 'N'))) << played.Letters();
    }
  }
}

TEST(MadeBeats, OutlastALeadThatFallsOffAndReturns) {
  const struct {
    std::vector<int> leads;
    LeadsOff off;
    const char* events;
  } cases[] = {
      {kAllLeads, {{22, 45}, {2, 11}}, "V 30N V"},
      {kThreeLeads, {{22, 45}, {11}}, "V 30N V"},
      {kTwoLeads, {{22, 45}, {11}}, "V 30N V"},
      // No signal is no pause.
      {kAllLeads, {{22, 28}, kAllLeads}, "8- ? 4N V 30N V"},
      {kOneLead, {{22, 28}, kOneLead}, "8- ? 4N V 30N V"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &c - cases);
    SyntheticEcg ecg = Rhythm(75).Then("40N V 30N V 10N").Ecg();
    ecg.leads_off = {c.off};
    const PlayedEcg played(ecg, {c.leads});
    EXPECT_EQ(played.Errors(), "");
    EXPECT_EQ(played.Events(), SpelledOut(c.events));
    EXPECT_EQ(played.Answer().Number("pause_count"), 0);
  }
}

TEST(MadeBeats, HaveTheirOwnIntervalsAfterALongGap) {
  // When the window moves on, the last beat before the gap lies across its edge.
  SyntheticEcg ecg = Rhythm(75).Then("115N").Ecg();
  // Only the beats are shifted. The gap is set afterwards in its own times, so its edges keep
  // their distance from the beats.
  for (SyntheticBeat& beat : ecg.beats) beat.time += 0.33;
  ecg.leads_off = {{{40.15, 80.15}, kAllLeads}};
  const PlayedEcg played(ecg);
  EXPECT_EQ(played.Errors(), "");
  EXPECT_EQ(played.Answer().Number("pause_count"), 0);
  // The interval of the first beat after the gap reaches back over it, so the check starts with
  // the second. 200 samples are 0.8 s, the interval at 75 a minute.
  const int second_beat = played.BeatAt(81.6);
  for (int beat = second_beat; beat <= BeatCount; ++beat) EXPECT_NEAR(BeatRR[beat], 200, 5) << beat;
}

}  // namespace
}  // namespace ecg
