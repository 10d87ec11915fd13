// The whole monitoring on synthetic recordings: extrasystoles, pauses, conduction, forms and ST.

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "monitoring/forms/form_table.h"
#include "recording/beat_tables.h"
#include "recording/start_references.h"
#include "support/played_ecg.h"
#include "support/synthetic_rhythm.h"

namespace ecg {
namespace {

/// Without those about the rate and about how frequent the extrasystoles are, and each one once.
std::set<std::string> PatternPhrases(const PlayedEcg& played) {
  // A set drops repeated phrases and their order, so the cases compare only which patterns were
  // worded.
  std::set<std::string> phrases;
  for (const std::string& phrase : played.Answer().Phrases()) {
    if (!phrase.ends_with("%") && !phrase.ends_with(":30")) phrases.insert(phrase);
  }
  return phrases;
}

// Events, marks, counts and phrases are checked against one row each. The expected counts are the
// letters V and S in the spelled-out events, so a row can't contradict itself. All the
// extrasystoles of a row must bear the same mark, also the first beat of a pair or run, which gets
// it only once a later beat is known.
TEST(MadeClasses, OfExtrasystolesHaveTheirMarksAndPhrases) {
  const std::string ventricular_pair = " - парная желудочковая экстрасистолия ";
  const std::string atrial_pair = " - парная наджелудочковая экстрасистолия ";
  const struct {
    const char* made;
    const char* found;
    int mark;
    std::set<std::string> phrases;
    double rate = 75;
  } cases[] = {
      {"V 10N V", "V 10N V", kNoMark, {}},
      {"S 10N S", "S 10N S", kNoMark, {}},
      {"W 8N W", "V 8N V", kInterpolatedMark, {}, 55},
      {"VV", "VV", kPairMark, {ventricular_pair}},
      {"SS", "SS", kPairMark, {atrial_pair}},
      // A run is a pair when its second beat is worded.
      {"VVV", "VVV", kParoxysmMark, {ventricular_pair, " - пароксизмальная желудочковая тахикардия "}},
      {"8V", "8V", kParoxysmMark, {ventricular_pair, " - пароксизмальная желудочковая тахикардия "}},
      {"4S", "4S", kRunMark, {atrial_pair, " - групповая наджелудочковая экстрасистолия "}},
      {"6(VN)", "5(VN) V", kBigeminyMark, {" - желудочковая бигеминия "}},
      {"6(SN)", "5(SN) S", kBigeminyMark, {" - наджелудочковая бигеминия "}},
      {"5(VNN)", "4(VNN) V", kTrigeminyMark, {" - желудочковая тригеминия "}},
      {"5(SNN)", "4(SNN) S", kTrigeminyMark, {" - наджелудочковая тригеминия "}},
  };
  for (const auto& leads : {kThreeLeads, kAllLeads}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.made << " in " << leads.size() << " leads");
      const PlayedEcg played(Rhythm(c.rate).Then("25N").Then(c.made).Then("12N").Ecg(), {leads});
      const std::string found = SpelledOut(c.found);
      EXPECT_EQ(played.Errors(), "");
      EXPECT_EQ(played.Events(), found);
      for (const int beat : played.Beats("VS")) EXPECT_EQ(EctopyMarks[beat], c.mark) << beat;
      EXPECT_EQ(played.Answer().Number("vent_count"), std::ranges::count(found, 'V'));
      EXPECT_EQ(played.Answer().Number("svent_count"), std::ranges::count(found, 'S'));
      EXPECT_EQ(PatternPhrases(played), c.phrases);
      // The phrase about frequency is due from 4 extrasystoles on: "4S" has it, "VVV" with 3 has
      // not.
      EXPECT_EQ(played.CountPhrases(":30") > 0, played.Beats("VS").size() >= 4);
    }
  }
}

