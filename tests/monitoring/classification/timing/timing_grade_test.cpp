/*
 * Checks how UpdateReferenceRR grades the timing of a beat and renews the reference interval when
 * it is due. StartAround lays clean beats so that the fifth is current, with two intervals up to
 * it and two behind it. Cases then alter classes, lead codes or wave points before the call. The
 * results are read from globals such as TimingGrade, TimingFactor and ReferenceRR, and a further
 * case begins with new beats.
 */
#include <gtest/gtest.h>

#include <functional>
#include <tuple>

#include "monitoring/p_waves/p_reference.h"
#include "record_analysis/cycle_tables.h"
#include "support/clean_beats.h"

namespace ecg {
namespace {

/// Three regular beats, and then these intervals around the beat under analysis.
void StartAround(int previous, int current, int next, int second_next) {
  StartCleanBeats(3, {200, 200, 200, previous, current, next, second_next});
}

TEST(TimingGrades, FollowTheIntervalsAroundTheBeat) {
  struct Case {
    const char* what;
    int previous, current, next, second_next;
    int grade;
    std::function<void()> change = [] {};
  };
  // Returns the change instead of making it, because it must run after StartAround has set up the
  // beats of the case.
  const auto after = [](int beat_class) { return [=] { BeatClasses[PreviousBeat] = beat_class; }; };
  // Takes a plain function pointer, so only lambdas without captures can be passed. LeadCount is
  // read when the change runs, not when the table is built.
  const auto in_all_leads = [](void (*change)(int)) {
    return [=] {
      for (int lead = 1; lead <= LeadCount; ++lead) change(lead);
    };
  };
  // With a cycle of 200, it's the sum of the intervals on both sides that tells the cases apart.
  // 172 + 228 is exactly two cycles, a compensated beat, whereas 175 + 340 is well beyond them.
  // 100 + 105 is about one cycle, so the beat is interpolated. In the last row the onset comes at
  // 180, but the peaks are moved by 22 to 202 and count as on time.
  const Case cases[]{
      {"regular", 200, 200, 200, 200, kOnTimeGrade},
      {"slow and regular", 200, 300, 300, 300, kOnTimeGrade},
      {"early, no pause", 200, 175, 200, 200, kEarlyGrade},
      {"early with a pause", 200, 172, 228, 200, kCompensatedGrade},
      {"very early with a pause", 200, 130, 270, 200, kLongNextRRGrade},
      {"overlong pause", 200, 175, 340, 200, kOverlongPauseGrade},
      {"interpolated", 200, 100, 105, 200, kInterpolatedGrade},
      {"within the QT", 200, 60, 140, 200, kWithinQtGrade},
      {"first of a fast run", 200, 130, 130, 130, kCompensatedGrade},
      {"behind an interpolated beat", 100, 105, 200, 200, kOnTimeGrade, after(kVentricularBeat)},
      {"on the T of a ventricular beat", 130, 75, 320, 200, kOverlongPauseGrade, after(kVentricularBeat)},
      {"behind an artefact, no distinct pause", 200, 150, 215, 200, kEarlyGrade, after(kArtefactBeat)},
      {"own beat behind a paced one", 200, 160, 200, 200, kOnTimeGrade,
       [] {
         PacemakerFlag = 1;
         BeatClasses[PreviousBeat] = kPacedBeat;
         BeatSubtype[PreviousBeat] = kVentricularPacing;
       }},
      {"no good lead", 200, 130, 270, 200, kEarlyGrade,
       in_all_leads([](int lead) { CurrentComplex().LeadCodes[lead] = kUnsteadyLead; })},
      {"only the onset is early, not the peaks", 200, 180, 225, 200, kOnTimeGrade,
       in_all_leads([](int lead) { CurrentComplex().WavePoints[lead][kTopPoint] += 22; })},
  };
  for (const Case& c : cases) {
    StartAround(c.previous, c.current, c.next, c.second_next);
    c.change();
    UpdateReferenceRR();
    EXPECT_EQ(TimingGrade, c.grade) << c.what;
    EXPECT_FLOAT_EQ(TimingFactor, static_cast<float>(c.current) / c.next) << c.what;
  }
}

// The age of the reference decides. Up to 1250 samples, five seconds, it stays. One sample later
// it moves halfway, from 200 towards 181, where 190.5 becomes 190. At 1876 it is replaced
// outright. An interval of 145 is a rate of 103, above the limit of 90, and is believed only after
// more than 30,000 samples, two minutes.
TEST(TimingGrades, SteadyRhythmRenewsAReferenceThatIsDue) {
  struct Case {
    const char* what;
    int interval, age, reference;
  };
  const Case cases[]{
      {"not due", 181, 1250, 200},
      {"half the way, to the even value", 181, 1251, 190},
      {"an old one is replaced", 181, 1876, 181},
      {"out of reach", 130, 20'000, 200},
      {"sudden tachycardia", 145, 30'000, 200},
      {"that has lasted two minutes", 145, 30'001, 145},
  };
  for (const Case& c : cases) {
    StartAround(c.interval, c.interval, c.interval, c.interval);
    NormalRateLimit = 90;
    ReferenceRRPosition = CurrentComplex().AbsoluteOnset - c.age;
    UpdateReferenceRR();
    // The first call has just renewed the reference where it was due, so a second one must not
    // move it another step.
    UpdateReferenceRR();  // moves nothing further
    EXPECT_EQ(ReferenceRR, c.reference) << c.what;
    EXPECT_EQ(MeanRR, c.interval) << c.what;
  }

  // The two intervals of 90 around the ventricular beat add up to the usual 180, which becomes the
  // reference. The heart rate still comes from the single interval: 15000 / 90 is 167.
  StartCleanBeats(3, {180, 180, 180, 90, 90, 180, 180});
  BeatClasses[PreviousBeat] = kVentricularBeat;
  ReferenceRRPosition = -2000;
  UpdateReferenceRR();
  EXPECT_EQ(ReferenceRR, 180) << "the intervals around an interpolated beat are one cycle";
  EXPECT_EQ(RecordHeartRate, 167);

  // Behind P waves that aren't conducted, the PQ changes from beat to beat.
  for (const auto& [previous_p, previous_pq, reference] :
       {std::tuple(kSinusP, 45, 160), std::tuple(kSinusP, 46, 200), std::tuple(kLowAtrialP, 45, 200)}) {
    StartAround(160, 160, 160, 160);
    // Ventricular beats can renew the reference only if their P waves look conducted. A PQ of 45
    // beside 40 is accepted, but 46 is not, and neither is a P of another type.
    for (int beat = SecondPreviousBeat; beat <= PreviousBeat; ++beat) {
      BeatClasses[beat] = kVentricularBeat;
      PWaveTypes[beat] = kSinusP;
      BeatPQ[beat] = 40;
    }
    PWaveTypes[PreviousBeat] = previous_p;
    BeatPQ[PreviousBeat] = previous_pq;
    ReferenceRRPosition = -2000;
    UpdateReferenceRR();
    EXPECT_EQ(ReferenceRR, reference);
  }
}

TEST(TimingGrades, WithoutANextIntervalOnlyTheHistoryIsCompared) {
  // A next interval of 0 means there is none. The factor then stays at 1 instead of dividing by
  // zero, the beat counts as on time and no heart rate is given.
  StartAround(200, 150, 0, 200);
  RrTrendIndex = 12;
  RrTrend[1] = 100;
  RrTrend[11] = 200;
  UpdateReferenceRR();
  EXPECT_EQ(RRAboveRecentReference, 0);
  // Entry 2 lies ten places before the index of 12. Filling it is all that changes between the two
  // calls, and it turns the comparison with the history round.
  RrTrend[2] = 160;
  UpdateReferenceRR();
  EXPECT_EQ(RRAboveRecentReference, 1);
  EXPECT_EQ(TimingGrade, kOnTimeGrade);
  EXPECT_EQ(TimingFactor, 1.0F);
  EXPECT_EQ(RecordHeartRate, 0);
}

}  // namespace
}  // namespace ecg
