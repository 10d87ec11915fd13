#pragma once

namespace ecg {

enum class QrsSide { kOnset, kEnd };

/// Takes waves off one side of a lead's QRS complex that are a single sample wide and hardly higher than the noise of
/// the lead: the onset or the end moves inwards over them, and the points beside them become one. Meant for leads
/// whose complex reaches beyond the common QRS bounds of the cycle.
void PruneQrsEdgeWaves(int lead, int cycle, QrsSide side);

}  // namespace ecg