/// What hosts send as four leads: I, II, III and aVR.
TEST(MadeClasses, OfExtrasystolesInFourLimbLeads) {
  const PlayedEcg played(Rhythm(75).Then("25N V 8N VV 8N 4V 12N").Ecg(), {{1, 2, 3, 4}});
  EXPECT_EQ(played.Errors(), "");
  // 1 + 2 + 4 = 7.
  EXPECT_EQ(played.Answer().Number("vent_count"), 7);
}

TEST(MadeClasses, StayNormalWhereAnEarlyBeatCutsTheTWave) {
  SyntheticEcg ecg = Rhythm(75).Then("25N 5(VNN) 12N").Ecg();
  for (std::size_t i = 1; i < ecg.beats.size(); ++i) {
    // Only the extrasystole is moved, to 0.34 s after the beat before it; the beats that follow
    // keep their times. The loop starts at 1, since it looks back by one beat.
    if (ecg.beats[i].kind == BeatKind::kVentricularPremature) ecg.beats[i].time = ecg.beats[i - 1].time + 0.34;
  }
  const PlayedEcg played(ecg, {kTwoLeads});
  EXPECT_EQ(played.Errors(), "");
  EXPECT_EQ(played.Events(), SpelledOut("4(VNN) V"));
  EXPECT_GT(played.CountPhrases("тригеминия"), 0);
}

TEST(MadeClasses, OfPausesTellTheirLength) {
  // Each length lies just above a limit, 2 or 3 seconds, except the last. For that one 95 beats at
  // 75 a minute take 76 seconds, which puts the gap behind the first minute.
  const struct {
    double seconds;
    const char* before;
    int subtype, kind;
    double rate = 75;
  } cases[] = {
      {2.1, "25N", kOverTwoSecondsSubtype, kPauseWithoutAtrialWave},
      // However slow the heart is, a pause is no bradycardia.
      {3.1, "25N", kOverThreeSecondsSubtype, kVeryLongPause},
      {3.1, "25N", kOverThreeSecondsSubtype, kVeryLongPause, 48},
      // In the first minute so long a gap is put down to the electrodes.
      {6.0, "95N", kOverThreeSecondsSubtype, kVeryLongPause},
  };
  for (const auto& leads : {kOneLead, kAllLeads}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.seconds << " s in " << leads.size() << " leads");
      const PlayedEcg played(Rhythm(c.rate).Then(c.before).Pause(c.seconds).Then("10N").Ecg(), {leads});
      EXPECT_EQ(played.Errors(), "");
      // Has to stop the test on failure, because front() below needs a beat.
      ASSERT_EQ(played.Events(), "!");
      const int beat = played.Beats("!").front();
      // BeatRR of the beat that ends the pause is the pause itself, in samples of 1/250 s.
      EXPECT_NEAR(BeatRR[beat] / 250.0, c.seconds, 0.02);
      EXPECT_EQ(int{BeatSubtype[beat]}, c.subtype);
      EXPECT_EQ(int{PauseKind[beat]}, c.kind);
      EXPECT_EQ(played.Answer().Number("pause_count"), 1);
      // The pause has to be the only phrase: one about a falling rate would fail here.
      EXPECT_EQ(played.Answer().Phrases(), std::vector<std::string>{" - Пауза "});
    }
  }
}

TEST(MadeClasses, CountAPauseOnceThatAnEscapeBeatEnds) {
  // Its form may be known from extrasystoles, or new.
  const struct {
    // Both rows must have 29 beats before the pause, 14 + 3 * 5 or 29, as the escape beat is
    // picked by its index below.
    const char* before;
    const char* events;
  } cases[] = {{"14N 3(V 4N)", "3(V 4N) !"}, {"29N", "!"}};
  for (const auto& c : cases) {
    SyntheticEcg ecg = Rhythm(40).Then(c.before).Pause(3.1).Then("12N").Ecg();
    // Index 29 is the first beat after the pause. It is expected as "!" and not as V, so the pause
    // is counted and the extrasystole is not.
    ecg.beats[29].kind = BeatKind::kVentricularPremature;
    for (const auto& leads : {kOneLead, kTwoLeads, kAllLeads}) {
      const PlayedEcg played(ecg, {leads});
      EXPECT_EQ(played.Errors(), "");
      EXPECT_EQ(played.Events(), SpelledOut(c.events));
      EXPECT_EQ(played.Answer().Number("pause_count"), 1);
    }
  }
}

