#include <algorithm>
#include <cstdlib>
#include <optional>

#include "base/rounding.h"
#include "monitoring/p_waves/lead_search/flank_walk.h"
#include "monitoring/p_waves/lead_search/lead_search.h"

namespace ecg::atrial::lead_search {
namespace {

/// Places the bounds of one wave. Those of the later waves are final by then.
class WaveBounds : SearchedLead {
 public:
  WaveBounds(const SearchedLead& searched, int number) : SearchedLead(searched), number_(number) {}

  void Refine() {
    PlaceEnd();
    PlaceOnset();
    if (number_ <= segment_wave_count && wave_.WaveOnset < SegmentStart) SeparateFromTWave();
    TrimLopsidedFlank();
  }

  /// The wave before the QRS shouldn't take in the sagging PQ segment: its end goes back to the level of its onset.
  void LevelEndWithOnset() {
    if (wave_.WaveEnd >= peak_ + Dur75) return;
    while (wave_.WaveEnd > peak_ + 3 && Above(wave_.WaveEnd, wave_.WaveOnset) < 0) --wave_.WaveEnd;
  }

 private:
  bool IsEarliest() const { return number_ == wave_count; }
  const LeadWave& Earlier() const { return waves[number_ + 1]; }
  const LeadWave& Later() const { return waves[number_ - 1]; }

  /// By how much a sample lies above another, with the wave seen upright.
  int Above(int position, int other) const { return polarity_ * (signal[position] - signal[other]); }
  int Gap(int position, int other) const { return std::abs(signal[position] - signal[other]); }

  int Follow(const FlankWalk& walk) const {
    return polarity_ > 0 ? FollowRisingWave(signal, walk, peak_) : FollowFallingWave(signal, walk);
  }
  int FootOfLastFlank(int bound) const {
    return Follow({.start = wave_.WaveEnd, .span = Dur75, .step = 1, .bound = bound});
  }
  int FootOfFirstFlank(int bound) const {
    return Follow(
        {.start = wave_.WaveOnset, .span = Dur75, .step = -1, .bound = bound, .level_position = wave_.WaveEnd});
  }

  // ---- The feet of the flanks. Close neighbours of opposite direction share a flank, from peak to peak.

  void PlaceEnd() {
    if (number_ == 1) {
      wave_.WaveEnd = FootOfLastFlank(SegmentEnd);
    } else if (AllOf(AreOpposite(wave_, Later()), Later().WaveOnset - peak_ <= 1)) {
      wave_.WaveEnd = Later().WavePeak;
    } else {
      wave_.WaveEnd = FootOfLastFlank(Later().WavePeak);
    }
  }

  void PlaceOnset() {
    if (IsEarliest()) {
      wave_.WaveOnset = FootOfFirstFlank(previous_qrs_end);
      return;
    }
    if (AllOf(AreOpposite(wave_, Earlier()), peak_ - Earlier().WavePeak <= Dur60)) {
      wave_.WaveOnset = Earlier().WavePeak;
      return;
    }
    wave_.WaveOnset = FootOfFirstFlank(Earlier().WavePeak);

    const int base = IsFirstOfTwoPhases() ? Later().WaveEnd : wave_.WaveEnd;
    if (ComesSteeplyFromEarlierPeak()) {
      wave_.WaveOnset = Earlier().WavePeak;
    } else if (peak_ - wave_.WaveOnset < Dur60 && BeginsHighAbove(base)) {
      ExtendOnset();
    }
    if (peak_ - wave_.WaveOnset > Dur80) CutOnsetAtBend(base);
  }

  /// Such a wave is back on the baseline only at the end of the next one.
  bool IsFirstOfTwoPhases() const {
    return number_ > 1 && AllOf(AreOpposite(wave_, Later()), Later().WavePeak - wave_.WaveEnd <= Dur15,
                                Later().WaveEnd - peak_ <= Dur100);
  }

  bool ComesSteeplyFromEarlierPeak() const {
    const int earlier_peak = Earlier().WavePeak;
    const bool is_close = AllOf(AreOpposite(wave_, Earlier()), peak_ - earlier_peak <= Dur125);
    if (!AllOf(is_close, earlier_peak < wave_.WaveOnset)) return false;
    const bool is_nearer_to_end_level = Gap(wave_.WaveEnd, earlier_peak) < Gap(wave_.WaveEnd, wave_.WaveOnset);
    return std::abs(ChordSlope(earlier_peak, wave_.WaveOnset)) > 0.5 && is_nearer_to_end_level;
  }

  /// `base` is a position on the baseline behind the wave.
  bool BeginsHighAbove(int base) const {
    return AllOf(2 * Above(wave_.WaveOnset, base) > Above(peak_, base), Gap(wave_.WaveOnset, base) > 2);
  }

