/*
 * Clears P waves that keep their distance from the preceding T wave although the interval between
 * the beats changes, as a part of the T wave would. For each lead of a pass, candidates starting
 * close behind a T wave are gathered, compared in pairs, and cleared only when enough pairs agree.
 * CycleTEnd, the cycle types and the P landmarks are only read, so they have to be set before.
 */
#include <cstdlib>
#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/p_waves/characteristic_steps.h"
#include "record_analysis/record_setup.h"

namespace ecg::p_waves {
namespace {

/// A supposed P wave right behind the T wave of the cycle before.
struct WaveBehindT {
  int cycle;
  int interval;
  /// Samples from the end of that T wave.
  int onset;
  int apex;
  /// The cycle comes early after one that isn't an ordinary beat.
  bool follows_ectopic_beat;
  bool tied = false;
};

std::vector<WaveBehindT> WavesBehindT(int pass, int lead) {
  std::vector<WaveBehindT> waves;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] >= kExcludedCycle || !IsAcceptedIn(lead, cycle)) continue;
    const int t_end = CycleTEnd[pass][cycle - 1];
    const int interval = RRInterval[pass][cycle - 1];
    const WaveBehindT wave{
        .cycle = cycle,
        .interval = interval,
        .onset = CycleLandmarkTable[lead][cycle][Landmark::kPOnset] - t_end,
        .apex = CycleLandmarkTable[lead][cycle][Landmark::kPApex] - t_end,
        .follows_ectopic_beat = CycleType[pass][cycle - 1] >= kExcludedCycle && interval <= 0.8 * RecordMeanRR};
    // Negative values pass too: a P wave that begins before the T wave has ended is also a
    // candidate.
    if (wave.onset < 30) waves.push_back(wave);
  }
  return waves;
}

// A P wave that belongs to its QRS complex would shift with the interval. Intervals 400 and 440
// with onsets 12 and 20 and apexes 30 and 41 differ by 40, 8 and 11, so this pair is tied.
bool KeepPlaceAtOtherInterval(const WaveBehindT& first, const WaveBehindT& second) {
  return std::abs(first.interval - second.interval) > 35 && std::abs(first.onset - second.onset) < 20 &&
         std::abs(first.apex - second.apex) < 20;
}

void RemoveTiedWaves(int pass, int lead) {
  std::vector<WaveBehindT> waves = WavesBehindT(pass, lead);
  int pairs = 0;
  for (auto first = waves.begin(); first != waves.end(); ++first) {
    if (first->follows_ectopic_beat) continue;
    for (auto second = first + 1; second != waves.end(); ++second) {
      if (!KeepPlaceAtOtherInterval(*first, *second)) continue;
      ++pairs;
      first->tied = second->tied = true;
    }
  }
  // Single pairs may agree by chance. With one ten-second unit six pairs are needed, which four
  // waves give if all of them match each other.
  if (pairs <= 5 * RecordTenSecondUnits) return;

  for (const WaveBehindT& wave : waves) {
    if (!wave.tied) continue;
    for (const int parameter :
         {EcgParameter::kPositiveP, EcgParameter::kNegativeP, EcgParameter::kP, EcgParameter::kPq}) {
      CycleParameters[lead][wave.cycle][parameter] = 0;
    }
  }
}

}  // namespace

void RemoveWavesTiedToT() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) RemoveTiedWaves(pass, lead);
  }
}

}  // namespace ecg::p_waves
