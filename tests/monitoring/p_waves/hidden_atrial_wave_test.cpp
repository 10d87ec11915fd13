/*
 * Draws T waves and bumps into a synthetic rhythm and checks when they count as an atrial wave
 * hidden in the T of the previous beat. The fixture fills shared beat tables and complexes; the
 * checks read these and answer through globals such as HiddenWaveScore and BeatClasses. Evidence
 * comes in two ways: a T higher than in earlier beats, and a bump that FindTWaveNotches lists for
 * a lead and ChooseBump weighs across the leads. The start helper has to run first, and later
 * lines of a test build on the state it left.
 */
#include "monitoring/p_waves/hidden_atrial_wave.h"

#include <gtest/gtest.h>

#include <vector>

#include "monitoring/measurement/drawn_rhythm.h"
#include "monitoring/p_waves/hidden_wave/hidden_wave_search.h"

namespace ecg {
namespace {

using namespace drawn_rhythm;
using hidden_wave::ChooseBump;
using hidden_wave::LeadCandidates;
using hidden_wave::WaveCandidate;

constexpr int kPreviousOnset = kOnset - kRR;
constexpr int kTPeak = kPreviousOnset + 70;

/// All beats have had a calm T wave of 40 units; that of the previous beat is `excess` higher.
void StartWithTWaves(int lead_count, int excess) {
  StartRhythm(lead_count);
  for (int lead = 1; lead <= lead_count; ++lead) {
    for (int beat = 1; beat <= kBeat; ++beat) {
      BeatStDeviation[beat][lead] = 0;
      BeatLeadOnsets[beat][lead] = BeatOnset[beat];
      BeatLeadLatePoints[beat][lead] = BeatTEnd[beat];
      BeatLeadTComponents[beat][lead][kFirstTElement] = 40;
    }
    // The raised height goes to the beat table and to the complex in one statement, so the two
    // agree: with an excess of 16 both hold 56.
    PreviousComplex().SetA[lead][kFirstTElement] = BeatLeadTComponents[kBeat - 1][lead][kFirstTElement] += excess;
    PreviousComplex().WavePoints[lead][kFirstTPoint] = kTPeak;
    PreviousComplex().WavePoints[lead][kTEndPoint] = kPreviousOnset + kQt;
  }
}

int Score(HiddenWaveCheck purpose = HiddenWaveCheck::kPause) {
  // The result is left in a global, so the check must run before the score is read. A repeated
  // call judges the tables as they stand by then.
  CheckTWaveDeformation(purpose);
  return HiddenWaveScore;
}

TEST(HiddenAtrialWave, ShowsInATWaveThatIsHigherThanUsual) {
  StartWithTWaves(1, 14);
  EXPECT_EQ(Score(), 0);

  // Two leads that are each 16 higher add up to 32, and the wave is placed ten samples before the
  // T peak.
  StartWithTWaves(2, 16);
  EXPECT_EQ(Score(), 32);
  EXPECT_EQ(HiddenWavePosition, kTPeak - 10);
  EXPECT_EQ(Score(HiddenWaveCheck::kAtrialOrigin), 0) << "there is room for a visible P wave";

  // Changes one older beat from 40 to 33. Lead 2 then drops out and only the 16 of lead 1 remain.
  BeatLeadTComponents[kBeat - 2][2][kFirstTElement] -= 7;
  EXPECT_EQ(Score(), 16) << "lead 2 varies by itself";
  BeatLeadActivity[kBeat][2] = 20;
  EXPECT_EQ(Score(), 0) << "noise in one lead ends the comparison for all";
}

/// Draws the previous T wave, with corners that count from its onset, and searches it.
LeadCandidates SearchT(std::vector<Corner> corners) {
  for (Corner& corner : corners) corner.sample += kPreviousOnset;
  Draw(1, corners);
  return hidden_wave::FindTWaveNotches(1, HiddenWaveCheck::kPause);
}

TEST(HiddenAtrialWave, ShowsAsABumpOnAFlankOfT) {
  struct Case {
    const char* what;
    std::vector<Corner> t;  // from the previous onset
    std::vector<int> crests;
  };
  // Crests count from the previous onset, like the corners. The last two rows differ only in the
  // height at 70: 54 is listed as a crest, 154 is not, and the bump at 86 is found both times.
  const Case cases[] = {
      {"a smooth T", {{30, 0}, {70, 40}, {100, 0}}, {}},
      {"on the later flank", {{30, 0}, {70, 50}, {82, 20}, {90, 32}, {98, 0}}, {90}},
      {"on the earlier flank", {{30, 0}, {38, 0}, {46, 32}, {58, 20}, {70, 50}, {100, 0}}, {46}},
      {"on the peak", {{30, 0}, {62, 30}, {70, 54}, {78, 30}, {86, 36}, {96, 0}}, {70, 86}},
      {"a spike on the peak", {{30, 0}, {62, 30}, {70, 154}, {78, 30}, {86, 36}, {96, 0}}, {86}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    StartWithTWaves(1, 0);
    const LeadCandidates found = SearchT(c.t);
    std::vector<int> crests;
    for (const auto& candidate : found.Candidates) crests.push_back(candidate.Peak - kPreviousOnset);
    EXPECT_EQ(crests, c.crests);
    // With an excess of 0 the score has to come from the bump, and a lead whose Level isn't zero
    // gives none even if it has crests.
    EXPECT_EQ(Score() > 0, !crests.empty() && found.Level == 0);
  }
}

TEST(HiddenAtrialWave, IsMeasuredFromAShallowNotchOnEitherSideOfThePeak) {
  const std::vector<Corner> notch_behind = {{40, 0},  {61, 15}, {70, 50}, {74, 28}, {76, 26}, {78, 25},
                                            {79, 24}, {80, 27}, {84, 26}, {92, 38}, {100, 0}};
  const std::vector<Corner> notch_before = {{40, 0},  {48, 38}, {56, 26}, {60, 27}, {61, 24}, {62, 25},
                                            {64, 26}, {66, 28}, {70, 50}, {79, 15}, {100, 0}};
  for (const auto& corners : {notch_behind, notch_before}) {
    StartWithTWaves(1, 0);
    const LeadCandidates found = SearchT(corners);
    ASSERT_FALSE(found.Candidates.empty());
    // The lowest point of either notch, 24, lies nine samples from the peak, at 79 or at 61. The
    // distance is mirrored, so both drawings give a wave from 61 to 79. The height counts from the
    // notch, though the signal is down to 15 on the other side.
    EXPECT_EQ(found.Candidates.front(), (WaveCandidate{kTPeak - 9, kTPeak, kTPeak + 9, 50 - 24}));
  }
}

TEST(HiddenAtrialWave, IsNotTheUsualUWave) {
  struct Case {
    const char* what;
    int usual_u, usual_u_length, next_t;
    bool found;
  };
  // The drawn bump is 15 high and peaks at 112. It passes for the usual U wave of 10 but not for
  // one of 9, nor for one that ends too early. Against a next T of 29 it is more than half as
  // high, and counts too.
  const Case cases[] = {
      {"the U wave", 10, 30, 40, false},    {"the form has none", 0, 30, 40, true},  {"much higher", 9, 30, 40, true},
      {"behind its end", 10, 11, 40, true}, {"half as high as T", 10, 30, 29, true},
  };
  for (const Case& c : cases) {
    StartWithTWaves(1, 0);
    FormTable[kMainForm].SetA[1][kUElement] = c.usual_u;
    FormTable[kMainForm].SetC[1][kUElement] = c.usual_u_length;
    CurrentComplex().SetA[1][kFirstTElement] = c.next_t;
    const LeadCandidates found = SearchT({{30, 0}, {70, 40}, {100, 0}, {106, 0}, {112, 15}, {118, 0}});
    EXPECT_EQ(!found.Candidates.empty(), c.found) << c.what;
  }
}

int VotedScore(const std::vector<LeadCandidates>& leads) {
  const auto finding = ChooseBump(leads);
  return finding ? finding->score : 0;
}

TEST(HiddenAtrialWave, NeedsABumpThatStandsOutOrIsSupported) {
  const auto bump = [](int amplitude, int noise = 0, int level = 0) {
    return LeadCandidates{{{100, 110, 120, amplitude}}, noise, level};
  };
  StartRhythm(3);
  // Two bumps with the same peak add up fully, 10 + 10. When the second peaks 14 samples later,
  // only 13 is left.
  EXPECT_EQ(VotedScore({bump(10), {{{105, 110, 115, 10}}}}), 20);
  EXPECT_EQ(VotedScore({bump(10), {{{114, 124, 134, 10}}}}), 13);
  EXPECT_EQ(VotedScore({bump(13, 25)}), 8);
  EXPECT_EQ(VotedScore({bump(13, 0, 20)}), 0);
  EXPECT_EQ(VotedScore({bump(7)}), 0);
  // A bump of 7 has just been refused. It passes once the best further form consists of aberrant
  // complexes only, five of five.
  CurrentComplex().BestFurtherForm = 2;
  FormTable[2].ComplexCount = FormTable[2].AberrantCount = 5;
  EXPECT_EQ(VotedScore({bump(7)}), 7);

  StartRhythm(12);
  EXPECT_EQ(VotedScore({bump(24)}), 0);
  CurrentComplex().Measures[kQtMeasure] = kQt + 3;
  PreviousComplex().WavePoints[5][kFirstTPoint] = 125;
  EXPECT_EQ(ChooseBump({bump(25)}).value().position, 115);
}

int ConfirmedClass() {
  // The class is set anew each time, because the call may have changed it to aberrant before.
  BeatClasses[kBeat] = kVentricularBeat;
  ConfirmAtrialOrigin();
  return BeatClasses[kBeat];
}

TEST(HiddenAtrialWave, OrAClearPWaveMakesAWideBeatAberrant) {
  StartWithTWaves(3, 16);
  BeatPAmplitudeSum[kBeat] = 10;
  BeatLeadPValid[kBeat].Fill(1);
  BeatLeadPPositive[kBeat][1] = 7;
  EXPECT_EQ(ConfirmedClass(), kVentricularBeat);
  BeatLeadPNegative[kBeat][2] = 6;
  EXPECT_EQ(ConfirmedClass(), kAberrantBeat);

  // Without a visible P wave the raised T waves would have to decide, but the beat comes late
  // enough to leave room for a P wave, so they don't count.
  PWaveTypes[kBeat] = kNoPWave;
  EXPECT_EQ(ConfirmedClass(), kVentricularBeat);
  // Brings the beat forward to 30 samples behind the end of T, with the onsets of the leads moved
  // along. Now the hidden wave is accepted in place of the P wave.
  CurrentComplex().Onset = kPreviousOnset + kQt + 30;
  for (WavePointTable& points : CurrentComplex().WavePoints) points[kOnsetPoint] = CurrentComplex().Onset;
  EXPECT_EQ(ConfirmedClass(), kAberrantBeat);
  EXPECT_EQ(HiddenWaveScore, 16);
}

}  // namespace
}  // namespace ecg
