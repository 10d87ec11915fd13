#pragma once

namespace ecg {

/// Whether the QRS amplitudes of a cycle differ from the references of the leads (RefQrsAmplitude, RefRAmplitude,
/// RefSAmplitude) so much, and in so many leads, that it has another form.
bool CycleDiffersFromReferences(int pass, int cycle);

/// In how many leads the cycle shows pre-excitation: a delta wave behind a short PQ.
int WpwLeadCount(int pass, int cycle);

/// Whether the lead shows a delta wave in the cycle that can't be one of its flutter or fibrillation waves.
bool HasTrustedDeltaWave(int lead, int cycle);

}  // namespace ecg
