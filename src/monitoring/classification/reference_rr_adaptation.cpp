// ReferenceRR follows the rhythm once a beat has its class: quickly when the intervals around the beat agree, slowly
// when it stands alone, and hardly at all next to extrasystoles, pauses and artefacts.

#include <algorithm>
#include <optional>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/beat_terms.h"
#include "monitoring/classification/expected_qt.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/pacing/paced_beats.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

using classifier::IntervalRatio;

bool AreAlike(int interval, int other) {
  const float ratio = IntervalRatio(interval, other);
  return 0.92F < ratio && ratio < 1.08F;
}

bool WithinATenthOf(int interval, int other) { return 0.9 * other < interval && interval < 1.1 * other; }

// ---- Runs of extrasystoles with single beats between them

bool IsInEctopicRun(int beat) {
  return HasClass(beat, kEctopicClasses) && HasMark(beat, {kPairMark, kRunMark, kParoxysmMark});
}

/// An ordinary beat whose interval is clearly longer than that of the latest extrasystole.
bool EndsLongInterval(int beat) {
  const int short_rr = BeatRR[PreviousBeat];
  return HasClass(beat, {kNormalBeat, kLateBeat}) && BeatRR[beat] > 1.25 * short_rr && BeatRR[beat] - short_rr > Dur100;
}

/// Looks back over the run that has just ended.
std::optional<int> LongIntervalBeforeRun() {
  int other_beats = 0;
  for (int beat = CurrentBeat - 2; beat > 2 && beat > CurrentBeat - 15 && other_beats < 2; --beat) {
    if (EndsLongInterval(beat)) return beat;
    other_beats = IsInEctopicRun(beat) ? 0 : other_beats + 1;
  }
  return std::nullopt;
}

/// Where run follows run, the rhythm never shows its own interval. It is the mean of the short and the long ones at the
/// ends of two runs.
std::optional<int> IntervalBetweenRuns() {
  if (!IsInEctopicRun(PreviousBeat) || !EndsLongInterval(CurrentBeat)) return std::nullopt;
  const std::optional<int> last_long = LongIntervalBeforeRun();
  if (!last_long) return std::nullopt;
  const int earlier_run_end = *last_long - (EndsLongInterval(*last_long - 1) ? 2 : 1);
  if (!IsInEctopicRun(earlier_run_end)) return std::nullopt;

  int sum = BeatRR[PreviousBeat] + BeatRR[CurrentBeat];
  for (int beat = earlier_run_end; beat <= *last_long; ++beat) sum += BeatRR[beat];
  return RoundedMean(sum, 3 + *last_long - earlier_run_end);
}

// ---- Paced beats

void AdaptPacedRR() {
  const int rr = CurrentRR();
  const bool is_steady = HasClass(SecondPreviousBeat, kPacedBeat) && HasClass(BeatCount - 4, kPacedBeat) &&
                         WithinATenthOf(rr, PreviousRR()) && WithinATenthOf(rr, SecondPreviousRR());
  const bool is_plausible = (rr < 1.2 * PacedRR || rr < Dur1000) && (rr > 0.8 * PacedRR || rr > Dur600) && rr > Dur350;
  if (is_steady) {
    PacedRR = RoundedMean(rr + PreviousRR() + SecondPreviousRR(), 3);
  } else if (PacedRR == 0) {
    PacedRR = rr;
  } else if (is_plausible) {
    PacedRR = RoundedMean(PacedRR + rr, 2);
  }
}

/// Only an interval from one paced beat of the present state to the next paced beat is the pacemaker's.
void FollowPacedRhythm() {
  if (PacemakerFlag == 0 || AtrialState == kNoPacing || CurrentRR() <= 0) return;
  if (!HasClass(PreviousBeat, kPacedBeat) || !HasClass(CurrentBeat, kPacedBeat)) return;
  if (BeatSubtype[PreviousBeat] != AtrialState) return;
  AdaptPacedRR();
  if (BeatSubtype[CurrentBeat] == AtrialState) CountPacedRate(AtrialState, kCurrentComplex);
}

// ---- The reference

bool IsNextToExtrasystole() {
  constexpr CodeSet kCertain{kVentricularBeat, kSupraventricularBeat};
  return HasClass(PreviousBeat, kCertain) || HasClass(CurrentBeat, kCertain) ||
         (HasClass(PreviousBeat, kEctopicClasses) && HasClass(CurrentBeat, kEctopicClasses));
}

