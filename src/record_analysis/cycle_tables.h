#pragma once

#include <span>

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/ecg_result.h"
#include "recording/lead_list.h"
#include "recording/record_signal.h"

namespace ecg {

// What the analysis of a short record knows of its cycles (heartbeats).
//
// The record is analysed in passes, in practice in one that holds all leads. Cycles of a pass are numbered 1..Cikl in
// the order of time; entries beyond that have no meaning. Positions are samples of RecordSignal, 0 = none. Intervals
// and widths are in samples, amplitudes in signal units. A lead has a cycle when its R peak there is above 0.
//
// A step that removes or inserts a cycle moves the entries of the tables that are filled by then (cycle_moves.h), so
// that those of a cycle stay together.

inline constexpr int kMaxPasses = 3;
inline constexpr int kMaxCycles = 300;
/// Samples kept free at the start and at the end of the record.
inline constexpr int EdgeMargin = 20;

/// Number of passes of the analysis, 1 in practice.
RECORDED(SmallInt) PassCount;

// ---- Cycles of a pass

/// Number of cycles of the pass.
RECORDED(Table<SmallInt, 1, kMaxPasses>) Cikl;
/// Interval from the cycle to the next one, while BeatRR is that before a beat; 0 = not usable. Entry 0
/// reaches from the start margin to the first cycle, entry Cikl from the last cycle to the end margin.
RECORDED(Table<SmallInt, 1, kMaxPasses, 0, kMaxCycles>) RRInterval;
/// Mean RR of the pass, later only of its regular intervals.
RECORDED(Table<SmallInt, 1, kMaxPasses>) PassMeanRR;
/// PassMeanRR as it was before any cycle was judged.
RECORDED(Table<SmallInt, 1, kMaxPasses>) InitialPassMeanRR;

// Values of CycleType.
inline constexpr int kOrdinaryCycle = 0;
inline constexpr int kPrematureCycle = 1;  ///< supraventricular
inline constexpr int kMigrationCycle = 2;  ///< in an episode of pacemaker migration
inline constexpr int kExcludedCycle = 3;   ///< noise, an artefact or cut by the record's edge: not measured
inline constexpr int kOtherFormCycle = 4;  ///< its QRS has another form; from 5 on later stages refine this

RECORDED(Table<Byte, 1, kMaxPasses, 1, kMaxCycles>) CycleType;

// Values of RRPatternCode; 0 = nothing special.
inline constexpr int kEarlyPattern = 1;
inline constexpr int kPrematureWithPausePattern = 5;
inline constexpr int kAfterPausePattern = 6;  ///< the pause is long enough to hide a missed cycle
inline constexpr int kPrematureWithoutPausePattern = 7;
inline constexpr int kAfterLongIntervalPattern = 8;

/// What the interval before the cycle says about it.
RECORDED(Table<Byte, 1, kMaxPasses, 1, kMaxCycles>) RRPatternCode;
/// QRS onset and end of the cycle that its leads have in common.
RECORDED(Table<Integer, 1, kMaxPasses, 1, kMaxCycles>) CommonQrsOnset;
RECORDED(Table<Integer, 1, kMaxPasses, 1, kMaxCycles>) CommonQrsEnd;
/// Noise (height of small peaks) around the cycle; only measured in records of one lead.
RECORDED(Table<SmallInt, 1, kMaxCycles>) CycleNoise;

// ---- Cycles of a lead

// The points of a QRS complex in a lead. 2 to 4 lie between onset and R peak, 6 to 8 between R peak and end; 2, 4, 6
// and 8 are troughs, 3 and 7 are peaks.
inline constexpr int kQrsOnset = 1;
inline constexpr int kFootOfRise = 2;  ///< where the first rising limb starts
inline constexpr int kRPeak = 5;
inline constexpr int kTroughAfterR = 6;
inline constexpr int kQrsEnd = 9;

/// QrsPointTable[point][lead][cycle].
RECORDED(Table<Integer, 1, 9, 1, kMaxLeads, 0, kMaxCycles>) QrsPointTable;

// Values of CycleLeadStatus; 0 = the lead counts in this cycle. From 5 on the objection is a strong one.
inline constexpr int kLeadFormDeviates = 3;
inline constexpr int kLeadFarTooLarge = 4;    ///< the amplitude, or a spike right before the QRS
inline constexpr int kLeadBaselineMoves = 5;  ///< the complex lies on a baseline step or drift

RECORDED(Table<Byte, 1, kMaxLeads, 0, kMaxCycles>) CycleLeadStatus;
/// R amplitude and S amplitude together.
RECORDED(Table<SmallInt, 1, kMaxLeads, 0, kMaxCycles>) QrsAmplitude;
/// Height of the highest peak above, and depth of the lowest trough below the value at the QRS onset; never negative.
RECORDED(Table<SmallInt, 1, kMaxLeads, 0, kMaxCycles>) RAmplitude;
RECORDED(Table<SmallInt, 1, kMaxLeads, 0, kMaxCycles>) SAmplitude;
/// QRS end minus QRS onset of the lead.
RECORDED(Table<SmallInt, 1, kMaxLeads, 0, kMaxCycles>) QrsWidth;
/// Widths of R and S at 0.4 of their amplitude; 0 = none.
RECORDED(Table<SmallInt, 1, kMaxLeads, 0, kMaxCycles>) RWidth;
RECORDED(Table<SmallInt, 1, kMaxLeads, 0, kMaxCycles>) SWidth;
/// 1 when the signal where the QRS search starts lies clearly off the isoline; such a cycle is no reference.
RECORDED(Table<Byte, 1, kMaxLeads, 0, kMaxCycles>) OnsetOffIsoline;
/// Drift of the baseline from the cycle to the next one, in signal units per sample.
inline constexpr float kNoSlope = -100.0F;
RECORDED(Table<StartsAt<Single, static_cast<int>(kNoSlope)>, 1, kMaxLeads, 0, kMaxCycles>) IsolineSlope;
/// The flat stretch before the QRS: its later end, and its length (at least 10, 0 = none was found).
RECORDED(Table<Integer, 1, kMaxLeads, 0, kMaxCycles>) IsolinePoint;
RECORDED(Table<SmallInt, 1, kMaxLeads, 0, kMaxCycles>) IsolineLength;
/// Largest step of a single sample right before the QRS onset, as a pacing spike leaves it.
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kMaxCycles>) OnsetSpikeAmplitude;

