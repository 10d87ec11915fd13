/*
 * Decides whether a beat started in the atria, and searches the previous T wave for a P wave
 * buried in it. A clear P wave settles the question at once; otherwise a gap wide enough to show
 * one ends it, and only without such a gap is the T wave searched. The search leaves its result in
 * two shared variables, which the decision then reads back.
 */
#include "monitoring/p_waves/hidden_atrial_wave.h"

#include <algorithm>

#include "base/saturation.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/hidden_wave/hidden_wave_search.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/beat_tables.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

std::optional<hidden_wave::Finding> SearchSignalOfT(HiddenWaveCheck purpose) {
  std::vector<hidden_wave::LeadCandidates> leads;
  for (int lead = 1; lead <= LeadCount; ++lead) leads.push_back(hidden_wave::FindTWaveNotches(lead, purpose));
  return ChooseBump(leads);
}

/// Tells whether enough quiet leads show a P wave that is clear of the previous T wave and stands out from the noise.
bool HasClearPWave() {
  const int beat = CurrentBeat;
  const QrsComplex& current = CurrentComplex();
  if (PWaveTypes[beat] >= kNoPWave || BeatPAmplitudeSum[beat] <= 9) return false;

  int leads = 0;
  int largest_excess = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // The P wave starts RR - PQ after the previous onset, so this asks for more than Dur25 between
    // the end of QT and that start.
    const bool clear_of_t = BeatLeadPQ[beat][lead] + CurrentQt + Dur25 < current.RR;
    if (BeatLeadPValid[beat][lead] == 0 || !clear_of_t || current.ComplexNoiseSumWide[lead] >= 10) continue;

    const int amplitude = std::max<int>(BeatLeadPPositive[beat][lead], BeatLeadPNegative[beat][lead]);
    // With amplitude 20 and activity 4 the excess is 12, so the lead counts only if its largest
    // deflection is below 7.
    const int excess = amplitude - 2 * BeatLeadActivity[beat][lead];
    if (excess <= current.ComplexLargestDeflection[lead] + 5) continue;
    ++leads;
    largest_excess = std::max(largest_excess, excess);
  }
  return leads > LeadQuorum && largest_excess > 6;
}

/// Tells whether the P wave of the beat, had it one, would lie behind the previous T wave.
bool HasRoomForPWave() {
  // The later of the two estimates counts, so a long T wave in either one narrows the gap.
  const int t_end = std::max<int>(PreviousComplex().Onset + CurrentQt, PreviousComplex().TEnd);
  const int gap = CurrentComplex().Onset - t_end;
  return gap >= Dur125 && gap >= Dur50 + PReferenceTable[kSinusP].RefPQ;
}

}  // namespace

void CheckTWaveDeformation(HiddenWaveCheck purpose) {
  std::optional<hidden_wave::Finding> finding = hidden_wave::CompareWithRecentTWaves(purpose);
  if (!finding) finding = SearchSignalOfT(purpose);
  HiddenWaveScore = finding ? Saturated16(finding->score) : 0;
  // Position 0 doesn't mean that nothing was found: the amplitude comparison returns it with a
  // positive score for kAtrialOrigin. Test the score instead.
  HiddenWavePosition = finding ? finding->position : 0;
}

void ConfirmAtrialOrigin() {
  if (!HasClearPWave()) {
    // A P wave would have been visible here, so its absence leaves the class unchanged.
    if (HasRoomForPWave()) return;
    CheckTWaveDeformation(HiddenWaveCheck::kAtrialOrigin);
    if (HiddenWaveScore <= 0) return;
  }
  BeatClasses[CurrentBeat] = kAberrantBeat;
}

}  // namespace ecg
