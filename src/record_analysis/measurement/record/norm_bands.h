#pragma once

namespace ecg {

/// Moves the values of EcgResult that lie just outside their band in NormalValueTables onto its edge; those far outside
/// stay. The ST level of every lead is derived from its T wave before.
void CheckNormTables();

}  // namespace ecg
