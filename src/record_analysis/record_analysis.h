#pragma once

namespace ecg {

// The analysis of a short record, in practice the ECG at rest. Each stage works on what the one before has left:
//   BuildCycles      where the beats are, and which of them are ordinary (cycles/, with r_peaks/ and qrs/)
//   DelineateCycles  the onset of QRS and the end of T of each cycle (delineation/, with atrial_waves/)
//   DelineateWaves   the waves of every cycle and lead, and the typical cycle (delineation/, with landmarks/)
//   InterpretRecord  measurements, P waves, rhythm and ectopic beats (measurement/, p_waves/, rhythm/, beat_types/)

/// Analyses the short record in RecordSignal, stage by stage: its cycles, their waves, and what they mean. The results
/// are the tables of the cycles and EcgResult. A stage that can't go on sets AbortFlag; the later ones then don't run.
/// SetupRecordAnalysis comes first.
void AnalyzeRecord();

}  // namespace ecg
