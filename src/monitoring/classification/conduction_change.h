#pragma once

namespace ecg {

// Transient changes of the conduction in the ventricles: the beats go over from one main form to the other.

/// Looks in complexes `complex` to 4 for such a change. When there is one it fills the other main form from them, names
/// the change and switches to it.
void DetectConductionChange(int complex);

/// Makes the other main form the present one, from a complex (2..4) on: marks its beat, recodes the MatchStatus of the
/// complexes and adds the phrase.
void SwitchConductionState(int complex);

}  // namespace ecg
