#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// What the monitoring keeps of every beat: parallel tables indexed by beat number. Beats are counted from 1 in the
// order of time; a number outside 1..MaxBeats is an error.
//
// Absolute positions are sample numbers since the start of the monitoring, 0 = none. Intervals and durations are in
// samples, amplitudes in signal units (0.1 mm). Leads are positions in LeadList. Where nothing else is said, 0 means
// that there is no value.
//
// An entry that nobody wrote reads as reset and costs no memory, so a recording pays for the beats that it has.

/// Three beats a second for 24 hours.
inline constexpr int MaxBeats = 259'200;

template <class T>
using PerBeat = Table<T, 1, MaxBeats>;
template <class T>
using PerBeatAndLead = Table<T, 1, MaxBeats, 1, kMaxLeads>;

// ---- Codes

// Values of BeatClasses. The ventricular group is 2, 5 and 11, the supraventricular group 3 and 7.
inline constexpr int kNormalBeat = 0;
inline constexpr int kArtefactBeat = 1;  ///< noise or lost signal
inline constexpr int kVentricularBeat = 2;
inline constexpr int kSupraventricularBeat = 3;
inline constexpr int kLateBeat = 4;                     ///< after a long interval that is no pause
inline constexpr int kUncertainVentricularBeat = 5;     ///< of the ventricular group, but without a reliable QRS form
inline constexpr int kPauseBeat = 6;                    ///< ends a pause
inline constexpr int kSupraventricularVariantBeat = 7;  ///< by its intervals or its P wave alone
inline constexpr int kEscapeBeat = 8;
inline constexpr int kConductionBeat = 9;  ///< the ventricles conduct it otherwise than most beats (ConductionCode)
inline constexpr int kParasystolicBeat = 10;
inline constexpr int kAberrantBeat = 11;  ///< of atrial origin, but conducted like a ventricular one
inline constexpr int kPacedBeat = 13;
inline constexpr int kMissedStimulusBeat = 14;  ///< a stimulus that no QRS complex followed
inline constexpr int kUnconfirmedPacedBeat = 15;
inline constexpr int kEarlyPacedBeat = 16;
inline constexpr int kPseudofusionBeat = 18;  ///< a narrow complex of the patient's own that carries a stimulus

// BeatSubtype, EctopyMarks and PauseKind refine the class, and a number means something else in each class:
//
//   class               BeatSubtype                  EctopyMarks                           PauseKind
//   ventricular         on T, or premature           pattern of the extrasystoles          (QRS form)
//   supraventricular    -                            pattern of the extrasystoles          (QRS form)
//   pause               over 2 or 3 seconds          1 = about two intervals or longer     kind of the pause
//   late                over 2 or 3 seconds          kPauseLikeMark                        as of a pause
//   normal              -                            kPauseLikeMark, kConductionSignsMark  -
//   conduction          (1 = in no episode)          ConductionCode                        (QRS form)
//   artefact            3 = a stimulus is involved   1 or kSignalFaultMark                 (QRS form)
//   paced               pacing state                 -                                     -
//
// Only the passes over the stored beats leave what stands in brackets.

// Values of BeatSubtype for the ventricular group and for pauses.
inline constexpr int kNoSubtype = 0;
inline constexpr int kOnTWaveSubtype = 1;
inline constexpr int kPrematureSubtype = 2;
inline constexpr int kOverTwoSecondsSubtype = 1;
inline constexpr int kOverThreeSecondsSubtype = 2;

// Values of EctopyMarks for extrasystoles.
inline constexpr int kNoMark = 0;
inline constexpr int kInterpolatedMark = 1;
inline constexpr int kBigeminyMark = 2;
inline constexpr int kTrigeminyMark = 3;
inline constexpr int kPairMark = 4;
inline constexpr int kRunMark = 5;
inline constexpr int kParoxysmMark = 6;
inline constexpr int kMixedPairMark = 8;
inline constexpr int kParasystoleAtrialMark = 10;  ///< a parasystolic beat and the supraventricular one next to it
inline constexpr int kParasystolePairMark = 11;    ///< a parasystolic beat and the ventricular one next to it
inline constexpr int kFourBeatPeriodMark = 12;
// Values of EctopyMarks for other beats.
inline constexpr int kPauseLikeMark = 1;        ///< a late beat whose interval is all but a pause
inline constexpr int kSignalFaultMark = 2;      ///< an artefact at a jump of the baseline, or marked by the recorder
inline constexpr int kConductionSignsMark = 9;  ///< a beat on time with signs of a changed conduction

