/*
 * Checks how the leads of one cycle agree on a landmark. Propose writes a position per lead into
 * the shared tables; ChooseLandmarkLead then names the lead whose position is taken, or 0, while
 * VoteOnLandmarks followed by StoreVotedLandmarks settles the QRS onset of the cycle. Propose
 * starts a new record, so further landmarks have to be set after it.
 */
#include "record_analysis/delineation/landmark_vote.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "support/pulses.h"

namespace ecg {
namespace {

/// Leads 1, 2, ... show clear waves in cycle 1, with their QRS onset at 500 and a landmark at these positions.
void Propose(int landmark, const std::vector<int>& positions) {
  StartFlatRecord(static_cast<int>(positions.size()));
  for (int lead = 1; lead <= LeadCount; ++lead) {
    LeadProcessingOrder[1][lead] = lead;
    RefQrsWidth[lead] = 20;
    CycleParameters[lead][1].Fill(5.0F);
    CycleLandmarkTable[lead][1][Landmark::kQrsOnset] = 500;
    // Written after the default onset, since a proposed QRS onset has to replace the 500.
    CycleLandmarkTable[lead][1][landmark] = positions[lead - 1];
  }
}

TEST(ChooseLandmarkLead, TakesTheLeadThatMostOthersConfirm) {
  struct Case {
    const char* what;
    int landmark;
    std::vector<int> positions;
    int lead;
  };
  // Agreement is more than a count: P ends at 400 in two leads lose to 460 in three, yet P onsets
  // at 460 in five leads still give 0.
  for (const Case& c : {
           Case{"the only lead", Landmark::kTEnd, {0}, 1},
           Case{"one of two has it", Landmark::kTEnd, {600, 0}, 0},
           Case{"too far apart", Landmark::kTEnd, {600, 612}, 0},
           Case{"an onset: the earlier one", Landmark::kQrsOnset, {505, 500}, 2},
           Case{"the middle one", Landmark::kTEnd, {595, 600, 605}, 2},
           Case{"a J point: the later one", Landmark::kJPoint, {520, 522, 524, 0, 0}, 3},
           Case{"a plausible J point without support", Landmark::kJPoint, {515, 545, 530}, 3},
           Case{"a U end without apex", Landmark::kUEnd, {630, 630}, 0},
           Case{"P onsets of V3 to V5", Landmark::kPOnset, {400, 430, 460, 0, 0, 0, 0, 460, 460, 460, 460, 0}, 0},
           Case{"P ends need two others", Landmark::kPEnd, {400, 400, 460, 460, 460, 0, 0, 0, 0, 0}, 3},
       }) {
    Propose(c.landmark, c.positions);
    EXPECT_EQ(ChooseLandmarkLead(1, 1, c.landmark), c.lead) << c.what;
  }
}

TEST(VoteOnLandmarks, TakesTheSecondEarliestOnsetAndRejectsEarlyWaves) {
  Propose(Landmark::kQrsOnset, {492, 497, 500, 501, 501, 502, 503, 504});
  // The stored onset is 497: an apex at 486 lies 11 samples before it and rejects lead 1, while
  // 487 lies 10 before it and leaves lead 2 accepted.
  CycleLandmarkTable[1][1][Landmark::kQApex] = 486;
  CycleLandmarkTable[2][1][Landmark::kQApex] = 487;
  ExpectedLandmark[Landmark::kJPoint] = 540;

  VoteOnLandmarks(1, 1);
  StoreVotedLandmarks(1, 1);

  EXPECT_EQ(CycleVotedOnset[1][1], 500);
  EXPECT_EQ(CycleQrsOnset[1][1], 497);
  EXPECT_EQ(CycleRejected[1][1], kCycleRejected);
  EXPECT_EQ(CycleRejected[2][1], kCycleAccepted);
  EXPECT_EQ(CyclePoint[Landmark::kJPoint][1][1], 0);
}

TEST(VoteOnLandmarks, KeepsTheOnsetWhenTheVoteFallsIntoTheTWaveBefore) {
  Propose(Landmark::kQrsOnset, {500, 500});
  // Both leads vote 500, which is just 4 samples behind this end of T, so 505 stays.
  CycleTEnd[1][0] = 496;
  CurrentQrsOnset = 505;
  VoteOnLandmarks(1, 1);
  EXPECT_EQ(CurrentQrsOnset, 505);
}

}  // namespace
}  // namespace ecg
