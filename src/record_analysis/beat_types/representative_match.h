#pragma once

namespace ecg {

/// Whether QRS and T of a cycle keep to the representative cycles in enough leads. A cycle that no lead shows does.
/// InterpretRecord keeps the answers in RepresentativeMatch.
bool CycleMatchesRepresentative(int pass, int cycle);

}  // namespace ecg