TEST(MadeClasses, FollowABundleBranchBlockThatComesAndGoes) {
  const std::string left = " - преходящая БЛН ";
  const std::string right = " - преходящая БПН ";
  const struct {
    const char* made;
    std::vector<int> leads;
    /// Any of them.
    std::set<std::string> phrases;
  } cases[] = {
      {"20L", kTwoLeads, {left}},
      {"20R", kTwoLeads, {right}},
      {"20L", kThreeLeads, {left}},
      {"20R", kThreeLeads, {right}},
      // With many leads a notched R tells the side only when an S follows it.
      {"20L", kAllLeads, {left, " - ухудшение внутрижелудочковой проводимости "}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.made << " in " << c.leads.size() << " leads");
    const SyntheticEcg ecg = Rhythm(75).Then("25N").Then(c.made).Then("15N").Ecg();
    const PlayedEcg played(ecg, {c.leads});
    EXPECT_EQ(played.Errors(), "");
    EXPECT_EQ(played.Events(), "");
    // Beats 25 to 44 are the changed ones. The first of them must already have a conduction code,
    // while the form is checked ten beats later, when kChangedForm has had time to be set up. Beat
    // 45 is the first normal one and must be recognised at once.
    EXPECT_GT(BeatConductionCodes[played.BeatAt(ecg.beats[25].time)], kNormalConduction);
    EXPECT_EQ(BeatForm[played.BeatAt(ecg.beats[35].time)], kChangedForm);
    EXPECT_EQ(BeatConductionCodes[played.BeatAt(ecg.beats[45].time)], kNormalConduction);
    EXPECT_EQ(CurrentForm, kMainForm);

    const std::vector<std::string> phrases = played.Answer().Phrases();
    // Stops here on failure, because both phrases are read by index.
    ASSERT_EQ(phrases.size(), 2U);
    // The name of the block may vary within the row's set, but the phrase of recovery has to
    // follow it exactly.
    EXPECT_TRUE(c.phrases.contains(phrases[0])) << phrases[0];
    EXPECT_EQ(phrases[1], " - восстановилось нормальное проведение в желудочках ");
  }
}

TEST(MadeClasses, StayWhenThereAreMoreFormsThanPlaces) {
  Rhythm rhythm(75);
  rhythm.Then("20N");
  // In the second round each focus returns after all the others, when its form may have been
  // merged or replaced.
  for (int round = 0; round < 2; ++round) {
    for (int focus = 1; focus <= kLastFocus; ++focus) rhythm.Focus(focus).Then("V 4N");
  }
  const PlayedEcg played(rhythm.Then("5N").Ecg(), {kThreeLeads});
  EXPECT_EQ(played.Errors(), "");

  std::string events = played.Events();
  // A small v is accepted as a ventricular beat here, but the next check allows only 4 of the 40
  // to be one.
  std::ranges::replace(events, 'v', 'V');
  EXPECT_EQ(events, SpelledOut("39(V 4N) V"));
  EXPECT_GE(played.Beats("V").size(), 36U);

  // Every place is taken, and through all merging each beat has kept a form.
  std::vector<int> beats_of_form(kLastForm + 1);
  // at() throws for a form number outside the table, a negative one included, so a beat that has
  // lost its form ends the test instead of writing elsewhere.
  for (const int beat : played.Beats("V")) ++beats_of_form.at(BeatForm[beat]);
  // Form 0 is the main form, which no ventricular beat may join, however many places are taken.
  EXPECT_EQ(beats_of_form[kMainForm], 0);
  for (int form = 1; form <= kLastForm; ++form) {
    EXPECT_GT(beats_of_form[form], 0) << form;
    EXPECT_GT(FormTable[form].ComplexCount, 0) << form;
  }
}

