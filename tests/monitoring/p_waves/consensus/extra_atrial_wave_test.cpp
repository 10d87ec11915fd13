/*
 * Tests how a candidate for an extra atrial wave is turned into a code, a position, an interval
 * and an amplitude in the tables of the beat. PlaceCandidate builds the beat, its neighbour and
 * the shared findings; a test then alters single conditions and RecordedCode runs the step. The
 * code depends on where the wave lies between two P waves, on its sign and, in a pause, on the
 * other leads.
 */
#include "monitoring/p_waves/types/measured_p_waves.h"
#include "recording/signal_window.h"

namespace ecg::atrial::by_hand {
namespace {

/// A candidate in lead 1 that one more lead shows, so many samples behind the previous P onset and before the own one.
void PlaceCandidate(int before, int after) {
  // Comes first, because the lines below override parts of the beat it sets up.
  StartSinusBeat();
  WindowOffset = 7500;
  BeatOnset[CurrentBeat] = WindowOffset + kOnset;
  BeatPQ[PreviousBeat] = 40;
  CurrentComplex().RR = before + after;
  PreviousComplex().Onset = kOnset - before - after;
  // With a PQ of 40 in both beats, the own P starts at kOnset - 40 and the previous one before +
  // after samples earlier, so this start divides the distance as asked.
  const int start = kOnset - 40 - after;
  findings.PAmplitudeTotal = 36;
  findings.BestCandidateLead = 1;
  findings.BestCandidate = {
      .Amplitude = 10, .Steepness = 5, .Start = start, .End = start + 21, .MatchCount = 1, .MatchAmplitudeSum = 10};
}

int RecordedCode() {
  RecordExtraAtrialWave(findings);
  return HiddenAtrialWaveCode[CurrentBeat];
}

TEST(ExtraAtrialWave, IsCodedByItsTiming) {
  const struct {
    int before, after;
    bool inverted;
    // The interval runs to the own P. In two upright rows it is 7 samples shorter than drawn, 59
    // for 66 and 93 for 100, and the recorded position moves along with it.
    int code, interval;
  } cases[]{
      {130, 66, false, kHiddenThirdwayWave, 59},   {130, 66, true, kHiddenInvertedWave, 66},
      {200, 400, true, kHiddenThirdwayWave, 400},  {100, 100, false, kHiddenHalfwayWave, 93},
      {100, 100, true, kHiddenInvertedWave, 100},  {200, 200, true, kHiddenHalfwayWave, 200},
      {60, 150, false, kHiddenPrematureWave, 150}, {160, 230, false, kHiddenRhythmWave, 230},
  };
  for (const auto& c : cases) {
    PlaceCandidate(c.before, c.after);
    findings.BestCandidate.Inverted = c.inverted;
    EXPECT_EQ(RecordedCode(), c.code) << c.before << " and " << c.after;
    EXPECT_EQ(BeatAtrialInterval[CurrentBeat], c.interval);
    EXPECT_EQ(HiddenAtrialWavePosition[CurrentBeat], 7500 + kOnset - 40 - c.interval);
    EXPECT_EQ(HiddenAtrialWaveAmplitude[CurrentBeat], 10);
  }
}

TEST(ExtraAtrialWave, InAPauseNeedsTheOtherLeads) {
  // Lies halfway in a pause but lacks any confirmation; the cases then lift one objection after
  // another.
  const auto start = [] {
    PlaceCandidate(200, 200);
    findings.BestCandidate.MatchCount = findings.BestCandidate.MatchAmplitudeSum = 0;
    findings.PAmplitudeTotal = 24;
  };
  const auto show_in_lead_2 = [] {
    SegmentWaveCount[2] = 1;
    // The peak falls within the span of the candidate. The opposite sign doesn't keep the lead
    // from confirming it.
    LeadWaveLists[2][1].WavePeak = findings.BestCandidate.Start + 10;
    LeadWaveLists[2][1].WaveAmplitude = -5;
  };
  ExpectCases<int>(start, RecordedCode,
                   {{"missed by two good leads", [] {}, 0},
                    {"by one", [] { CurrentComplex().LeadCodes[3] = kUnsteadyLead; }, kHiddenHalfwayWave},
                    {"found in one", show_in_lead_2, kHiddenHalfwayWave},
                    {"no pause", [] { CurrentComplex().RR = Dur1500; }, kHiddenHalfwayWave},
                    {"clear of the T wave", [] { SegmentOrigin = 700; }, kHiddenHalfwayWave},
                    {"but small against P", [] { SegmentOrigin = 700, findings.PAmplitudeTotal = 29; }, 0}});
}

TEST(ExtraAtrialWave, WithoutOneAVeryLongPQStandsIn) {
  PlaceCandidate(100, 50);
  findings.BestCandidate = {};
  BeatPQ[PreviousBeat] = 45;
  EXPECT_EQ(RecordedCode(), 0);
  // The distance from P to P: RR 150, plus the earlier PQ of 45, less the own PQ of 40.
  EXPECT_EQ(BeatAtrialInterval[CurrentBeat], 155);

  ReferenceRR = 150;
  // A PQ of 80 is more than half of the reference interval of 150. The own P is then recorded as
  // the hidden wave, at its own position and with the whole P amplitude of 36.
  BeatPQ[CurrentBeat] = BeatPQ[PreviousBeat] = 80;
  EXPECT_EQ(RecordedCode(), kHiddenHalfwayWave);
  EXPECT_EQ(HiddenAtrialWavePosition[CurrentBeat], 7500 + kOnset - 80);
  EXPECT_EQ(HiddenAtrialWaveAmplitude[CurrentBeat], 36);
}

}  // namespace
}  // namespace ecg::atrial::by_hand
