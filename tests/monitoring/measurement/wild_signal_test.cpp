/*
 * Feeds random stepped signals through the measurements, in the middle of the window and at both
 * its ends, and passes if nothing throws; the results aren't looked at. The generator has a fixed
 * seed, so a failing round can be repeated.
 */
#include <gtest/gtest.h>

#include <random>

#include "monitoring/measurement/complex_measurement.h"
#include "monitoring/measurement/drawn_rhythm.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "monitoring/measurement/repolarization.h"
#include "monitoring/p_waves/hidden_atrial_wave.h"

namespace ecg {
namespace {

using namespace drawn_rhythm;

// FindStPoint has to come before MeasureBeatRepolarization, which measures the leads it has
// marked.
void MeasureEverything() {
  CheckTWaveDeformation(HiddenWaveCheck::kPause);
  for (int complex = kNewComplex; complex <= kCurrentComplex; ++complex) MeasureComplexLeads(complex, kUsableLead);
  CompareRepolarization(1, kPreviousComplex, kCurrentComplex);
  FindStPoint(kMainForm);
  MeasureBeatRepolarization();
  FlagSpikyLeads();
  MeasureInterbeatActivity(kNewComplex);
  MeasureInterbeatActivity(kCurrentComplex);
}

TEST(MeasurementOfWildSignals, EndsWithoutErrorUpToTheEdgesOfTheWindow) {
  std::mt19937 random(1);
  const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
  for (int round = 0; round < 200; ++round) {
    // The drawn range begins one position behind the start of the window for the second onset and
    // ends exactly on its last position for the third.
    const int onsets[] = {kOnset, kFirstWindowPosition + 2 * kRR + 1, kLastWindowPosition - 2 * kRR - kQrs};
    const int onset = onsets[round % 3];
    StartRhythm(1, onset);
    // Even rounds swing by up to 3276, odd ones by up to 40, so each onset meets both coarse and
    // fine signals.
    const int swing = 1 + below(round % 2 == 0 ? 3276 : 40);
    const int step = 1 + below(12);
    int level = 0;
    for (int i = onset - 2 * kRR; i <= onset + 2 * kRR + kQrs; ++i) {
      if (i % step == 0) level = below(2 * swing + 1) - swing;
      PortionSignalWindow[1][i] = level;
    }
    // The next beat comes early by up to kRR - 1 samples, and the T peak may fall anywhere within
    // kQt, even into the QRS.
    LatestComplex().Onset -= below(kRR);
    PreviousComplex().WavePoints[1][kFirstTPoint] = PreviousComplex().Onset + below(kQt);
    ASSERT_NO_THROW(MeasureEverything()) << round;
  }
}

}  // namespace
}  // namespace ecg
