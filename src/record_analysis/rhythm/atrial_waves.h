#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// Flutter and coarse fibrillation waves: a train of waves that runs on between the QRS complexes. DelineateCycles
// clears the results and has the leads searched. The delineation of the waves, the rhythm analysis and the results of
// the leads build on them.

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

}  // namespace ecg
