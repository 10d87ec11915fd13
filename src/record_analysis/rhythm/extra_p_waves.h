#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"
#include "recording/lead_list.h"

namespace ecg {

// Atrial waves that aren't the P wave right before a QRS complex: between the cycles, or hidden in a T wave. They give
// away a blocked beat, a long PQ, flutter or fibrillation. DelineateWaves finds them; the interpretation of the record
// adds some and decides which count.
//
// Positions are samples, 0 = none. Heights are in signal units.

// ---- Before the P wave of the cycle, in a lead

/// Apex of a further P wave, and its height with its sign. The height only counts where the position is above 0.
RECORDED(Table<Integer, 1, kMaxLeads, 1, kMaxCycles>) CyclePWavePosition;
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kMaxCycles>) CyclePWavePeak;
/// Mean height of a train of such waves. It only counts where CycleFormCodes has one (EcgLeadCode::kFibrillation, from
/// WaveCode::kSmallWaves on).
RECORDED(Table<Single, 1, kMaxLeads, 1, kMaxCycles>) CyclePWaveMean;

// ---- In the ST segment or the T wave of the cycle: mostly the P wave of the next one

/// In a lead: apex, onset (0 = not known) and height, which is never negative.
RECORDED(Table<Integer, 1, kMaxLeads, 1, kMaxCycles>) CycleTPoint;
RECORDED(Table<Integer, 1, kMaxLeads, 1, kMaxCycles>) CycleTSecondPoint;
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kMaxCycles>) CycleTAmplitude;
/// Apex where the leads of the pass agree on the wave.
RECORDED(Table<Integer, 1, kMaxPasses, 1, kMaxCycles>) TWavePPosition;

// ---- The cycle's own P wave

/// 1 = it begins on the end of the previous T wave.
RECORDED(Table<Byte, 1, kMaxPasses, 1, kMaxCycles>) CyclePOnT;
/// 1 = besides, the signal lies clearly higher or lower at its onset than at its end.
RECORDED(Table<Byte, 1, kMaxPasses, 1, kMaxCycles>) CyclePOnTStep;

/// Looks in a lead for a small separate wave between the T wave before the cycle and 560 ms before its P wave. The
/// first one becomes CyclePWavePosition and CyclePWavePeak; without one they stay as they are.
void FindInterCycleWave(int pass, int cycle, int lead);

}  // namespace ecg
