/*
 * Builds whole recordings out of stretches of rhythm and checks which alarm rules fire at their
 * end. AddRhythm extends the beat, event and trend tables together and moves the current position
 * along, so stretches must be added in the order of time. A case then adjusts single globals, and
 * FiredRules evaluates the rules and collects the numbers of those that fired. The helpers for
 * episode minutes and sudden rate changes are checked on their own first.
 */
#include "record_passes/alarms/rate_alarms.h"

#include <gtest/gtest.h>

#include <functional>
#include <set>

#include "monitoring/step_trends.h"
#include "record_passes/alarms/ectopy_alarms.h"
#include "record_passes/alarms/recent_rates.h"
#include "record_passes/alarms/rhythm_minutes.h"
#include "record_passes/alarms/sudden_rate_change.h"
#include "record_passes/alarms/ventricular_alarms.h"
#include "record_passes/pass_position.h"
#include "record_passes/trends/rhythm_events.h"
#include "recording/lead_limits.h"
#include "support/hand_filled_beats.h"

namespace ecg {
namespace {

// Samples per second. An rr of 125 samples is thus half a second, or 120 beats a minute.
constexpr int kSecond = 250;
using Rules = std::set<int>;

void StartAtNoon() {
  StartEmptyBeatTables();
  HolHeader.StartHour = 12;
}

/// Appends a stretch of a rhythm and walks to its end. Returns its first beat.
int AddRhythm(int rhythm, int seconds, int rr) {
  const int first =
      AddSeconds(seconds, {.rr = rr, .beat_class = kWideRhythms.Has(rhythm) ? kVentricularBeat : kNormalBeat});
  // The same rhythm added twice in a row extends the running episode; only a change opens a new
  // event and moves the old rhythm to PreviousRhythm, which the rules for ventricular episodes
  // depend on.
  if (rhythm != CurrentRhythm) {
    PreviousRhythm = CurrentRhythm;
    CurrentRhythm = RhythmEventList.codes[++RhythmEventList.count] = rhythm;
    CurrentRhythmBeat = RhythmEventList.beats[RhythmEventList.count] = first;
  }
  BeatCursor = BeatCount;
  // PassStep carries on from the previous stretch, so earlier trend entries keep their rate and
  // just the steps up to the new last beat are filled.
  for (; PassStep * StepLength() < BeatOnset[BeatCount]; ++PassStep)
    TrendTable[PassStep + 1].HeartRate = PortionLength2 / rr;
  return first;
}

Rules FiredRules() {
  // Evaluates the rules as well as adding rates to their lines, so the globals of a case must be
  // complete before this call.
  AddMeanHrToAlarmLines(PassEndBlock);
  Rules fired;
  for (int rule = 1; rule <= kEventRules; ++rule) {
    if (RuleState[rule] == kRuleFired) fired.insert(rule);
  }
  return fired;
}

TEST(RhythmMinutes, CutsEpisodesToTheWindowAndLeavesOutArtefacts) {
  StartAtNoon();
  EXPECT_EQ(EpisodeMinutesInWindow(2, kWideRhythms).minutes, 0);
  AddRhythm(kSinusTachycardia, 60, 125);
  const int first = AddRhythm(kVentricularRhythm, 300, 125);
  EXPECT_EQ(EpisodeMinutesInWindow(2, kNarrowTachycardias).minutes, 0);
  EXPECT_EQ(EpisodeMinutesInWindow(10, kNarrowTachycardias).minutes, 1);
  EXPECT_EQ(EpisodeMinutesInWindow(10, kWideRhythms).first_beat, first);
  EXPECT_EQ(EpisodeMinutesInWindow(2, kWideRhythms).minutes, 2);
  // Two minutes at 120 beats a minute are 240 beats, so the episode is cut at the start of the
  // window although it began three minutes earlier.
  EXPECT_EQ(EpisodeMinutesInWindow(2, kWideRhythms).first_beat, BeatCount - 240);
  // Sixty beats of half a second take 30 seconds off the two minutes.
  for (int beat = BeatCount - 60; beat < BeatCount; ++beat) BeatClasses[beat] = kArtefactBeat;
  EXPECT_EQ(EpisodeMinutesInWindow(2, kWideRhythms).minutes, 1.5);
}

// One step back at the old rate is forgiven, two are not. The limits are close: a rise to 151
// counts from 100 but not from 101, and a fall from 100 counts down to 59 but not to 60.
TEST(SuddenRateChange, TakesAJumpThatLasts) {
  const struct {
    RateChange direction;
    int before, after;
    bool found;
    int relapse_steps = 0;
  } cases[]{
      {RateChange::kRise, 100, 151, true},    {RateChange::kRise, 101, 151, false},
      {RateChange::kRise, 70, 180, true, 1},  {RateChange::kRise, 70, 180, false, 2},
      {RateChange::kFall, 100, 59, true},     {RateChange::kFall, 100, 60, false},
      {RateChange::kFall, 120, 40, false, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    StartAtNoon();
    AddRhythm(kSinusRhythm, 300, 250);
    for (int step = 1; step <= 60; ++step) TrendTable[step].HeartRate = step <= 34 ? c.before : c.after;
    for (int i = 0; i < c.relapse_steps; ++i) TrendTable[50 + i].HeartRate = c.before;
    const SuddenChange change = c.direction == RateChange::kRise ? SuddenChange{2, c.direction, 150, c.after, {}}
                                                                 : SuddenChange{2, c.direction, c.after, 65, {}};
    // The old rate lasts through step 34 and a step is 5 seconds long, so the change is expected
    // 170 seconds into the record.
    EXPECT_EQ(HrTrendHolds(change), c.found ? std::optional(34 * 5 * kSecond) : std::nullopt);
  }
}

TEST(RateAlarms, ASuddenTachycardiaIsTimedFromTheStartOfItsRhythm) {
  StartAtNoon();
  AddRhythm(kSinusRhythm, 300, 200);
  const int first = AddRhythm(kSupraventricularTachycardia, 130, 60);
  MeanRate2Min = 250;
  EXPECT_EQ(FiredRules(), Rules{1});
  // The event lies two minutes into the tachycardia, not at the end of the 130 seconds that were
  // added.
  EXPECT_EQ(RuleEventSample[1], BeatOnset[first] + 120 * kSecond);
  EXPECT_EQ(RuleDetail[1], " Ср. ЧСС 250 уд/мин");
  EXPECT_EQ(RuleValue[1], 250);
}

TEST(RateAlarms, HoldsTheMeanRatesAgainstTheRules) {
  const struct {
    const char* name;
    int rhythm, minutes, rr;
    Rules fired;
    // The empty default lets the loop call `change` for every case; an unset std::function would
    // throw.
    std::function<void()> change = [] {};
  } cases[]{
      {"normal", kSinusRhythm, 31, 200, {}},
      {"ten fast minutes", kSupraventricularTachycardia, 10, 75, {2}},
      {"half an hour of them", kSupraventricularTachycardia, 30, 90, {3}},
      {"permanent fibrillation", kFibrillationRhythm, 40, 84, {4}},
      {"transient fibrillation", kFibrillationRhythm, 40, 100, {5}, [] { AfOnsetFlag = 1; }},
      {"reported lately", kFibrillationRhythm, 40, 84, {}, [] { RuleLastBlock[4] = PassEndBlock - 26; }},
      {"but worse since",
       kFibrillationRhythm,
       40,
       84,
       {4},
       [] { RuleLastBlock[4] = PassEndBlock - 26, RuleValue[4] = 160; }},
      {"suddenly slow", kSinusRhythm, 10, 625, {6}},
      {"slow and wide", kSinusRhythm, 10, 625, {18}, [] { ConductionState = kRightBundleBranchBlock; }},
      {"a slow hour", kSinusRhythm, 70, 625, {7}},
      {"at night", kSinusRhythm, 70, 625, {}, [] { HolHeader.StartHour = 2; }},
      {"slow fibrillation", kFibrillationRhythm, 70, 625, {7, 8, 9}, [] { AfOnsetFlag = 1; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    StartAtNoon();
    AddRhythm(kSinusRhythm, 300, 200);
    AddRhythm(c.rhythm, 60 * c.minutes + 10, c.rr);
    // A window longer than the stretch gets no mean rate: ten minutes of a rhythm fill the 2 and
    // 10 minute means and leave the others at 0.
    const auto rate = [&c](int minutes) { return minutes <= c.minutes ? PortionLength2 / c.rr : 0; };
    MeanRate2Min = rate(2);
    MeanRate10Min = rate(10);
    MeanRate15Min = rate(15);
    MeanRate30Min = rate(30);
    MeanRate60Min = rate(60);
    // Comes last so that it wins over the setup, for instance over the start at noon. Rule 4,
    // reported 26 blocks ago, fires again once its stored rate is 160, as rr 84 means about 178
    // now.
    c.change();
    EXPECT_EQ(FiredRules(), c.fired);
  }
}

void ChangeForms(int first, int changes) {
  for (int i = 1; i <= changes; ++i) {
    // Every third beat gets another form, so ten changes reach 30 beats into the episode. A run of
    // 50 seconds at rr 125 has 100 beats, enough to hold them.
    PauseKind[first + 3 * i] = 5;
    BeatRecentScore[first + 3 * i] = -ActivityLimit - 1;
  }
}

void AlternateT(int first, int beats) {
  // Marks the beats just before `first`, going backwards. `first` must be greater than `beats`, or
  // the index falls below beat 1.
  for (int i = 1; i <= beats; ++i) BeatRepolarizationChange[first - i] = 19;
}

// The faster the episode, the sooner it counts: 16 seconds are enough at rr 60, while rr 110 is
// given ten minutes. Nine changes of form or eight marked T waves stay silent, one more fires. An
// episode that ended 10 seconds ago is still reported, one that ended 35 seconds ago no longer.
TEST(VentricularAlarms, HoldsTheEpisodeAgainstTheRules) {
  const struct {
    const char* name;
    int seconds, rr;
    Rules fired;
    std::function<void(int first)> change = [](int) {};
  } cases[]{
      {"too short", 12, 60, {}},
      {"very fast", 16, 60, {36}},
      {"half a minute", 32, 70, {10}},
      {"a minute", 62, 80, {11}},
      {"five minutes", 302, 90, {12}},
      {"ten minutes", 602, 110, {13}},
      {"slow", 620, 625, {18}},
      {"one form", 50, 125, {}, [](int first) { ChangeForms(first, 9); }},
      {"polymorphic", 50, 125, {14}, [](int first) { ChangeForms(first, 10); }},
      {"steady T", 50, 100, {}, [](int first) { AlternateT(first, 8); }},
      {"alternating T", 50, 100, {15}, [](int first) { AlternateT(first, 9); }},
      {"ischaemia", 22, 125, {16}, [](int) { StEpisodeOpenFlag = 1; }},
      {"in fibrillation", 50, 125, {17}, [](int) { PreviousRhythm = kFibrillationRhythm; }},
      {"with a pacemaker", 50, 125, {17}, [](int) { PacemakerFlag = 1; }},
      {"just ended", 50, 125, {17}, [](int) { PacemakerFlag = 1, AddRhythm(kSinusRhythm, 10, 200); }},
      {"over for a while", 50, 60, {}, [](int) { StEpisodeOpenFlag = 1, AddRhythm(kSinusRhythm, 35, 200); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    StartAtNoon();
    AddRhythm(kSinusRhythm, 300, 200);
    // The episode is added before `change` runs, so a case can alter its beats or append a further
    // rhythm behind it.
    c.change(AddRhythm(kVentricularRhythm, c.seconds, c.rr));
    EXPECT_EQ(FiredRules(), c.fired);
  }
}

TEST(VentricularAlarms, AlternatingTMayBeginWithTheFirstBeat) {
  StartAtNoon();
  AddRhythm(kSinusRhythm, 9, 250);
  const int run = AddRhythm(kVentricularRhythm, 50, 100);
  // Nine beats before the run are just what AlternateT marks, beats 1 to 9; another start would
  // send it to the wrong beats, so the test stops here.
  ASSERT_EQ(run, 10);
  AlternateT(run, 9);
  EXPECT_EQ(FiredRules(), Rules{15});
}

TEST(VentricularAlarms, ShortRunsAfterIschaemiaAddUpTo25Seconds) {
  StartAtNoon();
  AddRhythm(kSinusRhythm, 305, 125);
  AddRhythm(kVentricularRhythm, 14, 125);
  AddRhythm(kSinusRhythm, 2, 125);
  const int second_run = AddRhythm(kVentricularRhythm, 14, 125);
  StEpisodeOpenFlag = 1;
  EXPECT_EQ(FiredRules(), Rules{16});
  // The first run contributes 14 seconds and the second the remaining 11, which makes 25. The
  // sinus beats of the 2 seconds between them don't count.
  EXPECT_EQ(RuleEventSample[16], BeatOnset[second_run] + 11 * kSecond);
  EXPECT_EQ(RuleDetail[16], " Ср. ЧСС 120 уд/мин");
  EXPECT_EQ(RuleLastBlock[16], PassEndBlock);
}

TEST(VentricularAlarms, AnEpisodeFullOfArtefactsKeepsTheEarlierRate) {
  StartAtNoon();
  AddRhythm(kSinusRhythm, 60, 200);
  // Turns every third beat of the run into an artefact, beginning with its first.
  for (int beat = AddRhythm(kVentricularRhythm, 40, 60); beat < BeatCount; beat += 3) BeatClasses[beat] = kArtefactBeat;
  // A value that the run itself, at 250 beats a minute, would not give, so an overwritten rate is
  // noticed.
  VentricularEpisodeRate = 90;
  EXPECT_EQ(FiredRules(), Rules{});
  EXPECT_EQ(VentricularEpisodeRate, 90);
}

}  // namespace
}  // namespace ecg
