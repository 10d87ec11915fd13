/*
 * Weighs the P wave of a beat against the other atrial waves and turns the result into points for
 * or against fibrillation, summed in an AtrialEvidence that the caller owns. An ordinary beat is
 * judged on its own, with stricter ratios and more points the longer its interval; a beat of a
 * bigeminy or trigeminy is compared with the beats one period away. The two ways are tied by the
 * global RRVerdict: the ordinary vote reads it, so it must already hold the verdict on that beat,
 * while the comparison sets it.
 */
#include "monitoring/fibrillation/atrial_evidence.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/fibrillation/block_irregularity.h"
#include "monitoring/fibrillation/counted_beats.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::fibrillation {
namespace {

bool HasClearP(int beat) {
  const AtrialActivity atria = AtrialActivityOf(beat);
  return BeatRR[beat] > Dur750 && (atria.p_type == kSinusP || atria.p_type == kLowAtrialP) &&
         atria.p_amplitude > BlockLimit30 && 2 * atria.wave_amplitude < atria.p_amplitude;
}

/// Within 5 seconds of the beat.
bool HasNeighbourWithClearP(int beat) {
  const int reach = 5 * Dur1000;
  // Onsets rise with the beat number, so the first beat out of reach ends the search on this side.
  for (int other = beat - 1; other >= 2 && BeatOnset[beat] - BeatOnset[other] < reach; --other) {
    if (HasClearP(other)) return true;
  }
  for (int other = beat + 1; other < BeatCount && BeatOnset[other] - BeatOnset[beat] < reach; ++other) {
    if (HasClearP(other)) return true;
  }
  return false;
}

/// The vote of one beat, by the length of its interval: points above 0 are for fibrillation, those below 0 against it.
class BeatVote {
 public:
  explicit BeatVote(int beat)
      : beat_(beat),
        rr_(BeatRR[beat]),
        atria_(AtrialActivityOf(beat)),
        p_(std::max(atria_.p_amplitude, atria_.hidden_amplitude)),
        waves_(atria_.wave_amplitude) {}

  /// One for each wave of a train that dominates the P wave. A short interval has no room for one.
  int TrainPoints() const {
    // The longer the interval, the clearer the lead must be: against a P wave of 20, waves of 25
    // dominate up to 1200 ms, but must exceed 30 above that and 40 above 1500 ms.
    const bool dominates = rr_ > Dur1500   ? waves_ > 2 * p_
                           : rr_ > Dur1200 ? waves_ > 1.5F * p_
                                           : rr_ > Dur750 && waves_ > p_;
    return dominates ? std::max(atria_.train, 0) : 0;
  }

  int Points() const {
    if (rr_ > Dur1500) return InVeryLongInterval();
    if (rr_ > Dur1200) return InLongInterval();
    if (rr_ > Dur750) return InOrdinaryInterval();
    if (rr_ > Dur500) return InShortInterval();
    return InTachycardia();
  }

 private:
  int InVeryLongInterval() const {
    // The rules run from strong to weak and the first match decides, so their order matters.
    // Strong waves count before the type of the P wave is asked.
    if (waves_ > 3 * p_ && waves_ > BlockLimit30) return 4;
    if (waves_ > 2 * p_ && waves_ >= BlockLimit24) return 3;
    if (atria_.p_type == kNoPWave) return WithoutPInLongInterval();
    if (waves_ > p_) return 1;
    if (p_ > BlockLimit18) {
      // With a P wave of 50 and waves of 30, the first ratio fails (60) and the second holds (45),
      // which gives -3.
      if (p_ > 2 * waves_) return -4;
      if (p_ > 1.5F * waves_) return -3;
      if (p_ > 1.2 * waves_) return -2;
    }
    return PExceedsLowWaves() ? -1 : 0;
  }

  int InLongInterval() const {
    if (waves_ > 2 * p_ && waves_ > BlockLimit24) return 3;
    if (waves_ > 1.5F * p_ && waves_ >= BlockLimit18) return 2;
    if (atria_.p_type == kNoPWave) return WithoutPInLongInterval();
    if (waves_ > p_) return 1;
    if (p_ >= BlockLimit18) {
      if (p_ > 2 * waves_) return -3;
      if (p_ > 1.5F * waves_) return -2;
    }
    return PExceedsLowWaves() ? -1 : 0;
  }

  int InOrdinaryInterval() const {
    if (waves_ > p_ && waves_ >= BlockLimit18) return 2;
    if (atria_.p_type == kNoPWave) return WithoutP();
    // Waves slightly lower than the P wave still count for fibrillation: 14 against 20 passes, as
    // the bound is 13.
    if (waves_ > 0.65 * p_) return 1;
    if (p_ > 3 * waves_ && p_ >= BlockLimit18) return -2;
    return (p_ > 2 * waves_ && p_ > ClassLimit20) || PExceedsLowWaves() ? -1 : 0;
  }

  int InShortInterval() const {
    if (atria_.p_type == kNoPWave) return WithoutP();
    if (waves_ > 0.7 * p_) return 1;
    // In a short interval a sinus P wave is believed if the rhythm is steady; otherwise the P wave
    // must resemble that of a neighbouring beat.
    const bool p_is_credible =
        (atria_.p_type == kSinusP && RRVerdict == kSteadyRR) || (atria_.p_type != 0 && PRepeats());
    return p_is_credible && p_ > 2 * waves_ ? -1 : 0;
  }

