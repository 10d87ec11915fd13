#include <algorithm>
#include <cstdlib>

#include "monitoring/p_waves/lead_search/lead_search.h"
#include "monitoring/p_waves/p_reference.h"

namespace ecg::atrial::lead_search {
namespace {

/// Keeps those of the three candidates that belong together: a P wave may have two humps, and a negative phase before
/// or behind them. A candidate that is given up gets the number 0.
class PWaveComposer : SearchedLead {
 public:
  PWaveComposer(const SearchedLead& searched, const MainWaveCandidates& candidates)
      : SearchedLead(searched), kept_(candidates) {}

  MainWaveCandidates Run() {
    if (best_ > 0 && second_ > 0) JudgeSecondHump();
    if (best_ > 0) {
      TakePositiveWaves();
      if (negative_ > 0) JudgeNegativePhase();
    }
    if (negative_ > 0) TakeNegativeWave();
    return kept_;
  }

 private:
  /// The PQ of a P wave that begins with this wave.
  int PQ(int wave) const { return waves[wave].WaveOnsetDistance; }
  /// Tells whether a P wave that begins with this wave has about the usual PQ, or a longer one.
  bool HasFullPQ(int wave) const { return PQ(wave) >= MaxReferencePQ - Dur60; }
  bool HasLongPQ(int wave) const { return PQ(wave) > Dur200 || PQ(wave) > MaxReferencePQ + Dur25; }
  bool BeginsRightAfterTWave(int wave) const { return waves[wave].WaveOnset < SegmentStart + Dur75; }

  float SteepnessBetween(int from, int to) const { return std::abs(signal.Slope(from, to)); }
  /// How far a P wave made of these waves would be from level.
  float Tilt(int first, int last) const { return SteepnessBetween(waves[first].WaveOnset, waves[last].WaveEnd); }

  // ---- The second hump

  void JudgeSecondHump() {
    if (waves[best_].WavePeak == waves[second_].WavePeak) {
      second_ = 0;
      return;
    }
    rival_count_ = CountRivals();
    if (second_ > best_) {
      JudgeEarlierHump();
    } else {
      JudgeLaterHump();
    }
  }

  /// Other waves nearly as large as the second hump, which make it likely to be noise as well.
  int CountRivals() const {
    int longest_pq = PQ(std::max(best_, second_));
    if (negative_ > 0) longest_pq = std::max(longest_pq, PQ(negative_));
    int count = 0;
    for (int wave = 1; wave <= segment_wave_count; ++wave) {
      if (IsAmong(wave, kept_) || PQ(wave) <= Dur60 || PQ(wave) >= Dur500) continue;
      const bool is_short_or_near = DurationOf(waves[wave]) < Dur110 || PQ(wave) < longest_pq + Dur100;
      if (std::abs(waves[wave].WaveAmplitude) > 0.65 * second_size_ && is_short_or_near) ++count;
    }
    return count;
  }

  bool HumpsBeginTogether() const { return std::abs(PQ(best_) - PQ(second_)) <= Dur110; }

  bool HumpsMakePair() const {
    const int distance = std::abs(waves[best_].WavePeak - waves[second_].WavePeak);
    const bool is_close_and_alone = rival_count_ <= 1 && HumpsBeginTogether() && distance <= Dur90;
    const bool is_large_enough = second_size_ >= (is_close_and_alone ? 0.25 : 0.5) * best_size_;
    return is_large_enough && (distance <= Dur75 || SteepnessOf(best_size_, distance) >= 0.75);
  }

  void JudgeEarlierHump() {
    if (!HumpsMakePair() || !EarlierHumpFits()) {
      // What lies before it is even further from the P wave.
      if (negative_ > second_) negative_ = 0;
      second_ = 0;
    } else if (negative_ > 0) {
      SettleThreeWaves(negative_ < second_);
    }
  }

  bool EarlierHumpFits() const {
    const bool is_doubtful = !IsUsuallyNotched(lead) && (second_size_ < 0.5 * best_size_ || rival_count_ > 0);
    // The larger hump makes the usual PQ by itself.
    const bool is_needless = (PQ(best_) >= MaxReferencePQ - Dur25 && second_size_ < 0.65 * best_size_) ||
                             (PQ(best_) >= MaxReferencePQ - Dur35 && second_size_ < 0.4 * best_size_ &&
                              PQ(second_) >= MaxReferencePQ + Dur25);
    if ((is_doubtful && is_needless) || !HumpsBeginTogether()) return false;
    return !HasFullPQ(best_) || !(Tilt(second_, best_) > 0.7 || BeginsRightAfterTWave(second_));
  }

  void JudgeLaterHump() {
    if (!HumpsMakePair() || IsLaterHumpNoise()) {
      second_ = 0;
    } else if (IsLargerHumpRestOfTWave()) {
      PromoteSecond();
    } else if (!HumpsBeginTogether()) {
      // The one nearer to the QRS has led to it, if there was time for that.
      if (PQ(second_) >= Dur70) PromoteSecond();
      second_ = 0;
    } else if (negative_ > 0) {
      SettleThreeWaves(negative_ > best_);
    }
  }

