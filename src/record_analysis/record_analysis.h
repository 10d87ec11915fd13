#pragma once

namespace ecg {

/// Analyses the short record in RecordSignal, stage by stage: its cycles, their waves, and what they mean. The results
/// are the tables of the cycles and EcgResult. A stage that can't go on sets AbortFlag; the later ones then don't run.
/// SetupRecordAnalysis comes first.
void AnalyzeRecord();

}  // namespace ecg
