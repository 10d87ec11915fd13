// Atrial activity repeats from beat to beat, noise and fibrillation don't: the signal from the P onset to the QRS is
// laid over that of the two beats before.

#include <algorithm>
#include <cstdlib>
#include <span>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/p_waves/types/p_phases.h"
#include "monitoring/window_samples.h"
#include "recording/beat_tables.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

/// Dur250 at the highest sampling rate.
constexpr int kLongestPSegment = 62;
/// A complex needs this many samples before it within the portion that the window looks back on.
constexpr int kRoomBeforeComplex = 250;

/// The last samples up to a QRS onset, without the slope of their baseline. Only `length` of them are set.
struct PSegment {
  int length = 0;
  Table<int, 1, kLongestPSegment> samples;
  /// The sizes of the samples, summed up to each one.
  Table<int, 0, kLongestPSegment> running_size;

  int SizeOf(int first, int last) const { return running_size[last] - running_size[first - 1]; }
};

/// The baseline runs from the sample before the segment to the one that lies `margin` before the QRS onset.
/// `length` is above `margin`.
PSegment CutSegment(int lead, int qrs_onset, int length, int margin) {
  const WindowLead signal(lead);
  const int start = qrs_onset - length;
  const int level = signal[start];
  const float slope = static_cast<float>(signal[qrs_onset - margin] - level) / static_cast<float>(length - margin);

  const SignalStretch raw = signal.Stretch(start + 1, qrs_onset);
  PSegment segment;
  segment.length = length;
  const std::span<int> samples = segment.samples.Slice(1, length);
  for (int i = 0; i < raw.size(); ++i) {
    // Between two samples and `margin` steps beyond, the baseline is far from the limits of an int.
    samples[i] = raw[i] - RoundFitting(static_cast<float>(level) + slope * static_cast<float>(i + 1));
  }

  const std::span<int> running_size = segment.running_size.Slice(0, length);
  running_size[0] = 0;
  for (int i = 0; i < length; ++i) running_size[i + 1] = running_size[i] + std::abs(samples[i]);
  return segment;
}

int SegmentLength(int pq, int fallback) { return std::min<int>(pq > Dur50 ? pq : fallback, Dur250); }

int OwnSegmentLength(int lead) { return SegmentLength(LeadPQ[lead], SegmentLength(CurrentPReference().RefPQ, Dur175)); }

/// What two waves have in common, and by how much they differ.
struct Overlay {
  int common = 0;
  int difference = 0;

  int Score() const { return common - difference; }
  void Add(Overlay other) {
    common += other.common;
    difference += other.difference;
  }
};

Overlay LayOver(const PSegment& own, const PSegment& earlier, int shift) {
  Overlay overlay;
  const int first = std::max(1, 1 - shift);
  const int last = std::min(own.length - 1, earlier.length - shift);
  if (last < first) return overlay;
  const auto samples = own.samples.Slice(first, last);
  const auto others = earlier.samples.Slice(first + shift, last + shift);
  for (std::size_t i = 0; i < samples.size(); ++i) overlay.difference += std::abs(samples[i] - others[i]);
  const int sizes = own.SizeOf(first, last) + earlier.SizeOf(first + shift, last + shift);
  // Two samples on one side of the baseline share the smaller one, and on opposite sides nothing: half of what their
  // sizes have more than their difference.
  overlay.common = (sizes - overlay.difference) / 2;
  return overlay;
}

struct ShiftRange {
  int lowest;
  int highest;
};

/// Shift 0 puts the P onsets on each other, and the difference of the lengths the QRS onsets: either may be the true
/// place.
ShiftRange ShiftsToTry(int extra_length) {
  if (extra_length >= Dur25) return {-1, extra_length + Dur20};
  if (extra_length >= 2) return {extra_length - Dur25 - 1, extra_length + Dur20};
  if (extra_length <= -Dur25) return {extra_length - Dur20, 2};
  if (extra_length <= -2) return {extra_length - Dur20, extra_length + Dur25 + 1};
  return {-Dur20, Dur20};
}

/// Empty when the segments differ by more than any P wave could.
Overlay BestOverlay(const PSegment& own, const PSegment& earlier) {
  Overlay best;
  int best_score = -PortionLength;
  const ShiftRange shifts = ShiftsToTry(earlier.length - own.length);
  for (int shift = shifts.lowest; shift <= shifts.highest; ++shift) {
    const Overlay overlay = LayOver(own, earlier, shift);
    if (overlay.Score() > best_score) {
      best_score = overlay.Score();
      best = overlay;
    }
  }
  return best;
}

bool LeadIsSimilar(int lead, Overlay overlay, int length) {
  const int swing = CurrentPReference().RefSwing[lead];
  return overlay.common > overlay.difference || overlay.difference < length * swing * std::max(0.25 * swing, 3.0);
}

/// The leads that have a P wave in both beats, summed up.
struct LikenessVote {
  int leads = 0;
  Overlay samples;
  Overlay heights;

  /// A bare quorum has to be clearer about it.
  bool FindsAlike(int segment_length) const {
    if (leads < LeadQuorum) return false;
    if (leads == LeadQuorum) return (heights.common >= 10 && heights.Score() > 0) || samples.Score() > 0;
    const bool differs_by_noise_only = samples.difference < segment_length * leads;
    return heights.common > 0.8 * heights.difference || samples.common > 0.8 * samples.difference ||
           differs_by_noise_only;
  }
};

void CompareLead(int lead, const PSegment& own, int beats_back, LikenessVote& vote) {
  const int beat = CurrentBeat - beats_back;
  if (beat < 1 || BeatLeadPValid[beat][lead] == 0) return;

  const PPhases phases = PhasesOfLead(lead);
  const PPhases earlier_phases = PhasesOfBeat(beat, lead);
  ++vote.leads;
  vote.heights.Add({CommonHeight(phases, earlier_phases), HeightDifference(phases, earlier_phases)});

  const int onset = ComplexWindow[kCurrentComplex + beats_back].Onset;
  if (onset + PortionLength <= kRoomBeforeComplex) return;
  const Overlay overlay =
      BestOverlay(own, CutSegment(lead, onset, SegmentLength(BeatLeadPQ[beat][lead], own.length), 0));
  vote.samples.Add(overlay);
  LeadPSimilar[beats_back][lead] = LeadIsSimilar(lead, overlay, own.length);
}

}  // namespace

void CompareWithRecentPWaves() {
  LeadPSimilar.Fill(0);
  Table<LikenessVote, 1, 2> votes{};
  int last_length = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPValid[lead] == 0) continue;
    const PSegment own = CutSegment(lead, CurrentComplex().Onset, OwnSegmentLength(lead), 2);
    last_length = own.length;
    for (const int beats_back : {1, 2}) CompareLead(lead, own, beats_back, votes[beats_back]);
  }
  for (const int beats_back : {1, 2}) PAlikeRecent[beats_back] = votes[beats_back].FindsAlike(last_length);
  BeatPLikePrevious[CurrentBeat] = PAlikeRecent[1];
}

}  // namespace ecg::atrial
