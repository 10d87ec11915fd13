/*
 * Checks what becomes of a beat that comes late in a paced rhythm, and of complexes that may be no
 * more than the trace of a stimulus. JudgePacedTiming writes the class, the kind of pause and the
 * subtype into the beat tables and returns the next stage. CheckForStimulus can withdraw a complex
 * and keep its position in LastStimulusPosition, which the timing rules read for a later beat.
 * Positions are samples of 4 ms in the window.
 */
#include "monitoring/driver/acceptance/stimulus_check.h"
#include "monitoring/driver/steady_window.h"
#include "monitoring/pacing/pacing_state.h"
#include "record_analysis/record_setup.h"
#include "recording/beat_tables.h"

namespace ecg::driver {
namespace {

void StartPaced() {
  StartSteadyWindow();
  PacemakerFlag = 1;
  // The limits below follow from this interval: 380 samples, 1.9 times 200, are still accepted and
  // 381 are not.
  PacedRR = 200;
  LeadLimit4 = 1;
  WindowNumber = 10;
}

/// The beat before starts at 1200.
void Delay(int interval) { SpaceComplexes({200, interval, 200, 200}); }

void LoseLeads(int count) {
  // Starts at lead 1, since leads are numbered from 1.
  for (int lead = 1; lead <= count; ++lead) CurrentComplex().LeadCodes[lead] = kDroppedLead;
}

TEST(PacedTiming, ClassOfALateBeat) {
  const auto judge = [] {
    // The stage has to agree with the class: a beat that stays normal goes on to the lead
    // revision, and any other class leads to the search for a hidden complex.
    const Stage next = JudgePacedTiming();
    EXPECT_EQ(next,
              BeatClasses[CurrentBeat] == kNormalBeat ? Stage::kReviseLeadsByBaseline : Stage::kRestoreHiddenComplex);
    return int{BeatClasses[CurrentBeat]};
  };
  // With a delay of 300 the beat starts at 1500. A stimulus at 1450 is 50 samples or 200 ms ahead
  // and may have led to it; one at 1449 is too far away and counts as missed. A delay of 1251
  // samples, just over 5 s, is a pause in block 10, but a late beat near either end of the
  // recording.
  ExpectCases<int>(
      StartPaced, judge,
      {
          {"late without a stimulus", [] { Delay(380); }, kNormalBeat},
          {"a stimulus didn't capture", [] { Delay(300), LastStimulusPosition = 1449; }, kMissedStimulusBeat},
          {"the stimulus may have led to it", [] { Delay(300), LastStimulusPosition = 1450; }, kNormalBeat},
          {"pause", [] { Delay(381); }, kPauseBeat},
          {"after an artefact", [] { Delay(381), BeatClasses[PreviousBeat] = kArtefactBeat; }, kNormalBeat},
          {"one of three leads lacks the beat", [] { Delay(381), LoseLeads(1); }, kPauseBeat},
          {"two of three leads are lost", [] { Delay(381), LoseLeads(2); }, kLateBeat},
          {"one of two", [] { Delay(381), LoseLeads(1), LeadCount = 2; }, kPauseBeat},
          {"the electrodes were off", [] { Delay(381), CurrentComplex().DroppedLeadCount = 3; }, kArtefactBeat},
          {"very long pause while monitoring", [] { Delay(1251); }, kPauseBeat},
          {"in the first blocks", [] { Delay(1251), WindowNumber = 9; }, kLateBeat},
          {"in the last blocks", [] { Delay(1251), HolHeader.BlockCount = 19; }, kLateBeat},
      });
}

TEST(PacedTiming, PauseKeepsItsCauseAndLength) {
  StartPaced();
  Delay(750);
  // The far spike lies within the pause of 750 samples, or 3 s, and supplies its cause.
  CurrentComplex().PCandidateDistance[kFarSpike] = 300;
  JudgePacedTiming();
  EXPECT_EQ(PauseKind[CurrentBeat], kMissedStimulusPause);
  EXPECT_EQ(BeatSubtype[CurrentBeat], kOverTwoSecondsSubtype);
}

TEST(PacedTiming, WithdrawnStimulusIsRememberedUnlessItLeadsToTheNextBeat) {
  // A complex without a form behind which no lead moves.
  const auto start = [] { StartPaced(), MakeFormless(kCurrentComplex); };
  // Withdrawal is expected in each case; only the memory differs. The complex lies at 1400, so a
  // next onset at 1451 leaves it remembered, while 1450 is near enough for the stimulus to have
  // led to that beat.
  const auto remembered = [] {
    EXPECT_EQ(CheckForStimulus(), Stage::kWithdrawCurrentBeat);
    return int{LastStimulusPosition};
  };
  ExpectCases<int>(start, remembered,
                   {
                       {"well before it", [] { LatestComplex().Onset = 1451; }, 1400},
                       {"200 ms before it", [] { LatestComplex().Onset = 1450; }, 0},
                       {"but the atrium isn't paced",
                        [] { LatestComplex().Onset = 1450, PacingChamber = kVentricularPacing; }, 1400},
                   });
}

TEST(PacedTiming, TraceOfAListedStimulusIsNoBeat) {
  // Meets the conditions together: an open list, a spike 4 samples from the onset and low leads.
  // Each later case breaks one of them, and that suffices for a false result.
  const auto start = [] {
    StartPaced();
    PacingFileOpen = 1;
    SpaceComplexes({200, 150, 50, 200});
    CurrentComplex().PCandidateDistance[kVentricularSpike] = 4;
    CurrentComplex().PCandidateComponents[1][kVentricularSpike][1] = -200;
    ShapeAllLeads(CurrentComplex(), 20, 10);
  };
  ExpectCases<bool>(start, IsTraceOfListedStimulus,
                    {
                        {"small everywhere", [] {}, true},
                        {"a complex in one lead", [] { ShapeLead(CurrentComplex(), 3, 41, 10); }, false},
                        {"the stimulus lies off the onset",
                         [] { CurrentComplex().PCandidateDistance[kVentricularSpike] = -5; }, false},
                        {"no list", [] { PacingFileOpen = 0; }, false},
                    });
}

}  // namespace
}  // namespace ecg::driver
