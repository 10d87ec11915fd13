#pragma once

namespace ecg {

/// Settles the rows and codes of the leads in EcgResult, which hold the values of the averaged cycles before. An
/// average blurs what varies from beat to beat, so most measures are replaced by those of the representative cycle
/// and the codes by what the single cycles say: codes by majority, the QRS waves, then ST and T.
///
/// Outside monitoring, an important lead without any QRS sets AbortFlag.
void BuildLeadResults();

/// Takes all measures of the lead's row from its representative cycle.
void CopyRepresentativeCycle(int lead);

/// Writes into the report that the lead shows no usable QRS complex.
void ReportLeadWithoutQrs(int lead);

}  // namespace ecg
