#pragma once

namespace ecg {

// This room finds the beats. In each lead the steep falls become candidates (peak_candidates.h), which are shaped
// (candidate_shaping.h) and judged (candidate_acceptance.h). The largest leads then serve as the reference by which
// the candidates of all leads are joined into cycles (cycles_from_candidates.h).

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
