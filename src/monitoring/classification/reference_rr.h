#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/answer_state.h"

namespace ecg {

// How ReferenceRR (start_references.h) has moved with the beats.

/// ReferenceRR at the end of each 5-second step, in samples; 0 = none.
RECORDED(Table<SmallInt, 1, kMaxTrendSteps>) RrTrend;
/// The step of RrTrend that is filled next.
RECORDED(StartsAt<SmallInt, 1>) RrTrendIndex;
/// Absolute onset of the complex that moved ReferenceRR last.
RECORDED(StartsAt<Integer, -2000>) ReferenceRRPosition;

// ---- When the beat under analysis has come

// Values of TimingGrade.
inline constexpr int kOnTimeGrade = 0;
inline constexpr int kEarlyGrade = 1;
inline constexpr int kWithinQtGrade = 2;  ///< early, within the QT of the beat before it
inline constexpr int kInterpolatedGrade = 3;
inline constexpr int kCompensatedGrade = 4;    ///< early, with a compensating pause behind it
inline constexpr int kLongNextRRGrade = 5;     ///< early, with a long interval behind it
inline constexpr int kOverlongPauseGrade = 6;  ///< early with an overlong pause, or close behind a ventricular beat

RECORDED(Byte) TimingGrade;
/// The interval before the beat divided by the one behind it; 1 when that wasn't worked out.
RECORDED(Single) TimingFactor;
/// 1 = the interval before the beat exceeds 0.92 times one of the last ten steps of RrTrend.
RECORDED(Byte) RRAboveRecentReference;

/// Sets these three, and RecordHeartRate from the beat's interval; in a steady rhythm it first renews ReferenceRR and
/// MeanRR. Called again whenever the onset of the beat has moved.
void UpdateReferenceRR();

// ---- When the beat has its class

/// Moves ReferenceRR, MeanRR and PacedRR towards its interval, and derives heart rate and expected QT.
void AdaptReferenceRR();

/// Renews MeanRR when the latest three intervals are regular.
void UpdateRecentMeanRR();

/// Number of supraventricular extrasystoles among the last eight beats whose two intervals together are as long as the
/// one before the beat under analysis: a blocked extrasystole would explain that.
int CountMatchingSvCycles();

}  // namespace ecg
