#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// Flutter and coarse fibrillation waves: a train of waves that runs on between the QRS complexes. DelineateCycles
// clears the results and has the leads searched. The delineation of the waves, the rhythm analysis and the results of
// the leads build on them.
//
// A lead is searched with its QRS complexes blanked out (qrs_blanking.h), in two ways. The first cuts the whole signal
// into waves (wave_list.h), finds the wave that most others resemble (dominant_wave.h) and asks whether such waves form
// a train (wave_train.h). The second looks for single sharp waves that all point the same way (polar_waves.h).

/// Height of the lead's waves in signal units, 0 = it shows none.
RECORDED(Table<SmallInt, 1, kMaxLeads>) LeadAtrialWaveAmplitude;
/// The heights of all trains that were found, summed. A lead can add several, since it is searched in different ways.
/// InterpretRecord adds the P waves of leads that show a second one in most T waves.
RECORDED(SmallInt) AtrialWaveAmplitudeSum;
/// Height of the highest train, and its waves per minute; 0 = there are no waves.
RECORDED(SmallInt) LargestAtrialWaveAmplitude;
RECORDED(SmallInt) AtrialWaveRate;

// What speaks against such waves: P waves. InterpretRecord sums up both phases of them (EcgParameter::kPositiveP and
// kNegativeP).

/// Over all leads.
RECORDED(Single) PAmplitudeSum;
/// Over the leads without atrial waves and without frequent P waves in the T waves.
RECORDED(Single) NonFlutterPAmplitudeSum;

/// Searches the leads of the pass and adds what it finds to the four results above, which the caller has cleared. The
/// cycles have their QRS points and CommonQrsOnset, and ExpectedQt is set. It fills in some missing QRS points.
void AnalyzeAtrialWaves(int pass);

}  // namespace ecg
