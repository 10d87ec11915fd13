#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// Patients with a pacemaker: what its stimuli look like, and what is counted of the paced rhythm. The present pacing
// state is AtrialState (start_references.h).
//
// In the names that deal with pacing, P is a stimulus and not a P wave: PTemplates, PCandidateDistance and the others
// of a complex (complex_window.h), MatchPWaveTemplate.

/// The entry of PTemplatePosition behind those of the two stimuli.
inline constexpr int kDelayBetweenStimuli = 3;

/// The typical stimuli: 1 = atrial, 2 = ventricular. Tables are [lead][stimulus], leads are positions in LeadList.
struct StimulusTemplates {
  /// Mean distance to the QRS onset in samples; 0 = there is no such stimulus. Entry 3 is the delay from the atrial to
  /// the ventricular one.
  Table<SmallInt, 1, 3> PTemplatePosition;
  /// [lead][stimulus][phase]: signed amplitudes in signal units; 0 = no such phase.
  Table<SmallInt, 1, kMaxLeads, 1, 2, 1, 3> PTemplateAmplitudes;
  Table<SmallInt, 1, kMaxLeads, 1, 2> PTemplateComponentCount;
  /// The largest phase with its sign, and its number.
  Table<SmallInt, 1, kMaxLeads, 1, 2> PTemplatePeak;
  Table<SmallInt, 1, kMaxLeads, 1, 2> PTemplatePeakIndex;
  /// Samples; 0 = unknown.
  Table<SmallInt, 1, kMaxLeads, 1, 2> PTemplateWidths;
  /// Largest phases of the ventricular stimulus, summed over the leads.
  Integer PTemplate2PeakSum;
};
RECORDED(StimulusTemplates) PTemplates;

/// 1 = the beat under analysis proposes another pacing state.
RECORDED(SmallInt) AtrialChangeFlag;
/// Absolute onset of the latest complex that was paced, or turned out to be a stimulus.
RECORDED(Integer) LastStimulusPosition;

/// Counts and sums over the recording, by pacing state. Sums of heart rates are per minute, the others in samples.
struct PacingCounters {
  /// Changes to the state; a recording that starts in it counts as one.
  Table<Integer, 1, 3> StateChangeCount;
  /// Paced beats that confirm the state.
  Table<Integer, 1, 3> StateConfirmBeats;
  /// Paced beats by the chambers that they show stimulated, whatever the present state is.
  Table<Integer, 1, 3> StimulusBeatCount;
  /// Heart rate between paced beats, and at the start of paced episodes.
  Table<Integer, 1, 3> PacedRateSum;
  Table<Integer, 1, 3> PacedRateCount;
  Table<Integer, 1, 3> OnsetRateSum;
  Table<Integer, 1, 3> OnsetRateCount;
  /// PQ of beats without a stimulus and of ventricular paced ones, and the delay between the two stimuli.
  Integer IntrinsicPqSum;
  Integer IntrinsicPqCount;
  Integer PacedPqSum;
  Integer PacedPqCount;
  Integer AvDelaySum;
  Integer AvDelayCount;
};
RECORDED(PacingCounters) PacingStatistics;

}  // namespace ecg
