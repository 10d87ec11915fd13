// The whole monitoring on synthetic recordings: P waves, fibrillation, flutter and pacing.

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "monitoring/data_blocks.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/answer_state.h"
#include "recording/beat_tables.h"
#include "recording/start_references.h"
#include "support/played_ecg.h"
#include "support/synthetic_rhythm.h"

namespace ecg {
namespace {

// Compared as a whole phrase, leading space included.
constexpr std::string_view kFibrillationPhrase = " - исключить фибрилляцию предсердий";

/// Among the made beats from `first` to `last`, the share of those with this P type.
double ShareOfPType(const PlayedEcg& played, const SyntheticEcg& ecg, int first, int last, int p_type) {
  int count = 0;
  // The indices are those of the made beats, from 0 and with both ends included. BeatAt turns the
  // time of a made beat into the number under which the analysis keeps it.
  for (int i = first; i <= last; ++i) count += PWaveTypes[played.BeatAt(ecg.beats[i].time)] == p_type;
  return count / (last - first + 1.0);
}

/// One for each, and no other but that of the rate, which falls where they are long or many.
void ExpectPhrasesOfPauses(const PlayedEcg& played, std::size_t pauses) {
  const int falls = played.CountPhrases("уменьшение ЧСС");
  EXPECT_EQ(played.CountPhrases(" - Пауза "), pauses);
  // The answer has room for six lines, so this sum holds only for few pauses. The cases here make
  // at most four.
  EXPECT_EQ(played.Answer().Phrases().size(), pauses + falls);
}

TEST(MadeAtria, PqIsMeasuredFromShortToVeryLong) {
  for (const auto& leads : {kOneLead, kThreeLeads, kAllLeads}) {
    for (const double pq : {0.12, 0.20, 0.26, 0.32}) {
      SCOPED_TRACE(testing::Message() << pq << " s in " << leads.size() << " leads");
      const PlayedEcg played(Rhythm(65).Pq(pq).Then("35N").Ecg(), {leads});
      EXPECT_EQ(played.Errors(), "");
      EXPECT_EQ(played.Events(), "");
      EXPECT_EQ(played.CountPhrases(""), 0);
      EXPECT_NEAR(played.Answer().Number("pq"), pq, 0.025);

      const std::vector<int> beats = played.Beats();
      double sum = 0;
      for (const int beat : beats) {
        EXPECT_EQ(int{PWaveTypes[beat]}, kSinusP) << beat;
        // BeatPQ counts samples, 250 to the second: a PQ of 0.12 s is 30 of them.
        sum += BeatPQ[beat] / 250.0;
      }
      // The mean of the single beats is held to a narrower limit, under 4 samples, than the
      // reported value, which may be off by 6.
      EXPECT_NEAR(sum / beats.size(), pq, 0.015);
    }
  }
}

TEST(MadeAtria, AnotherPacemakerOfTheHeartTakesOver) {
  const struct {
    const char* made;
    int p_type;
    // The lists are compared whole and in order. After the low atrial rhythm the return to sinus
    // rhythm is worded, after the AV rhythm it is not.
    std::vector<std::string> phrases;
  } cases[] = {
      {"25I", kLowAtrialP, {" - нижнепредсердный ритм ", " - восстановился синусовый ритм "}},
      {"25J", kNoPWave, {" - АВ-ритм "}},
  };
  for (const auto& leads : {kOneLead, kAllLeads}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.made << " in " << leads.size() << " leads");
      const SyntheticEcg ecg = Rhythm(75).Then("30N").Then(c.made).Then("20N").Ecg();
      const PlayedEcg played(ecg, {leads});
      EXPECT_EQ(played.Errors(), "");
      EXPECT_EQ(played.Events(), "");
      // Beats 0 to 29 are normal, 30 to 54 come from the other pacemaker and 55 to 69 are normal
      // again. The first 15 are not judged. Changing the made rhythm means changing these ranges.
      EXPECT_GE(ShareOfPType(played, ecg, 15, 29, kSinusP), 0.9);
      EXPECT_GE(ShareOfPType(played, ecg, 30, 54, c.p_type), 0.8);
      EXPECT_GE(ShareOfPType(played, ecg, 55, 69, kSinusP), 0.9);
      // Without a P wave there is no PQ, so a value left in the table would be an error.
      for (const int beat : played.Beats()) EXPECT_TRUE(PWaveTypes[beat] != kNoPWave || BeatPQ[beat] == 0) << beat;
      EXPECT_EQ(played.Answer().Phrases(), c.phrases);
    }
  }
}

TEST(MadeAtria, HiddenAndBlockedPWavesExplainTheirIntervals) {
  // The beat that ends a pause is written as "!", so it replaces the first N after a blocked wave:
  // of the 10 N between two of them 9 remain. H leads to a premature beat and no pause, and its
  // two codes are not compared.
  const struct {
    const char* made;
    const char* found;
    int hidden_wave, pause_kind;
  } cases[] = {
      {"H 10N H", "S 10N S", 0, 0},
      {"h 10N h", "! 9N !", kHiddenPrematureWave, kPauseAfterBlockedBeat},
      {"b 10N b", "! 9N !", kHiddenHalfwayWave, kPauseWithAtrialWave},
      {"4(bN)", "4!", kHiddenHalfwayWave, kPauseWithAtrialWave},
  };
  for (const auto& leads : {kThreeLeads, kAllLeads}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.made << " in " << leads.size() << " leads");
      const PlayedEcg played(Rhythm(75).Then("25N").Then(c.made).Then("12N").Ecg(), {leads});
      EXPECT_EQ(played.Errors(), "");
      EXPECT_EQ(played.Events(), SpelledOut(c.found));
      const std::vector<int> pauses = played.Beats("!");
      for (const int beat : pauses) {
        EXPECT_EQ(int{HiddenAtrialWaveCode[beat]}, c.hidden_wave) << beat;
        // In few leads an early wave can be too weak to name the pause after it.
        const bool may_be_unnamed = leads != kAllLeads && PauseKind[beat] == kPauseWithAtrialWave;
        EXPECT_TRUE(PauseKind[beat] == c.pause_kind || may_be_unnamed) << beat;
      }
      ExpectPhrasesOfPauses(played, pauses.size());
    }
  }
}

