#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"
#include "recording/lead_list.h"

namespace ecg {

// Where the waves of every cycle begin, peak and end. DelineateWaves places these landmarks in each lead by itself,
// then lets the leads vote on those of the cycle. Everything that judges P waves, rhythm and form of the cycles builds
// on them.
//
// Positions are samples, 0 = none.

/// The landmarks of a cycle in the order of time.
struct Landmark {
  enum : int {
    kPOnset = 1,        ///< may be set without a P wave: look at kPApex
    kEarlierPApex = 2,  ///< a further apex before kFirstPApex
    kFirstPApex = 3,    ///< apex of the first phase when the P wave has two
    kPApex = 4,         ///< apex of the P wave, of its second phase when it has two
    kPEnd = 5,
    kQrsOnset = 6,
    kQApex = 7,
    kRFoot = 8,  ///< where the rise to the R apex begins
    kRApex = 9,
    kSApex = 10,        ///< trough between two R waves
    kSecondRApex = 11,  ///< R'
    kLastSApex = 12,    ///< trough behind the last R wave
    kJPoint = 13,       ///< end of the QRS complex
    kStPoint = 14,      ///< a bend within the ST segment
    kTOnset = 15,
    kTApex = 16,        ///< apex of the T wave, of its first phase when it has two
    kSecondTApex = 17,  ///< apex of the second phase
    kTEnd = 18,
    kUApex = 19,  ///< apex of a wave right behind T
    kUEnd = 20,   ///< end of that wave; without one the same as kTEnd
  };
};
inline constexpr int kLandmarks = 20;

// ---- In a lead

// Values of CycleRejected.
inline constexpr int kCycleAccepted = 0;
inline constexpr int kCycleRejected = 1;       ///< the lead's signal made no sense
inline constexpr int kCycleNotDelineated = 2;  ///< excluded cycle, or the lead doesn't show it

/// In tables by lead and cycle, cycle 0 is the lead's representative cycle: typical values of its cycles, or its
/// averaged cycle.
inline constexpr int kRepresentativeCycle = 0;

/// Whether the cycle can be used in the lead. kCycleRejected for kRepresentativeCycle = the lead has none.
RECORDED(Table<Byte, 1, kMaxLeads, 0, kMaxCycles>) CycleRejected;
inline bool IsAcceptedIn(int lead, int cycle) { return CycleRejected[lead][cycle] == kCycleAccepted; }
/// CycleLandmarkTable[lead][cycle][Landmark].
RECORDED(Table<Integer, 1, kMaxLeads, 1, kMaxCycles, 1, kLandmarks>) CycleLandmarkTable;

// ---- Over the leads of a pass

/// QRS onset of the cycle.
RECORDED(Table<Integer, 1, kMaxPasses, 1, kMaxCycles>) CycleQrsOnset;
/// The onset that most leads agree on. CycleQrsOnset may be the second earliest one of the leads instead.
RECORDED(Table<Integer, 1, kMaxPasses, 1, kMaxCycles>) CycleVotedOnset;
/// CyclePoint[Landmark][pass][cycle], for kPOnset, kPEnd, kJPoint, kTOnset, kTEnd and kUEnd.
RECORDED(Table<Integer, 1, kLandmarks, 1, kMaxPasses, 1, kMaxCycles>) CyclePoint;
/// Samples from CycleQrsOnset to the J point, 0 = one of them is missing.
RECORDED(Table<SmallInt, 1, kMaxPasses, 1, kMaxCycles>) CycleQrsDuration;

/// An ordinary cycle that was delineated: such cycles tell what is typical of the record.
inline bool IsOrdinaryWithOnset(int pass, int cycle) {
  return CycleType[pass][cycle] == kOrdinaryCycle && CycleQrsOnset[pass][cycle] > 0;
}

/// Number of cycles that the start of the monitoring learns from: those of the first pass, 0 = the record could not be
/// delineated.
RECORDED(SmallInt) RecordCycleCount;

}  // namespace ecg
