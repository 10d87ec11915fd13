#pragma once

namespace ecg {

/// Searches the QRS complex of a cycle again in every lead that has it, now that the leads together tell where the
/// complex begins and ends, and measures it anew. Leads whose complex lies on a step or a drift of the baseline become
/// kLeadBaselineMoves; in a record of one lead such a cycle is excluded.
///
/// It compares with the points that the cycle had before and with those of its neighbours: call it once for a cycle,
/// in the order of the cycles.
void ReexamineCycleQrs(int pass, int cycle);

}  // namespace ecg
