#pragma once

namespace ecg {

// With several leads an artefact gives itself away by showing in one of them only. A record of one lead needs other
// signs: the signal around the complex swings far more than the lead's QRS complexes do.

/// Clears the lead statuses of cycles that aren't ordinary, so that later stages judge these by themselves. In a record
/// of one lead, cycles of another form that are artefacts are excluded instead.
void SettleLeadStatus(int pass);

/// In a record of one lead, takes back what the rhythm says about cycles that are artefacts.
void DropRhythmOfArtefacts(int pass);

}  // namespace ecg