TEST(MadeAtria, FibrillationIsGradedAndWordedWhereALineIsFree) {
  for (const auto& leads : {kOneLead, kThreeLeads, kAllLeads}) {
    SCOPED_TRACE(testing::Message() << leads.size() << " leads");
    // Its short intervals pass for extrasystoles, whose phrases would take all six lines before a block is graded.
    int times_worded = 0;
    // The phrases have to be counted before the lines are freed. Freeing them also keeps a phrase
    // from being counted again at the next call, so the total tells how often it was worded.
    const auto read_and_free_lines = [&times_worded](const HostAnswer& answer) {
      times_worded += std::ranges::count(answer.Phrases(), kFibrillationPhrase);
      ConclusionLineCount = 0;
    };
    // Playing is finished when the constructor returns, so times_worded and the tables can be read
    // right after it.
    const PlayedEcg played(Rhythm(80).Then("55N").Fibrillation(90).Ecg(), {leads, 250, read_and_free_lines});
    EXPECT_EQ(played.Errors(), "");
    EXPECT_EQ(played.Letters().find_first_of("-+?Vv"), std::string::npos) << played.Letters();
    EXPECT_EQ(int{BlockIrregularityGrades[1]}, kRegularBlock);
    EXPECT_EQ(int{BlockIrregularityGrades[2]}, kFibrillationBlock);
    EXPECT_EQ(int{BlockIrregularityGrades[3]}, kFibrillationBlock);
    // Two blocks are graded as fibrillation, but the phrase comes only once.
    EXPECT_EQ(times_worded, 1);
  }
}

TEST(MadeAtria, FlutterIsWordedWhenItsWavesLieFree) {
  for (const auto& leads : {kThreeLeads, kAllLeads}) {
    SCOPED_TRACE(testing::Message() << leads.size() << " leads");
    // It takes three waves between T and QRS to make a train.
    const PlayedEcg played(Rhythm(75).Then("20N").Flutter(70, "5").Ecg(), {leads});
    EXPECT_EQ(played.Errors(), "");
    EXPECT_EQ(played.Events(), "");
    EXPECT_EQ(played.Answer().Phrases(), std::vector<std::string>{std::string(kFibrillationPhrase)});

    std::vector<int> rates;
    for (const int beat : played.Beats()) {
      // Only beats that belong to a train have a wave rate worth comparing.
      if (BeatAtrialTrain[beat] > 0) rates.push_back(BeatAtrialWaveRate[beat]);
    }
    // The median below would read outside an empty list, so the test has to stop here.
    ASSERT_FALSE(rates.empty());
    std::ranges::sort(rates);
    // The median lets single beats with a badly measured rate pass.
    EXPECT_NEAR(rates[rates.size() / 2], 300, 15);
  }
}

TEST(MadeAtria, PacedBeatsTellTheirChambers) {
  // Of 40 paced beats 21 are expected, as the first 14 and the last 5 do not show. The same holds
  // around a pause: 25 - 14 = 11 before it, and after it 15 - 1 - 5 = 9, where the 1 is the beat
  // that ends the pause. The state is that after the last beat, hence kNoPacing when normal beats
  // follow.
  const struct {
    const char* made;
    const char* found;
    int last_state;
    double spike_amplitude = 300;
  } cases[] = {
      {"40A", "21A", kAtrialPacing},
      {"40P", "21P", kVentricularPacing},
      {"40D", "21D", kDualPacing},
      // On demand.
      {"25N 20A 15N", "20A", kNoPacing},
      {"25N 20P 15N", "20P", kNoPacing, 2500},
      // Stimuli that fail to capture.
      {"25P x 15P", "11P ! 9P", kVentricularPacing},
      {"25D xx 15D", "11D ! 9D", kDualPacing},
  };
  for (const auto& leads : {kThreeLeads, kAllLeads}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.made << " in " << leads.size() << " leads");
      SyntheticEcg ecg = Rhythm(70).Then(c.made).Ecg();
      // The stimuli are scaled after the rhythm is made and before it is played, since PlayedEcg
      // does its work when constructed.
      ecg.spike_amplitude = c.spike_amplitude;
      const PlayedEcg played(ecg, {leads});
      EXPECT_EQ(played.Errors(), "");
      EXPECT_EQ(played.Events(), SpelledOut(c.found));
      EXPECT_EQ(AtrialState, c.last_state);
      // Beats paced in the ventricles are wide, but must not count as ventricular extrasystoles.
      EXPECT_EQ(played.Answer().Number("vent_count"), 0);
      EXPECT_NEAR(played.Answer().Number("heartRate"), 70, 1);

      const std::vector<int> pauses = played.Beats("!");
      for (const int beat : pauses)
        EXPECT_TRUE(PauseKind[beat] == kPacedPause || PauseKind[beat] == kMissedStimulusPause);
      ExpectPhrasesOfPauses(played, pauses.size());
    }
  }
}

}  // namespace
}  // namespace ecg
