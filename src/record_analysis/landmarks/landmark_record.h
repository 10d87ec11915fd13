#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/cycle_parameters.h"
#include "recording/lead_list.h"

namespace ecg {

// The delineation of one cycle in one lead, while it is being made. One step after the other adds to it: the QRS waves,
// the P wave, the end of the QRS, then ST segment and T wave; each relies on what those before it left. Whoever runs
// the steps clears the results first and stores them afterwards: DelineateWaves in the tables of the cycles
// (cycle_landmarks.h, cycle_parameters.h, extra_p_waves.h), the delineation of the averaged cycles in EcgResult.
//
// Positions are samples, 0 = none. Heights are in signal units.

// ---- What is known before

/// All cycles are delineated twice: 1 = for the first time, 2 = again, guided by the typical cycle (TypicalOffset). A
/// step that sets 2 back to 1 has the second round repeated.
RECORDED(Byte) DelineationSweep;
/// QRS onset of the cycle over the leads.
RECORDED(Integer) CurrentQrsOnset;
/// Where the cycle should have its landmarks, by Landmark: those that CyclePoint has.
RECORDED(Table<Integer, 1, kLandmarks>) ExpectedLandmark;

// ---- Results

/// By Landmark: position, and height above the baseline (below 0: under it). The heights aren't cleared between cycles.
RECORDED(Table<Integer, 1, kLandmarks>) LandmarkVector;
RECORDED(Table<SmallInt, 1, kLandmarks>) LandmarkAmplitude;
/// By EcgParameter, but in signal units, degrees and samples.
RECORDED(Table<Single, 1, kCycleParameters>) LandmarkLevel;
/// By EcgLeadCode, see WaveCode.
RECORDED(Table<SmallInt, 1, kWaveCodes>) WaveKindCodes;

/// Height of the wave behind T; becomes CycleLandmark19Level.
RECORDED(SmallInt) UWaveAmplitude;
/// Becomes CycleTPolarity.
RECORDED(SmallInt) BiphasicTPolarity;

/// Atrial waves before the P wave; become CyclePWavePosition, CyclePWavePeak and CyclePWaveMean.
RECORDED(Integer) ExtraPApex;
RECORDED(SmallInt) ExtraPHeight;
RECORDED(Single) PCandidateLevel;

/// An atrial wave in the ST segment or the T wave; become CycleTPoint, CycleTSecondPoint and CycleTAmplitude. The sign
/// of the height has no meaning.
RECORDED(Integer) HiddenAtrialWavePeak;
RECORDED(Integer) HiddenAtrialWaveStart;
RECORDED(SmallInt) HiddenAtrialWaveHeight;

/// Pacing stimuli, by kAtrialStimulus and kVentricularStimulus; become CyclePacingKind, CyclePacingValues,
/// CyclePacingOffsets and CyclePacingSpikeData.
RECORDED(Byte) PacingStimulusCode;
RECORDED(Table<SmallInt, 1, 2, 1, 3>) PacingStimulusValues;
RECORDED(Table<SmallInt, 1, 2>) PacingStimulusDistance;
RECORDED(Table<SmallInt, 1, 2>) PacingStimulusLeadValue;

// ---- From step to step

/// Height from which on a QRS wave of the lead stands out from its noise, 8..15.
RECORDED(SmallInt) MinWaveHeight;
/// A slur less than this far from the baseline lies near enough to the QRS onset to be a delta wave.
inline constexpr int kDeltaWaveHeight = 60;
/// By lead: 1 = the QRS onset was only estimated, a few samples before the first steep wave. It doesn't tell how early
/// the complex begins.
RECORDED(Table<SmallInt, 1, kMaxLeads>) QrsOnsetShiftedFlag;

}  // namespace ecg