TEST(MadeClasses, OfVentricularBeatsTakeNoMoreThanOneLead) {
  // In a run the next beat cuts off each T wave, so that the lead looks disturbed.
  for (const auto& [lead, focus] : {std::pair{1, 13}, {7, 3}}) {
    SCOPED_TRACE(testing::Message() << "lead " << lead);
    const PlayedEcg run(Rhythm(60).Then("25N").Focus(focus).Then("30V 15N").Ecg(), {{lead}});
    EXPECT_EQ(run.Errors(), "");
    // All 30 have to be found as ventricular, certain or not, while up to 5 may be absent from the
    // count.
    EXPECT_EQ(run.Beats("Vv").size(), 30U) << run.Events();
    EXPECT_GE(run.Answer().Number("vent_count"), 25);
    EXPECT_GT(run.CountPhrases("желудочковая тахикардия"), 0);
  }

  Rhythm of_many_foci(75);
  of_many_foci.Then("20N");
  // Runs twice through the foci 1 to kLastFocus, so each form comes back once after all the
  // others.
  for (int i = 0; i < 2 * kLastFocus; ++i) of_many_foci.Focus(1 + i % kLastFocus).Then("V 4N");
  const PlayedEcg played(of_many_foci.Ecg(), {{7}});
  EXPECT_EQ(played.Errors(), "");
  EXPECT_GE(played.Beats("V").size(), 30U) << played.Events();
}

TEST(MadeClasses, OfPairsAreVentricularInOneLead) {
  for (const int lead : {2, 11}) {
    const PlayedEcg played(Rhythm(90).Then("25N 10(2V 8N) 10N").Ecg(), {{lead}});
    EXPECT_EQ(played.Errors(), "");
    // Of the 20 ventricular beats made, two may be taken for something else.
    EXPECT_GE(played.Answer().Number("vent_count"), 18) << played.Events();
  }
}

TEST(MadeClasses, FollowASlowHeartThatDoublesItsRateInOneLead) {
  // As when a 2:1 block ends. At 76 a minute no beat cuts off the T wave before it.
  Rhythm rhythm(38);
  rhythm.Then("20N");
  // Three beats at 72 and three at 80 a minute average about 76, twice the first rate of 38. The
  // change every three beats imitates breathing, so the intervals are not as even as those of a
  // pacemaker.
  for (int breath = 0; breath < 20; ++breath) rhythm.Rate(72).Then("3R").Rate(80).Then("3R");
  SyntheticEcg ecg = rhythm.Ecg();
  for (SyntheticBeat& beat : ecg.beats) beat.p_height = 0.3;
  const PlayedEcg played(ecg, {{8}});
  EXPECT_EQ(played.Errors(), "");
  // The beats are wide, as in a right bundle branch block, and come at twice the old rate, yet
  // none may count as ventricular.
  EXPECT_EQ(played.Answer().Number("vent_count"), 0) << played.Events();
  EXPECT_NEAR(played.Answer().Number("heartRate"), 76, 4);
}

