/*
 * Checks which of two complexes ChooseBetweenComplexes gives up when they follow each other too
 * closely. The returned stage drops the candidate, drops complex 1 or goes on without dropping
 * either. The rows change timing, form match, lead codes, size, QT or pacing of a common start,
 * once without and once with a pacemaker.
 */
#include "monitoring/driver/steady_window.h"
#include "recording/beat_tables.h"

namespace ecg::driver {
namespace {

/// Two equal complexes, 180 ms apart; the first one is on time.
void StartWithClosePair() {
  StartSteadyWindow();
  // The last interval is the candidate's and the third belongs to complex 1. The 45 samples are
  // the 180 ms, so a sample lasts 4 ms.
  SpaceComplexes({200, 200, 200, 45});
}

void MakeLatestEarlyAndFormless() {
  // 155 + 45 = 200, so the candidate is now on time and complex 1 is the early one.
  SpaceComplexes({200, 200, 155, 45});
  SetMatch(kLatestComplex, kNoFormMatch, 600, 30);
}

TEST(ChoiceOfTwo, WithoutPacemaker) {
  // As a tie goes against the candidate, a row that alters one property of complex 1 and yields
  // kDropLatest shows that this property tips the choice.
  ExpectCases<Stage>(
      StartWithClosePair, ChooseBetweenComplexes,
      {
          {"a tie costs the candidate", [] {}, Stage::kDropCandidate},
          {"a child", [] { PatientAge = 6; }, Stage::kTrimSingleLeadOnset},
          {"200 ms with forms", [] { NewComplex().RR = 50; }, Stage::kTrimSingleLeadOnset},
          {"200 ms without a form", [] { NewComplex().RR = 50, MakeFormless(kNewComplex); }, Stage::kDropCandidate},
          {"200 ms in a ventricular run",
           [] {
             // The beats before already follow each other at 45 to 50 samples, so a formless
             // candidate at 50 fits the run, while the row above drops it after intervals of 200.
             SpaceComplexes({50, 45, 50, 50}), MakeFormless(kNewComplex);
             BeatClasses[PreviousBeat] = BeatClasses[SecondPreviousBeat] = kVentricularBeat;
           },
           Stage::kTrimSingleLeadOnset},
          {"250 ms without a form", [] { NewComplex().RR = 62, MakeFormless(kNewComplex); },
           Stage::kTrimSingleLeadOnset},
          {"complex 1 early and formless", MakeLatestEarlyAndFormless, Stage::kDropLatest},
          {"the same after the first beat", [] { MakeLatestEarlyAndFormless(), SetBeatCount(1); }, Stage::kDropLatest},
          {"the same amid artefacts",
           [] { MakeLatestEarlyAndFormless(), BeatClasses[CurrentBeat] = BeatClasses[PreviousBeat] = kArtefactBeat; },
           Stage::kDropCandidate},
          {"the candidate fits far better", [] { SetMatch(kLatestComplex, kCurrentFormMatch, 300, 100); },
           Stage::kDropLatest},
          {"complex 1 is poorly shown", [] { LatestComplex().LeadCodes[2] = kUnsteadyLead; }, Stage::kDropLatest},
          {"complex 1 is much lower", [] { ShapeLead(LatestComplex(), 2, 70, 20); }, Stage::kDropLatest},
          {"a short QT", [] { CurrentQt = 55; }, Stage::kTrimSingleLeadOnset},
          {"only the lead codes differ", [] { CurrentQt = 60, LatestComplex().LeadCodes[1] = kVeryGoodLead; },
           Stage::kDropLatest},
      });
}

TEST(ChoiceOfTwo, WithPacemaker) {
  const auto start = [] { StartWithClosePair(), PacemakerFlag = 1, MakeLatestEarlyAndFormless(); };
  ExpectCases<Stage>(
      start, ChooseBetweenComplexes,
      {
          {"complex 1 has no stimulus", [] {}, Stage::kDropLatest},
          {"its stimulus leads to the candidate", [] { LatestComplex().PCandidateDistance[kVentricularSpike] = 2; },
           Stage::kDropLatest},
          {"only the ventricle is paced",
           [] { LatestComplex().PCandidateDistance[kVentricularSpike] = 2, PacingChamber = kVentricularPacing; },
           Stage::kDropCandidate},
          {"both formless, only the candidate is paced",
           [] { NewComplex().MatchStatus = kNoFormMatch, NewComplex().PCandidateDistance[kVentricularSpike] = 2; },
           Stage::kDropLatest},
          {"complex 1 is the atrial stimulus, 360 ms ahead",
           [] {
             // The atrial spike lies 88 samples ahead of the candidate and complex 1 lies 90
             // ahead, so the two are 2 samples apart and complex 1 is taken for the stimulus.
             SpaceComplexes({200, 200, 110, 90}), NewComplex().PCandidateDistance[kAtrialSpike] = 88;
           },
           Stage::kDropLatest},
      });
}

}  // namespace
}  // namespace ecg::driver
