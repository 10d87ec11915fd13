/*
 * Puts one beat of a given class, mark and subtype behind two ordinary ones and checks which
 * ectopy counters it raises under a given rhythm. The tables are emptied for each case, so nothing
 * carries over from one to the next. A second test counts the same beat over and over to show that
 * a total can grow to the size of a day's recording.
 */
#include "record_passes/trends/ectopy_counters.h"

#include <gtest/gtest.h>

#include <set>

#include "record_passes/pass_position.h"
#include "support/hand_filled_beats.h"

namespace ecg {
namespace {

TEST(EctopyCounting, CountsABeatUnderItsKinds) {
  const struct {
    int rhythm, beat_class, mark, subtype;
    std::set<int> counters;
    int uncertain = 0;
  } cases[]{
      {kSinusRhythm, kVentricularBeat, kBigeminyMark, kOnTWaveSubtype, {2, 7, 9}},
      {kVentricularRhythm, kVentricularBeat, kBigeminyMark, kOnTWaveSubtype, {}},
      {kSinusRhythm, kVentricularBeat, kMixedPairMark, 0, {2}},
      {kFibrillationRhythm, kVentricularBeat, kParoxysmMark, 0, {0, 2}},
      {kSinusRhythm, kParasystolicBeat, kParasystolePairMark, kOnTWaveSubtype, {1, 2, 9, 10}},
      {kSinusRhythm, kAberrantBeat, kNoMark, kOnTWaveSubtype, {2}},
      {kSinusRhythm, kSupraventricularBeat, kMixedPairMark, 0, {4, 5}},
      {kAvRhythm, kSupraventricularBeat, kTrigeminyMark, 0, {5, 12}},
      {kFibrillationRhythm, kSupraventricularBeat, kNoMark, 0, {}},
      {kVentricularRhythm, kPauseBeat, kNoMark, 0, {14}},
      {kPacedRhythm, kMissedStimulusBeat, kNoMark, 0, {13}},
      {kSinusRhythm, kUncertainVentricularBeat, kNoMark, 0, {}, 1},
      {kAberrantTachycardia, kUncertainVentricularBeat, kNoMark, 0, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    StartEmptyBeatTables();
    AddBeats(2);
    BeatCursor = AddBeats(1, {.beat_class = c.beat_class, .mark = c.mark, .subtype = c.subtype});
    CurrentRhythm = c.rhythm;
    CountEctopyBins(5);
    for (int counter = 0; counter <= kPauseCounter; ++counter) {
      EXPECT_EQ(EctopyCounters[counter], c.counters.contains(counter) ? 1 : 0) << counter;
      // The beat under test is the third in the tables, behind the two from AddBeats(2), so a
      // raised counter remembers 3 and an untouched one stays at 0.
      EXPECT_EQ(EctopyLastBeats[counter], c.counters.contains(counter) ? 3 : 0) << counter;
    }
    EXPECT_EQ(BlockVCounts[5], EctopyCounters[kVentricularCounter]);
    EXPECT_EQ(UncertainVCount, c.uncertain);
  }
}

TEST(EctopyCounting, CountsTheExtrasystolesOfAWholeDay) {
  StartEmptyBeatTables();
  BeatCursor = AddBeats(1, {.beat_class = kVentricularBeat});
  // The block number rises by one every 20 calls, from 1 to 2500; the total of 50,000 is more than
  // a signed 16-bit counter can hold (32,767).
  for (int i = 0; i < 50'000; ++i) CountEctopyBins(1 + i / 20);
  EXPECT_EQ(EctopyCounters[kVentricularCounter], 50'000);
}

}  // namespace
}  // namespace ecg
