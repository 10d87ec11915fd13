#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_landmarks.h"
#include "recording/ecg_result.h"
#include "recording/lead_list.h"

namespace ecg {

// How the waves of every cycle look in every lead: what DelineateWaves measures between the landmarks. The stages
// behind it compare the cycles by these values and derive EcgResult from them. CycleRejected tells where they count.

/// Measures that a single cycle has: the first entries of EcgParameter.
inline constexpr int kCycleParameters = 30;
/// Entries of EcgLeadCode.
inline constexpr int kWaveCodes = 15;

/// CycleParameters[lead][cycle][EcgParameter], in the units given there; kRepresentativeCycle has an entry too. kP is
/// the sum of both phases here, kAge and kAxis stay 0.
RECORDED(Table<Single, 1, kMaxLeads, 0, kMaxCycles, 1, kCycleParameters>) CycleParameters;

/// Values of wave codes, grouped by the EcgLeadCode that has them; 0 = nothing of the kind. The codes of EcgResult
/// start from them.
struct WaveCode {
  enum : int {
    // kPShape
    kSmallP = 1,
    kUprightP = 2,
    kInvertedP = 3,
    kBiphasicP = 4,
    // kWpw
    kDeltaWave = 2,  ///< a low wave leads into the QRS complex
    // kR
    kNoR = 1,
    kHasR = 2,
    kRsr = 5,  ///< a second R; only while the QRS waves are being searched
    // kS: how the end of the QRS was found
    kEndAtOnce = 1,
    kEndBehindS = 3,  ///< behind a last S, or behind a second R that was only a notch
    // kRs
    kSecondR = 5,
    kNotchedQrs = 6,  ///< or a second S
    // kNotchedP
    kTwoHumps = 5,
    // kFibrillation: atrial waves between T and QRS
    kExtraP = 1,  ///< one more P wave well before the P wave
    kSmallWaves = 2,
    kMarkedWaves = 3,
    kIrregularLargeWaves = 4,
    kRegularLargeWaves = 5,  ///< or two P waves close together
    // kStForm
    kPlainSt = 1,
    kDomedSt = 4,
    kSaggingSt = 5,
    // kSyndrome
    kJWave = 2,  ///< a notch at the J point, or a high J point from which the signal falls
    // kSyndrome in V1 to V3: a second R falls so slowly that its fall belongs to the ST segment
    kLateRFallsBelow = 3,  ///< to below the baseline
    kLateRStaysAbove = 4,
    kLateRFallsLevel = 5,
  };
};
/// CycleFormCodes[lead][cycle][EcgLeadCode].
RECORDED(Table<Byte, 1, kMaxLeads, 1, kMaxCycles, 1, kWaveCodes>) CycleFormCodes;

/// Direction of the first phase of a T wave with two phases: 1 = up, -1 = down; 0 = T has one phase.
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kMaxCycles>) CycleTPolarity;
/// Steepness of the last limb of the T wave in signal units per sample, 0 = none: the steeper it is, the surer is its
/// end.
RECORDED(Table<Single, 1, kMaxLeads, 0, kMaxCycles>) TEndSlope;
/// Height above the baseline (below 0: under it) of the wave at Landmark::kUApex in signal units, 0 = none. It may be
/// the P wave of the next cycle. A result: no rule reads it.
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kMaxCycles>) CycleLandmark19Level;

// ---- Pacing stimuli (patients with a pacemaker), [cycle][lead]

// The stimuli of a cycle in the tables below.
inline constexpr int kAtrialStimulus = 1;
inline constexpr int kVentricularStimulus = 2;
inline constexpr int kBothStimuli = 3;  ///< only in CyclePacingKind

/// 0 = no stimulus, kAtrialStimulus, kVentricularStimulus or kBothStimuli. The other tables only count where it says
/// so.
RECORDED(Table<Byte, 1, kMaxCycles, 1, kMaxLeads>) CyclePacingKind;
/// CyclePacingValues[cycle][lead][stimulus][phase]: signed amplitudes of the phases of the stimulus, 0 = no such phase.
RECORDED(Table<SmallInt, 1, kMaxCycles, 1, kMaxLeads, 1, 2, 1, 3>) CyclePacingValues;
/// Samples from the stimulus to the QRS onset, below 0 behind it.
RECORDED(Table<SmallInt, 1, kMaxCycles, 1, kMaxLeads, 1, 2>) CyclePacingOffsets;
/// Width of the stimulus as the recorder measured it (RestStimulusLeadValues), 0 = it didn't.
RECORDED(Table<SmallInt, 1, kMaxCycles, 1, kMaxLeads, 1, 2>) CyclePacingSpikeData;

}  // namespace ecg
