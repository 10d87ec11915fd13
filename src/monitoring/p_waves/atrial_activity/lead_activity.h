#pragma once

#include <algorithm>
#include <array>
#include <utility>

#include "base/value_sum.h"
#include "monitoring/p_waves/atrial_activity/listed_waves.h"
#include "monitoring/p_waves/atrial_activity/test_wave.h"
#include "monitoring/p_waves/beat_findings.h"

namespace ecg::atrial {

/// The sizes of the three largest atrial waves of a lead, whichever way they point; 0 = none.
class WaveRanking {
 public:
  void Add(int size) {
    for (int& place : sizes_) {
      if (size > place) std::swap(size, place);
    }
  }
  bool IsEmpty() const { return First() == 0; }
  int First() const { return sizes_[0]; }
  int Second() const { return sizes_[1]; }
  int Sum() const { return sizes_[0] + sizes_[1] + sizes_[2]; }

 private:
  std::array<int, 3> sizes_{};
};

/// What becomes of a test wave. From kRemembered on it is the previous wave for those before it.
enum class WaveVerdict {
  kIgnored,
  /// Counts as noise, if it has the polarity of the P wave.
  kNoise,
  kRemembered,
  kRememberedNoise,
  /// A blocked P wave, or a wave of flutter or fibrillation.
  kAtrial,
};

/// The waves of one lead besides its P wave. The public methods are called once each, in their order.
class LeadActivity {
 public:
  LeadActivity(int lead, BeatFindings& findings) : lead_(lead), waves_(lead), findings_(findings) {}

  /// Measures the P wave as the yardstick.
  void StartLeadWaveAnalysis();
  /// Looks for the waves of flutter: alike, and at a fixed distance. When it finds them, it ranks them as one wave.
  [[nodiscard]] bool FindAtrialTrain();
  /// Otherwise the waves of the segment are judged one by one, from the QRS backwards.
  void ExamineWaves();
  /// Turns the ranking into LeadNonPWaveAmplitude and LeadAtrialInterval, and stores the lead's noise.
  void Summarize();

  const Yardstick& PWave() const { return p_wave_; }

 private:
  // lead_activity.cpp
  void MeasureSinglePWave();
  void MeasureTwoPartPWave(int second);
  int LargestWaveBeforeSegment();
  bool IsNoiseBeforeSegment(int duration, int amplitude, int smaller_side) const;
  bool IsMereNoise(int amplitude) const;
  void StoreNoise() const;

  // wave_loop.cpp
  bool IsWorthTesting(int wave) const;
  bool IsOppositeWaveOfInterest(int wave) const;
  void Examine();
  void CountAsNoise() const;
  void RankWave();
  bool IsLoneWaveBehindT() const;
  void RememberWave();
  int NextWave() const;
  int LeadPOnset() const;
  bool IsFarFromPreviousWave(int distance) const;

  // wave_screening.cpp
  WaveVerdict Screen();
  bool IsExpectedInPause() const;
  bool IsStep() const;
  bool IsBlockedPInPause() const;
  bool IsClearOfT() const;
  bool IsFarTooSmall() const;
  bool HasSlopeOfP() const;
  bool MayHaveTwoParts() const;
  bool IsSlight(int duration, int amplitude, int smaller_side) const;
  bool IsTooShortOrSmall() const;
  WaveVerdict ScreenBySizeAndPlace();
  bool IsUnlikeMatchingP() const;
  bool IsOscillation() const;
  bool HasEarlierWaveOfItsSize() const;
  bool IsLongOrFlat() const;
  bool IsLongerThanMatchingP() const;
  bool ExceedsP(double factor) const;
  bool IsSmallBesideT() const;
  bool IsEndOfT() const;
  bool IsUWave() const;
  bool IsDipBehindT() const;
  bool IsNotchOfPreviousWave() const;
  bool HasTwinJustBehind() const;

  // extra_candidates.cpp
  bool QualifiesAsExtraCandidate() const;
  void OfferCandidate();
  bool MakeRoomForCandidate();
  bool DisplaceNeighbour(ExtraCandidate& neighbour);
  bool DisplaceStrongest();
  ExtraCandidate AsCandidate() const;
  void CountAsNoise(const ExtraCandidate& candidate) const;

  const int lead_;
  const ListedWaves waves_;
  BeatFindings& findings_;

  Yardstick p_wave_;
  WaveRanking ranking_;
  /// Distances between the peaks of successive atrial waves.
  ValueSum intervals_;

  TestWave test_;
  /// The latest wave that mattered, and the latest one that was taken for an atrial wave; at first both are the P wave.
  /// 0 = none.
  int previous_wave_ = 0;
  int previous_amplitude_ = 0;
  int chain_wave_ = 0;
};

}  // namespace ecg::atrial
