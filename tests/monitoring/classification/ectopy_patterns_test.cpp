#include "monitoring/classification/ectopy_patterns.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "monitoring/beat_classes.h"
#include "recording/signal_window.h"
#include "support/hand_filled_window.h"

namespace ecg {
namespace {

/// Plays beats, a character each, as the driver would, and returns their marks as hexadecimal digits. A digit is a
/// class; 'm' is an uncertain ventricular beat of the main form, 'M' one that is clearly like it. The basic cycle is
/// 180.
std::string MarksOf(std::string_view beats, int first_onset = 1000) {
  StartEmptyWindow(3);
  WindowNumber = 1;
  ReferenceRR = 200;
  int beat = 0;
  for (const char kind : beats) {
    CurrentBeat = ++beat;
    const bool of_main_form = kind == 'm' || kind == 'M';
    BeatClasses[beat] = of_main_form ? kUncertainVentricularBeat : kind - '0';
    BeatForm[beat] = of_main_form ? kMainForm : 1;
    BeatScoreMainForm[beat] = kind == 'M' ? 41 : 40;
    BeatOnset[beat] = first_onset + beat;
    BeatRR[beat] = HasClass(beat, kEctopicClasses) ? 120 : HasClass(beat - 1, kEctopicClasses) ? 240 : 180;
    if (!HasClass(beat, kEctopicClasses)) continue;
    MarkEctopyPattern(beat, BeatClasses[beat]);
    if (EctopyMarks[beat] == kRunMark) MarkParoxysm();
  }
  std::string marks;
  for (int i = 1; i <= beat; ++i) marks += "0123456789abc"[EctopyMarks[i]];
  return marks;
}

TEST(EctopyPatterns, ExtrasystolesInARow) {
  const std::pair<const char*, const char*> cases[]{
      {"2", "0"},           {"022", "044"},   {"037", "044"},   {"323", "888"}, {"02m", "088"},
      {"925220", "066660"}, {"3737", "5555"}, {"02mm", "0884"}, {"33m", "555"},  // no paroxysm of one beat
  };
  for (const auto& [beats, marks] : cases) EXPECT_EQ(MarksOf(beats), marks) << beats;
  EXPECT_EQ(MarksOf("222", 100), "555") << "no paroxysm in the first seconds";
}

TEST(EctopyPatterns, PeriodicExtrasystoles) {
  struct Case {
    const char* beats;
    const char* marks;
    int reference;
  };
  const Case cases[]{
      {"0202", "0000", 200},           {"05020202", "02020202", 180},
      {"020212", "000000", 200},       {"020302", "000000", 200},
      {"0m0303", "000000", 200},       {"002012002", "003003003", 180},
      {"00m003007", "003003003", 180}, {"0002000200020002", "000c000c000c000c", 180},
      {"0220002", "0440000", 200},  // a pair confirms no period
  };
  for (const Case& c : cases) {
    EXPECT_EQ(MarksOf(c.beats), c.marks) << c.beats;
    EXPECT_EQ(ReferenceRR, c.reference) << c.beats;
  }
}

TEST(EctopyPatterns, SupraventricularBigeminySettlesTheClassOfItsBeats) {
  EXPECT_EQ(MarksOf("0M0707"), "020202");
  for (const int beat : {2, 4, 6}) EXPECT_EQ(BeatClasses[beat], kSupraventricularBeat);
}

}  // namespace
}  // namespace ecg
