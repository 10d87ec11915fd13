#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"

namespace ecg {

// The PQ interval, from the onset of P to the common QRS onset. FindCharacteristicPWaves estimates it and An_pq settles
// it. The rhythm analysis, the search for conduction blocks and the sorting of the beats build on it.
//
// How far a PQ can be trusted is its weight: the heights of the P waves that agree with it, in the unit of EcgResult.

/// PQ of the cycle in seconds, 0 = none.
RECORDED(Table<Single, 1, kMaxPasses, 1, kMaxCycles>) Dpq;
/// Weight of Dpq, summed over the leads: its limits are multiples of LeadSumLimit. 0 = no P wave confirms it.
RECORDED(Table<Single, 1, kMaxPasses, 1, kMaxCycles>) wes;
/// PQ of the record in seconds, 0 = none. AnalyzeRhythm may replace it.
RECORDED(Single) dpq0;
/// Weight of dpq0: that of the cycles that agree with it, summed; where they are few, the mean of a cycle.
RECORDED(Single) wespq;
/// Shortest and longest PQ in seconds of the cycles with a characteristic P wave, 0 = none.
RECORDED(Single) PqMin;
RECORDED(Single) PqMax;

/// How the PQ changes within the record.
struct PqChange {
  enum : int {
    kNone = 0,
    kFrequent = 1,     ///< many cycles deviate
    kLengthening = 2,  ///< from beat to beat, as before the blocked beat of a Mobitz 1 block
    kLarge = 3,        ///< cycles deviate by more than 0.1 s
  };
};
/// The PqChange of the record, as AnalyzeMigration or CheckConductionBlock found it.
RECORDED(Byte) IzmPq;

/// More than half a second and half an interval before the QRS complex a P wave isn't the one that leads to it, as when
/// an AV block lets none through.
bool IsFarTooLongPq(float pq);

/// Settles the PQ of the record by the leads with the strongest P waves, then that of every cycle, and puts the range
/// of a varying PQ into EcgResult. Sets AbortFlag when a record of few leads has no PQ and mostly unusable cycles.
void An_pq();

}  // namespace ecg
