#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/qrs_descriptor.h"

namespace ecg {

// The waves of one complex in one lead. The search finds the largest fall of a stretch of signal, walks from there to
// the onset and to the end of the complex, names the peaks and troughs between them, and grades what it has found.
// It leaves WaveSearchResult and the moved bounds behind. search_phases.h lists its phases.

/// Positions in the signal window between which the largest fall lies; the caller sets them. The search moves both:
/// afterwards SearchBegin is where a scan of the lead can go on.
RECORDED(StartsAt<SmallInt, 60>) SearchBegin;
RECORDED(SmallInt) SearchEnd;

struct WaveSearchRecord {
  /// A lead code (complex_window.h), 0..7. With 0 there is no complex, and all the rest is of an earlier search.
  SmallInt Grade;
  WavePointTable Points;
  /// As in QrsDescriptor. Elements 0, 7, 8, 9 and 11 are 0.
  LeadElements SetA;
  LeadElements SetB;
  LeadElements SetC;

  // The pacing stimulus of the complex (patients with a pacemaker).

  /// Sizes of its phases in the order of time, whichever way they point; 0 = no such phase. They stay as they are when
  /// the ventricles aren't paced.
  Table<SmallInt, 1, 3> SpikeAmplitudes;
  /// Its start and its end; both are none without a stimulus.
  WindowPosition StimulusPosition;
  WindowPosition StimulusEnd;
};

/// The result of the latest search.
RECORDED(WaveSearchRecord) WaveSearchResult;

struct WaveSearchMode {
  /// No small wave is looked for before the onset.
  bool no_pre_onset_search = false;
  /// The search trusts its left limit: it doesn't begin again behind a notch, or take the first wave for the end of
  /// the beat before. Only a long slow lead-in is still split off.
  bool fixed_left_limit = false;
  /// Another lead has shown the complex already: smaller swings will do.
  bool relaxed = false;
};

/// Searches a lead (position in LeadList) between SearchBegin and SearchEnd. The walks towards the onset go freely as
/// far back as `left_limit`, where the baseline is at `base_level`.
void FindWaveComponents(int lead, int left_limit, int base_level, WaveSearchMode mode = {});

}  // namespace ecg
