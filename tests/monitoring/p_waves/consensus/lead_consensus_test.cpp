/*
 * Tests how the P waves found in single leads are settled into one PQ for the beat, how they are
 * compared with recent beats, and how leads too disturbed to be believed are withdrawn. The tests
 * start from a sinus beat and overwrite the lead tables and the shared findings. SettlePQConsensus
 * drops waves that don't stand out, forms a group of leads with a similar PQ and sorts the leads
 * by it; CompareWithRecentPWaves and WithdrawDisturbedLeads are run by themselves on tables filled
 * by hand.
 */
#include <algorithm>
#include <cstdlib>

#include "monitoring/p_waves/p_wave_analysis.h"
#include "monitoring/p_waves/types/measured_p_waves.h"
#include "recording/lead_limits.h"
#include "recording/signal_window.h"

namespace ecg::atrial::by_hand {
namespace {

/// A P wave of an unknown shape in a lead that is too restless for the usual one.
void AmongWaves(int amplitude, int largest, int near_sum, int near_largest) {
  // The height goes into the second part, unlike the usual shape of {14, 0} in the cases below.
  SetLeadP(1, {0, amplitude});
  AllWaveMaxAmplitude[1] = largest;
  PZoneAmplitudeSum[1] = near_sum;
  PZoneMaxAmplitude[1] = near_largest;
}

TEST(PQConsensus, DropsAPWaveThatDoesNotStandOut) {
  const auto stays = [] {
    SettlePQConsensus(findings);
    return LeadPValid[1] == 1;
  };
  ExpectCases<bool>(StartSinusBeat, stays,
                    {{"lead quiet enough for the usual P", [] { AmongWaves(4, 17, 30, 17); }, true},
                     {"a larger wave", [] { AmongWaves(14, 18, 0, 0); }, false},
                     {"a slightly larger wave", [] { AmongWaves(15, 18, 0, 0); }, true},
                     {"neighbours of its size", [] { AmongWaves(18, 18, 14, 10); }, false},
                     {"smaller neighbours", [] { AmongWaves(18, 18, 14, 9); }, true},
                     {"long and flat among them", [] { AmongWaves(18, 18, 14, 9), LeadPDuration[1] = 101; }, false},
                     {"usual shape",
                      [] {
                        // SetLeadP has to follow, as it replaces the unknown shape that AmongWaves
                        // has just entered.
                        AmongWaves(14, 18, 30, 13), SetLeadP(1, {14, 0});
                      },
                      true},
                     {"but a neighbour as large",
                      [] {
                        AmongWaves(14, 18, 30, 14), SetLeadP(1, {14, 0});
                      },
                      false}});
}

// Leads 1 and 2 agree on a PQ near 42 while the beat holds another one. Lead 3 backs that one with
// the given height, or not at all with 0.
void GroupOfTwo(int prior_pq, int third_amplitude = 0) {
  SetLeadP(1, {10, 0}, 40);
  SetLeadP(2, {10, 0}, 44);
  SetLeadP(3, {third_amplitude, 0}, prior_pq);
  BeatPQ[CurrentBeat] = prior_pq;
}

TEST(PQConsensus, AStrongGroupReplacesThePQ) {
  const auto pq = [] {
    SettlePQConsensus(findings);
    return int{BeatPQ[CurrentBeat]};
  };
  // The group prevails over support of 10 but not of 11. A result of 0 means that the beat is left
  // without a PQ. Seven samples between the leads, 40 and 47, are too many for a group, and a PQ
  // of 300 is held at 255.
  ExpectCases<int>(StartSinusBeat, pq,
                   {{"weighted mean, the follower tapered", [] { GroupOfTwo(0); }, 42},
                    {"against weak support", [] { GroupOfTwo(70, 10); }, 42},
                    {"against good support", [] { GroupOfTwo(70, 11); }, 70},
                    {"too few leads", [] { GroupOfTwo(70), LeadQuorumMin = 1; }, 0},
                    {"a single lead", [] { GroupOfTwo(0), LeadCount = 1; }, 40},
                    {"30 ms apart", [] { GroupOfTwo(70), LeadPQ[2] = 47; }, 0},
                    {"a dropped lead follows", [] { GroupOfTwo(0), LeadPValid[2] = 0; }, 42},
                    {"beyond the table",
                     [] {
                       SetBeatP({12, 0}, 0), LeadPQ.Fill(300);
                     },
                     255}});
}

TEST(PQConsensus, SortsTheLeadsByThePQ) {
  StartSinusBeat();
  LeadCount = 6;
  // Leads 1 to 3 keep 12 each, which gives the sum of 36. The lines below give each other lead a
  // different fate, and the repolarization deviation takes lead 2 out of the clear amplitude: 36 -
  // 12 = 24.
  SetBeatP({12, 0});
  CurrentPReference().RefSwing[6] = 3;
  BeatRepolDeviation[PreviousBeat][2] = 15;
  SetLeadP(4, {12, 0}, 52);
  SetLeadP(5, {4, 0}, 70);
  SetLeadP(6, {3, 0}, 90);
  SettlePQConsensus(findings);

  EXPECT_EQ(BeatPAmplitudeSum[CurrentBeat], 36);
  EXPECT_EQ(findings.ClearPAmplitude, 24);
  EXPECT_TRUE(findings.PQGroupNotNotched);
  EXPECT_EQ(LeadPUsable[4], 1) << "overlaps by half";
  EXPECT_EQ(LeadPUsable[5], 0);
  EXPECT_EQ(LeadPQ[6], 0) << "a ripple";
  EXPECT_EQ(MaxWaveAmplitude[6], 3);
  // Leads 4 and 5 are included even though lead 5 isn't usable: 36 + 12 + 4. The ripple of 3 in
  // lead 6 is counted as a wave, not as P.
  EXPECT_EQ(findings.PAmplitudeTotal, 52);
  EXPECT_EQ(findings.PLeadWeight, 6);
}

TEST(PQConsensus, SumsOfHugeWavesStayWithinTheirTables) {
  StartSinusBeat();
  LeadCount = 12;
  // Twelve leads of 3000 make 36000, above the 32767 that both tables are expected to stop at.
  SetBeatP({3000, 0}, 120);
  SettlePQConsensus(findings);
  RecordExtraAtrialWave(findings);

  EXPECT_EQ(BeatPAmplitudeSum[CurrentBeat], 32767);
  EXPECT_EQ(HiddenAtrialWaveAmplitude[CurrentBeat], 32767);
}

/// A triangle on a sloping baseline, in all leads, stored with its beat.
void DrawP(int beats_back, int height, int pq) {
  const int onset = ComplexWindow[kCurrentComplex + beats_back].Onset;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    for (int i = -70; i <= 0; ++i) {
      // The triangle starts at -pq, peaks 12 samples later and ends after 24: for a PQ of 40 it
      // runs from -40 over -28 to -16.
      const int wave = height * std::max(0, 12 - std::abs(i + pq - 12)) / 12;
      // The slope grows with the age of the beat, from flat in the current one to two units a
      // sample two beats back, so a comparison that kept the baseline would fail.
      PortionSignalWindow[lead][onset + i] = wave + beats_back * i;
    }
    BeatLeadPValid[CurrentBeat - beats_back][lead] = 1;
    BeatLeadPQ[CurrentBeat - beats_back][lead] = pq;
    BeatLeadPPositive[CurrentBeat - beats_back][lead] = std::max(height, 0);
    BeatLeadPNegative[CurrentBeat - beats_back][lead] = std::max(-height, 0);
  }
}

TEST(RecentPLikeness, FindsTheSameWaveAtAnotherPQButNotAnInvertedOne) {
  StartSinusBeat();
  // Clears the reference, which leaves the earlier beats as what the P is compared with.
  CurrentPReference().RefSwing.Fill(0);
  DrawP(0, 12, 40);
  DrawP(1, 12, 55);
  DrawP(2, -12, 40);
  CompareWithRecentPWaves();
  EXPECT_EQ(LeadPSimilar[1][1], 1);
  EXPECT_EQ(LeadPSimilar[2][1], 0);
  EXPECT_EQ(PAlikeRecent[1], 1);
  EXPECT_EQ(PAlikeRecent[2], 0);
  EXPECT_EQ(BeatPLikePrevious[CurrentBeat], 1);

  // Without its signal, an earlier beat is still compared by its heights.
  PreviousComplex().Onset = kNoPosition;
  LeadPQ.Fill(200);
  CompareWithRecentPWaves();
  EXPECT_EQ(LeadPSimilar[1][1], 0);
  EXPECT_EQ(PAlikeRecent[1], 1);

  // With too few beats to compare, the answer of the call before must be cleared, not left
  // standing.
  SetBeatCount(2);
  CompareWithRecentPWaves();
  EXPECT_EQ(PAlikeRecent[1], 0);
}

// Declares the P waves alike in the whole table, without running the comparison.
void Repeats() { LeadPSimilar.Fill(1); }

TEST(DisturbedPLeads, ANewPWaveNeedsAQuieterLead) {
  const auto stays = [] {
    WithdrawDisturbedLeads();
    return LeadPValid[1] == 1;
  };
  // Static, so that the lambdas without captures can use it. The reference is bound once and
  // relies on CurrentComplex() giving the same element in each case.
  static auto& noise = CurrentComplex().ComplexLargestDeflection[1];
  static auto& t_change = CurrentComplex().RepolarizationDifference[1];
  // A new P of 12 falls to noise of 13, while a repeated one withstands 20. Repetition also
  // outweighs flutter of 24 but not of 25. If both earlier beats are ventricular there is no P to
  // repeat, and the new one isn't held against the lead.
  ExpectCases<bool>(
      StartSinusBeat, stays,
      {{"quiet", [] {}, true},
       {"noise above a new P", [] { noise = 13; }, false},
       {"noise above a repeated P", [] { noise = 20, Repeats(); }, true},
       {"nothing to repeat", [] { noise = 20, BeatClasses[9] = BeatClasses[8] = kVentricularBeat; }, true},
       {"flutter and a new P", [] { LeadNonPWaveAmplitude[1] = 20; }, false},
       {"flutter and a repeated P", [] { LeadNonPWaveAmplitude[1] = 24, Repeats(); }, true},
       {"coarse flutter", [] { LeadNonPWaveAmplitude[1] = 25, Repeats(); }, false},
       {"changed T wave", [] { t_change = 36; }, false},
       {"of an extrasystole", [] { t_change = 36, BeatClasses[PreviousBeat] = kVentricularBeat; }, true},
       {"long before the P", [] { t_change = 36, SegmentOrigin = SegmentEnd - 165; }, true}});
}

}  // namespace
}  // namespace ecg::atrial::by_hand
