/*
 * Checks how P waves are compared with the known types, how a beat gets its type, and how types
 * are learnt, exchanged and adapted. StartSinusBeat provides one beat and a sinus type, a case
 * alters the lead tables by hand, and Conclude runs the closing steps. GoOn repeats this for
 * further beats, so that a history builds up in the global beat tables. Tests of a single step
 * call it directly instead.
 */
#include "monitoring/p_waves/types/p_types.h"

#include <utility>

#include "monitoring/p_waves/p_wave_analysis.h"
#include "monitoring/p_waves/types/measured_p_waves.h"

namespace ecg::atrial::by_hand {
namespace {

void Conclude() {
  SettlePQConsensus(findings);
  CompareWithRecentPWaves();
  ConcludePWave(findings);
}

/// Analyses further beats with this P wave. The signal is flat, so they all pass for alike.
void GoOn(int beats, PPhases phases, int pq = 40) {
  for (int i = 0; i < beats; ++i) {
    // The oldest complex is replaced first, since PreviousComplex would otherwise be overwritten
    // before it was handed on. CurrentComplex itself stays as it is, so an RR set before GoOn
    // holds for the new beats too.
    SecondPreviousComplex() = PreviousComplex();
    PreviousComplex() = CurrentComplex();
    // The count moves on before SetBeatP, which writes the PQ and duration of CurrentBeat.
    SetBeatCount(BeatCount + 1);
    SetBeatP(phases, pq);
    Conclude();
  }
}

// Lead 1 stands for the whole type here.
std::pair<int, int> Phases(const PReference& type) { return {type.RefPositive[1], type.RefNegative[1]}; }

TEST(PTypes, LeadsAreStoredWithinTheRangeOfTheTables) {
  StartSinusBeat();
  PReferenceTable[kSinusP].RefNegative[2] = 3;
  SetLeadP(1, {140, 0}, 300);
  SetLeadP(2, {1, 10});
  LeadPValid[3] = 0;
  // This is 140 + 11 + 12, so it still includes the third lead. As that lead is invalid, storing
  // leaves 151.
  BeatPAmplitudeSum[CurrentBeat] = 163;
  const BeatPShape shape = StoreLeadPWaves();

  EXPECT_EQ(shape.PosSum, 141);
  EXPECT_EQ(shape.NegSum, 4) << "the sinus P wave is biphasic there";
  EXPECT_EQ(shape.NegativeLeadCount, 1);
  EXPECT_EQ(BeatLeadPPositive[CurrentBeat][1], 125);
  EXPECT_EQ(BeatLeadPQ[CurrentBeat][1], 255);
  EXPECT_EQ(BeatLeadPNegative[CurrentBeat][3], -1);
  EXPECT_EQ(BeatPAmplitudeSum[CurrentBeat], 151);
  EXPECT_EQ(CurrentComplex().ComplexPLeadCount, 2);

  // A phase below zero becomes 0, which keeps it apart from the -1 of a lead without a valid P
  // wave.
  SetLeadP(1, {-200, 0});
  StoreLeadPWaves();
  EXPECT_EQ(BeatLeadPPositive[CurrentBeat][1], 0);
}

TEST(PTypes, OnlyAMoveTowardsTheOthersCountsAgainstAType) {
  StartSinusBeat();
  SetKnownType(kLowAtrialP, {0, 8});
  SetLeadP(1, {8, 0});
  SetLeadP(2, {20, 0});
  PReferenceTable[kSinusP].RefNotchVotes[2] = 7;
  CurrentComplex().ComplexLargestDeflection[3] = 15;
  findings.LeadRowDistanceRatio[1] = 0.5F;
  BeatPShape shape;
  CompareWithPTypes(findings, shape);

  // Lead 1 counts half: of the 12 of the sinus type it has 8 and lacks 4, which gives 4 and 2.
  // Lead 2 matches the full 12, and its surplus of 8 leads away from the inverted type, so only
  // the 7 notch votes count against it. Lead 3 is too disturbed to take part.
  EXPECT_EQ(shape.Against[kSinusP].TypeMatchSum, 4 + 12);
  EXPECT_EQ(shape.Against[kSinusP].TypeMismatchSum, 2 + 7);
  EXPECT_EQ(shape.Against[kLowAtrialP].TypeMismatchSum, 4 + 20);
  // The shift is not halved for lead 1: lead 2 is 8 higher than the type and lead 1 is 4 lower.
  EXPECT_EQ(CurrentComplex().ComplexPShift, 8 - 4);
  EXPECT_EQ(CurrentComplex().ComplexPExcludedWeight, 1);
  EXPECT_EQ(LeadPRefMatch[1], kSinusP);
  EXPECT_EQ(LeadPRefMatch[3], 0);
}

void KnowAllTypes() {
  SetKnownType(kLowAtrialP, {0, 12});
  SetKnownType(kOtherAtrialP, {3, 3});
}

TEST(PTypes, ABeatGetsTheTypeThatItIsLike) {
  // Match and type are returned together because they can differ: an upright wave of 6 matches
  // nothing, yet the beat still gets the sinus type.
  const auto match_and_type = [] {
    Conclude();
    return std::pair<int, int>{BeatPMatch[CurrentBeat], PWaveTypes[CurrentBeat]};
  };
  ExpectCases<std::pair<int, int>>(
      StartSinusBeat, match_and_type,
      {{"usual", [] {}, {kSinusP, kSinusP}},
       {"first beat of all",
        [] {
          SetBeatCount(2), SetBeatP({12, 0});
        },
        {kSinusP, kSinusP}},
       {"inverted",
        [] {
          SetBeatP({0, 8});
        },
        {kLowAtrialP, kLowAtrialP}},
       {"biphasic",
        [] {
          SetBeatP({3, 3});
        },
        {kOtherAtrialP, kOtherAtrialP}},
       {"lower, but upright",
        [] {
          SetBeatP({6, 0});
        },
        {0, kSinusP}},
       {"too noisy to compare", [] { CurrentComplex().ComplexLargestDeflection.Fill(15); }, {0, kSinusP}},
       {"one lead of three",
        [] {
          // SetBeatP makes all leads valid, so two of them can be withdrawn only afterwards.
          SetBeatP({0, 20}), LeadPValid[1] = LeadPValid[2] = 0;
        },
        {0, 0}},
       {"like the flat type",
        [] {
          KnowAllTypes(), SetBeatP({3, 2});
        },
        {kOtherAtrialP, kOtherAtrialP}},
       {"deeper than that",
        [] {
          KnowAllTypes(), SetBeatP({0, 9});
        },
        {kLowAtrialP, kLowAtrialP}},
       {"single lead",
        [] {
          // The lead count is lowered first, because SetBeatP fills the leads up to it.
          LeadCount = 1, SetLeadLimits(1, 0), SetBeatP({0, 8});
        },
        {kLowAtrialP, kLowAtrialP}}});
}

TEST(PTypes, APWaveIsAbsentOnlyWhereItWouldHaveShown) {
  const auto type = [] {
    Conclude();
    return int{PWaveTypes[CurrentBeat]};
  };
  const auto start = [] {
    StartSinusBeat();
    SetBeatP({0, 0}, 0);
  };
  // A type of 0 leaves the question open. Noise, a sloping baseline, a hidden wave or a height of
  // 4 in one lead is enough for that, and kNoPWave is left for leads that are flat and quiet.
  ExpectCases<int>(start, type,
                   {{"flat leads", [] {}, kNoPWave},
                    {"restless leads", [] { MaxWaveAmplitude.Fill(5); }, 0},
                    {"sloping leads", [] { SegmentBaselineSlope[1] = SegmentBaselineSlope[2] = -0.6; }, 0},
                    {"a wave in one",
                     [] {
                       SetLeadP(1, {4, 0});
                     },
                     0},
                    {"a hidden wave", [] { HiddenAtrialWaveAmplitude[CurrentBeat] = 4; }, 0},
                    {"flutter, judged as a flat P", [] { BeatAtrialWaveSum[CurrentBeat] = 4; }, kOtherAtrialP}});
}

TEST(PTypes, PQIsConfirmedByAUsualDuration) {
  // With a usual duration of 40 both limits are exclusive: the beat must stay below 50, a quarter
  // more, and above 20, the half.
  for (const auto& [duration, confirmed] : {std::pair{49, 1}, {50, 0}, {21, 1}, {20, 0}}) {
    StartSinusBeat();
    CurrentPReference().RefPDuration = 40;
    BeatPDuration[CurrentBeat] = duration;
    Conclude();
    EXPECT_EQ(BeatPConfirmed[CurrentBeat], confirmed) << duration;
  }
}

TEST(PTypes, ThreeInvertedBeatsAreLearntAndThreeUprightOnesEndThem) {
  StartSinusBeat();
  GoOn(3, {12, 0});
  GoOn(1, {0, 9}, 30);
  GoOn(1, {0, 10}, 31);
  EXPECT_EQ(CurrentPType, kSinusP);
  GoOn(1, {0, 10}, 32);
  EXPECT_EQ(CurrentPType, kLowAtrialP);
  // The change is entered at the first of the three inverted beats, although it is only decided at
  // the third.
  EXPECT_EQ(PTypeChangeCodes[SecondPreviousBeat], 12);
  EXPECT_EQ(BeatPRecurrence[SecondPreviousBeat], kLikeRecentP);
  EXPECT_EQ(LearnedPTypeCount, 2);
  // The new type is the mean of the three beats: a PQ of 31 from 30, 31 and 32, and a depth of 29
  // / 3. Rounded to 10 in each of three leads, that gives the sum of 30.
  EXPECT_EQ(CurrentPReference().RefPQ, 31);
  EXPECT_FLOAT_EQ(CurrentPReference().RefNegativeMean[1], 29.0F / 3);
  EXPECT_EQ(CurrentPReference().RefNegativeSum, 30);
  EXPECT_EQ(PReferenceCopy[kLowAtrialP].RefPQ, 0);

  PReference& sinus = PReferenceTable[kSinusP];
  sinus.RefLeadValid[3] = sinus.RefPositive[3] = 0;
  GoOn(2, {11, 0});
  EXPECT_EQ(CurrentPType, kLowAtrialP);
  GoOn(1, {11, 0});
  EXPECT_EQ(CurrentPType, kSinusP);
  EXPECT_EQ(PTypeChangeCodes[SecondPreviousBeat], 21);
  EXPECT_EQ(sinus.RefPositive[3], 11) << "a lead that it lacked";
}

TEST(PTypes, ExtrasystolesTeachNothing) {
  StartSinusBeat();
  GoOn(2, {0, 10});
  // The mark falls on the second of four inverted beats, so any three in a row include it.
  BeatClasses[CurrentBeat] = kSupraventricularBeat;
  GoOn(2, {0, 10});
  EXPECT_FALSE(IsKnownPType(kLowAtrialP));
}

TEST(PTypes, AMuchHigherPWaveTakesOverTheSinusType) {
  StartSinusBeat();
  SetKnownType(kSinusP, {4, 0});
  // Only the working table gets the 5, while the copy keeps 4. The old type turns up in its new
  // place with 4, so it is taken from the copy.
  PReferenceTable[kSinusP].RefPositive[1] = 5;
  GoOn(3, {14, 0});
  EXPECT_EQ(CurrentPType, kSinusP);
  EXPECT_EQ(PTypeChangeCodes[SecondPreviousBeat], 31);
  EXPECT_EQ(Phases(CurrentPReference()), std::pair(14, 0));
  EXPECT_EQ(Phases(PReferenceTable[kOtherAtrialP]), std::pair(4, 0));
  EXPECT_EQ(Phases(PReferenceCopy[kOtherAtrialP]), std::pair(4, 0));
}

TEST(PTypes, ANewTypeBeyondAnOuterOneChangesPlacesWithIt) {
  // A depth of 3 lies between the upright sinus P wave and the new depth of 14. Without the lock
  // the new type therefore takes the place of the low atrial one, which moves to kOtherAtrialP.
  // With the lock the new type stays there, and the sinus type remains the current one.
  for (const int lock : {0, 1}) {
    StartSinusBeat();
    SetKnownType(kLowAtrialP, {0, 3});
    PTypeSwitchLock = lock;
    GoOn(2, {0, 14});
    // The beat has matched no type.
    SetBeatCount(BeatCount + 1);
    SecondPreviousComplex() = PreviousComplex() = CurrentComplex();
    SetBeatP({0, 14});
    SettlePQConsensus(findings);
    CompareWithRecentPWaves();
    BeatPShape shape = StoreLeadPWaves();
    CompareWithPTypes(findings, shape);
    FollowAtrialRhythm(findings, shape);

    EXPECT_EQ(CurrentPType, lock ? kSinusP : kLowAtrialP);
    EXPECT_EQ(Phases(PReferenceTable[kLowAtrialP]), std::pair(0, lock ? 3 : 14));
    EXPECT_EQ(Phases(PReferenceTable[kOtherAtrialP]), std::pair(0, lock ? 14 : 3));
  }
}

TEST(PTypes, RecurrenceGoesByTheBeatsBefore) {
  const auto start = [] {
    StartSinusBeat();
    GoOn(3, {12, 0});
  };
  const auto verdict = [] { return int{BeatPRecurrence[CurrentBeat]}; };
  ExpectCases<int>(start, verdict,
                   {{"clean sinus P", [] {}, kLikeRecentP},
                    {"lower, once",
                     [] {
                       GoOn(1, {8, 0});
                     },
                     0},
                    {"lower, three times",
                     [] {
                       GoOn(3, {8, 0});
                     },
                     kLikeRecentP},
                    {"much lower",
                     [] {
                       GoOn(1, {5, 0});
                     },
                     kUnlikeRecentP},
                    {"riding on the T wave",
                     [] {
                       // The short RR has to be set before GoOn, which analyses the beat at once.
                       // It excuses a low P wave, but not an inverted one.
                       CurrentComplex().RR = Dur500, GoOn(1, {5, 0});
                     },
                     0},
                    {"but inverted",
                     [] {
                       CurrentComplex().RR = Dur500, GoOn(1, {0, 9});
                     },
                     kUnlikeRecentP},
                    {"in noise",
                     [] {
                       AllWaveAmplitudeSum.Fill(5), GoOn(1, {5, 0});
                     },
                     0}});

  start();
  // The deviation belongs to the beat that GoOn is about to leave behind, and so it counts as
  // noise before the next one.
  BeatRepolDeviation[CurrentBeat][1] = 9;
  GoOn(1, {12, 0});
  EXPECT_EQ(CurrentComplex().ComplexPrecedingNoise[1], 4);
}

TEST(PReferenceUpdate, FollowsARepeatedPWaveSlowly) {
  StartSinusBeat();
  PReference& type = CurrentPReference();
  type.RefLeadValid[2] = 0;
  LeadPComposite.Fill(1);
  GoOn(1, {37, 0}, 50);
  UpdatePReference();
  EXPECT_EQ(type.RefPQ, 40) << "not repeated yet";

  GoOn(1, {37, 0}, 50);
  LeadPSimilar[1][3] = 0;
  UpdatePReference();
  EXPECT_EQ(type.RefPQ, 43);
  EXPECT_EQ(type.RefSwing[1], 13);
  EXPECT_EQ(type.RefPositiveExtreme[1], 13);
  EXPECT_EQ(type.RefNotchVotes[1], 1);
  EXPECT_EQ(type.RefPositiveMid[2], 37) << "a new lead starts with the beat";
  EXPECT_EQ(type.RefNotchVotes[2], kMaxNotchVotes);
  // Lead 1 has moved one step from 12 towards 37, lead 2 was unknown and takes the whole 37, and
  // lead 3 keeps its 12 because it was marked as not similar.
  EXPECT_EQ(type.RefPositiveSum, 13 + 37 + 12);
}

// A type may follow its beats only part of the way to its neighbour. From {20, 0} towards {0, 20}
// the sinus type stops after two thirds, at {7, 13}, and with a third type at {6, 6} already at
// {11, 4}. Beats of {30, 0} lead away from the others and are followed to the end.
TEST(PReferenceUpdate, StopsShortOfTheNeighbouringType) {
  const struct {
    int type;
    bool with_third_type;
    PPhases beats;
    std::pair<int, int> reached;
  } cases[]{
      {kSinusP, false, {0, 20}, {7, 13}},     {kSinusP, true, {0, 20}, {11, 4}},
      {kSinusP, true, {30, 0}, {30, 0}},      {kLowAtrialP, false, {20, 0}, {13, 7}},
      {kOtherAtrialP, true, {20, 0}, {6, 3}}, {kOtherAtrialP, true, {0, 20}, {1, 6}},
  };
  for (const auto& c : cases) {
    StartSinusBeat();
    SetKnownType(kSinusP, {20, 0});
    SetKnownType(kLowAtrialP, {0, 20});
    if (c.with_third_type) SetKnownType(kOtherAtrialP, {6, 6});
    SetBeatP(c.beats);
    StoreLeadPWaves();
    // The type is set by hand, since beats so unlike it would not be given to it by comparison.
    PWaveTypes[CurrentBeat] = CurrentPType = c.type;
    PAlikeRecent[1] = 1;
    LeadPSimilar.Fill(1);
    for (int beat = 0; beat < 150; ++beat) UpdatePReference();
    EXPECT_EQ(Phases(CurrentPReference()), c.reached) << "type " << c.type;
  }
}

}  // namespace
}  // namespace ecg::atrial::by_hand
