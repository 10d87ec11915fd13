#pragma once

namespace ecg {

/// The last stage of the analysis of a short record: turns the delineated cycles into EcgResult and RhythmFindings, and
/// gives the cycles their final types. In this order it measures the leads, settles P waves and PQ, decides the rhythm,
/// sorts the ectopic beats and derives the values of the whole record. ExpectedQt is the measured QT afterwards.
///
/// A record with too few cycles to judge P waves by sets AbortFlag; what was measured until then stays.
void InterpretRecord();

}  // namespace ecg
