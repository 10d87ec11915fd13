#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"
#include "recording/lead_list.h"

namespace ecg {

// The characteristic P wave is the one that the beats of the record normally have. FindCharacteristicPWaves finds the
// cycles that show it and what it is like in each lead. The PQ interval, the search for a wandering pacemaker and the P
// waves in EcgResult build on it.
//
// Heights are in the unit of EcgResult, those of negative phases too are positive numbers. Durations are in seconds.

// ---- Cycles

/// 1 = the cycle has a characteristic P wave.
RECORDED(Table<SmallInt, 1, kMaxPasses, 1, kMaxCycles>) CharacteristicCycleMarks;
/// Number of these cycles.
RECORDED(Table<SmallInt, 1, kMaxPasses>) CharacteristicCycleCount;

/// Second shortest and second longest P wave among them, 0 = none.
RECORDED(Single) Pmi2;
RECORDED(Single) Pma2;
/// Mean duration of the narrow P waves when the record also has wide ones, which begin so close to the T wave before
/// that they can't be trusted; 0 = it has none.
RECORDED(Single) NarrowPDuration;

// ---- Leads: the mean P wave of the cycles that show it in the lead as well

/// Number of these cycles. When they are too few, all characteristic cycles give the heights and the rest is 0.
RECORDED(Table<SmallInt, 1, kMaxLeads>) LeadCharacteristicCount;
/// Heights of the positive and of the negative phase. Where they are 0, InterpretRecord takes those of EcgResult.
RECORDED(Table<Single, 1, kMaxLeads>) MeanAp1;
RECORDED(Table<Single, 1, kMaxLeads>) MeanAp2;
/// PQ and duration of P, 0 = not known.
RECORDED(Table<Single, 1, kMaxLeads>) MeanPQ;
RECORDED(Table<Single, 1, kMaxLeads>) MeanPDuration;

// ---- Leads: the P wave that single cycles are compared with, from two cycles that agree well

/// Heights of the positive and of the negative phase. SelectSimilarCycles chooses another two cycles for them;
/// AnalyzeMigration takes those of EcgResult for leads without a characteristic P wave.
RECORDED(Table<Single, 1, kMaxLeads>) Ap1_har;
RECORDED(Table<Single, 1, kMaxLeads>) Ap2_har;
/// How well the first two cycles agree in the lead: the height that both have, 0 = not at all.
RECORDED(Table<Single, 1, kMaxLeads>) wes_har;
/// Whether the lead has a characteristic P wave.
inline bool CharacteristicLeadFlag(int lead) { return wes_har[lead] > 0.1; }

/// How many of the two cycles of SelectSimilarCycles the lead's AveragedCycle is made of; below 2 it has none.
RECORDED(Table<SmallInt, 1, kMaxLeads>) SimilarCycleCount;

/// Marks the cycles with a characteristic P wave, estimates the PQ of every cycle (pq_interval.h), chooses the two
/// cycles that agree best, and puts the mean P wave of each lead into EcgResult. Sets AbortFlag and stops when a pass
/// has too few cycles to judge P waves by.
void FindCharacteristicPWaves();

}  // namespace ecg
