#pragma once

namespace ecg::episodes {

// What one beat, or a beat and the next one, say about the atria at the edge of an episode of fibrillation.

/// The P wave is small or lost among other atrial waves. That there is none at all counts only at a fast rate: a slow
/// beat without one comes from the AV node.
bool FibrillationBeat(int beat);

/// A beat on time with a P wave, its own or a hidden one, that stands out from the other atrial waves.
bool ClearPBeat(int beat);
/// A slow beat without a P wave.
bool SilentBeat(int beat);
/// The beat and the next one both have a clear P wave and are no extrasystoles, or both are silent.
bool OrderlyPair(int beat);

/// The next beat is of the ventricular group, so that its interval says nothing.
bool VentricularNext(int beat);
/// The beat's interval lies between these multiples of the next one.
bool SteadyRR(int beat, double low, double high);

/// An orderly pair with steady intervals, or a sinus beat before a ventricular one.
bool RegularPair(int beat);
/// The same, or any beat before a ventricular one.
bool LooselyRegularPair(int beat);

/// An early beat from the atria; one in a run of such beats; one in a bigeminy or trigeminy.
bool SvBeat(int beat);
bool SvRunBeat(int beat);
bool AllorhythmicSvBeat(int beat);

}  // namespace ecg::episodes
