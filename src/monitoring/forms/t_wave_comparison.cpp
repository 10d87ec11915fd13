#include "monitoring/forms/t_wave_comparison.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/comparison/t_phases.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/window_samples.h"
#include "recording/beat_tables.h"

namespace ecg {
namespace {

using namespace qrs_forms;

/// The beat tables keep no durations.
TPhases TPhasesOfBeat(int beat, int lead) {
  const auto& amplitudes = BeatLeadTComponents[beat][lead];
  return {Wave{amplitudes[kFirstTElement], 0}, Wave{amplitudes[kSecondTElement], 0}};
}

/// Only what a phase has more than its partner, in its own direction, can be a wave that hides in it.
int ExcessOverPartner(int amplitude, int partner) {
  const bool reaches_further = (amplitude > 0 && amplitude > partner) || (amplitude < 0 && amplitude < partner);
  const int excess = std::abs(amplitude - partner);
  return reaches_further && 4 * excess >= std::abs(partner) ? excess : 0;
}

/// A phase of complex 3 that the earlier beat lacks, against what the signal of that beat shows at the same place: its
/// height above the line from the QRS onset to the end of T. 0 when that signal has left the window.
int DepartureFromSignal(int lead, int beat, int phase, int amplitude) {
  const int onset = BeatLeadOnsets[beat][lead] - WindowOffset;
  const int t_end = BeatLeadLatePoints[beat][lead] - WindowOffset;
  const int place = onset + PreviousComplex().SetB[lead][phase];
  if (std::min(onset, place) < kFirstKeptPosition || std::max(t_end, place) > kLastWindowPosition) return 0;

  const WindowLead signal(lead);
  const auto slope = static_cast<float>(static_cast<double>(signal[t_end] - signal[onset]) / (t_end - onset));
  const int baseline = signal[onset] + RoundHalfEven(static_cast<float>(place - onset) * slope);
  return std::abs(amplitude - (signal[place] - baseline));
}

}  // namespace

TWaveLikenessScores CompareLeadPairWithComplex(int lead, TWavePair pair, int first, int second) {
  const auto compare = [](const TPhases& reference, const TPhases& candidate) {
    const MatchPoints points = CompareTWaveComponents(reference, candidate, true).points;
    return TWaveLikenessScores{points.like, points.unlike};
  };
  if (pair == TWavePair::kBeats) return compare(TPhasesOfBeat(first, lead), TPhasesOfBeat(second, lead));

  const TPhases reference = TPhasesOf(ComplexWindow[first], lead);
  if (pair == TWavePair::kComplexes) return compare(reference, TPhasesOf(ComplexWindow[second], lead));
  return compare(reference, TPhasesOf(FormTable[second], lead));
}

TWaveDeparture CompareLeadPairByPositions(int lead, int beat) {
  if (BeatLeadLatePoints[beat][lead] <= BeatLeadOnsets[beat][lead]) return {};

  const TPhases suspect = TPhasesOfBeat(PreviousBeat, lead);
  const TPhases earlier = TPhasesOfBeat(beat, lead);
  const int shift = CompareTWaveComponents(suspect, earlier, false).shift;

  TWaveDeparture largest;
  for (const int phase : {kFirstTElement, kSecondTElement}) {
    const int amplitude = suspect[phase].amplitude;
    const int size = IsTPhase(phase + shift) ? ExcessOverPartner(amplitude, earlier[phase + shift].amplitude)
                                             : DepartureFromSignal(lead, beat, phase, amplitude);
    if (size > largest.size) largest = {size, phase};
  }
  return largest;
}

}  // namespace ecg