// Values of PauseKind; 0 = no pause.
inline constexpr int kPauseWithAtrialWave = 1;
inline constexpr int kPauseWithoutAtrialWave = 2;
inline constexpr int kPauseAfterBlockedBeat = 3;
inline constexpr int kVeryLongPause = 4;
inline constexpr int kPacedPause = 5;
inline constexpr int kPauseAfterEctopicBeat = 7;  ///< only after the passes over the stored beats
inline constexpr int kPauseAtRhythmStart = 8;     ///< likewise
inline constexpr int kMissedStimulusPause = 9;

// Values of HiddenAtrialWaveCode; 0 = none.
inline constexpr int kHiddenRhythmWave = 1;    ///< a wave of the beat's own rhythm
inline constexpr int kHiddenHalfwayWave = 2;   ///< in the middle between two P waves, as in a 2:1 block
inline constexpr int kHiddenThirdwayWave = 3;  ///< at a third of the way from one P wave to the next
inline constexpr int kHiddenInvertedWave = 4;
inline constexpr int kHiddenPrematureWave = 5;

// Values of RhythmMarks.
inline constexpr int kNoRhythmMark = -1;  ///< the rhythm goes on
inline constexpr int kUndeterminedRhythm = 0;
inline constexpr int kSinusRhythm = 1;
inline constexpr int kAtrialRhythm = 2;
inline constexpr int kDoubtfulAtrialRhythm = 3;
inline constexpr int kFibrillationRhythm = 4;  ///< atrial fibrillation or flutter
inline constexpr int kMigrationRhythm = 5;     ///< wandering atrial pacemaker
inline constexpr int kSupraventricularTachycardia = 6;
inline constexpr int kSinusTachycardia = 7;
inline constexpr int kAvRhythm = 8;
inline constexpr int kVentricularRhythm = 9;
inline constexpr int kPacedRhythm = 10;
inline constexpr int kAberrantTachycardia = 11;
inline constexpr int kSinusArrhythmia = 12;

// Values of PWaveTypes: 0 = not assigned, 1..3 = row of PReferenceTable.
inline constexpr int kNoPWave = 8;

// Values of BeatPRecurrence; 0 = not judged.
inline constexpr int kUnlikeRecentP = 1;
inline constexpr int kLikeRecentP = 2;

// ---- Positions and intervals

/// Absolute positions of the QRS onset, the QRS end, the point where ST is measured and the end of T.
RECORDED(PerBeat<Integer>) BeatOnset;
RECORDED(PerBeat<Integer>) BeatQrsEnd;
RECORDED(PerBeat<Integer>) BeatStPoint;
RECORDED(PerBeat<Integer>) BeatTEnd;
/// Interval from the previous beat.
RECORDED(PerBeat<SmallInt>) BeatRR;
/// ReferenceRR when the beat was analysed.
RECORDED(PerBeat<SmallInt>) BeatReferenceRR;
/// From the QRS onset to the end of T.
RECORDED(PerBeat<SmallInt>) BeatQt;

// ---- What the beat is

RECORDED(PerBeat<Byte>) BeatClasses;
/// These two refine the class, see the table above.
RECORDED(PerBeat<Byte>) BeatSubtype;
RECORDED(PerBeat<Byte>) EctopyMarks;
/// QRS form of the beat, -1..13.
RECORDED(PerBeat<SmallInt>) BeatForm;
/// The rhythm that starts at the beat.
RECORDED(PerBeat<StartsAt<ShortInt, kNoRhythmMark>>) RhythmMarks;
/// Next to a mark of paced rhythm the pacing state 1..3, next to others the grade of the heart rate.
RECORDED(PerBeat<Byte>) PacingStateMarks;
/// The ConductionCode that starts at the beat, 0 = normal conduction is back; -1 = nothing changes.
RECORDED(PerBeat<StartsAt<ShortInt, -1>>) BeatConductionCodes;
/// 2 = escape beat, 1 = pause in sinus rhythm with a P wave. A result of the passes: no rule reads it.
RECORDED(PerBeat<SmallInt>) BeatEscapeCode;

