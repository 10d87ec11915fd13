/*
 * Feeds beat tables and a drawn signal to UpdateRateAndAverageQrs and checks the heart rate, the
 * conclusion phrases and the average QRS. The fixture resets the global data and sets the
 * references, CountBeats fills the beat tables, and ShowComplex draws a signal and runs the update
 * itself. CountBeats has to come first, as it sets the beat under analysis. Complexes shown
 * earlier in a test still take part in the average, so the order of the calls matters.
 */
#include "monitoring/measurement/heart_rate_update.h"

#include <gtest/gtest.h>

#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "recording/beat_tables.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

constexpr int kLead = 1;

class HeartRateUpdate : public testing::Test {
 protected:
  HeartRateUpdate() {
    ResetRecordedData();
    // 5 seconds at 250 samples per second.
    Dur5000 = 1250;
    PortionLength = 7500;
    PortionLength2 = 12'000;  // a recorder that isn't known as a 250-Hz one: the rate mustn't follow this
    AverageQrsLength = 225;
    AverageQrsPoints = 150;
    LeadCount = 1;
    HeartRate = 60;
    HeartRateReference = 60;
    MonitoringResult.StartHeartRate = 60;
    NormalRateLimit = 100;
    WaveOffsets[kPStart] = -40;
    WaveOffsets[kQrsDuration] = 20;
    StPointOffset = 20;
    MonitoringResult.AverageQrsMinAgree = 3;
    MonitoringResult.AverageQrsStTolerance = 10;
  }

  /// Counts beats at equal intervals from sample 1000 on; the last one is analysed.
  static void CountBeats(int count, int interval) {
    for (int beat = 1; beat <= count; ++beat) {
      BeatOnset[beat] = 1000 + interval * beat;
      BeatRR[beat] = interval;
    }
    CurrentBeat = count;
  }

  /// Shows two equal complexes on a drifting baseline and analyses the first one: a step of 10 right before the QRS, a
  /// QRS of 300 and an ST segment at `st`.
  static void ShowComplex(int st) {
    constexpr int kOnset = 1000;
    constexpr int kInterval = 200;
    for (int position = 0; position <= 2000; ++position) {
      // The place within the beat: position 1030 gives 30 and shows ST, 1195 gives 195 and shows
      // the step of 10. The drift added below is 1 unit per 10 samples, 20 from one complex to the
      // next.
      const int distance = (position - kOnset + kInterval) % kInterval;
      const int wave = distance < 20 ? 300 : distance < 60 ? st : distance < 190 ? 0 : 10;
      PortionSignalWindow[kLead][position] = wave + position / 10;
    }
    ComplexWindow[2].Onset = kOnset;
    ComplexWindow[1].Onset = kOnset + kInterval;
    UpdateRateAndAverageQrs();
  }
};

TEST_F(HeartRateUpdate, TellsMarkedChangesBeyondTheNormalRates) {
  // Rates are 15000 / interval: 136 samples give 110, which isn't above the limit, 135 give 111.
  // The percentage refers to the rate at rest: 96 to 111 is 16% and told, 97 to 111 is 14% and
  // not. After a told tachycardia the told rate takes its place, so 111 to 130 is 17%. A told 20
  // is no tachycardia, hence 75 to 120 counts as 60%.
  const struct {
    int at_rest, told, interval, rate;
    std::string phrase;
  } cases[] = {
      {60, 60, 136, 110, ""},
      {97, 97, 135, 111, ""},
      {96, 96, 135, 111, " - увеличение ЧСС при тахикардиии на 16%"},
      {70, 70, 272, 55, ""},
      {70, 70, 283, 53, " - уменьшение ЧСС при брадиикардиии на 24%"},
      {57, 57, 306, 49, ""},
      {60, 60, 306, 49, " - уменьшение ЧСС при брадиикардиии на 18%"},
      // Behind a rate that was told already.
      {75, 111, 125, 120, ""},
      {75, 111, 115, 130, " - увеличение ЧСС при тахикардиии на 17%"},
      {75, 20, 125, 120, " - увеличение ЧСС при тахикардиии на 60%"},
      {75, 20, 375, 40, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.at_rest << ", " << c.told << ", " << c.rate);
    NormalRateLimit = 110;  // of a child; below 55 it has a bradycardia
    MonitoringResult.StartHeartRate = c.at_rest;
    HeartRateReference = c.told;
    ConclusionLineCount = 0;
    ConclusionLines[1].clear();
    CountBeats(10, c.interval);
    UpdateRateAndAverageQrs();
    EXPECT_EQ(HeartRate, c.rate);
    EXPECT_EQ(ConclusionLines[1], c.phrase);
    EXPECT_EQ(HeartRateReference, c.phrase.empty() ? c.told : c.rate);
  }
}

TEST_F(HeartRateUpdate, ExtrasystolesHideNoBradycardia) {
  CountBeats(10, 375);
  for (int beat = 1; beat < 10; beat += 2) {
    // Pulls every other beat forward. An interval of 150 and the next one of 600 still average
    // 375, which is a rate of 40, or 33% below 60.
    BeatOnset[beat] -= 225;
    BeatRR[beat] = 150;
    BeatRR[beat + 1] = 600;
  }
  UpdateRateAndAverageQrs();
  EXPECT_EQ(ConclusionLines[1], " - уменьшение ЧСС при брадиикардиии на 33%");
}

