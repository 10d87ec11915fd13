#pragma once

#include "monitoring/wave_search/search_state.h"

namespace ecg::wave_search {

// What the search does with a complex whose waves are settled and measured, in the order of the calls.

/// Sets TPeak and TEnd when a slow wave with a blunt peak follows the QRS.
void FindTWave(WaveSearchState& qrs);

/// Takes narrow steep deflections among the first three waves out of the complex, and enters them in WaveSearchResult
/// as its pacing stimulus.
void FindPacingSpikes(WaveSearchState& qrs);

/// Makes a notch or slur of the first large limb, as pre-excitation shows it, the notch of the complex.
void FindInitialNotch(WaveSearchState& qrs);

/// Narrow peaks in and around a complex, its own among them. Many of them mean noise.
struct SidePeaks {
  /// Every peak is one of these two, by whether its fall ends before the top of the complex.
  int PeaksBeforeMain = 0;
  int PeaksAfterMain = 0;
  /// Those wholly outside the complex.
  int PeaksBeforeOnset = 0;
  int PeaksAfterQrsEnd = 0;
  /// The largest fall outside the main downstroke.
  int LargestSidePeak = 0;
  int LargePeaks = 0;
  /// Large ones before the complex or close behind it.
  int LargeOuterPeaks = 0;
  /// Marked peaks inside the complex, and chains of them around its onset.
  int ClusteredPeaks = 0;
};

SidePeaks CountSidePeaks(const WaveSearchState& qrs);

/// Changes the grade for artefacts near the complex, and for a width or amplitudes that don't fit the forms.
void GradeCandidateAgainstForm(const WaveSearchState& qrs);

}  // namespace ecg::wave_search
