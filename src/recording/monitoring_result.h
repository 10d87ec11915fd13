#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "base/text_1251.h"
#include "recording/answer_state.h"
#include "recording/lead_list.h"

namespace ecg {

inline constexpr int kMaxFormWaveformLength = 156;

// What the analysis finds out about a recording as a whole.
//
// Leads are positions in LeadList, positions are absolute sample numbers, intervals are in samples, heart rates per
// minute. A minimum starts above, a maximum below what can be measured.

/// What the ECG at rest has shown.
struct RestEcgResults {
  /// PQ and QT in seconds.
  Single RestPQ;
  Single RestQt;
  /// Amplitudes of the positive and the negative phase of P in mm; the negative one is 0 or below.
  Table<Single, 1, kMaxLeads> RestPPositive;
  Table<Single, 1, kMaxLeads> RestPNegative;

  /// The typical complex with normal conduction: its WaveOffsets, its ST levels in mm, the heart rate, and the averaged
  /// signal with the number of samples that it has.
  Table<SmallInt, 1, 6> StartOffsets;
  Table<Single, 1, kMaxLeads> StartStLevels;
  SmallInt StartHeartRate;
  Table<ComplexCurve<SmallInt>, 1, kMaxLeads> StartComplex;
  SmallInt StartComplexLength;

  /// The same with changed conduction. An ECG at rest fills one of the two sets.
  Table<SmallInt, 1, 6> StartOffsetsChanged;
  Table<Single, 1, kMaxLeads> StartStLevelsChanged;
  SmallInt StartHeartRateChanged;
  Table<ComplexCurve<SmallInt>, 1, kMaxLeads> StartComplexChanged;
  SmallInt StartComplexLengthChanged;

  /// For the averaging of complexes (AverageQrs): how many have to agree, and the largest difference between the ST
  /// segments of two that do, in signal units.
  SmallInt AverageQrsMinAgree;
  SmallInt AverageQrsStTolerance;
};

/// What its beats have shown.
struct BeatResults {
  // ---- QRS forms

  /// Number of the highest form in use, 0..13.
  SmallInt FormsInUse;
  /// Signal of the complexes of each form, FormWaveformLength samples.
  Table<Integer, 1, 14, 1, kMaxLeads, 1, kMaxFormWaveformLength> FormWaveforms;

  // ---- Paced rhythm, by pacing state 1..3

  /// Heart rate between paced beats, and where its extremes are.
  Table<StartsAt<SmallInt, 500>, 1, 3> PacedRateMin;
  Table<SmallInt, 1, 3> PacedRateMax;
  Table<SmallInt, 1, 3> PacedRateMean;
  Table<Integer, 1, 3> PacedRateMinPosition;
  Table<Integer, 1, 3> PacedRateMaxPosition;
  /// The same for the interval at which a paced episode begins.
  Table<StartsAt<SmallInt, 500>, 1, 3> OnsetRateMin;
  Table<SmallInt, 1, 3> OnsetRateMax;
  Table<SmallInt, 1, 3> OnsetRateMean;
  Table<Integer, 1, 3> OnsetRateMinPosition;
  Table<Integer, 1, 3> OnsetRateMaxPosition;
  /// Means in seconds: PQ of beats without a stimulus, PQ of ventricular paced ones, and the delay from the atrial to
  /// the ventricular stimulus.
  Single IntrinsicPqSeconds;
  Single PacedPqSeconds;
  Single AvDelaySeconds;

  // ---- Extremes of the whole recording

  /// Intervals and where their beats are.
  SmallInt LongestRr;
  Integer LongestRrPosition;
  SmallInt LongestPauseRr;
  Integer LongestPauseRrPosition;
  SmallInt LongestPq;
  Integer LongestPqPosition;
  /// Means over a 5-second step, in hundredths of a second; 0 = none yet.
  SmallInt StepQtMax;
  Integer StepQtMaxPosition;
  SmallInt StepPqMax;
  Integer StepPqMaxPosition;
  SmallInt StepPqMin;
  Integer StepPqMinPosition;
  /// ST level and T value of a 5-second step, in tenths of a millimetre.
  Table<StartsAt<SmallInt, -500>, 1, kMaxLeads> StMax;
  Table<Integer, 1, kMaxLeads> StMaxPosition;
  Table<StartsAt<SmallInt, 500>, 1, kMaxLeads> StMin;
  Table<Integer, 1, kMaxLeads> StMinPosition;
  Table<SmallInt, 1, kMaxLeads> TValueMin;
  Table<Integer, 1, kMaxLeads> TValueMinPosition;
  /// P amplitude of P types 1 and 2, in tenths of a millimetre.
  Table<SmallInt, 1, 2, 1, kMaxLeads> TypicalPSwing;

  // ---- Heart rate variability

  /// By five-minute period: shortest interval (0 = too few beats), greatest regularity, mean interval (0 = too few).
  Table<StartsAt<SmallInt, 10'000>, 1, 288> FiveMinuteMinRr;
  Table<SmallInt, 1, 288> FiveMinuteMaxRegularity;
  Table<SmallInt, 1, 288> FiveMinuteMeanRr;
  /// Mean interval of the recording.
  Integer RecordMeanRR;
  /// Over the whole recording in milliseconds, Pnn50 in per cent.
  Integer Sdnn;
  Integer SdnnIndex;
  Integer Sdann;
  Integer Rmssd;
  Integer Pnn50;
  /// Short-term variability, in windows of 32 pairs of intervals: their number, the share of the recording that they
  /// cover, and the number of those with too little variability.
  Word HrvWindowCount;
  Word HrvCoveragePercent;
  Word HrvLowWindowCount;
  /// By period (1 = night, 2 = day, 3 = whole recording): share of such windows; and by class of heart rate the share
  /// of all windows and their mean change of interval in milliseconds.
  Table<SmallInt, 1, 3> HrvLowPercent;
  Table<Word, 1, 3, 1, 8> HrvClassShare;
  Table<Integer, 1, 3, 1, 8> HrvClassVariation;
  /// How normal it is, in per cent, and the grade from 1 (good) to 3; 0 = not assessed.
  SmallInt HrvNormalPercent;
  SmallInt HrvGrade;

  // ---- The record itself

  /// Version of what it consists of.
  StartsAt<Integer, 20'190'218> FormatStamp;
  /// Room for a text, for statistics by P type (1..3) and for single values. No analysis fills it, apart from entry 4
  /// of ResultScalars6: BeatCount when the ECG at rest was last taken anew.
  TextBuffer<240> ResultText;
  Table<SmallInt, 1, 3> PTypeCounts;
  Table<SmallInt, 1, 3, 0, 25, 1, 3> PTypeStatsA;
  Table<SmallInt, 1, 3, 0, 25, 1, 3> PTypeStatsB;
  Table<Integer, 1, 3, 0, 25, 1, 3> PTypeStatsC;
  Table<Integer, 1, 3, 0, 25, 1, 3> PTypeStatsD;
  Table<Integer, 1, 3, 0, 25> PTypeStatsE;
  Table<Integer, 1, 3, 0, 25> PTypeStatsF;
  Integer ResultScalar3;
  Table<Integer, 1, 4> ResultScalars6;
};

struct MonitoringResultRecord : RestEcgResults, BeatResults {};

/// A result of the library, so no rule reads many of its members. It is saved whole in "usr.tmp" (rest_renewal.h).
RECORDED(MonitoringResultRecord) MonitoringResult;

/// Forgets what the beats have shown, and unless they are to be kept the heart rates of the ECG at rest.
void ResetResultRecord(bool keep_heart_rates = false);

}  // namespace ecg
