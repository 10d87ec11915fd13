/*
 * Follows the search for a slower stretch of the recording that can replace the ECG at rest. The
 * tests take its steps one by one: measuring the rate over four beats, deciding whether an offered
 * stretch is worth a try, bringing the signal to 250 Hz, and analysing it as the new record. The
 * last step must leave the old results in place when the new signal is of no use.
 */
#include "record_passes/trends/rest_renewal.h"

#include <functional>

#include "record_passes/conclusion_fixture.h"
#include "record_passes/pass_position.h"
#include "recording/record_signal.h"
#include "recording/rest_ecg.h"
#include "start/start_pass.h"
#include "support/synthetic_ecg.h"

namespace ecg::conclusion_test {
namespace {

using RestRenewal = ConclusionFixture;

// The rate comes from the mean of four intervals: 250, 250, 250 and 270 samples average 255, and
// 15,000 / 255 gives 59 beats a minute. Early beats with their pauses, 150 and 350 in turn,
// average 250 and give 60. Refused are a last interval of 285, two artefacts in a row and an
// interpolated beat.
TEST_F(RestRenewal, MeasuresTheRhythmBehindFourBeats) {
  const HandBeat usual{.rr = 250};
  const HandBeat paired{.rr = 150, .beat_class = kVentricularBeat, .mark = kBigeminyMark};
  const HandBeat interpolated{.rr = 100, .beat_class = kVentricularBeat, .mark = kInterpolatedMark};
  const HandBeat artefact{.rr = 250, .beat_class = kArtefactBeat};
  const struct {
    std::vector<HandBeat> beats;
    int rate;
  } cases[] = {
      {{usual, artefact, usual, {.rr = 270}}, 59}, {{usual, usual, usual, {.rr = 285}}, 0},
      {{usual, artefact, artefact, usual}, 0},     {{paired, {.rr = 350}, paired, {.rr = 350}}, 60},
      {{usual, paired, {.rr = 350}, paired}, 60},  {{usual, usual, interpolated, {.rr = 150}}, 0},
  };
  for (const auto& c : cases) {
    StartAnew();
    for (const HandBeat& beat : c.beats) AddBeats(1, beat);
    // A refused stretch yields no window, which reads here as a rate of 0.
    EXPECT_EQ(MeasureFourBeats(3).value_or(FourBeatWindow{}).heart_rate, c.rate) << &c - cases;
  }
}

TEST_F(RestRenewal, TriesOnlyACleanSlowerStretch) {
  const struct {
    const char* what;
    std::function<void()> change;
    bool tried;
  } cases[] = {
      {"two beats slower", [] {}, true},
      {"one beat slower", [] { RestHeartRate = 61; }, false},
      {"none yet with this conduction", [] { ConductionState = kPreExcitation; }, true},
      {"just tried", [] { RestRerunBeat = 1; }, false},
      {"noise", [] { BeatLeadActivity[22][3] = 21; }, false},
      {"ten seconds left", [] { BeatOnset[20] = 5100; }, true},
      {"less than that", [] { BeatOnset[20] = 5101; }, false},
      {"paced", [] { CurrentRhythm = kPacedRhythm; }, false},
      {"alarms", [] { AlarmMode = 1; }, false},
  };
  for (const auto& c : cases) {
    StartAnew();
    AddBeats(30, kEverySecond);
    MonitoringResult.StartHeartRate = 62;
    StartRestRenewal();
    // The change comes after the start, so that a case can replace what the start has set, such as
    // the rate of 62 that the 60 of these beats is compared with.
    c.change();
    OfferRestStretch(21, 1);
    // A try shows in RestRerunBeat, which then holds the beat that was offered.
    EXPECT_EQ(RestRerunBeat == 21, c.tried) << c.what;
  }
}

TEST_F(RestRenewal, ResamplesA200HzBlock) {
  Recorder250Hz = 0;
  RestStimulusPositions[1] = 300;
  // The ramp is 0 at sample 4001, the first one behind the offset, and rises by 5 a sample. At 250
  // Hz that makes 4 a sample, so entry 6 holds 20. Entry 2500 would be 9996, but it falls behind
  // sample 6000, the last of the ten seconds, and takes that sample's 9995.
  for (int sample = 1; sample <= 6000; ++sample) BlockSignal[2][sample] = 5 * (sample - 4001);
  ResampleRestEcg(4000);
  const auto& record = RecordSignal[LeadList[2]];
  EXPECT_EQ((Numbers{record[1], record[2], record[6], record[2499], record[2500]}), (Numbers{0, 4, 20, 9992, 9995}));
  EXPECT_EQ(RestStimulusPositions[1], 0);
}

TEST_F(RestRenewal, KeepsOnlyAUsableRecord) {
  UseAsRecord({.beats = RegularBeats(10, 1.0), .leads = {1, 2, 3}});
  // The slower ECG of 60 beats a minute must be copied into the block before the next UseAsRecord
  // replaces it with the one of 75.
  for (int lead = 1; lead <= 3; ++lead) std::copy_n(RecordSignal[lead].begin(), 2500, &BlockSignal[lead][3001]);
  UseAsRecord({.beats = RegularBeats(10, 0.8), .leads = {1, 2, 3}});
  Nac_hol(0, 0, 0);
  SetBeatCount(40);
  MonitoringResult.LongestRr = 400;
  const auto state = [] {
    const MonitoringResultRecord& result = MonitoringResult;
    return Numbers{AbortFlag, result.StartHeartRate, result.LongestRr, result.ResultScalars6[4], RestHeartRate};
  };

  // Nothing was written to the start of the block, so the try fails there, and the earlier rate of
  // 75 must survive.
  EXPECT_FALSE(RenewRestEcg(0, 59)) << "a flat signal";
  EXPECT_EQ(state(), (Numbers{0, 75, 400, 0, 0}));
  EXPECT_FALSE(directory_.Has("usr.tmp"));

  EXPECT_TRUE(RenewRestEcg(3000, 59));
  // The new rate of 60 is measured from the signal, while 59 is the rate passed in and 40 the beat
  // count; the longest interval of the recording stays.
  EXPECT_EQ(state(), (Numbers{0, 60, 400, 40, 59}));
  EXPECT_EQ(directory_.Read("usr.tmp").size(), sizeof(MonitoringResultRecord));
}

}  // namespace
}  // namespace ecg::conclusion_test
