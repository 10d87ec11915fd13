#pragma once

// The steps of AnalyzeMigration for one pass, in their order.

namespace ecg::p_waves {

/// Sets the PChangeMarks of the lead by comparing the P wave of every cycle with Ap1_har and Ap2_har.
void MarkPChanges(int pass, int lead);

/// Adds the leads of the pass to Amig and Amig2.
void CountStableLeads(int pass);

/// Sums up the marks of every cycle to wes_m and wes_a and grades it (Mig10). A change that the noise of its lead
/// explains becomes PChange::kUnusable.
void GradePChanges(int pass);

/// Sets IzmPq, unless an earlier pass did; a lengthening prevails, and puts the PQ before it into EcgResult.
void ClassifyPqChange(int pass);

// ---- Shared with the search for episodes

/// LiesClearOfTWave by the PQ of the cycle as well as by its PQ in the lead.
bool BothPqLieClearOfT(int pass, int lead, int cycle);

}  // namespace ecg::p_waves
