#pragma once

namespace ecg {

/// Finds the heartbeats of a pass. R peaks are searched in every lead by itself and joined into the cycles of the pass
/// where enough leads agree; a lead that misses a cycle is searched again around it.
///
/// Afterwards Cikl holds the number of cycles, entry c of the tables per lead and cycle belongs to cycle c,
/// RecordMeanRR is the mean interval, and PassLeadOrder ranks the leads. A lead without the cycle has R peak 0. Sets
/// AbortFlag when no lead has three beats within the first ten seconds.
///
/// A nonzero `flag` lets a complex begin with an earlier, separate peak.
void FindRPeaks(int flag, int pass);

}  // namespace ecg
