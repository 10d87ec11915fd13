/*
 * Draws ECG beats as straight lines between corners and checks which wave points, sizes and grade
 * a search gets from them. Whole searches take their stretch from SearchBegin and SearchEnd and
 * leave their outcome in WaveSearchResult and, for the next search, in SearchBegin. Single phases
 * run on a WaveSearch that starts with hand-made points, so a rule can be tested without the
 * phases before it. A last test steps the phases over random noise and checks that they come to an
 * end. The state is global, so a lead has to be drawn before it is searched.
 */
#include "monitoring/wave_search/wave_search.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "drawn_lead.h"
#include "record_analysis/qrs/qrs_point_search.h"
#include "recording/working_files.h"

namespace ecg::wave_search {
namespace {

const std::vector<Corner> kNormalQrs = {{100, 0}, {104, -20}, {110, 100}, {115, -30}, {121, 0}};

// Sets both bounds anew on every call, because a search moves SearchBegin. Read the new value
// before calling this again.
int Search(int begin, int end, WaveSearchMode mode = {}) {
  SearchBegin = begin;
  SearchEnd = end;
  FindWaveComponents(kDrawnLead, 0, 0, mode);
  return WaveSearchResult.Grade;
}

// The end pointer isn't included, so this copies seven points: onset, Q, R, S, second R, second S
// and QRS end.
QrsPoints FoundPoints() { return {&WaveSearchResult.Points[kOnsetPoint], &WaveSearchResult.Points[kTOnsetPoint]}; }

std::vector<int> Values(const LeadElements& set) { return {set.begin(), set.end()}; }

TEST(WaveSearchShapes, NamesTheWaves) {
  const struct {
    const char* shape;
    std::vector<Corner> corners;
    int begin;
    QrsPoints points;
    // Left out, the notch isn't checked. The two notched cases expect 107, one sample behind the
    // first peak of R at 106, and 114, the bump between the two troughs of S.
    int notch = kNone;
  } cases[] = {
      {"qRs", kNormalQrs, 111, {100, 104, 110, 115, kNone, kNone, 121}},
      {"QS", {{100, 0}, {110, -120}, {122, 0}}, 103, {99, kNone, 100, 110, kNone, kNone, 122}},
      {"rSR'",
       {{100, 0}, {105, 40}, {112, -60}, {120, 80}, {128, -20}, {132, 0}},
       106,
       {100, kNone, 105, 112, 120, 128, 132}},
      {"rSR' from its second downstroke",
       {{100, 0}, {105, 40}, {112, -60}, {120, 80}, {128, -20}, {132, 0}},
       122,
       {100, kNone, 105, 112, 120, 128, 132}},
      {"notched R",
       {{100, 0}, {106, 90}, {110, 50}, {115, 120}, {122, -20}, {126, 0}},
       116,
       {100, kNone, 115, 122, kNone, kNone, 126},
       107},
      {"notched S",
       {{100, 0}, {104, 40}, {110, -100}, {114, -50}, {118, -120}, {126, 0}},
       105,
       {100, kNone, 104, 118, kNone, kNone, 126},
       114},
      {"from the fall of a P wave close before it",
       {{80, 0}, {88, 20}, {96, 0}, {100, 0}, {106, 120}, {112, -30}, {118, 0}},
       89,
       {100, kNone, 106, 112, kNone, kNone, 118}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.shape);
    StartDrawnLead(c.corners);
    EXPECT_GE(Search(c.begin, c.begin + 3), kVeryGoodLead);
    EXPECT_EQ(FoundPoints(), c.points);
    if (c.notch != kNone) {
      EXPECT_EQ(WaveSearchResult.Points[kNotchPoint], c.notch);
    }
  }
}

TEST(WaveSearchShapes, MeasuresTheWavesAndSkipsTheTWave) {
  std::vector<Corner> beat = kNormalQrs;
  beat.insert(beat.end(), {{130, 0}, {165, 50}, {190, 0}});
  StartDrawnLead(beat);
  ASSERT_EQ(Search(111, 114), kCleanLead);
  EXPECT_EQ(Values(WaveSearchResult.SetA), (std::vector{0, 20, 100, 30, 0, 0, 0, 0, 0, 0, 22, 0, 130, 100, 30, 0}));
  // Widths in samples: Q crosses back to zero at 105 and R just before 114, which gives 5, 8 and
  // 8. Together they are the 21 from the onset at 100 to the end at 121.
  EXPECT_EQ(Values(WaveSearchResult.SetB), (std::vector{0, 5, 8, 8, 0, 0, 21, 0, 0, 0, 79, 0, 32, 10, 15, 0}));
  EXPECT_EQ(Values(WaveSearchResult.SetC), (std::vector{0, 4, 5, 5, 0, 0, 0, 0, 0, 0, 0, 0, 5, 5, 5, 0}));
  EXPECT_EQ(WaveSearchResult.Points[kFirstTPoint], 165);
  EXPECT_EQ(SearchBegin, 179);
}

TEST(WaveSearchShapes, RejectsWhatIsTooLargeOrTooSmall) {
  const struct {
    int height;
    bool relaxed;
    int resume;  // 0 = accepted
  } cases[] = {{1400, false, 0}, {1401, false, 166}, {18, false, 0}, {17, false, 120}, {17, true, 0}, {9, true, 120}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.height);
    StartDrawnLead({{100, 0}, {108, c.height}, {116, 0}});
    // Heights of 18 and 1400 still pass, 17 and 1401 don't. Relaxed mode lets 17 through but not
    // 9.
    EXPECT_EQ(Search(108, 116, {.relaxed = c.relaxed}) == kMissingLead, c.resume != 0);
    if (c.resume != 0) {
      // After a rejection the search goes on behind the wave that ends at 116: 50 samples later if
      // it was too tall, 4 if it was too small.
      EXPECT_EQ(SearchBegin, c.resume);
    }
  }
}

TEST(WaveSearchShapes, BoundsOutsideTheWindowFindNothing) {
  StartDrawnLead(kNormalQrs);
  for (const int end : {kNoPosition, 15'000}) {
    // A successful search fills the result first, so a failed one that left the old grade in place
    // would be noticed.
    ASSERT_EQ(Search(111, 114), kCleanLead);
    EXPECT_EQ(Search(111, end), kMissingLead);
    EXPECT_EQ(SearchBegin, 111);
  }
}

TEST(WaveSearchShapes, TakesAStimulusOutOfTheComplex) {
  // The spike of 150 lasts from 100 to 102. What remains is a slow S down to -120 at 118, without
  // any R.
  const std::vector<Corner> paced = {{100, 0}, {101, 150}, {102, 0}, {118, -120}, {135, 0}};
  StartDrawnLead(paced);
  PacemakerFlag = 1;
  PacingChamber = kVentricularPacing;
  ASSERT_GE(Search(101, 104), kGoodLead);
  EXPECT_EQ(WaveSearchResult.SpikeAmplitudes[1], 150);
  EXPECT_EQ(WaveSearchResult.StimulusPosition, 100);
  EXPECT_EQ(WaveSearchResult.StimulusEnd, 102);
  EXPECT_EQ(WaveSearchResult.SetA[kRElement], 0);

  // An atrial stimulus can't be part of a QRS. Nothing is left of the one before.
  PacingChamber = kAtrialPacing;
  Search(101, 104);
  EXPECT_EQ(WaveSearchResult.SetA[kRElement], 150);
  EXPECT_EQ(WaveSearchResult.StimulusPosition, kNone);
  EXPECT_EQ(WaveSearchResult.StimulusEnd, kNone);
}

TEST(WaveSearchPhases, CorrectThePoints) {
  const struct {
    const char* what;
    Phase phase;
    std::vector<Corner> corners;
    // Points in the order of FoundPoints, with an error that the drawing reveals. In the hump case
    // the Q at 108 is the true onset, so it moves to the first place and leaves kNone behind.
    QrsPoints before;
    QrsPoints after;
  } cases[] = {
      {"a downstroke that runs into an inverted T",
       Phase::kCompleteLeftSide,
       {{100, 0}, {108, 100}, {118, 0}, {148, -90}},
       {100, kNone, 108, 148, kNone, kNone, 149},
       {100, kNone, 108, 119, kNone, kNone, 119}},
      {"a Q limb that comes down from the T wave",
       Phase::kCorrectSlowDescents,
       {{40, 90}, {55, 0}, {60, 80}, {66, -30}, {70, 0}},
       {40, 55, 60, 66, kNone, kNone, 70},
       {55, kNone, 60, 66, kNone, kNone, 70}},
      {"a Q limb that is gentle at first",
       Phase::kCorrectSlowDescents,
       {{100, 0}, {116, -8}, {121, -38}, {127, 100}, {133, -20}, {137, 0}},
       {100, 121, 127, 133, kNone, kNone, 137},
       {116, 121, 127, 133, kNone, kNone, 137}},
      {"a last descent that peters out",
       Phase::kCorrectSlowDescents,
       {{100, 0}, {106, 100}, {116, 0}, {136, -20}},
       {100, kNone, 106, 136, kNone, kNone, 137},
       {100, kNone, 106, 116, kNone, kNone, 116}},
      {"a hump before the complex",
       Phase::kDropPrecedingWave,
       {{92, 0}, {100, 20}, {108, 0}, {115, 100}, {121, -20}, {125, 0}},
       {100, 108, 115, 121, kNone, kNone, 125},
       {108, kNone, 115, 121, kNone, kNone, 125}},
      {"a small complex without its upstroke",
       Phase::kRebuildSmallComplex,
       {{96, 0}, {102, 30}, {112, 30}, {118, 0}},
       {111, kNone, 112, 118, kNone, kNone, 119},
       {96, kNone, 112, 118, kNone, kNone, 119}},
      {"an onset in the trough of an inverted T",
       Phase::kCheckLevelStep,
       {{20, -40}, {40, 0}, {45, 100}, {51, -20}, {55, 0}},
       {20, kNone, 45, 51, kNone, kNone, 55},
       {40, kNone, 45, 51, kNone, kNone, 55}},
      {"a T wave taken for a second R",
       Phase::kCutOffLateWave,
       {{100, 0}, {106, 100}, {112, -60}, {120, 0}, {150, 30}, {170, 0}},
       {100, kNone, 106, 112, 150, 170, 171},
       {100, kNone, 106, 112, kNone, kNone, 120}},
      {"an end on a peak",
       Phase::kFollowLateDescent,
       {{100, 0}, {106, 100}, {112, -20}, {118, 90}, {148, 0}},
       {100, kNone, 106, 112, kNone, kNone, 118},
       {100, kNone, 106, 112, kNone, kNone, 147}},
      {"an upstroke behind a flat trough",
       Phase::kExtendSides,
       {{100, 0}, {106, 100}, {114, -90}, {126, -90}, {131, 0}},
       {100, kNone, 106, 114, kNone, kNone, 115},
       {100, kNone, 106, 114, kNone, kNone, 125}},
      {"a slow start before a deep S",
       Phase::kAcceptComplex,
       {{100, 0}, {112, 10}, {122, 0}, {130, -120}, {140, 0}},
       {100, kNone, 112, 130, kNone, kNone, 140},
       {122, kNone, 122, 130, kNone, kNone, 140}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    StartDrawnLead(c.corners);
    QrsFallAmplitude = 130;
    WaveSearch search = SearchWith(c.before);
    search.RunPhase(c.phase);
    EXPECT_EQ(PointsOf(search), c.after);
  }
}

TEST(WaveSearchPhases, RestartWithoutTheWaveBefore) {
  const struct {
    Phase phase;
    std::vector<Corner> corners;
    QrsPoints points;
    // The limit lies to the right of the old onset, 40 against 20 and 108 against 99, which keeps
    // the next attempt off the wave just rejected.
    int left_limit;
  } cases[] = {
      {Phase::kSplitOffSlowFirstWave,
       {{20, 0}, {60, 60}, {66, -40}, {72, 0}},
       {20, kNone, 60, 66, kNone, kNone, 72},
       40},
      {Phase::kCheckLevelStep,
       {{100, 0}, {110, -30}, {116, -30}, {130, -170}},
       {99, kNone, 100, 130, kNone, kNone, 131},
       108},
  };
  for (const auto& c : cases) {
    StartDrawnLead(c.corners);
    WaveSearch search = SearchWith(c.points);
    EXPECT_EQ(search.RunPhase(c.phase), Phase::kFindMainDownstroke);
    EXPECT_EQ(search.left_limit, c.left_limit);
  }
}

TEST(WaveSearchPhases, MeasureAComplexWhoseWalksAreGivenUp) {
  // A downstroke with a shelf, and a further wave behind it that ends low.
  StartDrawnLead({{20, 0}, {30, 20}, {38, -20}, {44, -20}, {60, -180}, {66, -60}, {70, -100}});
  for (const Phase phase : {Phase::kInsertWavePair, Phase::kCheckFirstWave}) {
    WaveSearch search = SearchWith({20, kNone, 30, 60, kNone, kNone, 66});
    search.QrsEnd = kNoPosition;
    search.PeakHeight = 0;
    // With four restarts behind them these phases accept what they have instead of starting over.
    // The end and the peak height, cleared above, must be filled in on this way out too.
    search.RestartCount = 4;
    SearchBegin = 70;
    EXPECT_EQ(search.RunPhase(phase), Phase::kAcceptComplex);
    EXPECT_EQ(WaveSearchResult.Grade, kNoisyLead);
    EXPECT_EQ(search.QrsEnd, search.RightPos);
    EXPECT_EQ(search.PeakHeight, 20);
  }
}

TEST(WaveSearchPhases, AnEndAtTheBendLeavesTheSecondPeakItsTrough) {
  StartDrawnLead({{100, 0}, {106, 100}, {112, -60}, {118, -10}, {130, -10}, {160, 30}, {180, 0}});
  // The end moves from 160 to the bend at 118, and the second S has to come along. Left at 130 it
  // would lie outside the complex; dropped, it would leave the second R at 117 without its
  // partner.
  WaveSearch search = SearchWith({100, kNone, 106, 112, 117, 130, 160});
  SearchBegin = 180;
  EXPECT_EQ(search.RunPhase(Phase::kJudgeDownstroke), Phase::kCompleteWalk);
  EXPECT_EQ(PointsOf(search), (QrsPoints{100, kNone, 106, 112, 117, 118, 118}));
}

TEST(WaveSearchPhases, AnUpstrokeWithoutLengthEndsTheWalk) {
  StartDrawnLead({{100, 0}, {106, 100}, {112, 0}, {130, -40}});
  EXPECT_EQ(SearchWith({100, kNone, 106, 112, kNone, kNone, 112}).RunPhase(Phase::kJudgeUpstroke),
            Phase::kCompleteWalk);
}

/// Lines and steps between random levels, with hiss on them: from slow waves to full-scale noise.
void DrawNoise(std::minstd_rand& random, int first, int last) {
  const auto up_to = [&random](int most) { return static_cast<int>(random() % (most + 1)); };
  const int amplitude = 10 << up_to(8);
  const int longest = 1 << up_to(6);
  const int hiss = up_to(1) * up_to(amplitude / 4);
  const bool has_steps = up_to(4) == 0;
  int level = 0;
  for (int position = first; position <= last;) {
    // At least 1, so that each round of the outer loop, which has no step of its own, moves on.
    const int length = 1 + up_to(longest - 1);
    const int next = up_to(2 * amplitude) - amplitude;
    for (int i = 0; i < length && position <= last; ++i) {
      // With steps the level is held and then jumps. Otherwise a line runs towards next: from 0 to
      // 80 in 4 samples it gives 0, 20, 40 and 60, and the following line starts at 80.
      PortionSignalWindow[kDrawnLead][position++] = level + (has_steps ? 0 : (next - level) * i / length) + up_to(hiss);
    }
    level = next;
  }
}

TEST(WaveSearchOnNoise, EverySearchEndsWithASoundResult) {
  constexpr int kLength = 500;
  // The fixed seed gives the same numbers in each run, so that a failure can be repeated.
  std::minstd_rand random(1);
  int found = 0;
  for (int round = 0; round < 300; ++round) {
    StartDrawnLead({{0, 0}}, round % 4 != 0);
    PacemakerFlag = round % 5 == 0;
    ReferenceRR = 60 + round;
    ConductionCode = round % 7 % 5;
    QrsFallAmplitude = 200;
    // At both ends of the window the rules look beyond it.
    const int first = std::vector{kFirstWindowPosition, -kLength / 2, kLastWindowPosition - kLength}[round % 3];
    DrawNoise(random, first, first + kLength);

    // Starts are five apart and ends four behind them, so the stretches don't overlap. That makes
    // 100 searches a round.
    for (int begin = first; begin < first + kLength; begin += 5) {
      SearchBegin = begin;
      SearchEnd = begin + 4;
      WaveSearch search(kDrawnLead, begin - round % 100, 0, {begin % 7 == 0, begin % 3 == 0, begin % 4 == 0});
      int phases = 0;
      // Drives the phases by hand instead of through FindWaveComponents, so that they can be
      // counted. The limit of 500 turns an endless cycle of restarts into a failure.
      for (Phase phase = Phase::kFindMainDownstroke; phase != Phase::kDone; phase = search.RunPhase(phase)) {
        ASSERT_LT(++phases, 500) << "round " << round << " at " << begin;
      }
      if (WaveSearchResult.Grade == kMissingLead) continue;
      ++found;
      // A complex may lack Q and the second pair of waves, but not these six points.
      for (const int point : {kOnsetPoint, kRPoint, kSPoint, kQrsEndPoint, kTopPoint, kBottomPoint}) {
        ASSERT_TRUE(IsPosition(WaveSearchResult.Points[point])) << "round " << round << " at " << begin;
      }
      ASSERT_EQ(IsPosition(search.SecondR), IsPosition(search.SecondS));
    }
  }
  // Out of 30,000 searches. Without this, the checks above would also pass if nothing were ever
  // found.
  EXPECT_GT(found, 5'000);
}

}  // namespace
}  // namespace ecg::wave_search
