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
    PreviousComplex().SetA[lead][kFirstTElement] = BeatLeadTComponents[kBeat - 1][lead][kFirstTElement] += excess;
    PreviousComplex().WavePoints[lead][kFirstTPoint] = kTPeak;
    PreviousComplex().WavePoints[lead][kTEndPoint] = kPreviousOnset + kQt;
  }
}

int Score(HiddenWaveCheck purpose = HiddenWaveCheck::kPause) {
  CheckTWaveDeformation(purpose);
  return HiddenWaveScore;
}

TEST(HiddenAtrialWave, ShowsInATWaveThatIsHigherThanUsual) {
  StartWithTWaves(1, 14);
  EXPECT_EQ(Score(), 0);

  StartWithTWaves(2, 16);
  EXPECT_EQ(Score(), 32);
  EXPECT_EQ(HiddenWavePosition, kTPeak - 10);
  EXPECT_EQ(Score(HiddenWaveCheck::kAtrialOrigin), 0) << "there is room for a visible P wave";

  BeatLeadTComponents[kBeat - 2][2][kFirstTElement] -= 7;
  EXPECT_EQ(Score(), 16) << "lead 2 varies by itself";
  BeatLeadActivity[kBeat][2] = 20;
  EXPECT_EQ(Score(), 0) << "noise in one lead ends the comparison for all";
}

TEST(HiddenAtrialWave, ShowsAsABumpOnAFlankOfT) {
  struct Case {
    const char* what;
    std::vector<Corner> t;  // from the previous onset
    std::vector<int> crests;
  };
  const Case cases[] = {
      {"a smooth T", {{30, 0}, {70, 40}, {100, 0}}, {}},
      {"on the later flank", {{30, 0}, {70, 50}, {82, 20}, {90, 32}, {98, 0}}, {90}},
      {"on the earlier flank", {{30, 0}, {38, 0}, {46, 32}, {58, 20}, {70, 50}, {100, 0}}, {46}},
      {"on the peak", {{30, 0}, {62, 30}, {70, 54}, {78, 30}, {86, 36}, {96, 0}}, {70, 86}},
      {"a spike on the peak", {{30, 0}, {62, 30}, {70, 154}, {78, 30}, {86, 36}, {96, 0}}, {86}},
  };
  for (Case c : cases) {
    SCOPED_TRACE(c.what);
    StartWithTWaves(1, 0);
    for (Corner& corner : c.t) corner.sample += kPreviousOnset;
    Draw(1, c.t);
    const LeadCandidates found = hidden_wave::FindTWaveNotches(1, HiddenWaveCheck::kPause);
    std::vector<int> crests;
    for (const auto& candidate : found.Candidates) crests.push_back(candidate.Peak - kPreviousOnset);
    EXPECT_EQ(crests, c.crests);
    EXPECT_EQ(Score() > 0, !crests.empty() && found.Level == 0);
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
  EXPECT_EQ(VotedScore({bump(10), {{{105, 110, 115, 10}}}}), 20);
  EXPECT_EQ(VotedScore({bump(10), {{{114, 124, 134, 10}}}}), 13);
  EXPECT_EQ(VotedScore({bump(13, 25)}), 8);
  EXPECT_EQ(VotedScore({bump(13, 0, 20)}), 0);
  EXPECT_EQ(VotedScore({bump(7)}), 0);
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

  PWaveTypes[kBeat] = kNoPWave;
  EXPECT_EQ(ConfirmedClass(), kVentricularBeat);
  CurrentComplex().Onset = kPreviousOnset + kQt + 30;
  for (WavePointTable& points : CurrentComplex().WavePoints) points[kOnsetPoint] = CurrentComplex().Onset;
  EXPECT_EQ(ConfirmedClass(), kAberrantBeat);
  EXPECT_EQ(HiddenWaveScore, 16);
}

}  // namespace
}  // namespace ecg
