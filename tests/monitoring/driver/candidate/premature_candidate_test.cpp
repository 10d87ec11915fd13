/*
 * Checks how a candidate shortly after complex 1 is told from a T wave or a disturbance. Two
 * measures come first, the score of its small leads and the excess of its T wave;
 * IsFalsePrematureCandidate then weighs size, likeness to the T wave, steepness, noise and pacing.
 * ScreenPrematureCandidate stands before all this and lets through candidates that are not early
 * or that match well. The rows change one formless candidate of full size.
 */
#include "monitoring/driver/candidate/premature_candidate.h"

#include "monitoring/driver/steady_window.h"

namespace ecg::driver {
namespace {

/// A candidate of full size but without a form, within the QT of complex 1.
void StartWithPrematureCandidate() {
  StartSteadyWindow();
  SpaceComplexes({200, 200, 200, 80});
  MakeFormless(kNewComplex);
}

TEST(PrematureCandidate, SmallLeadScore) {
  // With three leads, a score of 3 is 1 for each lead and 1.5 is a half for each. The step lies
  // between sizes of 30 + 14 and 30 + 15. Without any form to compare with, the score is far
  // higher, 12.
  ExpectCases<float>(
      StartWithPrematureCandidate, SmallLeadScoreOfCandidate,
      {
          {"full size", [] {}, 0},
          {"a quarter of the form", [] { ShapeAllLeads(NewComplex(), 30, 14); }, 3},
          {"a third of the form", [] { ShapeAllLeads(NewComplex(), 30, 15); }, 1.5},
          {"lead codes",
           [] {
             NewComplex().LeadCodes = {ShortInt(kJumpingLead), ShortInt(kMissingLead), ShortInt(kNoisyLead)};
           },
           1.5},
          {"as small as another form",
           [] {
             ShapeAllLeads(NewComplex(), 30, 14);
             ShapeAllLeads(FormTable[kChangedForm], 30, 14);
             // A form with a count of 0 does not exist for the comparison, as the last row shows,
             // so the changed form needs at least one complex.
             FormTable[kChangedForm].ComplexCount = 1;
           },
           0},
          {"no form", [] { FormTable[kMainForm].ComplexCount = 0; }, 12},
      });
}

// Works on lead 1 alone; SetA takes the amplitude and SetC the duration of the same element.
void SetTPhase(int element, int amplitude, int duration) {
  NewComplex().SetA[1][element] = amplitude;
  NewComplex().SetC[1][element] = duration;
}

TEST(PrematureCandidate, TWaveExcess) {
  const auto start = [] { StartWithPrematureCandidate(), SetTPhase(kFirstTElement, -50, 40); };
  // A second phase with a duration of 19 is taken off, 50 - 20 = 30, but one of 20 is not. Flutter
  // leaves three quarters, 37.5 rounded to 38. A steep wave of 241 comes back negative, so the
  // sign matters to whoever uses the result.
  ExpectCases<int>(start, TWaveExcessOfCandidate,
                   {
                       {"long and gentle", [] {}, 50},
                       {"short second phase", [] { SetTPhase(kSecondTElement, 20, 19); }, 30},
                       {"neither short nor long", [] { SetTPhase(kSecondTElement, 20, 20); }, 50},
                       {"steep", [] { SetTPhase(kFirstTElement, 241, 40); }, -241},
                       {"flutter", [] { AtrialTrainBeatCount = 2; }, 38},
                       {"ends too late", [] { NewComplex().TEnd = NewComplex().Onset + 112; }, 0},
                   });
}

void MakeSlowWave(int leads) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // Leads up to the given number become low and slow, and the rest stay high enough to speak for
    // a beat.
    ShapeLead(NewComplex(), lead, lead <= leads ? 29 : 110, 0);
  }
}

TEST(PrematureCandidate, Verdict) {
  // Weak in every lead, so that the QT doesn't let it pass.
  const auto start = [] { StartWithPrematureCandidate(), NewComplex().WeakLeadCount = 3; };
  // The rows set the shared SmallLeadScore themselves, so the verdict is tested apart from the
  // measuring. A score of 2.5 condemns the candidate even at 163, 1.5 does so at the 80 of the
  // start but not at 163, and 1 not even at 80.
  ExpectCases<bool>(
      start, [] { return IsFalsePrematureCandidate(0); },
      {
          {"large and steep", [] {}, false},
          {"small, however late", [] { SmallLeadScore = 2.5, NewComplex().RR = 163; }, true},
          {"fairly small and utterly unlike", [] { SmallLeadScore = 2, NewComplex().RR = 163; }, true},
          {"somewhat small, late enough", [] { SmallLeadScore = 1.5, NewComplex().RR = 163; }, false},
          {"somewhat small, very early", [] { SmallLeadScore = 1.5; }, true},
          {"small in one lead", [] { SmallLeadScore = 1; }, false},
          {"like the T wave", [] { NewComplex().TWaveLikeness = kWeakTWaveMatch; }, true},
          {"like the T wave, but well shown",
           [] { NewComplex().TWaveLikeness = kWeakTWaveMatch, NewComplex().RR = 94, NewComplex().WeakLeadCount = 2; },
           false},
          {"like the T wave, but paced",
           [] {
             // Even a clear likeness to the T wave gives way to a ventricular stimulus close to
             // the candidate. The distance has to be set together with the flag, as it describes
             // the stimulus of a paced rhythm.
             NewComplex().TWaveLikeness = kClearTWaveMatch;
             PacemakerFlag = 1;
             NewComplex().PCandidateDistance[kVentricularSpike] = 2;
           },
           false},
          {"like the T wave of a false complex",
           [] { NewComplex().TWaveLikeness = kWeakTWaveMatch, MakeFormless(kLatestComplex), LatestComplex().RR = 120; },
           false},
          {"slow in two leads", [] { MakeSlowWave(2); }, true},
          {"slow in one lead", [] { MakeSlowWave(1); }, false},
          {"slow, but a known extrasystole", [] { MakeSlowWave(3), NewComplex().MatchStatus = kFurtherFormMatch; },
           false},
          {"no larger than the noise",
           [] { NewComplex().LeadCodes.Fill(kGoodLead), NewComplex().ComplexNoiseMaxNear.Fill(91); }, true},
      });
}

TEST(PrematureCandidate, OnlyAnEarlyOneThatMatchesPoorlyIsScreened) {
  // The candidate is small enough to be dropped whenever it is examined, so the result tells
  // whether it was examined at all.
  const auto start = [] { StartWithPrematureCandidate(), ShapeAllLeads(NewComplex(), 20, 10); };
  const auto is_dropped = [] {
    Pass pass;
    return ScreenPrematureCandidate(pass) == Stage::kDropCandidate;
  };
  // After an interval of 200 the limit lies between 149 and 151. If complex 1 itself came after
  // 240, the limit moves up to between 163 and 164. A good match spares the candidate although it
  // comes at 80.
  ExpectCases<bool>(start, is_dropped,
                    {
                        {"early", [] { NewComplex().RR = 149; }, true},
                        {"as early as the beats before", [] { NewComplex().RR = 151; }, false},
                        {"just early enough", [] { NewComplex().RR = 163, LatestComplex().RR = 240; }, true},
                        {"hardly early", [] { NewComplex().RR = 164, LatestComplex().RR = 240; }, false},
                        {"well matched", [] { SetMatch(kNewComplex, kFurtherFormMatch, 600, 30); }, false},
                    });
}

}  // namespace
}  // namespace ecg::driver