TEST(MadeClasses, OfASinusRhythmThatIsSuddenlyFastAreSoonNormal) {
  // The patient wakes up with a start.
  const SyntheticEcg sinus = Rhythm(50).Then("25N").Towards(110, 6).Then("150N").Ecg();
  const SyntheticEcg atrial = Rhythm(50).Then("25N").Rate(110).Then("150I").Ecg();
  // Its P waves come at nearly the same rate.
  SyntheticEcg ventricular = Rhythm(50).Then("25N").Rate(101).Then("150P").Ecg();
  // P makes paced beats. Without their stimuli they are a plain ventricular rhythm.
  ventricular.spikes.clear();
  // The slow part takes 25 * 1.2 = 30 s and the fast one about 89 s, so the loose P waves run from
  // its start to its end. At 102 against 101 a minute they drift slowly through the beats.
  for (double p_wave = 30.6; p_wave < 119.0; p_wave += 60.0 / 102) {
    ventricular.beats.push_back({p_wave, BeatKind::kBlockedP});
  }
  // The P waves were added at the end, and the beats have to be in order of time before they are
  // played.
  std::ranges::stable_sort(ventricular.beats, {}, &SyntheticBeat::time);
  for (const auto& leads : {kTwoLeads, kThreeLeads, kAllLeads}) {
    SCOPED_TRACE(testing::Message() << leads.size() << " leads");
    const PlayedEcg played_sinus(sinus, {leads});
    const PlayedEcg played_atrial(atrial, {leads});
    const PlayedEcg played_ventricular(ventricular, {leads});
    EXPECT_EQ(played_sinus.Errors() + played_atrial.Errors() + played_ventricular.Errors(), "");
    // Up to 30 early beats may pass for extrasystoles before the new rate is accepted. The atrial
    // rhythm must keep at least 100 of its 150, so getting used to a rate must not go too far.
    EXPECT_LE(played_sinus.Answer().Number("svent_count"), 30) << played_sinus.Events();
    EXPECT_GE(played_atrial.Answer().Number("svent_count"), 100);
    EXPECT_GE(played_ventricular.Answer().Number("vent_count"), 140);
  }
}

TEST(MadeClasses, TellABundleBranchBlockAtTwiceTheRateFromAVentricularRhythm) {
  // A 2:1 block ends, but one bundle can't follow.
  const SyntheticEcg conducted = Rhythm(35).Then("20N").Rate(70).Then("80L").Ecg();
  SyntheticEcg ventricular = Rhythm(35).Then("20N").Rate(70).Then("80P").Ecg();
  // Both recordings have the same rates and wide beats from the same moment, so only shape and P
  // waves can tell them apart.
  ventricular.spikes.clear();
  for (const auto& leads : {std::vector{7}, kTwoLeads, kThreeLeads, kAllLeads}) {
    SCOPED_TRACE(testing::Message() << leads.size() << " leads");
    const PlayedEcg block(conducted, {leads});
    EXPECT_EQ(block.Errors(), "");
    // The first beats at the new rate may be counted until the block is recognised: at most 20 of
    // 80, against at least 70 in the ventricular rhythm.
    EXPECT_LE(block.Answer().Number("vent_count"), 20) << block.Letters();
    EXPECT_NEAR(block.Answer().Number("heartRate"), 70, 2);
    EXPECT_GE(PlayedEcg(ventricular, {leads}).Answer().Number("vent_count"), 70);
  }
}

TEST(MadeClasses, OfVentricularBeatsTakeNoMoreThanTheLeadsThatAreLeft) {
  // Leaves only leads 2 and 11 of the twelve.
  const std::vector<int> all_but_two = {1, 3, 4, 5, 6, 7, 8, 9, 10, 12};
  const SyntheticEcg tachycardia = Rhythm(70).Then("25N").Focus(7).Rate(150).Then("30V").Rate(70).Then("15N").Ecg();
  const struct {
    std::vector<int> leads;
    std::vector<int> switched_off;
    SyntheticEcg ecg;
    // The count must lie between these two: all 10 of the single beats, or 25 to 30 of the run.
    // The upper bound catches normal beats that are taken for ventricular ones.
    int fewest, made;
  } cases[] = {{kAllLeads, all_but_two, Rhythm(75).Then("20N 10(V 5N) 10N").Ecg(), 10, 10},
               {kAllLeads, all_but_two, tachycardia, 25, 30},
               {{7, 8}, {2}, tachycardia, 25, 30}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.switched_off.size() << " of " << c.leads.size() << " leads are off");
    TestHost host(static_cast<int>(c.leads.size()));
    // The leads have to be off before the recording is played. The host has been told only how
    // many leads there are, so {2} in the last row is the second of the two, which is lead 8.
    host.Directory().SwitchLeadsOff(c.switched_off);

    SyntheticEcg ecg = c.ecg;
    ecg.leads = c.leads;
    ASSERT_TRUE(host.Play(EcgSignal(ecg)));
    EXPECT_EQ(host.Errors(), "");
    EXPECT_GE(host.Answer().Number("vent_count"), c.fewest);
    EXPECT_LE(host.Answer().Number("vent_count"), c.made);
  }
}

