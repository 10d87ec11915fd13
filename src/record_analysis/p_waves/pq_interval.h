#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"

namespace ecg {

// The PQ interval, from the onset of P to the common QRS onset, in seconds; 0 = none. FindCharacteristicPWaves
// estimates it and An_pq settles it. The rhythm analysis, the search for conduction blocks and the sorting of the beats
// build on it.
//
// Each PQ has a weight: the heights of the P waves that agree with it, in the unit of EcgResult. Limits for the weight
// of a cycle are multiples of LeadSumLimit, since more leads add more.

/// PQ of the cycle and its weight.
RECORDED(Table<Single, 1, kMaxPasses, 1, kMaxCycles>) Dpq;
RECORDED(Table<Single, 1, kMaxPasses, 1, kMaxCycles>) wes;
/// PQ of the record and its weight. AnalyzeRhythm may replace the PQ.
RECORDED(Single) dpq0;
RECORDED(Single) wespq;
/// Shortest and longest PQ of the cycles with a characteristic P wave.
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
/// The PqChange that AnalyzeMigration or CheckConductionBlock found.
RECORDED(Byte) IzmPq;

/// Settles the PQ of the record by the leads with the strongest P waves, then that of every cycle, and puts the range
/// of a varying PQ into EcgResult. Sets AbortFlag when a record of few leads has no PQ and mostly unusable cycles.
void An_pq();

}  // namespace ecg
