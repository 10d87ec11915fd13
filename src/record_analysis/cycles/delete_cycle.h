#pragma once

namespace ecg {

/// True when the neighbours of the cycle lie so far apart, by the mean interval, that a beat is due between them.
bool IsBeatDue(int pass, int cycle, int mean_rr);

/// True for an excluded cycle whose neighbours lie hardly farther apart than one mean interval, so that there is no
/// room for a beat between them. Only records of fewer than six leads have such cycles: more leads don't agree on a
/// wave that is no beat.
bool IsSpuriousCycle(int pass, int cycle);

/// Takes a cycle out of its pass. The interval before the cycle that takes its place is measured again between R peaks
/// of the pass's reference lead.
///
/// Baseline measures (ForEachBaselineRow) and RRPatternCode don't move: cycles are usually deleted before these exist.
void DeleteCycle(int pass, int cycle);

}  // namespace ecg