// ---- Leads

inline constexpr int kNoReference = -32'000;

/// Measures of the cycle that serves as reference for the lead; RefRAmplitude and RefSAmplitude are kNoReference when
/// there is none. The search for R peaks uses RefQrsAmplitude earlier, for its second largest first finding. Once the
/// cycles are settled, RefRAmplitude and RefSAmplitude are the means over the ordinary cycles.
RECORDED(Table<Integer, 1, kMaxLeads>) RefQrsAmplitude;
RECORDED(Table<Integer, 1, kMaxLeads>) RefRAmplitude;
RECORDED(Table<Integer, 1, kMaxLeads>) RefSAmplitude;
RECORDED(Table<Integer, 1, kMaxLeads>) RefQrsWidth;
RECORDED(Table<Integer, 1, kMaxLeads>) RefRWidth;
RECORDED(Table<Integer, 1, kMaxLeads>) RefSWidth;
/// Leads of the pass by decreasing R or S amplitude in the search for R peaks; the first is the pass's reference lead.
RECORDED(Table<Byte, 1, kMaxPasses, 1, kMaxLeads>) PassLeadOrder;
/// Leads of the pass by decreasing mean amplitude of the settled cycles; the first two guide the others. 0 = empty.
RECORDED(Table<Byte, 1, kMaxPasses, 1, kMaxLeads>) LeadProcessingOrder;

// ---- The record

/// Mean RR over the passes.
RECORDED(SmallInt) RecordMeanRR;
/// Mean of InitialPassMeanRR.
RECORDED(SmallInt) InitialMeanRR;
/// Mean of the intervals between two neighbouring ordinary cycles; 0 = there are none.
RECORDED(Integer) RegularMeanRR;
/// Heart rate per minute of InitialMeanRR; RecordHeartRate is that of RecordMeanRR.
RECORDED(SmallInt) InitialHeartRate;
/// Extremes of the heart rate per minute, by the longest and the shortest interval.
RECORDED(SmallInt) LowestHeartRate;
RECORDED(SmallInt) HighestHeartRate;
/// 1 when neighbouring intervals of ordinary cycles differ markedly.
RECORDED(Byte) IrregularRRFlag;
/// Round (0 first, 1 repeated) and stage (1 before, 2 after the QRS complexes were measured again) of ValidateCycle.
RECORDED(Byte) ValidationRound;
RECORDED(Byte) ValidationStage;

/// Ventricular-type cycles: 0 = none, 1 = a cycle of another QRS form was found. The grading of extrasystoles refines
/// it.
RECORDED(Byte) EctopyState;

// ---- Search in one lead

/// The lead that is being searched: a copy, which each search makes anew.
RECORDED(LeadSignal) LeadWorkSignal;
/// Sample at which the current search ends; whoever starts a search sets it.
RECORDED(Integer) AnalysisLimit;

/// Copies samples 1..length of a lead of RecordSignal into LeadWorkSignal.
void CopyLeadForSearch(int lead, int length);

/// An interval as a multiple of RecordMeanRR. Single precision decides on which side of a limit an exact tie falls.
inline float RatioToMean(int interval) { return static_cast<float>(interval / static_cast<double>(RecordMeanRR)); }

/// The i-th lead (1..LeadCount) of a pass.
inline int LeadOfPass(int pass, int i) { return LeadList[(pass - 1) * LeadCount + i]; }

/// Entries first..last of LeadList, for a loop over their lead numbers.
inline std::span<const SmallInt> ListedLeads(int first, int last) {
  if (last < first) return {};
  return {&LeadList[first], &LeadList[last] + 1};
}
/// The leads of a pass, and those of all passes.
inline std::span<const SmallInt> LeadsOfPass(int pass) {
  return ListedLeads((pass - 1) * LeadCount + 1, pass * LeadCount);
}
inline std::span<const SmallInt> LeadsOfRecord() { return ListedLeads(1, RecordLeadCount); }

}  // namespace ecg
