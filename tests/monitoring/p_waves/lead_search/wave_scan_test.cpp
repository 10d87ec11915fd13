/*
 * Checks the lower layers of the lead search: how far the signal drops around a sample, which
 * peaks and troughs ListWaves makes of that, and where the walk along a flank ends. Signals are
 * drawn into the shared window first, and the baseline slope, where one matters, is set after
 * drawing and before the scan. The expected positions are window samples.
 */
#include "monitoring/p_waves/lead_search/wave_scan.h"

#include <gtest/gtest.h>

#include <optional>

#include "drawn_segment.h"
#include "monitoring/p_waves/lead_search/flank_walk.h"
#include "monitoring/p_waves/lead_search/surroundings.h"

namespace ecg::atrial::lead_search {
namespace {

struct FoundWave {
  int polarity;
  int onset;
  int peak;
  int end;

  bool operator==(const FoundWave&) const = default;
};

std::optional<FoundWave> LatestWave(const SearchedLead& searched, int margin) {
  ListWaves(searched, margin);
  if (searched.wave_count == 0) return std::nullopt;
  // The list starts at 1 with the latest wave; an empty list has to be caught first, as the entry
  // would hold no wave.
  const LeadWave& wave = searched.waves[1];
  return FoundWave{wave.WavePolarity, wave.WaveOnset, wave.WavePeak, wave.WaveEnd};
}

TEST(LeadWaveScan, ADropIsSeenFromThreeSamplesAwayToTheFurthestOne) {
  const WindowLead signal = DrawSegment().signal;
  PortionSignalWindow[kLead][150] = INT16_MAX;
  for (int distance = 1; distance <= Surroundings::kReach; ++distance) {
    PortionSignalWindow[kLead][150 - distance] = INT16_MIN;
    PortionSignalWindow[kLead][150 + distance] = -1;
    const ScannedStretch stretch(signal, 100, 198);
    for (int furthest = 0; furthest <= Surroundings::kReach; ++furthest) {
      // Neighbours at 0 give a drop of 32,767 once the reach is three samples. The marked ones
      // give 32,767 + 32,768 = 65,535 backwards and 32,767 + 1 = 32,768 forwards, both beyond 16
      // bits with a sign, and different so that the sides can't be mixed up.
      const int plain = furthest < 3 ? 0 : INT16_MAX;
      const bool is_seen = distance >= 3 && distance <= furthest;
      EXPECT_EQ(stretch.Around(150).Drop<kBackwards>(furthest), is_seen ? 65'535 : plain);
      EXPECT_EQ(stretch.Around(150).Drop<kForwards>(furthest), is_seen ? 32'768 : plain);
    }
    // Restores both neighbours, or the next distance would still see the old drop.
    PortionSignalWindow[kLead][150 - distance] = PortionSignalWindow[kLead][150 + distance] = 0;
  }
}

TEST(LeadWaveScan, FindsPeaksThatStandOutByTheMargin) {
  const struct {
    const char* what;
    std::vector<Corner> corners;
    std::optional<FoundWave> wave;
    int margin = 2;
    float baseline_slope = 0;
  } cases[]{
      {"one unit", {{149, 0}, {150, 1}, {151, 0}}, {}},
      {"one unit, looked at closely", {{149, 0}, {150, 1}, {151, 0}}, FoundWave{1, 148, 150, 152}, 1},
      {"trough", {{146, 0}, {150, -8}, {154, 0}}, FoundWave{-1, 148, 150, 152}},
      {"slow rise", {{140, 0}, {141, 2}, {149, 2}, {150, 3}, {151, 1}}, FoundWave{1, 142, 150, 152}, 2, 0.1F},
      {"late fall", {{149, 0}, {150, 2}, {157, 2}, {158, 0}}, FoundWave{1, 148, 150, 157}},
      {"flat top", {{145, 0}, {150, 10}, {170, 10}, {171, 0}}, FoundWave{1, 148, 150, 175}},
      {"step", {{145, 0}, {150, 10}}, {}},
      {"next to the previous QRS", {{30, 0}, {31, 9}, {32, 0}}, {}},
      {"shoulder", {{120, 30}, {130, 10}, {142, 10}, {147, 0}}, FoundWave{1, 132, 142, 147}, 2, -0.2F},
  };
  for (const auto& test : cases) {
    const SearchedLead searched = DrawSegment(test.corners);
    SegmentBaselineSlope[kLead] = test.baseline_slope;
    EXPECT_EQ(LatestWave(searched, test.margin), test.wave) << test.what;
  }
}

TEST(LeadWaveScan, ASlowFlankMustBeSteadyForFortyMilliseconds) {
  for (const bool has_250_hz : {false, true}) {
    const SearchedLead searched = DrawSegment({{140, 0}, {141, 3}, {142, 2}, {149, 2}, {150, 3}, {151, 1}}, has_250_hz);
    SegmentBaselineSlope[kLead] = 0.1F;
    // The slow flank from 142 to 150 lasts 8 samples. That is 32 ms at 250 Hz, too short, so the
    // earlier peak at 141 is the one found; at the other rate the same flank is long enough.
    EXPECT_EQ(LatestWave(searched, 2)->peak, has_250_hz ? 141 : 150);
  }
}

TEST(LeadWaveScan, FollowsFlanksToTheirFeet) {
  const struct {
    const char* what;
    std::vector<Corner> corners;
    FlankWalk walk;
    int foot_of_positive;
    int foot_of_negative;
  } cases[]{
      {"plateau", {{100, 20}, {110, 0}}, {102, 19, 1, 190}, 110, 110},
      {"backwards", {{100, 0}, {110, 20}}, {108, 19, -1, 25, 90}, 100, 100},
      {"a unit in three samples", {{100, 20}, {160, 0}}, {100, 19, 1, 190}, 160, 160},
      {"drift behind a steep flank", {{100, 20}, {105, 2}, {111, 0}}, {102, 19, 1, 190}, 105, 105},
      {"two units, late", {{108, 2}, {109, 0}}, {100, 19, 1, 190}, 100, 109},
      {"bound above the level", {{100, 40}, {120, 0}}, {105, 19, 1, 105, 150}, 107, 105},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(FollowRisingWave(DrawSegment(test.corners).signal, test.walk, kNoPosition), test.foot_of_positive)
        << test.what;
    // The mirrored signal shows where the two walks differ: the late fall of two units is ignored
    // for a positive wave, which stays at 100, but followed to 109 for a negative one.
    std::vector<Corner> inverted = test.corners;
    for (Corner& corner : inverted) corner.value = -corner.value;
    EXPECT_EQ(FollowFallingWave(DrawSegment(inverted).signal, test.walk), test.foot_of_negative) << test.what;
  }
}

}  // namespace
}  // namespace ecg::atrial::lead_search