/// V2 to V5 say little about the P waves of a fast heart: the few leads beside them have to do.
TEST(MadeClasses, AreFoundInAFastHeartWithLimbLeadsSwitchedOff) {
  // The first row leaves II of the limb leads and the second leaves I; the last one leaves only
  // the chest leads V1 to V6.
  const std::vector<int> cases[] = {{1, 3, 4, 5, 6}, {2, 3, 4, 5, 6}, {1, 2, 3, 4, 5, 6}};
  for (const std::vector<int>& switched_off : cases) {
    SCOPED_TRACE(testing::PrintToString(switched_off));
    TestHost host(12);
    host.Directory().SwitchLeadsOff(switched_off);
    ASSERT_TRUE(host.Play(EcgSignal(Rhythm(120).Then("30N 5(V 5N) 15N").Ecg())));
    EXPECT_EQ(host.Errors(), "");
    EXPECT_EQ(host.FramesBefore(), TestHost::kInitialFrames);
    EXPECT_EQ(host.Answer().Number("vent_count"), 5);
  }
}

TEST(MadeClasses, StShowsInTheLeadsWhereItMoves) {
  const struct {
    std::vector<int> leads;
    std::vector<int> shifted;
    double amplitude;
    /// In mm; aVR is not followed.
    std::vector<double> levels;
    std::vector<std::string> phrases;
  } cases[] = {
      {kAllLeads, {10, 11}, 200, {0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 2, 0}, {"V4 отв. элевация", "V5 отв. элевация"}},
      {kAllLeads, {11, 12}, -200, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, -2, -2}, {"V5 отв. депрессия", "V6 отв. депрессия"}},
      {kAllLeads,
       {2},
       200,
       {0, 2, 2, 0, -1, 2, 0, 0, 0, 0, 0, 0},
       {" II отв. элевация", "III отв. элевация", "AVF отв. элевация", "AVL отв. депрессия"}},
      {kThreeLeads, {11}, -200, {0, -2, 0}, {"отв. депрессия"}},
      {kOneLead, {2}, 200, {2}, {"отв. элевация"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &c - cases);
    // The level follows by 0.2 mm in 5 seconds.
    SyntheticEcg ecg = Rhythm(75).Then("110N").Ecg();
    // At that pace 2 mm take 50 seconds. The shift starts at 15 s and the recording lasts about
    // 88, so the level has arrived by about 65 s.
    ecg.st_shifts = {{{15, ecg.seconds}, c.shifted, c.amplitude}};
    const PlayedEcg played(ecg, {c.leads});
    EXPECT_EQ(played.Errors(), "");
    EXPECT_EQ(played.Events(), "");
    for (std::size_t i = 0; i < c.levels.size(); ++i) {
      // The values are numbered by the place of a lead in the recorder, so lead 11 is val2 in the
      // row of three leads. The limit is a little above 0.3, because a difference such as 2 - 1.7
      // comes out slightly larger in floating point.
      EXPECT_NEAR(played.Answer().Number("val" + std::to_string(i + 1)), c.levels[i], 0.301) << "lead " << i + 1;
    }
    for (const std::string& phrase : c.phrases) EXPECT_GT(played.CountPhrases(phrase), 0) << phrase;
    for (const std::string& phrase : played.Answer().Phrases()) {
      // Together with the loop before it this works both ways: each expected phrase is there, and
      // no phrase is about another lead or direction.
      EXPECT_TRUE(std::ranges::any_of(c.phrases, [&](const auto& part) { return phrase.find(part) != phrase.npos; }))
          << phrase;
    }
  }
}

