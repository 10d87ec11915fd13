/*
 * Answers yes-or-no questions about one beat, or a beat and its successor, from the atrial
 * activity, intervals, classes and marks already recorded; it changes nothing. The pair tests are
 * built from the single-beat ones: RegularPair asks OrderlyPair, which asks for two sinus beats or
 * two silent ones. Pair tests read beat + 1, so the caller has to stay below the last recorded
 * beat.
 */
#include "record_passes/episodes/fibrillation_signs.h"

#include <algorithm>

#include "monitoring/fibrillation/atrial_evidence.h"
#include "monitoring/fibrillation/counted_beats.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::episodes {
namespace {

using fibrillation::AtrialActivity;
using fibrillation::AtrialActivityOf;
using fibrillation::IntervalOf;

int LargestPAmplitude(int beat) {
  const AtrialActivity atria = AtrialActivityOf(beat);
  return std::max(atria.p_amplitude, atria.hidden_amplitude);
}

// An interval above Dur650 passes whatever the reference is, so a slow reference can't make such a
// beat early.
bool IsOnTime(int beat) {
  const int rr = BeatRR[beat];
  return (rr > Dur450 && rr > BeatReferenceRR[beat] - Dur100) || rr > Dur650;
}

// The caller chooses the amplitude: ClearPBeat lets a hidden wave count, SinusNext only the P wave
// itself. With other waves of 20 it has to exceed 30, and BlockLimit30 as well.
bool HasClearP(int beat, int amplitude) {
  const AtrialActivity atria = AtrialActivityOf(beat);
  const bool stands_out = amplitude > 1.5 * atria.wave_amplitude && amplitude > BlockLimit30;
  return stands_out && atria.p_type != 0 && IsOnTime(beat);
}

bool SinusBeat(int beat) { return ClearPBeat(beat) && !HasClass(beat, kSupraventricularBeat); }

bool SinusNext(int beat) {
  const int next = beat + 1;
  return HasClearP(next, AtrialActivityOf(next).p_amplitude) && !HasClass(next, kSupraventricularBeat);
}

bool SilentPair(int beat) { return SilentBeat(beat) && SilentBeat(beat + 1); }

}  // namespace

// Not the opposite of ClearPBeat: with other waves of 20, an amplitude of 28 that reaches
// BlockLimit18 is neither weak (up to 26) nor clear (above 30).
bool FibrillationBeat(int beat) {
  const AtrialActivity atria = AtrialActivityOf(beat);
  const int amplitude = LargestPAmplitude(beat);
  const bool weak_p = amplitude <= 1.3 * atria.wave_amplitude || amplitude < BlockLimit18;
  return weak_p && (atria.p_type < kNoPWave || IntervalOf(beat) < Dur450);
}

bool ClearPBeat(int beat) { return HasClearP(beat, LargestPAmplitude(beat)); }

bool SilentBeat(int beat) { return AtrialActivityOf(beat).p_type == kNoPWave && IntervalOf(beat) > Dur750; }

bool OrderlyPair(int beat) { return (SinusBeat(beat) && SinusNext(beat)) || SilentPair(beat); }

bool VentricularNext(int beat) { return fibrillation::IsCounted(beat + 1) && HasClass(beat + 1, kVentricularGroup); }

// Both bounds are exclusive: with 0.9 and 1.1, a next interval of 800 asks for more than 720 and
// less than 880. A next interval of 0 fails.
bool SteadyRR(int beat, double low, double high) {
  const int next = IntervalOf(beat + 1);
  return low * next < IntervalOf(beat) && IntervalOf(beat) < high * next;
}

bool RegularPair(int beat) {
  if (VentricularNext(beat)) return SinusBeat(beat) || SilentPair(beat);
  return OrderlyPair(beat) && SteadyRR(beat, 0.9, 1.1);
}

bool LooselyRegularPair(int beat) { return VentricularNext(beat) || RegularPair(beat); }

bool SvBeat(int beat) { return HasClass(beat, kSupraventricularGroup) || IsUncertainOfMainForm(beat); }

bool SvRunBeat(int beat) { return SvBeat(beat) && HasMark(beat, {kRunMark, kParoxysmMark}); }

bool AllorhythmicSvBeat(int beat) { return SvBeat(beat) && HasMark(beat, fibrillation::kAllorhythmiaMarks); }

}  // namespace ecg::episodes
