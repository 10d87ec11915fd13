/*
 * Resets the entries of a single beat in the parallel tables, so that its number can be filled
 * afresh. The two functions share no table and may run in either order, but only both together
 * reset the whole beat. A table left out of both lists would keep its old value.
 */
#include "recording/beat_tables.h"

namespace ecg {
namespace {

/// Start values are all-zero memory, whatever number a table shows for it.
void ClearBeat(int beat, auto&... tables) { ((tables[beat] = {}), ...); }

}  // namespace

void ClearBeatData(int beat) {
  ClearBeat(beat, BeatOnset, BeatQrsEnd, BeatStPoint, BeatTEnd, BeatRR, BeatReferenceRR, BeatQt);
  ClearBeat(beat, BeatClasses, BeatSubtype, EctopyMarks, BeatForm, RhythmMarks, PacingStateMarks, BeatConductionCodes,
            BeatEscapeCode);
  ClearBeat(beat, PauseKind, AvBlockMarks, PeriodicPauseMarks, PauseRunMarks);
  ClearBeat(beat, BeatBestScore, BeatScoreMainForm, BeatScoreAltForm, BeatDeviationMain1, BeatDeviationMain2,
            BeatDeviationAlt1, BeatDeviationAlt2, BeatRecentScore, BeatNoiseTotal, BeatActivitySum);
  // In tables by beat and lead, indexing by the beat alone selects the row of all leads, so one
  // assignment resets them together. BeatStDeviation then reads kNoStValue again, not 0.
  ClearBeat(beat, BeatStDeviation, BeatStMean, BeatStSlope, BeatStCompareCount, BeatStAverage, BeatStSpread,
            BeatStCurveDeviation, BeatRepolDeviation, BeatNegativeTExcess, BeatQtSpread, BeatRepolarizationChange);
  ClearBeat(beat, BeatPQ, PWaveTypes, BeatPRecurrence, BeatPConfirmed, HiddenAtrialWaveCode, HiddenAtrialWavePosition,
            HiddenAtrialWaveAmplitude);
}

void ClearBeatWaveData(int beat) {
  ClearBeat(beat, BeatPDuration, BeatPMatch, BeatPLikePrevious, PTypeChangeCodes, BeatPAmplitudeSum, BeatAtrialWaveSum,
            BeatAtrialTrain, BeatAtrialWaveRate, BeatAtrialInterval);
  ClearBeat(beat, BeatLeadPValid, BeatLeadPNotched, BeatLeadPPositive, BeatLeadPNegative, BeatLeadPQ, BeatLeadPDuration,
            BeatLeadAtrialWave, BeatLeadActivitySum, BeatLeadActivity);
  ClearBeat(beat, BeatLeadOnsets, BeatLeadLatePoints, BeatLeadC10, BeatLeadTComponents);
}

}  // namespace ecg
