/*
 * Checks the last measuring step of the current beat: what reaches the beat tables and the
 * parameter record, how quiet leads and baseline drift change lead codes and noise, and how the
 * onset moves to the good leads. Each case starts again from StartSteadyRhythm, changes single
 * fields and calls the step under test. The complexes hold positions within the window, while the
 * beat tables hold them with WindowOffset added.
 */
#include "monitoring/current_beat.h"
#include "monitoring/driver/analysed_beat.h"
#include "monitoring/driver/analysis/beat_analysis.h"

namespace ecg::driver::analysed_beat {
namespace {

TEST(FinalMeasurement, StoresEveryBeatButAnArtefact) {
  StartSteadyRhythm();
  WindowOffset = 7500;
  TimingGrade = kEarlyGrade;
  CurrentComplex().LeadCodes.Fill(kUsableLead);  // not measured again
  CurrentComplex().WavePoints[2][kOnsetPoint] = kOnset + 1;
  CurrentComplex().SetA[2][kFirstTElement] = -30;
  CurrentComplex().RemeasureLead[3] = 1;

  // The artefact has to come first: the second call fills BeatTEnd for the same beat, and a check
  // for 0 after it would fail.
  SetClasses({kArtefactBeat});
  EXPECT_EQ(MeasureCurrentBeat(), Stage::kRestoreHiddenComplex);
  EXPECT_EQ(BeatTEnd[CurrentBeat], 0);

  SetClasses({kNormalBeat});
  EXPECT_EQ(MeasureCurrentBeat(), Stage::kAnalyzePWavesAndPacing);
  EXPECT_EQ(BeatTEnd[CurrentBeat], CurrentComplex().TEnd + 7500);
  // The lead's onset was set to kOnset + 1, and storing adds the offset of 7500.
  EXPECT_EQ(BeatLeadOnsets[CurrentBeat][2], kOnset + 7501);
  EXPECT_EQ(BeatLeadTComponents[CurrentBeat][2][kFirstTElement], -30);
  EXPECT_EQ(ParamRecord.Descriptor.SetA[2][kFirstTElement], -30);
  EXPECT_EQ(ParamRecord.TimingGrade, kEarlyGrade);
  EXPECT_EQ(CurrentComplex().RemeasureLead[3], 0);
}

TEST(FinalMeasurement, QuietLeadsOfAnEarlyPairCountAsVeryGood) {
  for (const bool in_pair : {true, false}) {
    StartSteadyRhythm();
    QrsComplex& complex = CurrentComplex();
    complex.LeadCodes.Fill(kUsableLead);
    complex.MatchStatus = kFurtherFormMatch;
    complex.ComplexNoiseSumMid[1] = 150;
    LatestComplex().EarlyPairFlag = in_pair;
    MeasureCurrentBeat();
    EXPECT_EQ(complex.LeadCodes[1], kUsableLead) << "it is noisy";
    EXPECT_EQ(complex.LeadCodes[2], in_pair ? kVeryGoodLead : kUsableLead);
  }
}

TEST(FinalMeasurement, DriftAcrossTheBeatIsNoiseUnlessTheBeatsBeforeHadIt) {
  // The expected noise fits three quarters of what goes beyond 20: a fall of 100 is 80 too much
  // and gives 60, a rise of 21 gives 0.75, rounded to 1.
  const struct {
    int rise;
    float earlier_slope;
    int noise;
  } cases[]{{20, 0, 0}, {21, 0, 1}, {-100, 0, 60}, {72, 1.5F, 0}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    PortionSignalWindow[1][CurrentComplex().TEnd] = c.rise;
    PreviousComplex().TpSlope[1] = SecondPreviousComplex().TpSlope[1] = c.earlier_slope;
    AddBaselineDrift(1);
    EXPECT_EQ(CurrentComplex().ComplexNoiseSumMid[1], c.noise) << c.rise;
    // The drift is booked as noise ahead of LatestComplex, so the current complex's own value has
    // to stay 0.
    EXPECT_EQ(LatestComplex().ComplexPrecedingNoise[1], c.noise) << c.rise;
    EXPECT_EQ(CurrentComplex().ComplexPrecedingNoise[1], 0);
  }
}

TEST(FinalMeasurement, OnsetFollowsTheGoodLeadsButNotAwayFromAStimulus) {
  // 0 in the stimulus column means that there is none. A move of 4 turns -3 into 1 and -6 into -2;
  // -4 would become 0 and so lose the stimulus, hence the 1.
  const struct {
    int lead_delay, stimulus, shift, stimulus_after;
  } cases[]{{4, 0, 4, 0}, {0, 0, 0, 0}, {4, 3, 0, 3}, {4, -2, 0, -2}, {4, -3, 4, 1}, {4, -4, 4, 1}, {4, -6, 4, -2}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    QrsComplex& complex = CurrentComplex();
    for (WavePointTable& points : complex.WavePoints) points[kOnsetPoint] = kOnset + c.lead_delay;
    // Lead 5 still starts at kOnset, but as an unsteady lead it must not hold the onset back.
    complex.WavePoints[5][kOnsetPoint] = kOnset;
    complex.LeadCodes[5] = kUnsteadyLead;
    complex.PCandidateDistance[kVentricularSpike] = c.stimulus;

    EXPECT_EQ(MoveOnsetToGoodLeads(), c.shift > 0);
    EXPECT_EQ(complex.AbsoluteOnset, kOnset + c.shift);
    // The end of the QRS stays where it is, so a later onset shortens it, here from 20 to 16.
    EXPECT_EQ(complex.Measures[kQrsMeasure], 20 - c.shift);
    EXPECT_EQ(complex.PCandidateDistance[kVentricularSpike], c.stimulus_after);
  }
}

}  // namespace
}  // namespace ecg::driver::analysed_beat
