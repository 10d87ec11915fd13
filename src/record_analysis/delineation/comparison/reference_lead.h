#pragma once

namespace ecg {

/// Chooses the lead and the landmark by which the cycles of a pass are aligned for averaging: a lead in which many
/// cycles have the same QRS form, and rather one whose complex begins with a small wave, whose apex lies right behind
/// the onset. Sets "the typical form" of typical_cycle.h, CycleQrsDuration, and CycleRejected of kRepresentativeCycle.
///
/// False when no lead has two cycles that are alike.
[[nodiscard]] bool ChooseReferenceLead(int pass);

}  // namespace ecg
