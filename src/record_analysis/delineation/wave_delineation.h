#pragma once

namespace ecg {

// This room finds the waves of the cycles. DelineateCycles (cycle_delineation.h) marks the cycles off and prepares the
// signal; DelineateWaves sweeps over them. lead/ holds the work on one cycle in one lead, comparison/ what is learnt
// from all cycles together.

/// Finds the waves of every cycle in every lead, and what a typical cycle is like. DelineateCycles comes first.
///
/// It sweeps over the cycles twice. In a sweep
/// 1. each lead delineates a cycle by itself (lead_delineation.h), and the leads vote on its landmarks
///    (landmark_vote.h); in the first sweep the cycle is then delineated again by their vote;
/// 2. the cycles are compared: the typical QRS form (reference_lead.h), cycles with a wider QRS (cycle_grouping.h),
///    typical measures (representative_parameters.h), P waves on T waves (p_waves_on_t.h) and the typical places of the
///    landmarks (typical_offsets.h), which guide the second sweep.
/// At last the cycles of the typical form are averaged (averaged_cycles.h).
///
/// The results are those of cycle_landmarks.h, cycle_parameters.h, extra_p_waves.h and typical_cycle.h. A lead that
/// makes no sense in a cycle is only marked in CycleRejected. AbortFlag is set when the record has no typical cycle, or
/// a lead that the diagnosis can't do without has hardly any cycles.
void DelineateWaves();

}  // namespace ecg
