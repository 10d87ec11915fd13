/*
 * Tests the search for atrial waves other than the P wave between two beats. The tests set up a
 * beat with a given interval to the one before, list waves by hand instead of detecting them, and
 * run either one stage or the whole analysis. The stages shown are the match of P with its known
 * type, the joining of split waves, their sorting into atrial waves and noise, the choice of
 * candidates for a blocked P, and the final vote. Results land partly in the returned findings and
 * partly in global tables, which is why each case begins with StartBeatAfter.
 */
#include "monitoring/p_waves/atrial_activity/atrial_activity.h"

#include <gtest/gtest.h>

#include "monitoring/current_beat.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/atrial_activity/lead_activity.h"
#include "monitoring/p_waves/listed_beat.h"

namespace ecg::atrial::listed_beat {
namespace {

// A wave is given as the distance of its start before the QRS onset, its duration and its height,
// in samples and signal units: here 40 before, 24 long and 10 high.
constexpr Hump kP{40, 24, 10};

// Takes kP as the P wave of the beat whatever has been listed, so that other listed waves are left
// to be explained. The beat and its waves must be set up before.
BeatFindings Analyze() {
  BeatPQ[CurrentBeat] = kP.distance;
  BeatPDuration[CurrentBeat] = kP.duration;
  BeatFindings findings;
  AnalyzeAtrialActivity(findings);
  return findings;
}

TEST(PReferenceMatch, NeedsPlaceAndSizeOfTheType) {
  const struct {
    Hump p;
    bool matches;
    // A dropped P has its amplitude cleared and no longer offers a duration.
    bool dropped;
  } cases[] = {{kP, true, false},
               {{40, 24, 28}, true, false},
               {{40, 24, 29}, false, false},
               {{49, 24, 21}, false, false},
               {{58, 24, 12}, true, false},
               {{59, 24, 10}, false, false},
               {{40, 24, -10}, false, false},
               {{60, 40, 31}, false, true},
               {{200, 24, 6}, false, true},
               {{200, 24, 8}, false, false}};
  for (const auto& [p, matches, dropped] : cases) {
    SCOPED_TRACE(testing::Message() << p.distance << " " << p.amplitude);
    StartBeatAfter(300);
    KnowSinusP(kP);
    ListWaves(1, {p});
    MatchLeadPToReference();
    EXPECT_EQ(LeadPRefMatch[1], matches);
    EXPECT_EQ(LeadPAmplitude[1] == 0, dropped);
    EXPECT_EQ(ChooseBestLeadPDuration(), dropped ? 0 : 24);
  }
}

TEST(PYardstick, TwoPartsAreMeasuredFromPeakToPeak) {
  // The parts touch: the earlier starts at 50, is 14 long and ends where the later starts, at 36.
  // Their heights add up, 13 + 16 = 29. A hollow of 16 still leaves the wave positive; at 17 it
  // turns negative.
  for (const auto& [second, polarity] : {std::pair{-16, 1}, {-17, -1}}) {
    StartBeatAfter(200);
    ListWaves(1, {{36, 14, second}, {50, 14, 13}}, 2);
    MainWaveLast[1] = 1;
    BeatFindings findings;
    LeadActivity activity(1, findings);
    activity.StartLeadWaveAnalysis();
    EXPECT_EQ(activity.PWave().MainAmplitude, 13 - second);
    EXPECT_EQ(activity.PWave().polarity, polarity);
  }
}

// Starts from the single wave and lets FormComposite widen it in place with a fitting neighbour.
TestWave Composite(int lead, int wave) {
  const ListedWaves waves(lead);
  TestWave test = SingleWave(waves, wave);
  FormComposite(waves, test);
  return test;
}

TEST(CompositeWaves, PiecesAreJoined) {
  const struct {
    std::vector<Hump> waves;
    int wave;
    MergeCode merge;
    int duration;
  } cases[] = {
      {{kP, {200, 12, 8}, {212, 12, 9}}, 2, MergeCode::kEarlierHump, 24},
      {{kP, {200, 12, 8}, {212, 12, 9}}, 3, MergeCode::kLaterHump, 24},
      {{kP, {200, 12, 8}, {214, 12, 9}}, 2, MergeCode::kAlone, 12},
      {{kP, {200, 12, 4}, {212, 12, 9}}, 2, MergeCode::kAlone, 12},
      {{kP, {200, 10, 8}, {204, 4, -2}, {214, 10, 9}}, 4, MergeCode::kLaterFarHump, 24},
  };
  for (const auto& [waves, wave, merge, duration] : cases) {
    StartBeatAfter(400);
    ListWaves(1, waves);
    const TestWave test = Composite(1, wave);
    EXPECT_EQ(test.merge, merge);
    EXPECT_EQ(test.Duration(), duration);
  }
}

TEST(CompositeWaves, TwoPhasesAddUpAndAStepFallsApart) {
  StartBeatAfter(400);
  ListWaves(1, {kP, {200, 12, -6}, {212, 12, 9}});
  // The signal at the border lies between the two phases, so that hollow and hump count from peak
  // to peak: 6 + 9 = 15.
  PortionSignalWindow[1][LeadWaveLists[1][3].WaveEnd] = -3;
  const Yardstick p_wave{.MainAmplitude = 10};
  TestWave phases = Composite(1, 3);
  MeasureTestWave(ListedWaves(1), phases, p_wave);
  EXPECT_EQ(phases.amplitude, 15);

  ListWaves(2, {kP, {200, 12, 8}, {212, 12, 9}});
  TestWave test = Composite(2, 2);
  // Lifts the foot of the joined wave to 6, which turns it into a step. Measuring then undoes the
  // join and goes back to wave 2 alone, 12 long and 8 high.
  PortionSignalWindow[2][test.start] = 6;
  MeasureTestWave(ListedWaves(2), test, p_wave);
  EXPECT_EQ(test.wave, 2);
  EXPECT_EQ(test.Duration(), 12);
  EXPECT_EQ(test.amplitude, 8);
}

TEST(AtrialActivity, SingleWavesAreSorted) {
  const struct {
    const char* name;
    Hump wave;
    int atrial;
    // The height goes to the atrial sum, to the noise or to neither. A hollow that ends where P
    // starts (64 - 24 = 40) and the tail of a T wave count for nothing.
    int noise;
  } cases[] = {
      {"atrial", {100, 24, 8}, 8, 0},
      {"hollow that stands apart", {100, 24, -8}, 8, 0},
      {"hollow next to P", {64, 24, -8}, 0, 0},
      {"spike", {100, 6, 8}, 0, 8},
      {"too small beside P", {100, 24, 4}, 0, 4},
      {"huge", {100, 24, 70}, 0, 70},
      {"long", {125, 70, 12}, 0, 12},
      {"tail of T", {155, 24, 7}, 0, 0},
  };
  for (const auto& [name, wave, atrial, noise] : cases) {
    StartBeatAfter(250);
    ListWaves(1, {kP, wave});
    Analyze();
    EXPECT_EQ(LeadNonPWaveAmplitude[1], atrial) << name;
    EXPECT_EQ(BeatLeadActivitySum[CurrentBeat][1], noise) << name;
    EXPECT_EQ(CurrentComplex().ComplexLargestDeflection[1], noise) << name;
  }
}

TEST(AtrialActivity, WavesAreNotBelievedAsUOrOnADriftingBaseline) {
  StartBeatAfter(250);
  // Three leads show the same wave, and the lines below give leads 2 and 3 each a reason for
  // doubt: a U wave in the form table and a sloping baseline. The interval of 90 in lead 1 runs
  // from the start of the wave to the start of P, 130 - 40.
  for (const int lead : {1, 2, 3}) ListWaves(lead, {kP, {130, 24, 8}});
  FormTable[kMainForm].SetA[2][kUElement] = 5;
  FormTable[kMainForm].SetC[2][kUElement] = 45;
  LeadOnsetSlope[3][kFromPreviousBeat] = -0.4F;
  const BeatFindings findings = Analyze();
  EXPECT_EQ(LeadNonPWaveAmplitude[1], 8);
  EXPECT_EQ(findings.LeadAtrialInterval[1], 90);
  EXPECT_EQ(LeadNonPWaveAmplitude[2], 0);
  EXPECT_EQ(LeadNonPWaveAmplitude[3], 0);
  EXPECT_EQ(CurrentComplex().ComplexPrecedingNoise[3], 8);
}

TEST(AtrialActivity, WavesOnTheTWaveCountInAShortInterval) {
  StartBeatAfter(200);
  // The wave of 7 starts 25 samples behind the previous onset and still counts here, while the
  // hump of 40 does not.
  ListWaves(1, {kP, {150, 36, 40}, {175, 24, 7}});
  Analyze();
  EXPECT_EQ(LeadNonPWaveAmplitude[1], 7);
}

TEST(AtrialActivity, FlutterMakesATrainWithItsRate) {
  StartBeatAfter(300, 12);
  // Amplitudes and intervals whose products sum to more than 16 bits hold.
  for (int lead = 1; lead <= LeadCount; ++lead) ListWaves(lead, {{40, 24, 50}, {100, 24, 50}, {160, 24, 50}});
  Analyze();
  EXPECT_EQ(BeatAtrialTrain[CurrentBeat], 3);
  EXPECT_EQ(BeatAtrialWaveSum[CurrentBeat], 12 * 150);
  EXPECT_EQ(BeatAtrialWaveRate[CurrentBeat], 250);
  EXPECT_EQ(AtrialTrainBeatCount, 1);
}

TEST(AtrialActivity, BarePairIsATrainOnlyInAPatientKnownForThem) {
  for (const int earlier_trains : {0, 1}) {
    StartBeatAfter(300);
    // A patient with an earlier train gets P counted along with the extra wave, 10 + 10; without
    // one just the extra wave counts. One lead doesn't make a train of the beat in either case.
    AtrialTrainBeatCount = earlier_trains;
    ListWaves(1, {kP, {100, 24, 10}, {130, 10, -3}});
    Analyze();
    EXPECT_EQ(LeadNonPWaveAmplitude[1], earlier_trains > 0 ? 20 : 10);
    EXPECT_EQ(BeatAtrialTrain[CurrentBeat], 0);
  }
}

TEST(AtrialActivity, BlockedPWaveIsConfirmedByOtherLeads) {
  StartBeatAfter(400);
  // Leads 1 and 2 show waves two samples apart and confirm each other in spite of their opposite
  // signs; the larger, in lead 2, is chosen. The highest wave, in lead 3, has no partner and
  // loses.
  ListWaves(1, {kP, {240, 24, 9}});
  ListWaves(2, {kP, {238, 24, -11}});
  ListWaves(3, {kP, {170, 24, 14}});
  const BeatFindings findings = Analyze();
  EXPECT_EQ(findings.BestCandidateLead, 2);
  EXPECT_EQ(findings.BestCandidate.Start, CurrentComplex().Onset - 238);
  EXPECT_EQ(findings.BestCandidate.MatchCount, 1);
  EXPECT_EQ(findings.BestCandidate.MatchAmplitudeSum, 9);
  EXPECT_TRUE(findings.BestCandidate.Inverted);
  EXPECT_EQ(BeatAtrialWaveSum[CurrentBeat], 0);
}

TEST(AtrialActivity, CandidatesCompeteForTheirSlots) {
  const struct {
    std::vector<Hump> waves;
    // Waves 90 samples apart compete and the larger stays; at 100 both find room. Three slots are
    // filled at most: a fourth wave of 12 displaces the one of 12 at 340, while one of 11 gets no
    // slot.
    std::vector<int> distances;
  } cases[] = {
      {{kP, {240, 24, 9}, {330, 24, 12}}, {330}},
      {{kP, {240, 24, 12}, {330, 24, 9}}, {240}},
      {{kP, {240, 24, 9}, {340, 24, 12}, {440, 24, 9}, {540, 24, 12}}, {240, 440, 540}},
      {{kP, {240, 24, 9}, {340, 24, 12}, {440, 24, 9}, {540, 24, 11}}, {240, 340, 440}},
  };
  for (const auto& [waves, distances] : cases) {
    StartBeatAfter(700);
    ListWaves(1, waves);
    const BeatFindings findings = Analyze();
    std::vector<int> found;
    for (int slot = 1; slot <= findings.ExtraCandidateCount[1]; ++slot) {
      found.push_back(CurrentComplex().Onset - findings.ExtraCandidates[1][slot].Start);
    }
    EXPECT_EQ(found, distances);
  }
}

TEST(AtrialActivity, CandidateWithinTheNoiseIsDroppedUnlessConfirmedInAPause) {
  StartBeatAfter(400);
  BeatFindings findings;
  for (int lead = 1; lead <= 3; ++lead) {
    // Candidates are entered directly, without listed waves, to test the confirmation alone. Leads
    // 1 and 2 agree on 1000; lead 3 stands by itself at 900, so its candidate is cleared and its 6
    // is added to the restlessness of the lead, 10 + 6 = 16.
    findings.ExtraCandidates[lead][1] = {
        .Amplitude = 6, .Start = lead == 3 ? 900 : 1000, .End = lead == 3 ? 920 : 1020};
    findings.ExtraCandidateCount[lead] = 1;
    AllWaveAmplitudeSum[lead] = 10;
  }
  AllWaveMaxAmplitude[1] = 9;
  ConfirmExtraCandidates(findings);
  EXPECT_EQ(findings.BestCandidateLead, 1);
  EXPECT_EQ(findings.ExtraCandidates[3][1].Amplitude, 0);
  EXPECT_EQ(AllWaveAmplitudeSum[3], 16);
}

TEST(AtrialActivity, EarlierBeatsWithTheSamePWaveVoteForIt) {
  StartBeatAfter(200);
  ListWaves(1, {{40, 24, 20}});
  // Against a P of 20, an earlier one of 13 is alike enough and one of 12 isn't. With the beat
  // itself that makes three votes, and their heights add up to 53.
  for (const auto& [back, amplitude] : {std::pair{1, 13}, {2, 12}, {3, 20}}) {
    BeatLeadPValid[CurrentBeat - back][1] = 1;
    BeatLeadPQ[CurrentBeat - back][1] = 40;
    BeatLeadPPositive[CurrentBeat - back][1] = amplitude;
    BeatLeadPNegative[CurrentBeat - back][1] = 0;
  }
  const ActivityVotes votes = VoteOnAtrialActivity({});
  EXPECT_EQ(votes.ClearPLeads, 3);
  EXPECT_EQ(votes.ClearPExcess, 20 + 13 + 20);
}

TEST(AtrialActivity, ClearPWaveOutvotesAShortTrain) {
  // With the same votes for P, a train of 9 is erased and one of 10 is left as it was.
  for (const auto& [train, left] : {std::pair{9, 0}, {10, 10}}) {
    StartBeatAfter(200);
    BeatAtrialTrain[CurrentBeat] = train;
    ConcludeAtrialActivity({.ActivityLeads = 2, .ActivityExcess = 14, .ClearPLeads = 2, .ClearPExcess = 40}, {});
    EXPECT_EQ(BeatAtrialTrain[CurrentBeat], left);
  }
}

}  // namespace
}  // namespace ecg::atrial::listed_beat