TEST_F(HeartRateUpdate, CountsTheIntervalsThatEndInTheLastFiveSeconds) {
  for (const auto& [beats, rate] : {std::pair(12, 110), std::pair(13, 120)}) {
    CountBeats(beats, 125);
    // With 12 beats this interval ends exactly 1250 samples before the latest beat and still
    // counts: 11 intervals of 1500 samples in all give 110. With 13 beats it ends 1375 before and
    // drops out, leaving 120.
    BeatRR[2] = 250;  // ends 5 seconds before the latest beat, then 5.5
    UpdateRateAndAverageQrs();
    EXPECT_EQ(HeartRate, rate) << beats;
  }
}

TEST_F(HeartRateUpdate, KeepsTheRateWithoutTwoIntervals) {
  CountBeats(2, 100);  // one interval: the first beat has none
  UpdateRateAndAverageQrs();
  EXPECT_EQ(HeartRate, 60);

  CountBeats(4, 100);
  // Leaves one usable interval again, that of beat 2.
  BeatClasses[3] = BeatClasses[4] = kArtefactBeat;
  UpdateRateAndAverageQrs();
  EXPECT_EQ(HeartRate, 60);
}

TEST_F(HeartRateUpdate, AveragesComplexesThatAgree) {
  CountBeats(10, 250);
  ShowComplex(20);
  ShowComplex(60);  // another ST level: doesn't count
  ShowComplex(22);
  EXPECT_EQ(AverageQrs[kLead][50], 0);

  // The third complex that agrees: ST levels of 20, 22 and 24 average 22, and the 60 in between is
  // left out.
  ShowComplex(24);
  EXPECT_EQ(AverageQrs[kLead][20], 0);    // before the QRS, without the drift of the baseline
  EXPECT_EQ(AverageQrs[kLead][50], 300);  // the QRS begins at 41
  EXPECT_EQ(AverageQrs[kLead][80], 22);
}

TEST_F(HeartRateUpdate, ComparesStNoFurtherThanTheComplexReaches) {
  CountBeats(10, 250);
  // Lies beyond the 225 samples of AverageQrsLength, yet the three equal complexes must still be
  // found to agree.
  StPointOffset = 300;
  for (int beat = 1; beat <= 3; ++beat) ShowComplex(20);
  EXPECT_EQ(AverageQrs[kLead][50], 300);
}

TEST_F(HeartRateUpdate, TakesTheBaselineBeforePOnlyWithALongPq) {
  CountBeats(10, 250);
  MonitoringResult.AverageQrsMinAgree = 1;
  MonitoringResult.AverageQrsStTolerance = 5;  // the two don't agree: each is shown alone
  // With a PQ of 24 the baseline is the 0 before P, and the QRS has its full 300. With 23 it is
  // the step of 10 right before the QRS, which leaves 290.
  for (const int pq : {24, 23}) {
    WaveOffsets[kPStart] = -pq;
    ShowComplex(20);
    EXPECT_EQ(AverageQrs[kLead][pq + 10], pq == 24 ? 300 : 290) << pq;
  }
}

TEST_F(HeartRateUpdate, TakesOnlyBeatsWithTheQrsOfTheRhythm) {
  CountBeats(10, 250);
  MonitoringResult.AverageQrsMinAgree = 1;
  for (const int beat_class : {kArtefactBeat, kVentricularBeat, kUncertainVentricularBeat}) {
    BeatClasses[10] = beat_class;
    ShowComplex(20);
    EXPECT_EQ(AqRingSlot, 0) << beat_class;
  }
  // Follows the refused classes, so that the slot moving from 0 to 1 is due to this beat alone.
  BeatClasses[10] = kSupraventricularBeat;
  ShowComplex(20);
  EXPECT_EQ(AqRingSlot, 1);
  EXPECT_EQ(AverageQrs[kLead][50], 300);
}

TEST_F(HeartRateUpdate, SkipsAComplexThatHasLeftTheWindow) {
  CountBeats(10, 250);
  ComplexWindow[1].Onset = 100;
  ComplexWindow[2].Onset = kNoPosition;
  EXPECT_NO_THROW(UpdateRateAndAverageQrs());
  EXPECT_EQ(AqRing[1].Valid, 0);
}

TEST_F(HeartRateUpdate, TellsFrequentExtrasystoles) {
  CountBeats(40, 250);
  BeatClasses[40] = kVentricularBeat;
  // The lists are filled from index 1, since the count goes up before the beat's onset is stored.
  const auto add = [](EventList& list, Integer& count, int beat) { list[++count] = BeatOnset[beat]; };
  add(EventPositions.ventricular, EventCounts.ventricular, 9);  // 31 beats ago
  add(EventPositions.ventricular, EventCounts.ventricular, 40);
  add(EventPositions.class5, EventCounts.class5, 30);
  add(EventPositions.supraventricular, EventCounts.supraventricular, 10);
  UpdateRateAndAverageQrs();
  EXPECT_EQ(ConclusionLineCount, 0);

  // The fourth one within 30 beats, with beats 10, 30 and 40; three weren't told yet.
  add(EventPositions.supraventricular, EventCounts.supraventricular, 20);
  UpdateRateAndAverageQrs();
  EXPECT_EQ(ConclusionLines[1], " - экстрасистолия 4:30");
}

}  // namespace
}  // namespace ecg
