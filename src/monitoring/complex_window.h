#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/forms/form_match_record.h"
#include "monitoring/qrs_descriptor.h"
#include "recording/lead_list.h"

namespace ecg {

// The newest complexes of the signal: 0 is a candidate that isn't counted yet, 1 the latest counted beat, 2 the beat
// under analysis, 3 and 4 are the beats before it (see beat_numbers.h). When the analysis has done with a beat, every
// complex moves one place on. Complex 5 is never filled.
//
// Leads are positions in LeadList. Absolute positions are sample numbers since the start of the monitoring: unlike
// positions in the signal window they stay when the window moves. Amplitudes are in signal units.

// The places of the window.
inline constexpr int kNewComplex = 0;
inline constexpr int kLatestComplex = 1;
inline constexpr int kCurrentComplex = 2;
inline constexpr int kPreviousComplex = 3;
inline constexpr int kSecondPreviousComplex = 4;

// Lead codes: how well a lead shows a complex. The wave search grades its result on this scale, the wave slots keep the
// grade, and later stages change it.
inline constexpr int kJumpingLead = -2;  ///< its baseline has jumped since the complex before
inline constexpr int kDroppedLead = -1;  ///< its signal is dead
inline constexpr int kMissingLead = 0;   ///< it doesn't show the complex
inline constexpr int kNoisyLead = 1;
inline constexpr int kDoubtfulLead = 2;  ///< the complex has an odd width, or ends far from where it began
inline constexpr int kUsableLead = 3;    ///< from here on the lead can be used
inline constexpr int kUnsteadyLead = 4;  ///< its baseline moves
inline constexpr int kGoodLead = 5;      ///< from here on it is good
inline constexpr int kVeryGoodLead = 6;
inline constexpr int kCleanLead = 7;  ///< every test was passed
inline constexpr int kSwingLead = 8;  ///< the complex was built from a train of swings, as ventricular flutter shows it

// Values of MatchStatus.
inline constexpr int kEitherMainFormMatch = -3;    ///< one of the two main forms
inline constexpr int kFurtherOverOtherMatch = -2;  ///< a further form rather than the other main form
inline constexpr int kOtherMainFormMatch = -1;
inline constexpr int kNoFormMatch = 0;
inline constexpr int kCurrentFormMatch = 1;
inline constexpr int kFurtherFormMatch = 2;
inline constexpr int kFurtherOverMainMatch = 3;  ///< a further form rather than the main form that it matches, too

// Values of TWaveLikeness; 0 = no sign of a T wave.
inline constexpr int kTWaveShape = 1;  ///< slow and rounded
inline constexpr int kWeakTWaveMatch = 2;
inline constexpr int kClearTWaveMatch = 3;  ///< like the T wave of a form

// The pacing stimuli of a complex. The first two are also the numbers of their templates (PTemplates).
inline constexpr int kAtrialSpike = 1;
inline constexpr int kVentricularSpike = 2;  ///< the one nearest to the QRS onset
inline constexpr int kFarSpike = 3;          ///< too early to have caused the complex

/// Largest number of phases of a pacing stimulus or a P wave.
inline constexpr int kMaxPPhases = 3;

/// A heartbeat in the signal window. Its descriptor is what was measured in this beat.
struct QrsComplex : QrsDescriptor {
  // ---- Where it is

  /// QRS onset and end that the leads have in common, end of T, and the middle of the main QRS peaks.
  WindowPosition Onset;
  WindowPosition QrsEnd;
  WindowPosition TEnd;
  WindowPosition ReferencePoint;
  /// Onset and ReferencePoint as absolute positions.
  Integer AbsoluteOnset;
  Integer AbsoluteReference;
  /// Interval from the complex before it (the one with the next higher number).
  SmallInt RR;
  Table<WavePointTable, 1, kMaxLeads> WavePoints;

  // ---- How well the leads show it

  Table<ShortInt, 1, kMaxLeads> LeadCodes;
  /// Number of leads that aren't good.
  SmallInt WeakLeadCount;
  /// 1 = the signal of the lead is dead around the complex, as the slot choice found it (DroppedLeadFlags); and the
  /// number of such leads.
  Table<SmallInt, 1, kMaxLeads> SlotSelectionFlags;
  SmallInt DroppedLeadCount;
  /// 1 = the waves of the lead were searched again, so that it has to be measured again.
  Table<SmallInt, 1, kMaxLeads> RemeasureLead;
  /// 1 = a lead has changed since the complex was last matched with the forms.
  SmallInt ComplexChangedFlag;

  // ---- Which QRS form it has

  /// Comparison with each form: -1 = the main form of the changed conduction, or of the paced beats; 0 = the main form;
  /// 1..13 = further forms, as extrasystoles have them.
  Table<FormMatchRecord, -1, 13> FormMatches;
  /// Which kind of form it matches: kCurrentFormMatch and so on.
  SmallInt MatchStatus;
  /// The form that it is most like, and the best one among forms 1..13 (0 = none).
  SmallInt BestForm;
  SmallInt BestFurtherForm;
  /// 1 = it has the same form as the complex before it.
  SmallInt SameAsPrevious;
  /// 1 = it is one of two complexes of the same form that follow each other early.
  Byte EarlyPairFlag;
  /// How far the complex looks like the T wave of the beat before it: 0 = not at all, 3 = clearly.
  SmallInt TWaveLikeness;
  /// TimingGrade of the beat.
  Byte ComplexTimingGrade;
  /// How well the leads agree on each of the Measures, 0..1.
  Table<Single, 0, 3> MeasureWeights;

