/*
 * Checks how the PQ of a beat is decided from its leads, and how the leads are then fitted to that
 * decision. ListWaves fills the wave lists and lead tables directly, so each step can be called by
 * itself without a search. The results are read back from the same global tables, which
 * StartBeatAfter prepares for each case.
 */
#include "monitoring/p_waves/pq/beat_pq.h"

#include <gtest/gtest.h>

#include "monitoring/p_waves/listed_beat.h"

namespace ecg::atrial::listed_beat {
namespace {

// Groups of leads that disagree compete by number, height and nearness to the usual PQ. Three
// leads of 10 at 40 win against two of 17 at 70, although 30 is less than 34. Against a pair of
// 10s at 70, one lead at the usual 40 wins with a height of 14 and loses with 12, and the PQ is
// doubtful both times.
TEST(BeatPQDecision, GroupsAndFallbacks) {
  const struct {
    const char* name;
    int lead_count;
    bool sinus_known;
    std::vector<Hump> leads;
    int pq;
    bool doubtful;
  } cases[] = {
      {"weighted mean", 3, false, {{40, 20, 30}, {43, 24, 10}}, 41, false},
      {"a distant partner weighs little", 3, false, {{40, 20, 20}, {47, 24, 15}}, 41, false},
      {"more partners beat more weight",
       5,
       false,
       {{70, 20, 17}, {70, 20, 17}, {40, 20, 10}, {40, 20, 10}, {40, 20, 10}},
       40,
       false},
      {"an outsider at the usual place overrules a pair",
       3,
       true,
       {{40, 24, 14}, {70, 20, 10}, {70, 20, 10}},
       40,
       true},
      {"a weaker one leaves a doubt", 3, true, {{40, 24, 12}, {70, 20, 10}, {70, 20, 10}}, 70, true},
      {"the known type against more weight", 3, true, {{70, 20, 12}, {40, 24, 10}}, 40, true},
      {"the lead nearest to the usual PQ", 3, true, {{90, 20, 20}, {52, 24, 10}}, 52, true},
      {"a single lead of three", 3, false, {{50, 20, 6}}, 50, true},
      {"a single lead of twelve", 12, true, {{50, 20, 6}}, 0, false},
      {"no lead", 3, true, {{40, 24, 2}}, 0, false},
  };
  for (const auto& [name, lead_count, sinus_known, leads, pq, doubtful] : cases) {
    StartBeatAfter(300, lead_count);
    if (sinus_known) KnowSinusP({40, 24, 10});
    int lead = 0;
    for (const Hump& p : leads) ListWaves(++lead, {p});
    BeatFindings findings;
    DecideBeatPQ(findings);
    EXPECT_EQ(BeatPQ[CurrentBeat], pq) << name;
    EXPECT_EQ(findings.PQDoubtful, doubtful) << name;
  }
}

TEST(BeatPQDecision, LongValuesAreCut) {
  StartBeatAfter(600);
  EXPECT_FALSE(SetBeatPQ({.RefFit = {}, .GroupLeadCount = 2, .GroupPQ = 300, .GroupPDuration = 260}));
  EXPECT_EQ(BeatPQ[CurrentBeat], 255);
  EXPECT_EQ(BeatPDuration[CurrentBeat], 255);
}

constexpr LeadGroups kGroup{.RefFit = {}, .GroupLeadCount = 2, .GroupPQ = 40, .GroupPDuration = 24};

// The lead starts on its wave at 58, which is 18 away from the group, and goes over to the one at
// 38, only 2 away. The amplitudes have to follow: the positive 9 of the old wave is cleared.
TEST(GroupAlignment, SecondPartTakesOver) {
  StartBeatAfter(200);
  ListWaves(1, {{38, 20, -6}, {58, 20, 9}}, 2);
  MainWaveLast[1] = 1;
  AlignLeadPWithGroup(kGroup);
  EXPECT_EQ(MainWaveFirst[1], 1);
  EXPECT_EQ(LeadPQ[1], 38);
  EXPECT_EQ(LeadPPositiveAmplitude[1], 0);
  EXPECT_EQ(LeadPAmplitude[1], 6);
}

TEST(GroupAlignment, OnsetMovesToTheFootWhereverTheWindowStands) {
  for (const int qrs_onset : {1000, 41, -200}) {
    StartBeatAfter(200);
    // This has to precede ListWaves, which counts its distances back from the onset. With an onset
    // of 41 the foot falls on sample 0, and with -200 the whole wave lies at negative samples.
    CurrentComplex().Onset = qrs_onset;
    for (const int lead : {1, 2}) {
      ListWaves(lead, {{41, 24, 12}});
      LeadWaveLists[lead][1].WaveOnset -= 15;
      LeadPQ[lead] += 15;
      LeadPDuration[lead] += 15;
    }
    DrawIntoWindow(2, {{qrs_onset - 65, -24}, {qrs_onset - 29, 12}});  // no foot

    AlignLeadPWithGroup(kGroup);

    EXPECT_EQ(LeadPQ[1], 41);
    EXPECT_EQ(LeadPDuration[1], 24);
    EXPECT_EQ(LeadPUsable[1], 1);
    EXPECT_EQ(LeadPUsable[2], 0);
  }
}

TEST(GroupAlignment, PWaveIsChosenAgainOnlyAgainstAKnownSinusPQ) {
  StartBeatAfter(200);
  ListWaves(1, {{41, 24, 8}, {90, 24, 10}}, 2);
  AlignLeadPWithGroup(kGroup);
  EXPECT_EQ(MainWaveFirst[1], 2);
  KnowSinusP({40, 24, 10});
  AlignLeadPWithGroup(kGroup);
  EXPECT_EQ(MainWaveFirst[1], 1);
  EXPECT_EQ(LeadPQ[1], 41);
}

// The beat has a PQ of 40, and the earliest listed wave starts as the P wave. A lead 15 samples
// off stays, while one 16 off stays only if its wave is long. From 80, the lead moves to the
// higher of the waves at 30 and 45, not simply to the nearer.
TEST(LeadsAgainstBeatPQ, DistantLeadsTakeANearerWaveOrLeave) {
  const struct {
    std::vector<Hump> waves;
    int pq;
    bool usable;
  } cases[] = {
      {{{55, 20, 30}}, 55, true},
      {{{56, 20, 30}}, 56, false},
      {{{56, 44, 8}}, 56, true},
      {{{56, 20, 8}}, 56, false},
      {{{30, 10, 4}, {45, 10, 10}, {80, 20, 6}}, 45, true},
      {{{30, 10, 10}, {45, 10, 4}, {80, 20, 6}}, 30, true},
      {{{55, 10, 10}, {80, 20, 6}}, 80, false},
  };
  for (const auto& [waves, pq, usable] : cases) {
    StartBeatAfter(200);
    KnowSinusP({40, 24, 10});
    BeatPQ[CurrentBeat] = 40;
    BeatPDuration[CurrentBeat] = 24;
    ListWaves(1, waves, static_cast<int>(waves.size()));
    CheckLeadsAgainstBeatPQ();
    EXPECT_EQ(LeadPQ[1], pq);
    EXPECT_EQ(LeadPUsable[1], usable) << pq << " " << waves[0].duration;
  }
}

}  // namespace
}  // namespace ecg::atrial::listed_beat
