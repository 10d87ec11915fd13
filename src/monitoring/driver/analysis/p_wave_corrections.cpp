/*
 * Corrects the classes of the current and the previous beat by their P waves and by the intervals
 * around them. CorrectByPWaves runs the steps in a fixed order, and each starts from what the one
 * before left in BeatClasses: first acquittals, then convictions, then doubts, and last the
 * confirmation of variants. With a pacemaker it also gathers PQ times on the way, and outside
 * monitoring it lets a wide, early beat be tested for atrial origin. An artefact passes through
 * unchanged, and judging noise and pause comes next in either case.
 */
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/beat_terms.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/interval_ratios.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/hidden_atrial_wave.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/lead_limits.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::driver {
namespace {

// Callers also ask for the beat before a given one, so a number below 1 must answer false and not
// index the table.
bool HasPType(int beat, int p_type) { return beat >= 1 && PWaveTypes[beat] == p_type; }

bool HasUsualP() { return BeatPRecurrence[CurrentBeat] == kLikeRecentP; }
using classifier::HasUnusualP;

// The rhythm counts as sinus if the current P type says so or if the beat just before had a sinus
// P wave; one of the two is enough.
bool HasInvertedPInSinusRhythm(int beat) {
  return HasPType(beat, kLowAtrialP) && (CurrentPType == kSinusP || HasPType(beat - 1, kSinusP));
}

// ---- An early beat with the P wave of the rhythm

/// The sinus node has sped up: the next interval is short, too.
bool IsSinusBeatOfFasterRhythm() {
  const bool usual_sinus_p = HasPType(CurrentBeat, kSinusP) && CurrentPType == kSinusP && HasUsualP();
  // The factor 1 / 1.2 is about 0.83: after an interval of 900 the current one must exceed 750.
  // Against the next interval 1 / 1.3 (about 0.77) is enough, but then the interval must also be
  // longer than Dur750.
  const bool hardly_early = (CurrentRR() > PreviousRR() * (1 / 1.2) && RRAboveRecentReference != 0) ||
                            (CurrentRR() > NextRR() * (1 / 1.3) && CurrentRR() > Dur750);
  return HasOtherClass(PreviousBeat, kEctopicClasses) && usual_sinus_p && hardly_early;
}

/// The rhythm is back after extrasystoles, with a longer interval than theirs.
bool IsSinusBeatAfterExtrasystoles() {
  const bool after_two = HasClass(PreviousBeat, kEctopicClasses) && HasClass(SecondPreviousBeat, kEctopicClasses);
  const bool sinus_p_is_back =
      HasPType(CurrentBeat, kSinusP) && !HasPType(PreviousBeat, kSinusP) && !HasPType(SecondPreviousBeat, kSinusP);
  if (after_two && sinus_p_is_back && CurrentRR() > 1.2 * PreviousRR() && CurrentRR() > Dur500) return true;

  const bool after_ventricular_pattern = HasClass(PreviousBeat, kVentricularBeat) &&
                                         HasMark(PreviousBeat, {kInterpolatedMark, kPairMark, kRunMark, kParoxysmMark});
  // A sinus P wave isn't demanded here, only one like the recent ones, so the interval must grow
  // more than above: behind one of 500 it must exceed 700, not 600.
  return (after_two || after_ventricular_pattern) && HasUsualP() && CurrentRR() > 1.4 * PreviousRR();
}

void AcquitSinusBeat() {
  // Early and followed by a pause is the pattern of a true extrasystole, which no P wave excuses
  // here. With a ReferenceRR of 1000, intervals of 920 and 1100 keep the class.
  const bool early_with_pause = CurrentRR() <= 0.92 * ReferenceRR && NextRR() >= 1.1 * ReferenceRR;
  if (!HasClass(CurrentBeat, kSupraventricularGroup) || BeatCount <= 3 || early_with_pause) return;

  const bool weak_variant = HasClass(CurrentBeat, kSupraventricularVariantBeat) && HasMark(CurrentBeat, kNoMark) &&
                            TimingGrade == kEarlyGrade && HasUsualP();
  // The next interval chooses the test. With a ReferenceRR of 1000, one of 850 or less can only be
  // explained by a faster rhythm; above that, a weak variant or the return of the rhythm after
  // extrasystoles will do.
  const bool from_sinus_node =
      NextRR() <= 0.85 * ReferenceRR ? IsSinusBeatOfFasterRhythm() : weak_variant || IsSinusBeatAfterExtrasystoles();
  if (!from_sinus_node) return;
  BeatClasses[CurrentBeat] = kNormalBeat;
  EctopyMarks[CurrentBeat] = kNoMark;
}

// ---- A slightly early beat with a foreign P wave

bool IsSlightlyEarlyForNextBeats() {
  // The earlier the beat, the less of a pause it needs.
  const bool early_with_pause = (CurrentRR() < ReferenceRR && NextRR() > 1.2 * ReferenceRR) ||
                                (CurrentRR() < 0.94 * ReferenceRR && NextRR() > 1.06 * ReferenceRR) ||
                                (CurrentRR() < 0.9 * ReferenceRR && NextRR() > ReferenceRR);
  const bool before_extrasystole = NextRR() < 0.8 * ReferenceRR ||
                                   (NextRR() < 0.9 * ReferenceRR && LatestComplex().MatchStatus == kFurtherFormMatch);
  // A beat already graded early needs less proof: a next interval 12 percent longer than its own,
  // or a next beat so early that it would cut a pause short.
  return early_with_pause || (TimingGrade == kEarlyGrade && (NextRR() > 1.12 * CurrentRR() || before_extrasystole));
}

// An inverted P wave convicts at once, while a merely unusual one raises the class by one step,
// from normal to variant or from variant to supraventricular. The previous beat must be normal,
// for behind an extrasystole the intervals prove little.
void ConvictByForeignP() {
  const int noise = CurrentComplex().ComplexNoiseTotalNear;
  if (!HasClass(CurrentBeat, {kNormalBeat, kSupraventricularVariantBeat}) || !HasClass(PreviousBeat, kNormalBeat) ||
      noise >= 50 || !IsSlightlyEarlyForNextBeats()) {
    return;
  }
  if (HasInvertedPInSinusRhythm(CurrentBeat) && noise < ScaledLimit120) {
    BeatClasses[CurrentBeat] = kSupraventricularBeat;
  } else if (HasUnusualP()) {
    BeatClasses[CurrentBeat] =
        HasClass(CurrentBeat, kNormalBeat) ? kSupraventricularVariantBeat : kSupraventricularBeat;
  }
}

/// A previous beat with an inverted P wave was an extrasystole when the intervals around its own are longer.
void ConvictPreviousBeat() {
  const int noise = PreviousComplex().ComplexNoiseTotalNear;
  if (!HasClass(PreviousBeat, kNormalBeat) || !HasClass(SecondPreviousBeat, kNormalBeat) || noise >= ScaledLimit160 ||
      !HasInvertedPInSinusRhythm(PreviousBeat)) {
    return;
  }
  // Its neighbours must be on time, or stem from the same focus.
  const bool pause_behind = CurrentRR() > 1.15 * PreviousRR();
  // With a previous interval of 800, the current one must exceed 920 to count as a pause.
  // Otherwise the current beat must share the low atrial P wave, and the next line asks the same
  // of the other side, with a limit of 880.
  if (!pause_behind && !HasPType(CurrentBeat, kLowAtrialP)) return;
  if (SecondPreviousRR() <= 1.1 * PreviousRR() && !HasPType(SecondPreviousBeat, kLowAtrialP)) return;

  // Both margins must be met: a tenth of a short interval can be less than Dur65, and then the
  // fixed margin decides.
  const auto clearly_longer = [&](int interval) {
    return interval > 1.1 * PreviousRR() && interval > PreviousRR() + Dur65;
  };
  const int third_previous_beat = SecondPreviousBeat - 1;
  int evidence = pause_behind ? 1 : 0;
  if (clearly_longer(SecondPreviousRR())) ++evidence;
  // The interval of an artefact measures nothing, so it can't serve as evidence.
  if (HasOtherClass(third_previous_beat, kArtefactBeat) && clearly_longer(BeatRR[third_previous_beat])) ++evidence;

  const bool very_quiet = noise < ScaledLimit120;
  // Evidence runs from 0 to 3. In a very quiet signal two points make an extrasystole and one a
  // variant; with more noise even three give only a variant.
  if (very_quiet && evidence >= 2) {
    BeatClasses[PreviousBeat] = kSupraventricularBeat;
  } else if (evidence >= (very_quiet ? 1 : 2)) {
    BeatClasses[PreviousBeat] = kSupraventricularVariantBeat;
  }
}

/// A beat with a sinus P wave whose interval the next two repeat may be a mere step of the rate.
void DoubtBeatAtStepOfRate() {
  if (!HasClass(CurrentBeat, kSupraventricularBeat) || !HasPType(CurrentBeat, kSinusP) ||
      BeatPRecurrence[CurrentBeat] != 0) {
    return;
  }
  const float next = SingleRatioOrNan(NextRR(), CurrentRR());
  const float second_next = SingleRatioOrNan(SecondNextRR(), CurrentRR());
  // Intervals of 700, 720 and 740 give ratios of 1.03 and 1.06, so the rate has stepped. With a
  // MeanRR of 900 the step is small enough (0.78) to doubt the beat; with 1000 (0.70) the class
  // stands. A NaN ratio fails every comparison and also leaves it.
  const bool repeated = next > 0.87 && next < 1.05 && second_next > 0.87 && second_next < 1.07;
  if (repeated && SingleRatioOrNan(CurrentRR(), MeanRR) > 0.75F)
    BeatClasses[CurrentBeat] = kSupraventricularVariantBeat;
}

// This can complete, in the same pass, what ConvictByForeignP began: a normal beat made a variant
// there for its unusual P wave becomes supraventricular here if the noise is low enough. The mark
// and subtype belonged to the variant and go with it.
void ConfirmVariantByUnusualP() {
  if (!HasClass(CurrentBeat, kSupraventricularVariantBeat) || !HasUnusualP() ||
      CurrentComplex().ComplexNoiseTotalMid >= ScaledLimit160) {
    return;
  }
  BeatClasses[CurrentBeat] = kSupraventricularBeat;
  EctopyMarks[CurrentBeat] = kNoMark;
  BeatSubtype[CurrentBeat] = kNoSubtype;
}

// ---- With a pacemaker: from atrium to ventricle, by pacing state

bool IsPacedInState(int state) {
  // Pacing states and the subtypes of paced beats share their codes, so one value is compared with
  // both.
  return AtrialState == state && HasClass(CurrentBeat, kPacedBeat) && HasSubtype(CurrentBeat, state);
}

void SumPq() {
  const int pq = BeatPQ[CurrentBeat];
  // A PQ of 0 means none was measured; counting it would pull the mean down.
  if (pq == 0 || PWaveTypes[CurrentBeat] < kSinusP || PWaveTypes[CurrentBeat] >= kNoPWave) return;
  if (HasClass(CurrentBeat, kNormalBeat)) {
    PacingStatistics.IntrinsicPqSum += pq;
    ++PacingStatistics.IntrinsicPqCount;
  } else if (IsPacedInState(kVentricularPacing)) {
    PacingStatistics.PacedPqSum += pq;
    ++PacingStatistics.PacedPqCount;
  }
}

// ---- A wide, early beat that may have come from the atria

bool MayBeAberrant() {
  // Width is judged against the present form as well as absolutely, so a beat may count as wide
  // below Dur120 if the usual QRS is narrow.
  const int qrs = CurrentComplex().Measures[kQrsMeasure];
  const bool wide = qrs > PresentForm().Measures[kQrsMeasure] + Dur20 || qrs > Dur120;
  // An atrial extrasystole resets the sinus node: it can't be squeezed in between two ordinary beats.
  const bool squeezed_in =
      IsSqueezedIn() && LatestComplex().MatchStatus == kCurrentFormMatch && !HasClass(PreviousBeat, kVentricularGroup);
  return HasClass(CurrentBeat, kVentricularGroup) && HasOtherClass(PreviousBeat, kArtefactBeat) && wide &&
         TimingGrade != kOnTimeGrade && !squeezed_in;
}

}  // namespace

Stage CorrectByPWaves() {
  if (HasClass(CurrentBeat, kArtefactBeat)) return Stage::kJudgeNoiseAndPause;

  AcquitSinusBeat();
  ConvictByForeignP();
  ConvictPreviousBeat();
  DoubtBeatAtStepOfRate();
  // PQ times are summed only after the corrections above, so that a beat just convicted doesn't
  // count as a normal one.
  if (PacemakerFlag != 0) {
    SumPq();
    if (IsPacedInState(kDualPacing)) CountAvDelay(kCurrentComplex);
  }
  ConfirmVariantByUnusualP();

  if (!IsMonitoring() && MayBeAberrant()) {
    // An earlier verdict of aberrance is withdrawn first, so that the atrial origin is decided
    // anew from a plain ventricular beat.
    if (HasClass(CurrentBeat, kAberrantBeat)) BeatClasses[CurrentBeat] = kVentricularBeat;
    ConfirmAtrialOrigin();
  }
  return Stage::kJudgeNoiseAndPause;
}

}  // namespace ecg::driver
