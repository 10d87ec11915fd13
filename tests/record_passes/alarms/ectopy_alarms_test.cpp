/*
 * Checks the alarms for frequent extrasystoles and for pauses against the limits where they begin
 * to fire. AddEctopy lays out the beats in the global tables and writes a matching file of
 * complexes, which the ectopy rules need to compare shapes. The cases then vary the counts, the ST
 * and T changes or the clock, run the rules once and read the flags and the Russian detail lines.
 */
#include "record_passes/alarms/ectopy_alarms.h"

#include "monitoring/current_beat.h"
#include "monitoring/forms/described_beats.h"
#include "record_passes/conclusion_fixture.h"
#include "record_passes/pass_position.h"
#include "record_passes/st_episodes/st_episodes.h"

namespace ecg::conclusion_test {
namespace {

class EctopyAlarms : public ConclusionFixture {
 protected:
  /// Three blocks that end with extrasystoles, of which the last few alternate between two forms.
  void AddEctopy(int count, int changes, bool shapes_differ = true) const {
    AddBeats(90, kEverySecond);
    BlockVCounts[3] = count;
    std::string records;
    for (int beat = 1; beat <= 90; ++beat) {
      // Counting back from beat 90, the form flips `changes` times and then stays: with 3, beats
      // 89 and 87 have the other form, and so do the ones before 87.
      const bool other_form = std::min(90 - beat, changes) % 2 == 1;
      if (beat > 90 - count) BeatClasses[beat] = kVentricularBeat;
      PauseKind[beat] = other_form ? 2 : 1;
      ComplexRecord record{};
      record.LeadCodes.Fill(kGoodLead);
      described_beats::Describe(
          record.Descriptor, other_form && shapes_differ ? described_beats::kOtherEctopic : described_beats::kEctopic);
      // One raw record per beat, in beat order.
      records.append(reinterpret_cast<const char*>(&record), sizeof record);
    }
    directory_.Write("Param.tmp", records);
  }
};

// Three changes are enough among 29 extrasystoles but not among 31, and two are too few even among
// 10. The preset 7 survives with 9 extrasystoles, which shows that the flag is then left untouched
// rather than cleared.
TEST_F(EctopyAlarms, PolymorphismNeedsEnoughDifferentPairs) {
  const struct {
    int count, changes;
    bool shapes_differ, has_file;
    int flag;
  } cases[] = {
      {29, 3, true, true, 1},  {31, 3, true, true, 0},  {10, 2, true, true, 0},
      {10, 9, false, true, 0}, {10, 9, true, false, 0}, {9, 0, true, true, 7},
  };
  for (const auto& c : cases) {
    StartAnew();
    AddEctopy(c.count, c.changes, c.shapes_differ);
    if (!c.has_file) directory_.Remove("Param.tmp");
    PolymorphicEctopyFlag = 7;
    TestEctopyRules();
    EXPECT_EQ(PolymorphicEctopyFlag, c.flag) << &c - cases;
    EXPECT_EQ(ParamRecord.LeadCodes[1], 0) << "that of the monitoring";
  }
}

TEST_F(EctopyAlarms, EctopyAlarmsWithIschaemiaOrAlternans) {
  const struct {
    int count, form_changes, st_steps, t_changes, limit;
    Lines details;  // of rules 21 and 22
  } cases[] = {
      {19, 0, 7, 9, 10, {"", ""}},
      {20, 0, 7, 9, 30, {"", "20 в мин. На фоне ишемического смещения ST."}},
      {10, 5, 7, 0, 10, {"", "10 в мин. (полиморфная) На фоне ишемического смещения ST."}},
      {20, 0, 6, 9, 10, {"20 в мин. На фоне макроальтернации з.Т", ""}},
      {20, 0, 6, 8, 10, {"", ""}},
      {20, 0, 6, 9, 30, {"", ""}},
  };
  for (const auto& c : cases) {
    StartAnew();
    AddEctopy(c.count, c.form_changes);
    RuleLimit[21] = RuleLimit[22] = c.limit;
    PassStep = 19;
    StEpisodeStart[kDepression][2] = PassStep - c.st_steps;
    // Marks t_changes + 1 beats, since nine changes need ten beats; with 20 extrasystoles these
    // are beats 55 to 64, ahead of the first one at 71.
    for (int beat = 90 - c.count - 15; beat < 90 - c.count - 14 + c.t_changes; ++beat)
      BeatRepolarizationChange[beat] = 19;
    TestEctopyRules();
    EXPECT_EQ((Lines{RuleDetail[21], RuleDetail[22]}), c.details) << &c - cases;
  }
}

// Blocks last half a minute, so 120 blocks after 22:00 is 23:00 and 960 after 23:00 is 7:00.
// Between these hours 9.9 seconds is still no alarm; outside them 6 seconds raises rule 25.
TEST_F(EctopyAlarms, PausesMayBeLongerAtNight) {
  const struct {
    int start_hour, block;
    float seconds;
    int rule;
  } cases[] = {
      {12, 1, 2.9F, 0},     {12, 1, 3.0F, 26},  {22, 119, 6.0F, 25}, {22, 120, 9.9F, 0},
      {23, 120, 10.0F, 25}, {23, 959, 6.0F, 0}, {23, 960, 6.0F, 25},
  };
  for (const auto& c : cases) {
    StartAnew();
    HolHeader.StartHour = c.start_hour;
    PassEndBlock = c.block;
    TestPauseRules({c.seconds, 5});
    // Packs both states into one number, so that both rules firing at once would give 51 and fail.
    EXPECT_EQ(25 * RuleState[25] + 26 * RuleState[26], c.rule) << &c - cases;
  }
}

}  // namespace
}  // namespace ecg::conclusion_test
