// A P wave that wasn't conducted tells why an interval is long: one on time means a block, an early one an
// extrasystole of the atria.

#include <cstdlib>

#include "monitoring/classification/pauses/pause_stages.h"
#include "monitoring/p_waves/hidden_atrial_wave.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::pauses {
namespace {

/// The code of a wave by its distances from the P waves before and behind it.
int CodeByPlace(int before, int after) {
  const auto is_about = [](double interval, double other) { return 0.8 * other < interval && interval < 1.25 * other; };
  const double shortest_cycle = 0.85 * ReferenceRR;
  const bool spans_one_cycle = shortest_cycle < before + after && before + after < 1.15 * ReferenceRR;
  if (is_about(before, after / 2.0) && (before > shortest_cycle || spans_one_cycle)) return kHiddenThirdwayWave;
  if (is_about(after, before) && (after > shortest_cycle || spans_one_cycle)) return kHiddenHalfwayWave;
  return kHiddenPrematureWave;
}

/// Enters a deformation of the previous T wave as the beat's hidden wave, unless a better one is known.
void SearchHiddenWave() {
  const int beat = CurrentBeat;
  CheckTWaveDeformation(HiddenWaveCheck::kPause);
  const int score = HiddenWaveScore;
  const int p_size = BeatPAmplitudeSum[beat];
  if (score < 8 && score <= 0.5 * p_size) return;
  if (kWavesOfABlock.Has(HiddenAtrialWaveCode[beat]) && 2 * HiddenAtrialWaveAmplitude[beat] >= score) return;

  const int before = HiddenWavePosition - (PreviousComplex().Onset - BeatPQ[beat - 1]);
  const int after = CurrentComplex().Onset - BeatPQ[beat] - HiddenWavePosition;
  BeatAtrialInterval[beat] = after;
  const bool is_close_to_clear_p = after <= 60 && (2 * p_size >= score || p_size >= 15);
  if (is_close_to_clear_p) return;

  HiddenAtrialWavePosition[beat] = WindowOffset + HiddenWavePosition;
  HiddenAtrialWaveAmplitude[beat] = score;
  HiddenAtrialWaveCode[beat] = CodeByPlace(before, after);
}

/// A wave only stays an extrasystole when the P waves on both sides prove it early.
void PlaceWave(Interval& interval) {
  const int beat = CurrentBeat;
  bool is_early = false;
  if (BeatPQ[beat] > 0 && BeatPQ[beat - 1] > 0) {
    const int after = WayFromHiddenWave(beat);
    const int divisor = after > 0 ? after : int{ReferenceRR};
    interval.wave_place = static_cast<float>(static_cast<double>(WayToHiddenWave(beat)) / divisor);
    is_early = interval.wave_place <= 0.85 || after >= 0.88 * ReferenceRR;
  }
  if (HiddenAtrialWaveCode[beat] >= kHiddenInvertedWave && !is_early) HiddenAtrialWaveCode[beat] = kHiddenRhythmWave;
}

bool WaveKeepsRhythm() {
  const int beat = CurrentBeat;
  if (!kWavesOfABlock.Has(HiddenAtrialWaveCode[beat])) return false;
  if (HiddenAtrialWaveCode[beat - 1] == 0 || BeatPQ[beat - 1] == 0) return false;
  const int cycle = WayToHiddenWave(beat);
  const int cycle_before = WayFromHiddenWave(beat - 1);
  return std::abs(cycle_before - cycle) < 25 || (0.8 * cycle < cycle_before && cycle_before < 1.3 * cycle);
}

/// PQ grows from beat to beat to over 250 ms, a P wave is blocked, and behind the pause PQ is short again. Either
/// the growth or the recovery will do.
bool ShowsWenckebachPeriod(const Interval& interval) {
  const int beat = CurrentBeat;
  if (interval.over_previous <= 1.3 || BeatCount <= 4) return false;
  const int last_pq = BeatPQ[beat - 1];
  const int second_last_pq = BeatPQ[beat - 2];
  const int third_last_pq = BeatPQ[beat - 3];
  if (last_pq <= Dur250 || second_last_pq == 0 || third_last_pq == 0) return false;

  const bool has_clear_p_waves =
      BeatPAmplitudeSum[beat] > 7 && BeatPAmplitudeSum[beat - 1] > 7 && BeatPAmplitudeSum[beat - 2] > 7;
  const bool pq_has_grown =
      second_last_pq + Dur20 <= last_pq && third_last_pq + Dur20 < second_last_pq && third_last_pq + Dur100 < last_pq;
  const bool pq_has_recovered = BeatPQ[beat] + Dur100 <= last_pq && second_last_pq + Dur40 < last_pq;
  const int cycle = BeatAtrialInterval[beat - 1];
  const bool spans_two_cycles = 1.6 * cycle < BeatAtrialInterval[beat] && BeatAtrialInterval[beat] < 2.4 * cycle;
  return has_clear_p_waves && (pq_has_grown || pq_has_recovered) && (spans_two_cycles || interval.HasWave());
}

}  // namespace

void ExamineAtrialWaves(Interval& interval) {
  // The T wave of a wide beat is unlike the others anyway, that of an escape beat included.
  const int status = PreviousComplex().MatchStatus;
  const bool was_wide = HasClass(PreviousBeat, kWideClasses) || status == kFurtherFormMatch ||
                        (status == kNoFormMatch && IsPauseLike(PreviousBeat));
  if (CurrentRR() > Dur1000 && !was_wide) SearchHiddenWave();
  if (HiddenAtrialWaveCode[CurrentBeat] > 0) {
    PlaceWave(interval);
    interval.wave_keeps_rhythm = WaveKeepsRhythm();
  }
  interval.wave = HiddenAtrialWaveCode[CurrentBeat];
  interval.av_block_sign = ShowsWenckebachPeriod(interval);
}

}  // namespace ecg::pauses
