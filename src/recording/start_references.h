#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// What the analysis of the ECG at rest gives the monitoring to compare beats with. The first group belongs to the
// patient and stays; the others follow the beats.
//
// Intervals and positions are in samples, heart rates per minute.

// ---- The patient

/// Chambers that the patient's pacemaker stimulates: 0 = none or not given, 1 = atrium, 2 = ventricle, 3 = both, 4 =
/// both on demand (DDD).
RECORDED(Byte) PacingChamber;
/// Longest normal QRS at the patient's age, in seconds and in samples.
RECORDED(Single) QrsWidthLimit;
RECORDED(SmallInt) QrsWidthLimitSamples;
/// Highest normal heart rate at the patient's age.
RECORDED(SmallInt) NormalRateLimit;
/// Interval at 1.26 times that rate.
RECORDED(SmallInt) ShortRRLimit;

// ---- The ECG at rest

// The points of the typical beat in WaveOffsets.
inline constexpr int kPStart = 1;  ///< below 0
inline constexpr int kQrsStart = 2;
inline constexpr int kQrsDuration = 3;
inline constexpr int kStPoint = 4;
inline constexpr int kTEnd = 5;

/// Distances of these points from the QRS onset; the sixth is always 40.
RECORDED(Table<SmallInt, 1, 6>) WaveOffsets;
/// Number of leads without a usable cycle.
RECORDED(SmallInt) LeadsWithoutCycles;
/// Direction of the P waves over all leads.
RECORDED(SmallInt) PPolarity;
inline constexpr int kNoPPolarity = 0;
inline constexpr int kPositivePPolarity = 1;
inline constexpr int kNegativePPolarity = 2;

// ---- Intervals

/// The interval against which early beats and pauses are judged.
RECORDED(SmallInt) ReferenceRR;
/// Mean of the latest three regular intervals.
RECORDED(SmallInt) MeanRR;
/// The interval of paced beats; 0 until there is one.
RECORDED(SmallInt) PacedRR;
/// QT as the beats show it, and as heart rate, age and sex let expect it.
RECORDED(SmallInt) TrackedQt;
RECORDED(SmallInt) MonitorExpectedQt;
/// The QT that the rules of a pass reckon with: the longest of the tracked one, the expected one and that of a main
/// form that matches. A candidate that is accepted at once leaves it as it is. Until a pass sets it, it is what
/// AnalyzeAtrialWaves left: the QT expected (not the one measured) in the ECG at rest, in samples of 250 Hz; 0 when no
/// lead was searched there.
RECORDED(SmallInt) CurrentQt;
/// Distance of the point where ST is measured from the QRS end.
RECORDED(SmallInt) StPointOffset;

// ---- Conduction in the ventricles

// Two main QRS forms exist: form 0 shows the normal, form -1 the changed conduction (or, with a pacemaker, the own and
// the ventricular paced beats).
inline constexpr int kMainForm = 0;
inline constexpr int kChangedForm = -1;

/// The main form of the present beats, and the other one.
RECORDED(SmallInt) CurrentForm;
RECORDED(SmallInt) AlternateForm;

inline void RenewAlternateForm() { AlternateForm = CurrentForm == kMainForm ? kChangedForm : kMainForm; }

// Values of ConductionCode.
inline constexpr int kNormalConduction = 0;
inline constexpr int kLeftBundleBranchBlock = 1;
inline constexpr int kRightBundleBranchBlock = 2;
inline constexpr int kPreExcitation = 3;    ///< WPW
inline constexpr int kWorseConduction = 4;  ///< a wider QRS of none of these kinds

/// What the changed form stands for. It stays when the conduction becomes normal again: CurrentForm tells the present
/// state.
RECORDED(SmallInt) ConductionCode;
/// ConductionCode of the first beats.
RECORDED(SmallInt) StartConductionCode;
/// 1 once beats of both conductions have been seen; it stays.
RECORDED(SmallInt) ConductionChangeEstablished;
/// 1 = the change calls for a second pass over the recording. Only set when it is processed as a whole (OnlineMode 0).
RECORDED(SmallInt) ConductionRepassRequest;
/// 1 once own and paced beats have filled both main forms.
RECORDED(SmallInt) BothMainForms;

// ---- Rhythm

// Pacing states: the chambers that are stimulated. Values of AtrialState, of PacingChamber and of the BeatSubtype of
// paced beats.
inline constexpr int kNoPacing = 0;
inline constexpr int kAtrialPacing = 1;
inline constexpr int kVentricularPacing = 2;
inline constexpr int kDualPacing = 3;

/// Tells whether the ventricles have been excited in two ways, so that beats of both main forms can come. Atrial pacing
/// leaves the QRS as it is.
inline bool HasTwoConductionStates() {
  return ConductionChangeEstablished > 0 || (BothMainForms > 0 && PacingChamber != kAtrialPacing);
}

/// The pacing state that the rhythm shows.
RECORDED(SmallInt) AtrialState;
/// The state that the latest deviating beat proposes.
RECORDED(SmallInt) CandidateAtrialState;
/// AtrialState of the ECG at rest.
RECORDED(SmallInt) StartPacedState;

/// Kind of the present P waves, a row of PReferenceTable: 1 = upright (sinus), 2 = inverted (low atrial), 3 = other.
RECORDED(StartsAt<SmallInt, 1>) CurrentPType;

}  // namespace ecg