  bool IsLaterHumpNoise() const {
    if (second_size_ >= 0.65 * best_size_ || (IsUsuallyNotched(lead) && HumpsBeginTogether())) return false;
    const bool is_in_pq_segment = PQ(best_) - PQ(second_) >= Dur70 && PQ(second_) < Dur70;
    return is_in_pq_segment || rival_count_ > 0;
  }

  bool IsLargerHumpRestOfTWave() const {
    const float tilt_together = Tilt(best_, second_);
    if (tilt_together > 0.7 && Tilt(second_, second_) < tilt_together - 0.2) return true;
    return HasFullPQ(second_) && second_size_ > 10 && BeginsRightAfterTWave(best_);
  }

  /// Of two humps and a negative wave at most two stay. `goes_with_best` = the place of the negative wave lets it be a
  /// phase of the larger hump.
  void SettleThreeWaves(bool goes_with_best) {
    if (negative_size_ <= second_size_) {
      negative_ = 0;
    } else if (goes_with_best) {
      second_ = 0;
    } else if (second_size_ + negative_size_ > best_size_) {
      PromoteSecond();
    } else {
      second_ = 0;
      negative_ = 0;
    }
  }

  void PromoteSecond() {
    best_ = second_;
    best_size_ = second_size_;
    second_ = 0;
  }

  void TakePositiveWaves() {
    LeadPPositiveAmplitude[lead] = waves[best_].WaveAmplitude;
    MainWaveFirst[lead] = std::max(best_, second_);
    if (second_ > 0) MainWaveLast[lead] = std::min(best_, second_);
    if (second_ > 0 || waves[best_].WaveMergedFlag == 1) LeadPComposite[lead] = 1;
  }

  // ---- The negative phase

  void JudgeNegativePhase() {
    if (negative_size_ < 0.25 * best_size_) {
      negative_ = 0;
    } else if (IsPWaveInverted()) {
      best_ = 0;
      second_ = 0;
      MainWaveLast[lead] = 0;
      LeadPPositiveAmplitude[lead] = 0;
    } else if (negative_ > std::max(best_, second_)) {
      if (!LeadingPhaseFits()) negative_ = 0;
    } else if (negative_ < best_) {
      if (!TrailingPhaseFits()) negative_ = 0;
    }
  }

  bool IsPWaveInverted() const {
    if (0.25 * negative_size_ > best_size_) return true;
    const int first = MainWaveFirst[lead];
    const bool has_small_hump_before = best_size_ < 0.3 * negative_size_ && first > negative_;
    return has_small_hump_before && (HasFullPQ(negative_) || PQ(negative_) >= Dur125 || HasLongPQ(first));
  }

  bool LeadingPhaseFits() const {
    if (negative_size_ < 0.6 * best_size_) return false;
    const int first = MainWaveFirst[lead];
    const bool makes_pq_long = HasLongPQ(negative_);
    const bool is_needed_for_pq = !HasFullPQ(first) && PQ(first) < Dur125 && !makes_pq_long;
    if (is_needed_for_pq) return true;

    // It has to begin on the level where the P wave ends, to set in steeply, and to lead straight to the hump.
    const LeadWave& negative = waves[negative_];
    if (Tilt(negative_, best_) > (makes_pq_long ? 0.25 : 0.7)) return false;
    if (SteepnessBetween(negative.WaveOnset, negative.WavePeak) < (makes_pq_long ? 1.0 : 0.6)) return false;
    const int distance = waves[best_].WavePeak - negative.WavePeak;
    return negative_size_ >= 1.4 * best_size_ || distance <= Dur75 || SteepnessOf(negative_size_, distance) >= 0.75;
  }

  /// A small dip right before the QRS is a part of the PQ segment.
  bool TrailingPhaseFits() const {
    const bool is_clear_of_qrs = (PQ(negative_) >= 0.4 * MaxReferencePQ || PQ(negative_) >= Dur60) &&
                                 qrs_onset - waves[negative_].WavePeak >= Dur40;
    return is_clear_of_qrs || negative_size_ >= 0.6 * best_size_;
  }

  void TakeNegativeWave() {
    const int earliest_hump = std::max(best_, second_);
    const int latest_hump = best_ > 0 && second_ > 0 ? std::min(best_, second_) : earliest_hump;
    if (negative_ > earliest_hump) {
      MainWaveFirst[lead] = negative_;
      MainWaveLast[lead] = latest_hump;
    } else if (best_ > 0 && negative_ < latest_hump) {
      MainWaveLast[lead] = negative_;
    }
  }

  MainWaveCandidates kept_;
  int& best_ = kept_.BestPositiveWave;
  int& second_ = kept_.SecondPositiveWave;
  int& negative_ = kept_.BestNegativeWave;
  int& best_size_ = kept_.BestPositiveAmplitude;
  const int second_size_ = kept_.SecondPositiveAmplitude;
  const int negative_size_ = std::abs(kept_.BestNegativeAmplitude);
  int rival_count_ = 0;
};

}  // namespace

MainWaveCandidates ComposePWave(const SearchedLead& searched, const MainWaveCandidates& candidates) {
  return PWaveComposer(searched, candidates).Run();
}

}  // namespace ecg::atrial::lead_search
