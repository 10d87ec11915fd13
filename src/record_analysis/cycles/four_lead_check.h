#pragma once

namespace ecg {

/// Judges a doubtful early cycle of a record with the leads aVL, aVF, V2 and V5: excludes it when its complex is an
/// artefact of one electrode. The disturbance of a single electrode reaches the leads in fixed proportions, a heartbeat
/// does not: what the leads show cancels out when they are added or subtracted.
void CheckFourLeadCycle(int pass, int cycle);

}  // namespace ecg
