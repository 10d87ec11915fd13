#pragma once

namespace ecg {

// How a lead of DelineationSignal is made, in this order. P and T are slow and small, so that the means of blocks show
// them better than the noisy samples do; a QRS complex needs every sample. Leads with atrial waves or tremor
// (AtrialActivityLevel) are smoothed besides.

/// Nothing but the means of the blocks, over the whole record.
void CondenseLead(int lead);

/// Smooths the means between the QRS complexes. A complex without an onset loses its R peak: the lead doesn't have it.
void SmoothBetweenComplexes(int pass, int lead);

/// Puts in the samples of the QRS complexes, after pruning those that reach beyond the common bounds.
void InsertQrsComplexes(int pass, int lead);

}  // namespace ecg
