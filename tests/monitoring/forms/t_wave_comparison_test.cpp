/*
 * Checks how T waves of one or two phases are compared between stored beats, complexes and forms.
 * One test scores what the paired phases share and what is left over; the other looks for a phase
 * of the previous beat that an earlier beat lacks, which also needs the signal around the earlier
 * beat.
 */
#include "monitoring/forms/t_wave_comparison.h"

#include <gtest/gtest.h>

#include "described_beats.h"
#include "recording/beat_tables.h"

namespace ecg {
namespace {

using namespace described_beats;

void StoreT(int beat, std::array<int, 2> phases) {
  BeatLeadTComponents[beat][1][kFirstTElement] = phases[0];
  BeatLeadTComponents[beat][1][kSecondTElement] = phases[1];
}

// Phases are paired by fit, not by position: 50 goes with 45, giving 45 alike and 5 unlike, and
// the lone -10 adds 10, hence 15.
TEST(TWaveComparison, PairsThePhasesThatFitBest) {
  const struct {
    std::array<int, 2> first, second;
    int like, unlike;
  } cases[] = {{{40, 0}, {-30, 0}, 0, 70}, {{-10, 50}, {45, 0}, 45, 15}, {{45, 0}, {-10, 50}, 45, 15}};
  for (const auto& c : cases) {
    StartMonitoring();
    StoreT(1, c.first);
    StoreT(2, c.second);
    const TWaveLikenessScores scores = CompareLeadPairWithComplex(1, TWavePair::kBeats, 1, 2);
    EXPECT_EQ(scores.like, c.like);
    EXPECT_EQ(scores.unlike, c.unlike);
  }

  // The T sizes are both 30, so the 2 comes from the C values, 45 against 40. Against kEctopic the
  // size adds 80 - 30 = 50, making 52.
  PutComplex(2, kNormal).SetC[1][kFirstTElement] = 45;
  PutComplex(3, kEctopic);
  PutForm(0, kNormal);
  EXPECT_EQ(CompareLeadPairWithComplex(1, TWavePair::kComplexAndForm, 2, 0).unlike, 2);
  EXPECT_EQ(CompareLeadPairWithComplex(1, TWavePair::kComplexes, 2, 3).unlike, 52);
}

TEST(TWaveComparison, FindsThePhaseThatAnEarlierBeatLacks) {
  const struct {
    std::array<int, 2> suspect, earlier;
    int onset, size, element;
  } cases[] = {
      {{58, 0}, {48, 0}, 100, 0, 0},
      {{30, 0}, {48, 0}, 100, 0, 0},
      {{-50, 0}, {-20, 0}, 100, 30, kFirstTElement},
      {{-25, 50}, {50, 0}, 100, 20, kFirstTElement},
      {{-25, 50}, {50, 0}, kFirstKeptPosition - 1, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    StartMonitoring();
    StoreT(PreviousBeat, c.suspect);
    StoreT(5, c.earlier);
    // The stored positions count from the start of the recording; subtracting the offset gives the
    // place in the window. An earlier beat whose onset lies before kFirstKeptPosition yields no
    // departure.
    WindowOffset = 7500;
    BeatLeadOnsets[5][1] = WindowOffset + c.onset;
    BeatLeadLatePoints[5][1] = WindowOffset + c.onset + 100;
    PreviousComplex().SetB[1][kFirstTElement] = 50;
    PortionSignalWindow[1][c.onset + 100] = 10;

    const TWaveDeparture departure = CompareLeadPairByPositions(1, 5);
    EXPECT_EQ(departure.size, c.size);
    EXPECT_EQ(departure.element, c.element);
  }
}

}  // namespace
}  // namespace ecg
