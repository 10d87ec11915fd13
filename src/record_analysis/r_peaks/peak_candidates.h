#pragma once

#include "record_analysis/cycle_tables.h"

namespace ecg {

// The search of one lead for QRS complexes. Each one that passes becomes a candidate: it fills a slot of the lead in
// the tables that later hold the cycles (QrsPointTable, the six measures, CycleLeadStatus). FindRPeaks decides which
// candidates belong to a heartbeat.

enum class PeakSearchMode {
  /// Fills the slots from 1 on.
  kWholeLead,
  /// The same, but only the first candidates: they show how large the lead's complexes are.
  kPreliminary,
  /// Looks again for a cycle that the lead misses but others have, in a short window that ends at AnalysisLimit.
  kOneCycle,
};

/// Candidates that a preliminary search is content with.
inline constexpr int kPreliminaryCandidates = 15;

/// What is searched, and what is known of the lead before.
struct PeakSearch {
  PeakSearchMode mode;
  int SearchLead;  ///< LeadWorkSignal holds it
  /// A complex may begin with an earlier, separate peak.
  bool earlier_peaks;
  /// Swing of the lead's smallest beats, 0 = not known.
  int LeadAmplitudeLevel = 0;
  /// Mean interval of the regular beats of a record of one lead, 0 = not known.
  int SingleLeadMeanRR = 0;

  // kOneCycle:
  int SlotIndex = 0;  ///< the slot to fill, an empty one
  int window_start = 0;
  int cycle_peak = 0;  ///< where the other leads have the R peak
};

/// The slot before the one that is filled next.
struct PreviousCandidate {
  bool exists = false;
  /// This search found it. Otherwise it belongs to the cycle before the window and says little about the new complex.
  bool found_now = false;
  int onset = 0;
  int peak = 0;
  int trough = 0;
  int end = 0;
  int swing = 0;
  int width = 0;  ///< from onset to end
  int noise = 0;
  int earlier_peak = 0;  ///< peak of the slot before it, 0 = none
};

/// Runs a search and returns the last slot in use.
int SelectPeakCandidates(const PeakSearch& search);

}  // namespace ecg