// ---- Pauses

/// The kind of the pause before the beat (kPauseWithAtrialWave and the like); for other classes see the table above.
RECORDED(PerBeat<Byte>) PauseKind;
/// 1 = the pause shows a sign of second-degree AV block.
RECORDED(PerBeat<Byte>) AvBlockMarks;
/// 1 = the pause repeats the interval of recent ones.
RECORDED(PerBeat<SmallInt>) PeriodicPauseMarks;
/// At the first beat of a run of pauses: 0 while the run is open, then its dominant PauseKind; 9 where a run ends; -1
/// elsewhere.
RECORDED(PerBeat<StartsAt<SmallInt, -1>>) PauseRunMarks;

// ---- Match with the QRS forms

/// Scores of the match with the best form, with the main form (0) and with that of the other conduction state (-1).
RECORDED(PerBeat<Integer>) BeatBestScore;
RECORDED(PerBeat<Integer>) BeatScoreMainForm;
RECORDED(PerBeat<Integer>) BeatScoreAltForm;
/// Deviations from these two forms, summed over the leads: 1 = in amplitudes, 2 = in positions.
RECORDED(PerBeat<Integer>) BeatDeviationMain1;
RECORDED(PerBeat<Integer>) BeatDeviationMain2;
RECORDED(PerBeat<Integer>) BeatDeviationAlt1;
RECORDED(PerBeat<Integer>) BeatDeviationAlt2;
/// By how much the beat is rather like than unlike the one before it.
RECORDED(PerBeat<Integer>) BeatRecentScore;
/// Noise around the complex, and activity between the beats summed over the leads.
RECORDED(PerBeat<Integer>) BeatNoiseTotal;
RECORDED(PerBeat<Integer>) BeatActivitySum;

// ---- QRS, ST and T of each lead

/// Absolute positions of the lead's own QRS onset and end of T.
RECORDED(PerBeatAndLead<Integer>) BeatLeadOnsets;
RECORDED(PerBeatAndLead<Integer>) BeatLeadLatePoints;
/// Bend of the signal at the end of T, in degrees; above 0 = the end of T was located.
RECORDED(PerBeatAndLead<SmallInt>) BeatLeadC10;
/// Signed amplitudes of the two T phases: descriptor elements 8 and 9.
RECORDED(Table<SmallInt, 1, MaxBeats, 1, kMaxLeads, 8, 9>) BeatLeadTComponents;

// Values of BeatStDeviation that are no measurement; everything above kNoStValue is one.
inline constexpr int kNoStValue = -125;
inline constexpr int kStLeadChosen = -126;  ///< the lead helped to place the ST point and is still to be measured

/// ST value of the beat.
RECORDED(PerBeatAndLead<StartsAt<ShortInt, kNoStValue>>) BeatStDeviation;
/// Mean level of the ST segment; and its slope, -90..90 degrees.
RECORDED(PerBeatAndLead<StartsAt<ShortInt, kNoStValue>>) BeatStMean;
RECORDED(PerBeatAndLead<StartsAt<ShortInt, kNoStValue>>) BeatStSlope;
/// The beat against comparable beats before it; only where BeatStDeviation is a measurement. Their number less one, the
/// ST value of their mean, how far theirs scatter around it, and how far the early ST segment lies off the mean one.
RECORDED(PerBeatAndLead<ShortInt>) BeatStCompareCount;
RECORDED(PerBeatAndLead<ShortInt>) BeatStAverage;
RECORDED(PerBeatAndLead<ShortInt>) BeatStSpread;
RECORDED(PerBeatAndLead<ShortInt>) BeatStCurveDeviation;
/// Largest difference between the signal behind the QRS and that of comparable beats, 0..127.
RECORDED(PerBeatAndLead<ShortInt>) BeatRepolDeviation;
/// Depth of the negative T of comparable beats less BeatRepolDeviation; 255 = none.
RECORDED(PerBeatAndLead<StartsAt<Byte, 255>>) BeatNegativeTExcess;
/// Latest less earliest end of T among the leads; -200 = none. A result: no rule reads it.
RECORDED(PerBeat<StartsAt<SmallInt, -200>>) BeatQtSpread;
/// Mean difference between ST and T of the beat and the one before it, in quiet leads; -200 = none.
RECORDED(PerBeat<StartsAt<Integer, -200>>) BeatRepolarizationChange;

