/*
 * Checks how a long interval before the current beat is explained. JudgeNoiseAndPause decides from
 * noise, lead codes and the neighbouring beats whether the interval may be examined, and may
 * change the classes of the current and the previous beat. RestoreHiddenComplex then takes a pause
 * and looks in ComplexHistory for a dropped complex that would fill it. The cases set intervals
 * and classes after StartSteadyRhythm, as they replace what it has prepared, and read the result
 * from the beat tables and the flags.
 */
#include "monitoring/driver/analysed_beat.h"
#include "monitoring/p_waves/p_reference.h"

namespace ecg::driver::analysed_beat {
namespace {

TEST(NoiseAndPause, OnlyAnIntervalWithATrustedSignalIsExamined) {
  // Most rows stand in pairs, one step on either side of a limit: noise 133 and 134, intervals of
  // 220 and 221 with dead leads, 340 and 341 after an artefact, 500 and 501 with a missed
  // stimulus. Noise turns a normal beat into an artefact but leaves an extrasystole its class.
  const struct {
    const char* what;
    int rr, noise_per_lead, dead_leads, previous_class, beat_class, class_after;
    bool examined;
  } cases[]{{"ordinary", 200, 133, 0, kNormalBeat, kNormalBeat, kNormalBeat, true},
            {"noisy", 200, 134, 0, kNormalBeat, kNormalBeat, kArtefactBeat, false},
            {"noisy extrasystole", 200, 134, 0, kNormalBeat, kVentricularBeat, kVentricularBeat, false},
            {"noisy, but long", 751, 199, 0, kNormalBeat, kArtefactBeat, kArtefactBeat, true},
            {"all leads dead", 220, 0, 12, kNormalBeat, kNormalBeat, kNormalBeat, false},
            {"all leads dead, late", 221, 0, 12, kNormalBeat, kNormalBeat, kArtefactBeat, false},
            {"after an artefact", 340, 0, 0, kArtefactBeat, kNormalBeat, kNormalBeat, false},
            {"long after an artefact", 341, 0, 0, kArtefactBeat, kNormalBeat, kNormalBeat, true},
            {"missed stimulus", 500, 0, 0, kNormalBeat, kMissedStimulusBeat, kMissedStimulusBeat, false},
            {"late missed stimulus", 501, 0, 0, kNormalBeat, kMissedStimulusBeat, kPauseBeat, false}};
  for (const auto& c : cases) {
    StartSteadyRhythm(3);  // too few beats for ClassifyPause
    // The third interval ends at the current beat and the second at the beat before it.
    SetIntervals({200, 200, c.rr, 200, 200});
    SetClasses({c.previous_class, c.beat_class});
    CurrentComplex().ComplexPrecedingNoise.Fill(c.noise_per_lead);
    CurrentComplex().DroppedLeadCount = c.dead_leads;
    JudgeNoiseAndPause();
    EXPECT_EQ(BeatClasses[CurrentBeat], c.class_after) << c.what;
    EXPECT_EQ(PauseExamined, c.examined) << c.what;
  }
}

TEST(NoiseAndPause, OneQuietLeadProvesABeatButNoPause) {
  // An interval twice as long as the one before, 400 after 200, may hide a missed beat, so six
  // quiet leads are needed to examine it and five are too few. At 400 after 400 nothing has become
  // longer, and one quiet lead is enough, but no longer at 500 after 500.
  const struct {
    const char* what;
    int previous_rr, rr, quiet_leads, code_of_others;
    bool examined;
  } cases[]{{"electrodes hum", 200, 200, 1, kNoisyLead, true},
            {"electrodes move a little", 200, 200, 1, kGoodLead, true},
            {"a beat may have been missed", 200, 400, 5, kNoisyLead, false},
            {"half of the leads show a pause", 200, 400, 6, kNoisyLead, true},
            {"the rate has halved", 400, 400, 1, kNoisyLead, true},
            {"beats may have been missed twice", 500, 500, 1, kNoisyLead, false}};
  for (const auto& c : cases) {
    StartSteadyRhythm(3);
    SetIntervals({200, c.previous_rr, c.rr, 200, 200});
    // Leads up to quiet_leads keep what the steady rhythm gave them; the others get the code and
    // the noise of the row.
    for (int lead = c.quiet_leads + 1; lead <= LeadCount; ++lead) {
      CurrentComplex().LeadCodes[lead] = c.code_of_others;
      CurrentComplex().ComplexPrecedingNoise[lead] = 600;
    }
    JudgeNoiseAndPause();
    EXPECT_EQ(PauseExamined, c.examined) << c.what;
  }
}

TEST(NoiseAndPause, ExtrasystoleAndPauseExplainEachOther) {
  // At 180 of 200 the previous beat is hardly early, so it becomes normal and the pause of 400
  // stands. At 120 it remains an extrasystole, and what follows depends on the length: 340 passes
  // as its normal rest, 400 makes a late beat and 500 is still a pause.
  const struct {
    int previous_rr, rr, previous_after, class_after;
  } cases[]{{180, 400, kNormalBeat, kPauseBeat},
            {120, 340, kSupraventricularBeat, kNormalBeat},
            {120, 400, kSupraventricularBeat, kLateBeat},
            {120, 500, kSupraventricularVariantBeat, kPauseBeat}};
  for (const auto& c : cases) {
    StartSteadyRhythm(3);
    SetIntervals({200, c.previous_rr, c.rr, 200, 200});
    SetClasses({kSupraventricularBeat, kPauseBeat});
    JudgeNoiseAndPause();
    EXPECT_EQ(BeatClasses[PreviousBeat], c.previous_after) << c.rr;
    EXPECT_EQ(BeatClasses[CurrentBeat], c.class_after) << c.rr;
  }
}

/// A pause of two intervals with a dropped complex in it.
RegisteredComplex& DropComplexIntoPause(int samples_before_beat) {
  StartSteadyRhythm(100);
  // The complex splits the 400 of the third interval: 260 samples before the beat means 140 after
  // the previous one.
  SetIntervals({200, 190, 400, 200, 200});
  SetClasses({kPauseBeat});
  RegisteredComplex& dropped = ComplexHistory[1];
  dropped.HistoryOnset = kOnset - samples_before_beat;
  dropped.HistoryEnd = dropped.HistoryOnset + 25;
  dropped.HistoryMatch = 1;
  dropped.HistoryScore = 2000;
  dropped.HistoryLeadCodes.Fill(kGoodLead);
  return dropped;
}

TEST(HiddenComplex, EarlyOneBecomesAnExtrasystoleBeforeTheBeat) {
  DropComplexIntoPause(260);
  RestoreHiddenComplex();

  EXPECT_EQ(ComplexInserted, 1);
  EXPECT_EQ(BeatClasses[CurrentBeat], kUncertainVentricularBeat);
  EXPECT_EQ(BeatOnset[CurrentBeat], kOnset - 260);
  EXPECT_EQ(BeatRR[CurrentBeat], 140);
  // The restored complex takes over the index of the current beat, and the beat itself moves up by
  // one, to BeatCount.
  EXPECT_EQ(BeatOnset[BeatCount], kOnset);
  EXPECT_EQ(BeatRR[BeatCount], 260);
  EXPECT_EQ(SecondPreviousComplex().RR, 190);
  EXPECT_EQ(PreviousComplex().Onset, kOnset - 260);
  EXPECT_EQ(CurrentComplex().RR, 260);
  // The complexes already stand in their new order, with the beat behind the restored one.
  // AdvanceWindow must therefore leave the current complex in place, and its onset is still
  // kOnset.
  EXPECT_EQ(AdvanceWindow(), Stage::kTrimSingleLeadOnset);
  EXPECT_EQ(CurrentComplex().Onset, kOnset);
}

TEST(HiddenComplex, IsRestoredOnlyWhenEverythingSpeaksForIt) {
  // Every row starts with the dropped complex in the middle of the pause, 200 samples from both
  // beats. Moving it by 70 leaves 130 to the next beat, and moving it back by 100 leaves 100 from
  // the previous one; neither is accepted.
  const struct {
    const char* what;
    void (*change)(RegisteredComplex&);
    int beat_class;
  } cases[]{
      {"restored", [](RegisteredComplex&) {}, kArtefactBeat},
      {"after an extrasystole", [](RegisteredComplex&) { BeatClasses[PreviousBeat] = kVentricularBeat; }, kPauseBeat},
      {"in fibrillation", [](RegisteredComplex&) { AtrialTrainBeatCount = 7; }, kPauseBeat},
      {"too late", [](RegisteredComplex& d) { d.HistoryOnset += 70; }, kPauseBeat},
      {"in the T wave", [](RegisteredComplex& d) { d.HistoryOnset -= 100; }, kPauseBeat},
      {"alike in the chest leads", [](RegisteredComplex& d) { d.HistoryCount = 3; }, kPauseBeat},
      {"missing in good leads", [](RegisteredComplex& d) { d.HistoryLeadCodes.Fill(kMissingLead); }, kPauseBeat},
      {"as small as P", [](RegisteredComplex& d) { d.HistoryScore = 1920; }, kPauseBeat},
      {"small, with a dead lead",
       [](RegisteredComplex& d) {
         // With a dead lead this low score does not bring the complex back, yet the pause is
         // withdrawn and the beat counts as late.
         d.HistoryScore = 81;
         d.HistoryLeadCodes[1] = kDroppedLead;
       },
       kLateBeat}};
  for (const auto& c : cases) {
    c.change(DropComplexIntoPause(200));
    RestoreHiddenComplex();
    EXPECT_EQ(BeatClasses[CurrentBeat], c.beat_class) << c.what;
    // The artefact class stands in the first row alone, so it also tells where an insertion is
    // expected.
    EXPECT_EQ(ComplexInserted, c.beat_class == kArtefactBeat) << c.what;
  }
}

}  // namespace
}  // namespace ecg::driver::analysed_beat