/// Only many pauses in a row are a slow rhythm, and even more when they come as a block makes them.
bool IsPassingPause() { return HasClass(CurrentBeat, kPauseBeat) && LongRrRun < (PeriodicPausesFlag != 0 ? 20 : 5); }

/// A new ReferenceRR, the MeanRR that goes with it, and the complex at which they are set.
struct Adaptation {
  int reference_rr;
  int mean_rr = MeanRR;
  int complex = kCurrentComplex;
};

/// The intervals around the beat under analysis.
class Intervals {
 public:
  /// A reference that is too short makes no beat look early, and so would never be corrected in a bigeminy.
  std::optional<Adaptation> NextToExtrasystole() const {
    if (CurrentRR() < 1.1 * reference_ || !HasClass(CurrentBeat, kNormalBeat) || age_ < Dur5000) return std::nullopt;
    const int reference = TowardsTwo();
    return Adaptation{reference, reference};
  }

  std::optional<Adaptation> AmongOrdinaryBeats() const {
    const bool three_alike = IsAlike(NextRR()) && IsAlike(PreviousRR());
    if (three_alike && (IsAlike(SecondPreviousRR()) || IsAlike(SecondNextRR()))) return TowardsThree(PreviousRR());
    if (HasClass(CurrentBeat, kArtefactBeat) || HasClass(PreviousBeat, kArtefactBeat)) return std::nullopt;
    if (three_alike && AreThreeBeatsOfOneKind()) return InRunOfOneKind();
    return AreAlike(CurrentRR(), reference_) ? NearReference() : OffReference();
  }

 private:
  bool IsAlike(int interval) const { return AreAlike(interval, CurrentRR()); }

  /// Three tenths of the way to the mean of this interval and the two next to the beat.
  Adaptation TowardsThree(int third) const {
    const int sum = third + CurrentRR() + NextRR();
    return {RoundHalfEven((7 * reference_ + sum) * 0.1), RoundedMean(sum, 3)};
  }

  int TowardsTwo() const { return RoundHalfEven((8 * reference_ + CurrentRR() + PreviousRR()) * 0.1); }

  static bool AreThreeBeatsOfOneKind() {
    const int beat_class = BeatClasses[CurrentBeat];
    const int match = CurrentComplex().MatchStatus;
    return HasClass(PreviousBeat, beat_class) && HasClass(SecondPreviousBeat, beat_class) &&
           PreviousComplex().MatchStatus == match && SecondPreviousComplex().MatchStatus == match;
  }

  /// Just three intervals agree. A move to an unusual rate is made slowly, unless the reference is out of date.
  Adaptation InRunOfOneKind() const {
    const bool is_out_of_date = age_ > Dur7500 || (age_ > Dur5000 && reference_ < Dur1000);
    const bool is_usual_rate = AreAlike(CurrentRR(), reference_) ||
                               (CurrentRR() < reference_ && CurrentRR() > Dur600) ||
                               (CurrentRR() > reference_ && reference_ < Dur500);
    Adaptation adaptation = TowardsThree(PreviousRR());
    if (!is_out_of_date && !is_usual_rate) {
      adaptation.reference_rr = RoundedMean(12 * reference_ + PreviousRR() + CurrentRR() + NextRR(), 15);
    }
    return adaptation;
  }

  Adaptation NearReference() const {
    constexpr double kByOnePointTwo = 0.8333333333333334;
    const int reference = RoundHalfEven((reference_ + 0.2 * CurrentRR()) * kByOnePointTwo);
    if (IsAlike(NextRR())) return {reference, RoundedMean(reference_ + NextRR() + CurrentRR(), 3)};
    if (IsAlike(PreviousRR())) return {reference, RoundedMean(reference_ + PreviousRR() + CurrentRR(), 3)};
    return {reference,
            RoundHalfEven((static_cast<float>(reference_) + 0.5F * static_cast<float>(CurrentRR())) * 0.6666667F)};
  }

