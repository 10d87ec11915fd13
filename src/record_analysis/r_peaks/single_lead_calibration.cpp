/*
 * Derives the smallest beat and the mean interval from the first candidates of a lead. The
 * constructor turns the R peaks into intervals and averages the regular ones roughly, which sets
 * the least distance between beats. FindBeats then tests each candidate for distance, form, noise
 * and neighbours, and averages again over those that pass. LeadWorkSignal must still hold the
 * lead, since the levels are read from it.
 */
#include "record_analysis/r_peaks/single_lead_calibration.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/r_peaks/lead_walks.h"
#include "record_analysis/r_peaks/peak_candidates.h"

namespace ecg {
namespace {

class SingleLeadCandidates {
 public:
  SingleLeadCandidates(int lead, int count) : lead_(lead), count_(count) {
    for (int k = 1; k <= count; ++k) CandidateIntervals[k] = Point(kRPeak, k) - (k > 1 ? Point(kRPeak, k - 1) : 0);
    int sum = 0;
    int regular = 0;
    // The last candidate is left out here and in FindBeats, as it has no interval behind it.
    for (int k = 1; k < count; ++k) {
      if (!IsRegular(k)) continue;
      sum += CandidateIntervals[k];
      ++regular;
    }
    rough_mean_rr_ = RoundedMean(sum, regular);
    // A mean of 200 samples gives a limit of 90, a mean of 80 one of 76.
    shortest_interval_ = std::min(RoundHalfEven(0.95 * rough_mean_rr_), 90);
  }

  SingleLeadBeats FindBeats() const {
    constexpr int kLargestSwing = 1000;
    int smallest_swing = kLargestSwing;
    int sum = 0;
    int regular = 0;
    for (int k = 1; k < count_; ++k) {
      if (!IsBeat(k)) continue;
      smallest_swing = std::min<int>(smallest_swing, QrsAmplitude[lead_][k]);
      // The first interval starts at the beginning of the record, not at a beat, so it stays out
      // of the mean. The candidate still counts for the smallest swing.
      if (k == 1 || !IsRegular(k)) continue;
      sum += CandidateIntervals[k];
      ++regular;
    }
    // The start value doubles as "none found", so beats that all swing by 1000 or more also give
    // 0, and the caller then keeps its own estimate.
    return {smallest_swing < kLargestSwing ? smallest_swing : 0, RoundedMean(sum, regular)};
  }

 private:
  int Point(int point, int candidate) const { return QrsPointTable[point][lead_][candidate]; }

  /// The intervals before and behind the candidate are alike.
  bool IsRegular(int k) const {
    // The order matters at the limits: 200 before 240 gives 0.83 and passes, 240 before 200 gives
    // 1.2 and fails.
    const double ratio = static_cast<double>(CandidateIntervals[k]) / CandidateIntervals[k + 1];
    return ratio > 0.8 && ratio < 1.2;
  }

  bool IsBeat(int k) const {
    return KeepsDistance(k) && HasQrsForm(k) && StandsOutFromBaseline(k) && !IsSmallWaveBetweenBeats(k);
  }

  /// Of two candidates close together either may be a T wave or noise.
  bool KeepsDistance(int k) const {
    return CandidateIntervals[k] > shortest_interval_ && CandidateIntervals[k + 1] > shortest_interval_;
  }

  bool HasQrsForm(int k) const {
    const bool has_r_or_s = RAmplitude[lead_][k] > 14 || SAmplitude[lead_][k] > 14;
    return has_r_or_s && IsSteep(k) && !IsBaselineStep(k);
  }

  bool StandsOutFromBaseline(int k) const {
    const int swing = QrsAmplitude[lead_][k];
    return HasQuietBaseline(k) && 3 * swing >= CycleNoise[k];
  }

  bool IsSteep(int k) const {
    const int swing = QrsAmplitude[lead_][k];
    const WaveFlanks flanks = MeasureFlanks(Point(kQrsOnset, k), Point(kRPeak, k), Point(kTroughAfterR, k),
                                            Point(kQrsEnd, k), {RAmplitude[lead_][k], SAmplitude[lead_][k], swing});
    // One sign is enough, so a swing of 40 passes whatever its flanks are like.
    return flanks.Steepest() >= 2.3 || swing >= 40 || flanks.SharpestBend() >= 8;
  }

  bool IsBaselineStep(int k) const {
    const int swing = QrsAmplitude[lead_][k];
    // Behind a step the signal stays at the new level: with a swing of 30, onset and end differ by
    // more than 24.
    return std::abs(Fall(Point(kQrsOnset, k), Point(kQrsEnd, k))) > 0.8 * swing && swing < 40;
  }

  /// From one onset to the next the signal changes by no more than one unit per sample.
  bool HasQuietBaseline(int k) const {
    const int onset = Point(kQrsOnset, k);
    const int before = k > 1 ? Point(kQrsOnset, k - 1) : 0;
    const int behind = Point(kQrsOnset, k + 1);
    // A side without a neighbour passes.
    return (before == 0 || std::abs(Fall(before, onset)) <= std::abs(onset - before)) &&
           (behind <= onset || std::abs(Fall(onset, behind)) <= behind - onset);
  }

  bool IsSmallWaveBetweenBeats(int k) const {
    const auto& swings = QrsAmplitude[lead_];
    // With a mean of 200, both intervals together must stay below 240, so that the neighbours are
    // about one beat apart. Without a rough mean the test never applies.
    const bool between = k > 1 && rough_mean_rr_ > 0 &&
                         CandidateIntervals[k] + CandidateIntervals[k + 1] < 1.2 * rough_mean_rr_ &&
                         swings[k - 1] > swings[k] && swings[k + 1] > swings[k];
    return between && swings[k] < 50 && Point(kQrsEnd, k) - Point(kQrsOnset, k) < 18;
  }

  const int lead_;
  const int count_;
  /// Between the candidate before and this one; the first is the distance from the start of the record.
  Table<int, 1, kPreliminaryCandidates> CandidateIntervals{};
  int rough_mean_rr_ = 0;
  int shortest_interval_ = 0;
};

}  // namespace

SingleLeadBeats CalibrateSingleLead(int lead, int count) { return SingleLeadCandidates(lead, count).FindBeats(); }

}  // namespace ecg
