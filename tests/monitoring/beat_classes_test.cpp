/*
 * Checks the questions about a beat's class, mark and subtype, for a beat that exists and for
 * numbers that name none.
 */
#include "monitoring/beat_classes.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(BeatClassQuestions, AreFalseForBeatsThatDoNotExist) {
  ResetRecordedData();
  BeatClasses[1] = kAberrantBeat;
  EXPECT_TRUE(HasClass(1, kVentricularGroup | kConductionBeat));
  EXPECT_TRUE(HasClass(1, BeatClasses[1]));
  EXPECT_FALSE(HasOtherClass(1, kEctopicClasses));
  EXPECT_TRUE(HasOtherClass(1, {kNormalBeat, kLateBeat}));

  // Without a beat, even the questions for another class or mark are answered with false.
  for (const int beat : {0, -2}) {
    EXPECT_FALSE(HasClass(beat, kNormalBeat) || HasOtherClass(beat, kArtefactBeat));
    EXPECT_FALSE(HasMark(beat, kNoMark) || HasOtherMark(beat, kPairMark));
    EXPECT_FALSE(HasSubtype(beat, kNoSubtype));
  }
}

}  // namespace
}  // namespace ecg