// ---- P wave and atrial activity

/// From the P onset to the QRS onset, and length of the P wave; at most 255.
RECORDED(PerBeat<Byte>) BeatPQ;
RECORDED(PerBeat<Byte>) BeatPDuration;
RECORDED(PerBeat<Byte>) PWaveTypes;
/// The P type (1..3) that the P wave is like, whatever type the beat was given.
RECORDED(PerBeat<ShortInt>) BeatPMatch;
/// 1 = the P wave is unlike those of the recent beats, 2 = like them.
RECORDED(PerBeat<Byte>) BeatPRecurrence;
/// 1 = like that of the previous beat.
RECORDED(PerBeat<Byte>) BeatPLikePrevious;
/// 1 = PQ and P duration agree with the beat's P type.
RECORDED(PerBeat<Byte>) BeatPConfirmed;
/// Old P type x 10 + new one, where the type of the rhythm changes.
RECORDED(PerBeat<Byte>) PTypeChangeCodes;
/// P amplitude summed over the leads that agree on the beat's PQ.
RECORDED(PerBeat<SmallInt>) BeatPAmplitudeSum;
/// Waves of flutter or fibrillation before the beat: summed amplitude, waves of the longest regular train (0 or at
/// least 3), and their rate per minute. The rate is a result: no rule reads it.
RECORDED(PerBeat<SmallInt>) BeatAtrialWaveSum;
RECORDED(PerBeat<SmallInt>) BeatAtrialTrain;
RECORDED(PerBeat<SmallInt>) BeatAtrialWaveRate;
/// An atrial wave before the P wave, such as one hidden in the preceding T: kind 1..5, absolute position, amplitude.
RECORDED(PerBeat<Byte>) HiddenAtrialWaveCode;
RECORDED(PerBeat<Integer>) HiddenAtrialWavePosition;
RECORDED(PerBeat<SmallInt>) HiddenAtrialWaveAmplitude;
/// From the atrial event before (a hidden wave or the previous P wave) to the beat's P wave.
RECORDED(PerBeat<SmallInt>) BeatAtrialInterval;

/// 1 = the lead has a usable P wave; 1 = that has two humps.
RECORDED(PerBeatAndLead<Byte>) BeatLeadPValid;
RECORDED(PerBeatAndLead<Byte>) BeatLeadPNotched;
/// Height of the positive and depth of the negative phase of P, 0..125; -1 = no P wave.
RECORDED(PerBeatAndLead<StartsAt<ShortInt, -1>>) BeatLeadPPositive;
RECORDED(PerBeatAndLead<StartsAt<ShortInt, -1>>) BeatLeadPNegative;
/// PQ and P duration of the lead, at most 255.
RECORDED(PerBeatAndLead<SmallInt>) BeatLeadPQ;
RECORDED(PerBeatAndLead<SmallInt>) BeatLeadPDuration;
/// Amplitude of atrial waves other than P.
RECORDED(PerBeatAndLead<SmallInt>) BeatLeadAtrialWave;
/// Summed waves between the beats, as the search for P waves found them.
RECORDED(PerBeatAndLead<Integer>) BeatLeadActivitySum;
/// Noise of the interval before the beat.
RECORDED(PerBeatAndLead<Integer>) BeatLeadActivity;

/// Returns one beat to its start values: what it is, its intervals, its PQ and P type, its matches, ST and T.
void ClearBeatData(int beat);
/// The rest of the beat: its P waves, its atrial activity, and the positions in its leads.
void ClearBeatWaveData(int beat);

}  // namespace ecg
