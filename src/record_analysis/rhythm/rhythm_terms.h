#pragma once

#include <algorithm>
#include <initializer_list>
#include <vector>

#include "base/comparisons.h"
#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "recording/ecg_result.h"

// The words in which the rules on rhythm are written. They only lead to the tables and keep nothing themselves.

namespace ecg::rhythm {

/// A cycle of a pass.
struct Cycle {
  int pass;
  int number;

  /// Whoever asks for a neighbour makes sure that there is one.
  Cycle Previous(int steps = 1) const { return {pass, number - steps}; }
  Cycle Next(int steps = 1) const { return {pass, number + steps}; }
  bool IsFirst() const { return number == 1; }
  bool IsLast() const { return number == Cikl[pass]; }

  /// Its entry in a table by pass and cycle.
  auto& In(auto& table) const { return table[pass][number]; }
  /// Its entry in a table by lead and cycle.
  auto& In(auto& table, int lead) const { return table[lead][number]; }

  int Type() const { return In(CycleType); }
  bool IsOrdinary() const { return Type() == kOrdinaryCycle; }
  void SetType(int type) const { In(CycleType) = type; }

  /// Before the first and after the last cycle these reach to the margins of the record.
  int RRBefore() const { return RRInterval[pass][number - 1]; }
  int RRAfter() const { return RRInterval[pass][number]; }

  int Pattern() const { return In(RRPatternCode); }
  bool HasEarlyPattern() const {
    return IsAmong(Pattern(), {kEarlyPattern, kPrematureWithPausePattern, kPrematureWithoutPausePattern});
  }
  bool HasLatePattern() const { return IsAmong(Pattern(), {kAfterPausePattern, kAfterLongIntervalPattern}); }

  /// By EcgParameter, EcgLeadCode and Landmark.
  float Value(int lead, int parameter) const { return CycleParameters[lead][number][parameter]; }
  int Code(int lead, int code) const { return CycleFormCodes[lead][number][code]; }
  int Position(int lead, int landmark) const { return CycleLandmarkTable[lead][number][landmark]; }
};

/// Which cycles of a pass a rule looks at.
enum Span { kAll, kWithPrevious, kWithBothNeighbours };

inline std::vector<Cycle> CyclesOfPass(int pass, Span span = kAll) {
  std::vector<Cycle> cycles;
  const int last = span == kWithBothNeighbours ? Cikl[pass] - 1 : Cikl[pass];
  for (int number = span == kAll ? 1 : 2; number <= last; ++number) cycles.push_back({pass, number});
  return cycles;
}

inline std::vector<Cycle> CyclesOfRecord(Span span = kAll) {
  std::vector<Cycle> cycles;
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const Cycle cycle : CyclesOfPass(pass, span)) cycles.push_back(cycle);
  }
  return cycles;
}

inline int CountCyclesOfType(int type) {
  int count = 0;
  for (const Cycle cycle : CyclesOfRecord()) count += cycle.Type() == type;
  return count;
}

/// Of another form because the conduction in the ventricles has changed: such a beat keeps the rhythm.
inline bool IsConductionChange(int type) { return type >= kRightBundleBranchCycle && type <= kPreExcitationCycle; }

/// V2 to V5 show more of the ventricles than of the atria; they only count when there are few leads.
inline bool ShowsAtria(int lead) { return LeadCount < 6 || lead < kLeadV2 || lead > kLeadV5; }

// ---- Findings and results

inline bool Found(int finding) { return RhythmFindings[finding] != 0; }
inline bool FoundAnyOf(std::initializer_list<int> findings) { return std::ranges::any_of(findings, Found); }
inline void Raise(int finding) { RhythmFindings[finding] = 1; }
inline void Withdraw(int finding) { RhythmFindings[finding] = 0; }

/// The RhythmFinding that prevails.
inline SmallInt& RhythmCode() { return ResultCode(EcgRecordCode::kRhythm); }
inline bool AtriaFibrillateOrFlutter() {
  return IsAmong(RhythmCode(),
                 {RhythmFinding::kFibrillation, RhythmFinding::kRegularFlutter, RhythmFinding::kIrregularFlutter});
}
/// No P wave leads the beats, so their timing says nothing about where they come from.
inline bool BeatsFollowNoPWave() {
  return AtriaFibrillateOrFlutter() || RhythmCode() == RhythmFinding::kCompleteAvBlock;
}

// Values of EcgRecordCode::kArrhythmia.
inline constexpr int kEarlyOrLateBeats = 2;
inline constexpr int kIrregularIntervals = 3;

}  // namespace ecg::rhythm