  /// The P wave lies close to the T wave before it, and counts only when it repeats itself.
  int InTachycardia() const {
    const int p_type = atria_.p_type;
    if (p_type != 0 && BeatPQ[beat_] <= 30) {
      if (PRepeats() && RRVerdict <= kModerateRRChange) return -1;
      const bool type_repeats =
          AtrialActivityOf(beat_ - 1).p_type == p_type || AtrialActivityOf(beat_ + 1).p_type == p_type;
      if (type_repeats && !IntervalChanges() && p_ > BlockLimit30 && !HasWaves()) return -1;
    }
    return IntervalChanges() && !PRepeats() && p_type != kSinusP ? 1 : 0;
  }

  // A single beat without a P wave among beats with one has merely lost it.

  int WithoutP() const {
    const bool p_nearby = HasNeighbourWithClearP(beat_);
    // A missing P wave speaks for fibrillation only if the intervals change, waves are seen and no
    // clear P wave is near.
    if (IntervalChanges() && HasWaves() && !p_nearby) return 1;
    return (p_nearby && !HasWaves()) || (RRVerdict == kSteadyRR && waves_ == 0) ? -1 : 0;
  }

  int WithoutPInLongInterval() const {
    const bool p_nearby = HasNeighbourWithClearP(beat_);
    if (IntervalChanges() && HasWaves() && !p_nearby) return 1;
    if (RRVerdict == kSteadyRR && waves_ < BlockLimit18 && p_nearby) return -2;
    return (p_nearby && !HasWaves()) || waves_ == 0 ? -1 : 0;
  }

  static bool IntervalChanges() { return RRVerdict >= kModerateRRChange; }
  bool HasWaves() const { return waves_ >= ClassLimit16; }
  bool PExceedsLowWaves() const { return p_ > waves_ && waves_ < BlockLimit24; }
  // The flag of the next beat compares it with this one, so likeness on either side is enough.
  bool PRepeats() const { return atria_.p_like_previous || AtrialActivityOf(beat_ + 1).p_like_previous; }

  const int beat_;
  const int rr_;
  // Must stay declared before the two amplitudes, which are initialised from it.
  const AtrialActivity atria_;
  /// Amplitudes of the P wave, visible or hidden, and of the other atrial waves.
  const int p_;
  const int waves_;
};

bool PlaysRole(int beat, AllorhythmiaRole role) {
  if (!IsCounted(beat)) return false;
  if (role == AllorhythmiaRole::kAfterExtrasystole) return HasClass(beat, {kNormalBeat, kLateBeat});
  return HasClass(beat, kSupraventricularGroup) && HasMark(beat, kAllorhythmiaMarks);
}

/// The atria can only be seen in the pause behind the extrasystole.
bool WavesDominate(int beat, AllorhythmiaRole role) {
  const bool ends_pause = role == AllorhythmiaRole::kAfterExtrasystole;
  // Both roles look at the same stretch: the pause is the interval of the beat that ends it, which
  // for the extrasystole is the next beat.
  const AtrialActivity atria = AtrialActivityOf(ends_pause ? beat : beat + 1);
  return atria.wave_amplitude > std::max({atria.p_amplitude, atria.hidden_amplitude, int{BlockLimit24}}) ||
         (ends_pause && atria.train > 0);
}

int VerdictOnNeighbours(int beat, int change) {
  // The shorter of the two intervals sets the bound. A change of 120 ms is large beside an
  // interval of 700 ms (bound 105), but only moderate with 900 and 850 ms.
  if (change > Dur100 && (change > 0.15 * IntervalOf(beat) || change > 0.15 * IntervalOf(beat + 1))) {
    return kLargeRRChange;
  }
  return change > Dur50 && change > 0.08 * IntervalOf(beat) ? kModerateRRChange : kSteadyRR;
}

}  // namespace

void ScoreAtrialEvidence(int beat, AtrialEvidence& evidence) {
  const BeatVote vote(beat);
  const int points = vote.Points();
  ++evidence.AnalysedBeatCount;
  evidence.ExtraWaveEvidence += vote.TrainPoints();
  // Train points enter both sums, so that ExtraWaveEvidence stays a part of this one: 2 points and
  // a train of 3 add 5 here and 3 there.
  evidence.IrregularEvidence += vote.TrainPoints() + std::max(points, 0);
  evidence.RegularEvidence += std::max(-points, 0);
}

NeighbourComparison ScoreAllorhythmiaBeat(AllorhythmiaRole role, int period, int beat, AtrialEvidence& evidence) {
  // Without a neighbour in the same role no vote is added and RRVerdict keeps its value; one
  // neighbour is enough, as at the edge of a pattern.
  if (!PlaysRole(beat - period, role) && !PlaysRole(beat + period, role)) return {};

  int change = 0;
  for (const int neighbour : {beat - period, beat + period}) {
    if (PlaysRole(neighbour, role)) change = std::max(change, std::abs(IntervalOf(beat) - IntervalOf(neighbour)));
  }
  const bool waves = WavesDominate(beat, role);
  RRVerdict = VerdictOnNeighbours(beat, change);

  ++evidence.AnalysedBeatCount;
  if (role == AllorhythmiaRole::kAfterExtrasystole && PWaveTypes[beat] == kNoPWave) {
    // The condition picks the counter to raise, so a pause without a P wave gives a point either
    // way. Other beats can only give one against fibrillation, or raise just the number of votes.
    ++(RRVerdict != kSteadyRR || waves ? evidence.IrregularEvidence : evidence.RegularEvidence);
  } else if (change < Dur40 && !waves) {
    ++evidence.RegularEvidence;
  }
  return {change, waves};
}

}  // namespace ecg::fibrillation
