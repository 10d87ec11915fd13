// ReferenceRR follows the normal beats one by one (AdaptReferenceRR). When the rate has changed so fast that no beat
// passes as normal any more, it would stay behind for ever: three regular intervals then set it anew.

#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/classification/timing/beat_timing.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_analysis/cycle_tables.h"

namespace ecg::classifier {
namespace {

int MeanOfThree(int sum) { return RoundHalfEven(sum * 0.3333333333333333); }

void RenewMeanOfRegularTriple() {
  const bool like_each_other = CurrentComplex().SameAsPrevious > 0 && LatestComplex().SameAsPrevious > 0;
  const bool like_main_form = HasMatch(kCurrentFormMatch, kLatestComplex) && HasMatch(kCurrentFormMatch) &&
                              HasMatch(kCurrentFormMatch, kPreviousComplex);
  const auto is_regular = [](int interval) {
    return IsBetween(IntervalRatio(interval, CurrentRR()), 0.94, 1.06) || std::abs(CurrentRR() - interval) <= Dur40;
  };
  if ((like_each_other || like_main_form) && is_regular(NextRR()) && is_regular(PreviousRR())) {
    MeanRR = MeanOfThree(PreviousRR() + CurrentRR() + NextRR());
  }
}

/// An old reference is replaced, a younger one goes half the way.
void MoveReferenceTo(int mean) {
  MeanRR = mean;
  ReferenceRR = ReferenceAge() > Dur7500 ? mean : RoundHalfEven((mean + ReferenceRR) * 0.5);
  ReferenceRRPosition = CurrentComplex().AbsoluteOnset;
}

/// Tells whether the basic rhythm can have come to this cycle: a far shorter one is a tachycardia, a far longer one a
/// block.
bool IsWithinReach(int cycle, double lowest_ratio) {
  const float ratio = IntervalRatio(cycle, ReferenceRR);
  if (ratio <= 0.85) return cycle > Dur600 || ratio > lowest_ratio;
  if (ratio >= 1.15) return ReferenceRR < Dur500 || ratio < 1.4;
  return true;
}

/// `cycle` ends at the beat. The next interval has to agree with it, and the one before it or the one after the next.
void RenewFromCycle(int cycle, int interval_before) {
  if (!IsBetween(IntervalRatio(NextRR(), cycle), 0.95, 1.05)) return;
  if (IsBetween(IntervalRatio(interval_before, cycle), 0.95, 1.05)) {
    MoveReferenceTo(MeanOfThree(interval_before + cycle + NextRR()));
  } else if (IsBetween(IntervalRatio(SecondNextRR(), cycle), 0.92, 1.08)) {
    MoveReferenceTo(MeanOfThree(cycle + NextRR() + SecondNextRR()));
  }
}

bool NoneWasVentricular() {
  return HasOtherClass(PreviousBeat, kVentricularGroup) && HasOtherClass(SecondPreviousBeat, kVentricularGroup);
}

/// Sinus P waves with a constant PQ: the beats are conducted, even if a sudden bundle branch block or a sudden rise of
/// the rate has made them pass for extrasystoles.
bool FollowsConductedBeats() {
  return SecondPreviousBeat >= 1 && PWaveTypes[SecondPreviousBeat] == kSinusP && PWaveTypes[PreviousBeat] == kSinusP &&
         BeatPQ[PreviousBeat] > 0 && std::abs(BeatPQ[PreviousBeat] - BeatPQ[SecondPreviousBeat]) <= Dur20;
}

void RenewFromPlainCycle() {
  const bool after_lone_extrasystole =
      HasClass(PreviousBeat, kSupraventricularBeat) && HasOtherMark(PreviousBeat, {kRunMark, kParoxysmMark});
  // In a ventricular tachycardia, P waves of nearly its rate can stand before the beats for a while.
  const bool faster_sinus_rhythm = CurrentRR() < ReferenceRR && NoneWasVentricular() && FollowsConductedBeats();
  if (after_lone_extrasystole || !(faster_sinus_rhythm || IsWithinReach(CurrentRR(), 0.7))) return;

  // A sudden tachycardia only becomes the basic rhythm after two minutes.
  const bool sudden_tachycardia =
      RecordHeartRate >= 1.125F * NormalRateLimit && IntervalRatio(CurrentRR(), ReferenceRR) <= 0.8;
  if (sudden_tachycardia && ReferenceAge() <= 2 * PortionLength2) return;
  RenewFromCycle(CurrentRR(), PreviousRR());
}

/// The two intervals around an interpolated ventricular beat are one cycle of the basic rhythm.
void RenewAcrossVentricularBeat() {
  const int cycle = PreviousRR() + CurrentRR();
  if (BeatCount >= 5 && IsWithinReach(cycle, 0.6)) RenewFromCycle(cycle, SecondPreviousRR());
}

}  // namespace

void RenewReferenceInSteadyRhythm() {
  RenewMeanOfRegularTriple();
  if (!IsReferenceDue()) return;
  if (NoneWasVentricular() || FollowsConductedBeats()) {
    RenewFromPlainCycle();
  } else if (HasOtherClass(SecondPreviousBeat, kVentricularGroup)) {
    RenewAcrossVentricularBeat();
  }
}

}  // namespace ecg::classifier