  /// The walk has stopped at a notch. It goes on, unless that leads into a dip below the baseline before the wave.
  void ExtendOnset() {
    const int foot = FootOfFirstFlank(Earlier().WavePeak);
    const int first = std::max(SegmentStart + Dur25 + 1, foot - Dur80);
    const int samples = foot - first;
    if (samples <= 0) return;

    int sum = 0;
    for (int position = first; position < foot; ++position) sum += signal[position];
    const int baseline = RoundedMean(sum, samples);
    const int dip = polarity_ * (baseline - signal[foot]);
    if (samples < 5 || 1.4 * dip < polarity_ * (signal[wave_.WaveOnset] - baseline)) wave_.WaveOnset = foot;
  }

  /// The walk has gone on along a sloping baseline: the wave begins where the signal bends up from that.
  void CutOnsetAtBend(int base) {
    const int bend = SharpestFootBeforePeak();
    if (bend <= wave_.WaveOnset || Gap(wave_.WaveOnset, base) <= Gap(bend, base)) return;
    const bool is_low = 2 * Above(bend, base) < Above(peak_, base) || Gap(bend, base) <= 2;
    if (peak_ - bend >= Dur60 || is_low) wave_.WaveOnset = bend;
  }

  /// The sharpest bend behind a level stretch, within the length and height of a P wave's flank; else the onset.
  int SharpestFootBeforePeak() const {
    int foot = wave_.WaveOnset;
    int sharpest = 0;
    for (int position = peak_ - 4; position >= peak_ - Dur80 && Gap(peak_, position) < 30; --position) {
      const int rise_before = Above(position, position - 2 * Dur20);
      const int bend = Above(position + Dur20, position) - rise_before + polarity_ * UpwardBend(position, Dur30);
      if (bend > sharpest && rise_before < 2) {
        sharpest = bend;
        foot = position;
      }
    }
    return foot;
  }

  // ---- A wave of the segment that has turned out to begin before it

  void SeparateFromTWave() {
    const bool may_be_p_wave = qrs_onset - peak_ < MaxReferencePQ && number_ <= 2 && polarity_ > 0;
    if (const auto onset = may_be_p_wave ? EarliestBendInSegment() : std::nullopt) {
      wave_.WaveOnset = *onset;
    } else if (IsRestOfTWave()) {
      --segment_wave_count;
    }
  }

  std::optional<int> EarliestBendInSegment() const {
    const int bound = IsEarliest() ? int{SegmentStart} : std::max<int>(SegmentStart, Earlier().WavePeak);
    std::optional<int> bend;
    for (int position = peak_ - 1; position > bound && Above(position, wave_.WaveEnd) > 0; --position) {
      if (signal.Curvature(position) > 0) bend = position;
    }
    return bend;
  }

  bool IsRestOfTWave() const {
    const int before_segment = SegmentStart - wave_.WaveOnset;
    const int within_segment = peak_ - SegmentStart;
    const bool barely_sticks_out =
        within_segment >= Dur25 && before_segment <= 1 && wave_.WaveEnd - SegmentStart >= Dur50;
    const bool is_expected = ExpectedPPosition >= SegmentStart && wave_.WaveOnset > ExpectedPPosition - Dur70;
    if (barely_sticks_out || is_expected) return false;
    return before_segment > 1.5 * within_segment || Gap(peak_, wave_.WaveOnset) > 1.5 * Gap(peak_, wave_.WaveEnd);
  }

  // ---- A flank that is much longer and higher than the other one has run on into the baseline

  void TrimLopsidedFlank() {
    const int onset = wave_.WaveOnset;
    const int end = wave_.WaveEnd;
    if (Outgrows(end, onset)) {
      wave_.WaveEnd = KneeOfFlank(1, end, onset);
    } else if (Outgrows(onset, end)) {
      wave_.WaveOnset = KneeOfFlank(-1, onset, end);
    }
  }

  /// By more than 7 to 4, in length and in height.
  bool Outgrows(int foot, int other_foot) const {
    const bool is_longer = 4 * std::abs(foot - peak_) > 7 * std::abs(other_foot - peak_);
    const bool is_higher = 4 * Above(peak_, foot) > 7 * Above(peak_, other_foot);
    return AllOf(is_longer, is_higher);
  }

  /// The sharpest bend from the peak towards `foot`, about as far as the other flank goes; else `foot`.
  int KneeOfFlank(int step, int foot, int other_foot) const {
    const double reach = peak_ + step * (1.3 * std::abs(other_foot - peak_));
    int knee = foot;
    int sharpest = 0;
    for (int position = peak_ + step * Dur20; step * (foot - position) > 0; position += step) {
      if (Above(position, other_foot) <= 0 && step * (reach - position) <= 0) break;
      const int bend = polarity_ * signal.Curvature(position);
      if (bend > sharpest) {
        sharpest = bend;
        knee = position;
      }
    }
    return knee;
  }

  const int number_;
  LeadWave& wave_ = waves[number_];
  const int polarity_ = wave_.WavePolarity;
  const int peak_ = wave_.WavePeak;
};

}  // namespace

void RefineWaveBounds(const SearchedLead& searched) {
  for (int number = 1; number <= searched.wave_count; ++number) WaveBounds(searched, number).Refine();
  WaveBounds(searched, 1).LevelEndWithOnset();
}

}  // namespace ecg::atrial::lead_search
