/*
 * Checks the counts, heart rates and delays that paced beats leave in PacingStatistics and
 * MonitoringResult. UpdatePacingStatistics and CountPacedRate collect them during the recording,
 * and StoreRhythmAverages turns the collected sums into means at its end. The expected rates
 * follow from 250 samples a second: an interval of 250 gives 60 beats a minute, and 300 gives 50.
 */
#include <array>

#include "base/rounding.h"
#include "monitoring/pacing/paced_window.h"
#include "recording/monitoring_result.h"

namespace ecg::pacing {
namespace {

void PaceThreeBeats(int state) {
  StartPacemakerWindow(3);
  driver::SpaceComplexes({250, 250, 250, 250});
  SecondPreviousComplex().RR = 300;
  for (const int complex : {kCurrentComplex, kPreviousComplex, kSecondPreviousComplex}) {
    BeatClasses[BeatOfComplex(complex)] = kPacedBeat;
    BeatSubtype[BeatOfComplex(complex)] = state;
    PlaceStimulus(complex, kAtrialSpike, 42);
    PlaceStimulus(complex, kVentricularSpike, 2);
  }
}

TEST(PacedRhythmStatistics, ChangeOfStateCountsItsFirstBeats) {
  PaceThreeBeats(kDualPacing);
  PreviousComplex().PCandidateDistance[kAtrialSpike] = 92;  // no pacemaker waits so long
  // Only the current complex adds a delay, 42 - 2 = 40. The previous one would add 90 and is left
  // out. The interval of 300 that leads into the new state counts as an onset rate, apart from the
  // paced rates.
  UpdatePacingStatistics(kDualPacing, 2);
  EXPECT_EQ(PacingStatistics.StateChangeCount[kDualPacing], 1);
  EXPECT_EQ(PacingStatistics.StateConfirmBeats[kDualPacing], 2);
  EXPECT_EQ(PacingStatistics.AvDelaySum, 40);
  EXPECT_EQ(MonitoringResult.PacedRateMin[kDualPacing], 60);
  EXPECT_EQ(MonitoringResult.PacedRateMaxPosition[kDualPacing], 1250);
  EXPECT_EQ(MonitoringResult.OnsetRateMax[kDualPacing], 50);
  EXPECT_EQ(MonitoringResult.OnsetRateMinPosition[kDualPacing], 1000);
}

TEST(PacedRhythmStatistics, NoRatesFromOtherBeats) {
  PaceThreeBeats(kAtrialPacing);
  BeatSubtype[CurrentBeat] = kDualPacing;
  // This beat comes just before the three paced ones. The interval of the first of them therefore
  // starts at a foreign beat and gives no onset rate.
  BeatClasses[BeatCount - 4] = kVentricularBeat;
  UpdatePacingStatistics(kAtrialPacing, 2);
  EXPECT_EQ(PacingStatistics.PacedRateCount[kAtrialPacing], 0);
  EXPECT_EQ(PacingStatistics.OnsetRateCount[kAtrialPacing], 0);
  EXPECT_EQ(PacingStatistics.AvDelayCount, 0);
}

TEST(PacedRhythmStatistics, MeansOfTheRecording) {
  const auto start = [] {
    StartPacemakerWindow(3);
    PreviousComplex().RR = 250;
    for (int state = kAtrialPacing; state <= kDualPacing; ++state) {
      CountPacedRate(state, kCurrentComplex);
      CountPacedRate(state, kPreviousComplex);
    }
    PacingStatistics.StateChangeCount.Fill(1);
    PacingStatistics.PacedPqCount = PacingStatistics.AvDelayCount = 11;
    // Eleven intervals of 40 samples average 160 ms. The case with a count of 10 expects 0, so a
    // mean needs more than ten values.
    PacingStatistics.PacedPqSum = PacingStatistics.AvDelaySum = 11 * 40;
  };
  // The three mean rates, then PQ and delay in milliseconds.
  using Means = std::array<int, 5>;
  const auto finish = [] {
    StoreRhythmAverages();
    // The setup counts paced rates but no onset rate, and the lowest onset rate then has to end as
    // 0.
    EXPECT_EQ(MonitoringResult.OnsetRateMin[kAtrialPacing], 0);
    const auto& rates = MonitoringResult.PacedRateMean;
    return Means{rates[1], rates[2], rates[3], RoundHalfEven(1000.0 * MonitoringResult.PacedPqSeconds),
                 RoundHalfEven(1000.0 * MonitoringResult.AvDelaySeconds)};
  };
  ExpectCases<Means>(start, finish,
                     {
                         {"all states", [] {}, {68, 68, 68, 160, 160}},
                         {"VVI", [] { PacientInfo.HeartPacemakerType = 5; }, {0, 68, 0, 160, 160}},
                         {"few delays", [] { PacingStatistics.AvDelayCount = 10; }, {68, 68, 68, 160, 0}},
                         {"fixed rate", [] { MonitoringResult.PacedRateMax[2] = 69; }, {68, 68, 68, 0, 160}},
                         {"never ventricular", [] { PacingStatistics.StateChangeCount[2] = 0; }, {68, 0, 68, 0, 160}},
                         {"only ventricular, mostly without P",
                          [] {
                            PacingStatistics.StateChangeCount[1] = PacingStatistics.StateChangeCount[3] = 0;
                            // Eleven PQ intervals among 22 stimulated beats are just half, which
                            // is too few for a mean PQ when ventricular pacing is the only state.
                            PacingStatistics.StimulusBeatCount[2] = 22;
                          },
                          {0, 68, 0, 0, 0}},
                     });
}

}  // namespace
}  // namespace ecg::pacing