  std::optional<Adaptation> OffReference() const {
    const int since_ectopy = CurrentComplex().AbsoluteOnset - LastEctopicOnset;
    const float change = IntervalRatio(CurrentRR(), reference_);
    const bool new_rate_begins = 0.75 < change && change < 1.4 && IsAlike(NextRR()) && IsAlike(SecondNextRR());
    if (since_ectopy > 2 * reference_ && new_rate_begins) {
      Adaptation adaptation = TowardsThree(SecondNextRR());
      adaptation.complex = kLatestComplex;
      return adaptation;
    }
    if (since_ectopy < 2 * reference_ || CurrentRR() > Dur2000) return std::nullopt;
    if (!HasClass(CurrentBeat, kNormalBeat) || !HasClass(PreviousBeat, kNormalBeat)) return std::nullopt;

    if (IsSlowingDown() || IsSpeedingUp()) {
      return Adaptation{TowardsTwo(), RoundedMean(2 * MeanRR + CurrentRR() + PreviousRR(), 4)};
    }
    constexpr double kByOnePointFifteen = 0.8695652173913044;
    return Adaptation{RoundHalfEven((reference_ + 0.15 * CurrentRR()) * kByOnePointFifteen)};
  }

  bool IsSlowingDown() const {
    const bool has_begun = CurrentRR() > 1.05 * reference_ && PreviousRR() >= 1.05 * reference_;
    return has_begun && CurrentRR() <= NextRR() && CurrentRR() <= SecondNextRR() &&
           IntervalRatio(NextRR(), reference_) < 1.5;
  }

  bool IsSpeedingUp() const {
    return 1.05 * CurrentRR() < reference_ && NextRR() <= CurrentRR() && SecondNextRR() <= CurrentRR() &&
           IntervalRatio(NextRR(), reference_) > 0.85;
  }

  const int reference_ = ReferenceRR;
  /// Time since the reference was moved.
  const int age_ = CurrentComplex().AbsoluteOnset - ReferenceRRPosition;
};

void Apply(const std::optional<Adaptation>& adaptation) {
  if (!adaptation) return;
  ReferenceRR = adaptation->reference_rr;
  ReferenceRRPosition = ComplexWindow[adaptation->complex].AbsoluteOnset;
  SetExpectedQt();
  // Two seconds are a pause in any rhythm.
  ReferenceRR = std::min<int>(ReferenceRR, Dur2000);
  MeanRR = std::min<int>(adaptation->mean_rr, Dur2000);
}

/// Tells whether the three intervals up to the beat under analysis agree with each other and with the one behind it.
bool AreRecentIntervalsRegular() {
  for (int complex = kCurrentComplex; complex <= kSecondPreviousComplex; ++complex) {
    if (HasClass(NextBeat - complex, kArtefactBeat)) return false;
    for (int other = kLatestComplex; other <= kSecondPreviousComplex; ++other) {
      if (ComplexWindow[other].RR < 1) return false;
      const float ratio = IntervalRatio(ComplexWindow[complex].RR, ComplexWindow[other].RR);
      if (ratio < 0.88 || ratio > 1.12) return false;
    }
  }
  return true;
}

}  // namespace

void AdaptReferenceRR() {
  if (BeatCount < 5 || NextRR() == 0) return;
  if (const std::optional<int> interval = IntervalBetweenRuns()) {
    Apply(Adaptation{*interval});
  } else if (IsNextToExtrasystole()) {
    Apply(Intervals().NextToExtrasystole());
  } else if (!IsPassingPause()) {
    FollowPacedRhythm();
    Apply(Intervals().AmongOrdinaryBeats());
  }
}

void UpdateRecentMeanRR() {
  if (NextBeat <= 4) return;
  const bool after_run = HasClass(PreviousBeat, kEctopicClasses) && HasMark(PreviousBeat, {kRunMark, kParoxysmMark});
  if (after_run || AreRecentIntervalsRegular()) {
    MeanRR = RoundedMean(CurrentRR() + PreviousRR() + SecondPreviousRR(), 3);
  }
}

int CountMatchingSvCycles() {
  int count = 0;
  for (int beat = BeatCount - 2; beat >= BeatCount - 9; --beat) {
    if (!HasClass(beat, kSupraventricularBeat)) continue;
    if (WithinATenthOf(BeatRR[beat] + BeatRR[beat + 1], CurrentRR())) ++count;
  }
  return count;
}

}  // namespace ecg