  // ---- Noise

  /// Deflections that belong to no wave: their sum and the largest one, near the QRS (within 300 ms), within 600 ms of
  /// its onset, and in the whole intervals around it.
  Table<Integer, 1, kMaxLeads> ComplexNoiseSumNear;
  Table<Integer, 1, kMaxLeads> ComplexNoiseSumMid;
  Table<Integer, 1, kMaxLeads> ComplexNoiseSumWide;
  Table<SmallInt, 1, kMaxLeads> ComplexNoiseMaxNear;
  Table<SmallInt, 1, kMaxLeads> ComplexNoiseMaxMid;
  Table<SmallInt, 1, kMaxLeads> ComplexNoiseMaxWide;
  /// The sums over the leads, scaled to LeadCount leads, and the largest ComplexNoiseMaxMid.
  Integer ComplexNoiseTotalNear;
  Integer ComplexNoiseTotalMid;
  Integer ComplexNoiseTotalWide;
  Integer ComplexNoisePeak;
  /// The interval before the complex: its two largest deflections, and the sum of all.
  Table<Integer, 1, kMaxLeads> ComplexLargestDeflection;
  Table<Integer, 1, kMaxLeads> ComplexSecondDeflection;
  Table<Integer, 1, kMaxLeads> ComplexPrecedingNoise;

  // ---- The signal behind the QRS, compared with that of the complex before it

  /// Largest difference (-200 = not compared), and how often the difference changes its sign.
  Table<StartsAt<SmallInt, -200>, 1, kMaxLeads> RepolarizationDifference;
  Table<SmallInt, 1, kMaxLeads> RepolarizationReversals;

  // ---- P wave

  /// Number of leads with a P wave, summed weight of the leads that the choice of the P type left out, and how much
  /// more positive (above 0) or negative the P wave is than the present type.
  Byte ComplexPLeadCount;
  Single ComplexPExcludedWeight;
  SmallInt ComplexPShift;

  // ---- Pacing stimuli (patients with a pacemaker), kAtrialSpike to kFarSpike. The P of these names is a stimulus.

  /// Distance from the stimulus to the QRS onset, below 0 behind the onset; 0 = none.
  Table<SmallInt, 1, 3> PCandidateDistance;
  /// [lead][stimulus][phase]: signed amplitudes; 0 = no such phase.
  Table<SmallInt, 1, kMaxLeads, 1, 3, 1, kMaxPPhases> PCandidateComponents;
  Table<SmallInt, 1, kMaxLeads, 1, 3> PCandidateWidth;
  /// The template (1 or 2) that stimuli 1 and 2 are like, and the stimulus of the complex before it; 0 = none.
  Table<SmallInt, 1, 2> PTemplateChoice;
  Table<SmallInt, 1, 2> PPreviousMatch;

  // ---- Only of complexes 2 and older: when complex 1 becomes complex 2, the values of complex 2 stay

  /// Flattest slope of the baseline behind the complex, in signal units per 5 ms.
  Table<Single, 1, kMaxLeads> TpSlope;
  /// Largest atrial wave or noise before the complex.
  Table<Integer, 1, kMaxLeads> ComplexLeadActivityMax;

  /// The comparison with the form that it is most like.
  const FormMatchRecord& BestMatch() const { return FormMatches[BestForm]; }
};

RECORDED(Table<QrsComplex, 0, 5>) ComplexWindow;

inline QrsComplex& NewComplex() { return ComplexWindow[kNewComplex]; }
inline QrsComplex& LatestComplex() { return ComplexWindow[kLatestComplex]; }
inline QrsComplex& CurrentComplex() { return ComplexWindow[kCurrentComplex]; }
inline QrsComplex& PreviousComplex() { return ComplexWindow[kPreviousComplex]; }
inline QrsComplex& SecondPreviousComplex() { return ComplexWindow[kSecondPreviousComplex]; }

// The intervals around the beat under analysis in the order of time, each named after the complex that ends it.
inline int SecondPreviousRR() { return SecondPreviousComplex().RR; }
inline int PreviousRR() { return PreviousComplex().RR; }
/// The interval that ends at the beat: the coupling interval of an extrasystole.
inline int CurrentRR() { return CurrentComplex().RR; }
inline int NextRR() { return LatestComplex().RR; }
inline int SecondNextRR() { return NewComplex().RR; }

/// Number of leads that showed a stimulus in the latest search; one value for the whole window.
RECORDED(SmallInt) PCandidateLeadCount;

/// A complex as it was when the analysis dropped or replaced it. One that was missed in a long interval is restored
/// from here.
struct RegisteredComplex {
  /// Absolute positions; kNoPosition = the entry is empty.
  StartsAt<Integer, kNoPosition> HistoryOnset;
  StartsAt<Integer, kNoPosition> HistoryEnd;
  /// Similarity with its best form.
  Integer HistoryMatch;
  /// By how much its QRS and T exceed a typical P wave, summed over the leads.
  Integer HistoryScore;
  Table<SmallInt, 1, kMaxLeads> HistoryLeadCodes;
  /// Number of chest leads without the complex, with a low one or with one like that of the neighbouring lead; only
  /// counted with 12 leads.
  SmallInt HistoryCount;
};

/// The ten latest of them, by decreasing onset.
RECORDED(Table<RegisteredComplex, 1, 10>) ComplexHistory;

}  // namespace ecg
