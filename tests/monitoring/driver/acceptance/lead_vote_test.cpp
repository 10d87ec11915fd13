/*
 * Checks the vote that decides whether a found complex is measured as a beat, withdrawn, or
 * dropped in favour of a hidden complex. A test starts with a beat that has no form, then changes
 * its size, its lead codes or the intervals around it. Size alone can settle the vote for a beat
 * on time; in a suspect place or inside a split interval, a beat needs more in its favour. The
 * number of good leads is passed in as an argument, the rest is read from the shared complex
 * window and form table.
 */
#include "monitoring/driver/acceptance/lead_vote.h"

#include "monitoring/classification/pauses.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/steady_window.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/beat_tables.h"

namespace ecg::driver {
namespace {

// Counts the good leads at the time of the call, so a case that changes the lead codes also
// changes this number.
Stage Vote() {
  return VoteOnCurrentBeat(
      {.good_leads = CountLeadsWhere([](int lead) { return CurrentComplex().LeadCodes[lead] >= kGoodLead; })});
}

void StartWithFormlessBeat(int lead_count = 3) {
  StartSteadyWindow(lead_count);
  MakeFormless(kCurrentComplex);
}

void Shape(int top, int bottom) { ShapeAllLeads(CurrentComplex(), top, bottom); }
// Intervals of 110 and 90 fill the usual 200, as if the beat had been put between two beats on
// time.
void SplitInterval() { SpaceComplexes({200, 110, 90, 200}); }

TEST(LeadVote, BeatOnTime) {
  ExpectCases<Stage>(
      [] { StartWithFormlessBeat(); }, Vote,
      {
          {"full size", [] {}, Stage::kMeasureCurrentBeat},
          {"like a P wave", [] { Shape(20, 3); }, Stage::kWithdrawCurrentBeat},
          {"one lead matches",
           [] {
             // Lead 1 alone keeps its full size and a similarity of 151; that outweighs the other
             // two leads, which look like a P wave.
             Shape(20, 3), ShapeLead(CurrentComplex(), 1, 110, 40),
                 CurrentComplex().FormMatches[0].LeadSimilarity[1] = 151;
           },
           Stage::kMeasureCurrentBeat},
          {"twice a P wave", [] { Shape(20, 4); }, Stage::kMeasureCurrentBeat},
          {"small, and against the P wave", [] { Shape(3, 20); }, Stage::kRestoreHiddenComplex},
          {"as small as the other main form", [] { Shape(20, 3), ShapeAllLeads(FormTable[kChangedForm], 20, 3); },
           Stage::kMeasureCurrentBeat},
          {"noisy everywhere", [] { CurrentComplex().LeadCodes.Fill(kNoisyLead); }, Stage::kRestoreHiddenComplex},
      });
}

TEST(LeadVote, SmallBeatInASuspectPlace) {
  // Too large for the vote, and without a short interval.
  const auto start = [] { StartWithFormlessBeat(), Shape(25, 7), SpaceComplexes({130, 180, 180, 200}); };
  ExpectCases<Stage>(
      start, Vote,
      {
          {"no suspicion", [] {}, Stage::kMeasureCurrentBeat},
          {"interpolated", [] { TimingGrade = kInterpolatedGrade; }, Stage::kWithdrawCurrentBeat},
          {"many pauses", [] { LongPauseCount = 101; }, Stage::kWithdrawCurrentBeat},
          {"in a compensatory pause",
           [] {
             // Two intervals of 150 after an early beat at 130: the beat lies in the middle of a
             // pause of 300.
             BeatClasses[PreviousBeat] = kVentricularBeat, SpaceComplexes({130, 150, 150, 200});
           },
           Stage::kWithdrawCurrentBeat},
          {"like the next beat", [] { LongPauseCount = 101, LatestComplex().SameAsPrevious = 1; },
           Stage::kMeasureCurrentBeat},
          {"large", [] { TimingGrade = kInterpolatedGrade, Shape(110, 40); }, Stage::kMeasureCurrentBeat},
          {"large, but poor leads count as small",
           [] {
             TimingGrade = kInterpolatedGrade, Shape(110, 40);
             // Leaves one usable lead of three, and the full size in that lead no longer saves the
             // beat.
             CurrentComplex().LeadCodes[1] = CurrentComplex().LeadCodes[2] = kNoisyLead;
           },
           Stage::kWithdrawCurrentBeat},
      });
}

void ShowPoorly() { CurrentComplex().LeadCodes.Fill(kUnsteadyLead); }

void AddStimulus() {
  PacemakerFlag = 1;
  // The spike lies 2 samples from the onset, so the complex may be the stimulus itself. The vote
  // then looks for a hidden complex instead of merely withdrawing the beat.
  CurrentComplex().PCandidateDistance[kVentricularSpike] = 2;
  PreviousComplex().PTemplateChoice[kVentricularSpike] = kVentricularSpike;
}

TEST(LeadVote, BeatThatSplitsAnInterval) {
  // Without changes the beat is measured, so the poor lead codes are what turns the outcome. A run
  // or a pause turns it back, but a pause does not help a beat that is low in every lead. The
  // pause is written to RR alone; the complexes stay 90 samples apart.
  ExpectCases<Stage>(
      [] { StartWithFormlessBeat(), SplitInterval(); }, Vote,
      {
          {"an interpolated extrasystole", [] {}, Stage::kMeasureCurrentBeat},
          {"voted small", [] { Shape(3, 20); }, Stage::kWithdrawCurrentBeat},
          {"poorly shown", ShowPoorly, Stage::kWithdrawCurrentBeat},
          {"poorly shown, in a run", [] { ShowPoorly(), PreviousComplex().EarlyPairFlag = 1; },
           Stage::kMeasureCurrentBeat},
          {"poorly shown, with a stimulus", [] { ShowPoorly(), AddStimulus(); }, Stage::kRestoreHiddenComplex},
          {"the atrial stimulus of the next beat",
           [] { ShowPoorly(), AddStimulus(), PTemplates.PTemplatePosition[kAtrialSpike] = 68; },
           Stage::kWithdrawCurrentBeat},
          {"poorly shown, with a pause", [] { ShowPoorly(), LatestComplex().RR = 290; }, Stage::kMeasureCurrentBeat},
          {"low in every lead, with a pause", [] { ShowPoorly(), LatestComplex().RR = 290, Shape(25, 10); },
           Stage::kWithdrawCurrentBeat},
          {"missing in the reliable leads",
           [] { CurrentComplex().LeadCodes.Fill(kMissingLead), LatestComplex().RR = 290; },
           Stage::kWithdrawCurrentBeat},
      });
}

TEST(LeadVote, SingleLead) {
  // With one lead there is no majority, so size and noise decide. 35 + 15 = 50 is a third of the
  // 150 in a lead of 110 and 40, while 30 + 9 = 39 is little more than a quarter.
  const auto start = [] { StartWithFormlessBeat(1), SplitInterval(); };
  ExpectCases<Stage>(start, Vote,
                     {
                         {"a third of the form", [] { Shape(35, 15); }, Stage::kMeasureCurrentBeat},
                         {"a third, in noise", [] { Shape(35, 15), CurrentComplex().ComplexNoiseSumWide[1] = 26; },
                          Stage::kWithdrawCurrentBeat},
                         {"a quarter", [] { Shape(30, 9); }, Stage::kWithdrawCurrentBeat},
                     });
}

}  // namespace
}  // namespace ecg::driver
