#pragma once

#include <optional>
#include <vector>

#include "monitoring/p_waves/hidden_atrial_wave.h"

namespace ecg::hidden_wave {

// The two ways in which CheckTWaveDeformation looks for an atrial wave on the T wave of complex 3: by its amplitudes
// against those of recent beats (t_amplitudes.cpp), and, where that decides nothing, by notches and bumps in its signal
// (t_notches.cpp), on which the leads then vote (bump_vote.cpp).

struct Finding {
  /// Signal units.
  int score;
  /// Where the wave begins.
  int position;
};

std::optional<Finding> CompareWithRecentTWaves(HiddenWaveCheck purpose);

/// A shape on the T wave that an atrial wave could have left.
struct WaveCandidate {
  int Start;
  int Peak;
  int End;
  int Amplitude;

  bool operator==(const WaveCandidate&) const = default;
};

struct LeadCandidates {
  /// At most seven, in the order of their finding.
  std::vector<WaveCandidate> Candidates;
  /// Summed noise of the interval, and the size of its deflections that are no atrial waves.
  int Noise = 0;
  int Level = 0;
};

/// The candidates of one lead (position in LeadList); a weak or noisy one has none.
LeadCandidates FindTWaveNotches(int lead, HiddenWaveCheck purpose);

/// The candidate that is strongest together with those at the same time in other leads, when that is strong enough.
std::optional<Finding> ChooseBump(const std::vector<LeadCandidates>& leads);

}  // namespace ecg::hidden_wave
