#pragma once

#include <algorithm>
#include <cstdlib>

#include "base/comparisons.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::classifier {

// The words in which the rules of timing/, features/ and classifier/ speak of the beat under analysis.

// ---- The intervals around it (complex_window.h)

/// The beat before SecondPreviousBeat. Its complex has left the window.
inline int ThirdPreviousBeat() { return BeatCount - 4; }

/// A ratio of intervals as the rules keep it: in single precision, though they compare it with double limits.
inline float IntervalRatio(int interval, int base) { return static_cast<float>(static_cast<double>(interval) / base); }

/// Short and long intervals take turns, and the beat ends a short one: the rhythm of a bigeminy.
inline bool EndsShortOfAlternatingRR(bool shorter_than_next) {
  const bool alternated = CurrentRR() < 0.85 * PreviousRR() && SecondPreviousRR() < 0.85 * PreviousRR();
  if (!shorter_than_next || !alternated) return false;
  const bool goes_on = SecondNextRR() < 0.85 * NextRR();
  return goes_on || (BeatCount > 5 && BeatRR[ThirdPreviousBeat() - 1] < 0.85 * BeatRR[ThirdPreviousBeat()]);
}

/// Pauses come back at one interval, and this entry of their history is less than 5 s old.
inline bool FollowsPeriodicPause(int entry) {
  const int pause = PauseHistoryBeat[entry];
  return PeriodicPauseMeanRR > 0 && PeriodicPausesFlag == 1 && pause > 0 &&
         BeatOnset[CurrentBeat] - BeatOnset[pause] < Dur5000;
}

inline bool HasGrade(CodeSet grades) { return grades.Has(TimingGrade); }

/// The beat is wedged between two others that are about one cycle apart, or closer: so are most artefacts.
inline constexpr CodeSet kWedgedGrades{kWithinQtGrade, kInterpolatedGrade};

// ---- Its form

inline bool HasMatch(int status, int complex = kCurrentComplex) { return ComplexWindow[complex].MatchStatus == status; }

inline bool IsGoodLead(int lead, int complex = kCurrentComplex) {
  return ComplexWindow[complex].LeadCodes[lead] >= kGoodLead;
}

/// The larger phase of T among the amplitudes of a lead, without its sign.
inline int TWaveSize(const LeadElements& amplitudes) {
  return std::max(std::abs(amplitudes[kFirstTElement]), std::abs(amplitudes[kSecondTElement]));
}

// ---- Its P wave

inline bool HasUnusualP() { return BeatPRecurrence[CurrentBeat] == kUnlikeRecentP; }

}  // namespace ecg::classifier