TEST(MadeClasses, OfPacedBeatsTellAPauseFromLooseElectrodes) {
  SyntheticEcg loose = Rhythm(60).Then("75P").Ecg();
  // With all leads off there is no telling whether the heart stood still, so the 4 seconds are not
  // a pause.
  loose.leads_off = {{{40, 44}, kAllLeads}};
  EXPECT_EQ(PlayedEcg(loose).Answer().Number("pause_count"), 0);

  SyntheticEcg pause = Rhythm(60).Then("25P").Pause(4.0).Then("25P").Ecg();
  // The lead is off from before the pause until after it. The two others still show a signal
  // without beats, and that is enough to count it.
  pause.leads_off = {{{23, 33}, {1}}};
  EXPECT_EQ(PlayedEcg(pause, {{1, 2, 3}}).Answer().Number("pause_count"), 1);
}

/// 30 ventricular beats without a stimulus. The first one comes so many seconds after a paced beat.
SyntheticEcg RunAmongPacedBeats(int paced_focus, double rate, double coupling, int focus) {
  Rhythm rhythm(60);
  // Pause sets the interval before the next beat, so a short coupling makes that beat early. The
  // run is made of P beats like those around it, which gives each of them a stimulus to take away
  // below.
  rhythm.Focus(paced_focus).Then("25P").Rate(rate).Pause(coupling).Focus(focus).Then("30P");
  SyntheticEcg ecg = rhythm.Rate(60).Focus(paced_focus).Then("12P").Ecg();
  // Removes the stimuli 25 to 54, those of the run. This relies on one stimulus for each P beat,
  // in order, and on 25 beats before the run and 30 in it; a change to either number has to be
  // repeated here.
  ecg.spikes.erase(ecg.spikes.begin() + 25, ecg.spikes.begin() + 55);
  return ecg;
}

TEST(MadeClasses, OfAVentricularTachycardiaAmongPacedBeats) {
  for (const int focus : {6, 7}) {
    // At 180 a minute the beats of the run are 0.33 s apart, so the first one, after 0.45 s, comes
    // a little later than the rest follow each other.
    const PlayedEcg played(RunAmongPacedBeats(0, 180, 0.45, focus), {{1, 2, 3}});
    EXPECT_EQ(played.Errors(), "");
    EXPECT_GE(played.Answer().Number("vent_count"), 20) << focus << ' ' << played.Letters();
  }
}

TEST(MadeClasses, TellAVeryFastRunAmongPacedBeats) {
  // 0.3 s is also the interval at 200 a minute, so the run sets in at its full rate. Here the
  // paced beats have a focus of their own instead of 0.
  const PlayedEcg played(RunAmongPacedBeats(7, 200, 0.3, 10));
  EXPECT_EQ(played.Errors(), "");
  EXPECT_GT(played.CountPhrases("пароксизмальная желудочковая тахикардия"), 0) << played.Letters();
}

TEST(MadeClasses, OfPacedBeatsNeedNoKnownForm) {
  // Pacing sets in, and a single lead shows its stimuli.
  const PlayedEcg played(Rhythm(75).Then("30N 25P").Ecg(), {{1, 2, 3}});
  EXPECT_EQ(played.Errors(), "");
  // One uncertain beat is allowed where the pacing sets in. After it the stimuli must be enough to
  // name the beats, although their form is new.
  EXPECT_LE(played.Beats("?").size(), 1U) << played.Letters();
}

TEST(MadeClasses, OfAtrialPacedBeatsStandLargeStimuli) {
  SyntheticEcg ecg = Rhythm(70).Then("60A").Ecg();
  // Larger than the 300 used for most paced rhythms above. So large a stimulus must not be taken
  // for a beat or change the letter of the beat it belongs to.
  ecg.spike_amplitude = 500;
  const PlayedEcg played(ecg, {kTwoLeads});
  EXPECT_EQ(played.Errors(), "");
  EXPECT_EQ(played.Letters().find_first_not_of('A'), std::string::npos) << played.Letters();
}

}  // namespace
}  // namespace ecg
