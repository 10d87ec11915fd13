// Has the beat under analysis come on time, and if not, what follows it: a compensating pause, or the next beat of an
// undisturbed rhythm?

#include <algorithm>
#include <optional>

#include "base/rounding.h"
#include "monitoring/classification/timing/beat_timing.h"
#include "record_analysis/cycle_tables.h"
#include "recording/working_files.h"

namespace ecg::classifier {
namespace {

/// A verdict is final, or has yet to stand the comparison with the neighbouring intervals.
enum class Verdict { kOpen, kFinal };

bool ExceedsRecentReference() {
  for (int step = std::max(1, RrTrendIndex - 10); step < RrTrendIndex; ++step) {
    if (RrTrend[step] > 0 && CurrentRR() > 0.92 * RrTrend[step]) return true;
  }
  return false;
}

/// One of the two intervals at the beat is too short for the ventricles to have recovered.
bool HasIntervalWithinQt(int allowance) { return std::min(CurrentRR(), NextRR()) < TrackedQt - allowance; }

// ---- Beats that are on time, whatever ReferenceRR says

/// Pauses have drawn the reference up.
bool IsOrdinaryAmongPauses() {
  if (HasMatch(kFurtherFormMatch) || CurrentRR() <= Dur700) return false;
  return (HasClass(PreviousBeat, kPauseBeat) && HasClass(SecondPreviousBeat, kPauseBeat)) ||
         (FollowsPeriodicPause(2) && CurrentRR() > 0.45 * PeriodicPauseMeanRR);
}

/// In a slow rhythm the intervals vary widely, and a beat of the main form needs little to count as on time.
bool IsOrdinaryInSlowRhythm() {
  const int rr = CurrentRR();
  if (!HasMatch(kCurrentFormMatch) || rr <= Dur800) return false;

  const bool soon_after_pause = rr > Dur900 && BeatCount > 4 &&
                                (HasClass(PreviousBeat, kPauseBeat) || HasClass(SecondPreviousBeat, kPauseBeat) ||
                                 HasClass(ThirdPreviousBeat(), kPauseBeat));
  const bool regular_between_pauses = IsBetween(rr, 0.9, 1.1, NextRR()) && LongPauseCount > 20;
  const bool as_late_as_normal_beat = HasClass(PreviousBeat, kNormalBeat) && rr > 0.96 * PreviousRR();
  const bool slowing = rr > Dur900 && rr > 1.1 * PreviousRR();

  constexpr CodeSet kEarly{kSupraventricularBeat, kUncertainVentricularBeat};
  const bool later_than_timely_beat = (rr > PreviousRR() && HasOtherClass(PreviousBeat, kEarly)) ||
                                      (rr > SecondPreviousRR() && HasOtherClass(SecondPreviousBeat, kEarly));
  const bool in_faster_stretch = SecondPreviousBeat > 0 && NextRR() < ReferenceRR && later_than_timely_beat;

  return rr > Dur1250 || soon_after_pause || regular_between_pauses || as_late_as_normal_beat || slowing ||
         in_faster_stretch;
}

bool ResumesRhythmAfter(int previous_class, const CycleRatios& ratios) {
  return HasMatch(kCurrentFormMatch) && ratios.current > 0.9 && HasClass(PreviousBeat, previous_class);
}

bool IsPlainlyOnTime(const CycleRatios& ratios) {
  const bool slow_and_regular = IsBetween(TimingFactor, 0.95, 1.1) && CurrentRR() > Dur1000;
  return slow_and_regular || IsOrdinaryAmongPauses() || IsOrdinaryInSlowRhythm() ||
         ResumesRhythmAfter(kPauseBeat, ratios);
}

// ---- What the beat before it explains

/// Behind an interpolated ventricular beat the next normal one has a short interval, and is on time all the same.
Verdict GradeAfterVentricularBeat(const CycleRatios& ratios) {
  const bool no_pause = HasClass(PreviousBeat, kVentricularGroup) && ratios.around_previous < 1.6;
  if (!no_pause || !HasMatch(kCurrentFormMatch)) return Verdict::kOpen;

  const bool interpolated = ratios.around_previous < 1.2;
  const bool rhythm_held =
      SecondPreviousRR() > 0.85 * ReferenceRR ||
      (HasClass(ThirdPreviousBeat(), kVentricularGroup) && HasClass(SecondPreviousBeat, kNormalBeat));
  const bool full_cycle_follows = IsBetween(ratios.next, 0.85, 1.15);
  if (interpolated && full_cycle_follows && rhythm_held) return Verdict::kFinal;

  const bool under_three_cycles = PreviousRR() + CurrentRR() + NextRR() < 2.8 * ReferenceRR;
  if (under_three_cycles && IsBetween(ratios.next, 0.85, 1.2) && !HasUnusualP()) return Verdict::kFinal;

  // Behind a single ventricular beat it is enough that no pause follows, as one would follow an extrasystole.
  if (!HasOtherClass(SecondPreviousBeat, kVentricularGroup)) return Verdict::kOpen;
  const bool no_pause_follows =
      ratios.next < 1.13 || (SecondNextRR() > 0 && static_cast<double>(NextRR()) / SecondNextRR() < 1.13);
  if (interpolated && ratios.next > 0.85 && no_pause_follows) return Verdict::kFinal;
  const bool rhythm_goes_on = ratios.next < 1.05 && (ratios.next > 0.85 || ratios.current > 0.9);
  if (rhythm_goes_on) return Verdict::kFinal;
  if (ratios.around < 1.5F) {
    TimingGrade = kInterpolatedGrade;
    return Verdict::kOpen;
  }
  const bool closes_one_cycle = PreviousRR() + CurrentRR() < 1.1 * ReferenceRR;
  return ratios.next < 1.11 && closes_one_cycle ? Verdict::kFinal : Verdict::kOpen;
}

bool MatchesMainForm(int complex, int form) {
  return HasMatch(form == CurrentForm ? kCurrentFormMatch : kOtherMainFormMatch, complex);
}

/// The patient's own beat has to come earlier than the pacemaker's, or there would be none.
bool IsOwnBeatAfterPacedOne() {
  const bool after_paced_beat = HasClass(PreviousBeat, kPacedBeat) && HasSubtype(PreviousBeat, kVentricularPacing);
  if (PacemakerFlag == 0 || !MatchesMainForm(kCurrentComplex, kMainForm) || !after_paced_beat) return false;
  if (NextRR() <= 0.7 * ReferenceRR) return false;

  const bool no_pause_follows = SecondNextRR() != 0 && static_cast<double>(NextRR()) / SecondNextRR() < 1.12;
  return no_pause_follows || MatchesMainForm(kLatestComplex, kChangedForm) ||
         MatchesMainForm(kNewComplex, kChangedForm);
}

bool LacksMainForm(int complex) { return HasMatch(kNoFormMatch, complex) || HasMatch(kFurtherFormMatch, complex); }

/// The interval from an artefact means little, unless the artefact stood where a beat was due.
void GradeAfterArtefact(const CycleRatios& ratios) {
  const bool of_main_form =
      HasMatch(kCurrentFormMatch) || HasMatch(kOtherMainFormMatch) || HasMatch(kEitherMainFormMatch);
  const bool amid_artefacts = HasClass(SecondPreviousBeat, kArtefactBeat) || LacksMainForm(kLatestComplex);
  if (of_main_form && (ratios.next > 0.95 || amid_artefacts)) return;

  if (ratios.current < 0.8 && HasIntervalWithinQt(Dur25)) {
    TimingGrade = kWithinQtGrade;
  } else if (ratios.around < 1.2 && ratios.current < 0.8 && ratios.next < 0.9) {
    TimingGrade = kInterpolatedGrade;
  } else if (ratios.current < 0.9 && IsBetween(PreviousRR(), 0.8, 1.08, ReferenceRR)) {
    TimingGrade = kEarlyGrade;
  }
}

Verdict GradeByContext(const CycleRatios& ratios) {
  if (EndsShortOfAlternatingRR(TimingFactor < 0.85)) {
    TimingGrade = kEarlyGrade;
  } else if (ResumesRhythmAfter(kLateBeat, ratios)) {
    return Verdict::kFinal;
  }
  if (GradeAfterVentricularBeat(ratios) == Verdict::kFinal || IsOwnBeatAfterPacedOne()) return Verdict::kFinal;
  if (HasClass(PreviousBeat, kArtefactBeat) && LacksMainForm(kPreviousComplex) && ratios.next < 1.05) {
    GradeAfterArtefact(ratios);
    return Verdict::kFinal;
  }
  const bool last_before_pause =
      !HasMatch(kFurtherFormMatch) && ratios.around > 2.3 && ratios.current > 0.96 && CurrentRR() > Dur700;
  return last_before_pause ? Verdict::kFinal : Verdict::kOpen;
}

// ---- Premature beats

/// The longer the interval behind the beat, the less it has to be ahead of the reference.
bool IsPremature(const CycleRatios& ratios) {
  const int rr = CurrentRR();
  if (rr >= Dur1250 || (ReferenceRR - rr <= Dur60 && TimingFactor >= 0.75F)) return false;

  const bool shorter_than_neighbours =
      (rr < 0.93 * PreviousRR() && rr < 0.93 * SecondPreviousRR()) || TimingFactor < 0.85;
  const bool clearly_early = ratios.current < 0.85;
  const bool early_among_neighbours = ratios.current < 0.93 && PacemakerFlag == 0 && shorter_than_neighbours;
  const bool before_pause = ratios.current < 0.96 && TimingFactor < 0.75F;
  const bool before_long_pause = ratios.current < 1.2 && TimingFactor < 0.6;
  return clearly_early || early_among_neighbours || before_pause || before_long_pause;
}

/// The beat is hardly earlier than the one before it: the rhythm is speeding up.
bool KeepsPaceWithPreviousBeat() {
  if (PreviousRR() <= 0 || !HasOtherClass(SecondPreviousBeat, kEctopicClasses)) return false;
  const double ratio = static_cast<double>(CurrentRR()) / PreviousRR();
  return (HasClass(PreviousBeat, kNormalBeat) && ratio > 0.89) || (CurrentRR() > Dur1000 && ratio > 0.9);
}

int TallestTWave() {
  int tallest = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    tallest = std::max(tallest, TWaveSize(CurrentComplex().SetA[lead]));
  }
  return tallest;
}

/// The grade of a beat whose neighbours are little more than a cycle apart.
std::optional<int> GradeOfWedgedBeat(const CycleRatios& ratios) {
  const bool unmatched = HasMatch(kNoFormMatch);
  if (ratios.around < 1.2 && ratios.current < 0.8 && ratios.next < 0.8) {
    return HasIntervalWithinQt(unmatched ? Dur50 : Dur80) ? kWithinQtGrade : kInterpolatedGrade;
  }
  // A true beat would need time for its T wave, and would have one.
  if (ratios.around < 1.45 && unmatched && (NextRR() < TrackedQt || TallestTWave() < 14)) return kWithinQtGrade;
  return std::nullopt;
}

/// The two intervals at the beat add up to the cycle before them and to one more, whatever ReferenceRR says.
bool SplitsCycleOfNeighbours() {
  const auto adds_up_to = [](int cycle) { return IsBetween(CurrentRR() + NextRR(), 0.8, 1.2, cycle); };
  const auto splits = [&](int cycle) { return adds_up_to(cycle) && CurrentRR() < 0.9 * cycle; };
  if (!HasOtherClass(SecondPreviousBeat, kEctopicClasses) || !splits(PreviousRR())) return false;
  return splits(SecondNextRR()) ||
         (HasOtherClass(ThirdPreviousBeat(), kEctopicClasses) && adds_up_to(SecondPreviousRR()));
}

/// A clearly early beat without a pause behind it is judged by the beat before it.
int GradeByPreviousBeat(const CycleRatios& ratios) {
  const bool second_of_pair = HasClass(PreviousBeat, {kVentricularBeat, kUncertainVentricularBeat}) ||
                              (HasClass(PreviousBeat, kSupraventricularGroup) && ratios.current < 0.75F);
  if (second_of_pair && (TimingFactor < 0.9 || ratios.next > 1.05)) return kCompensatedGrade;

  const int rr = CurrentRR();
  const int cycle = PreviousRR();
  const bool cycle_is_ordinary = cycle > 0 &&
                                 HasOtherClass(SecondPreviousBeat, kSupraventricularGroup | kVentricularBeat) &&
                                 HasOtherClass(PreviousBeat, {kLateBeat, kPauseBeat});
  if (!cycle_is_ordinary || RRAboveRecentReference != 0) return kEarlyGrade;
  if (static_cast<double>(rr + NextRR()) / cycle < 1.2 && rr < 0.9 * cycle) return kInterpolatedGrade;

  const bool abrupt = static_cast<double>(rr) / cycle < 0.85 && cycle - rr > Dur100 && rr < Dur850;
  const bool opens_run = ratios.next < 0.8 || (ratios.next < 0.85 && NextRR() < 0.85 * cycle);
  return abrupt && (TimingFactor < 0.8 || opens_run) ? kCompensatedGrade : kEarlyGrade;
}

int GradeByNextInterval(const CycleRatios& ratios) {
  if (ratios.next > 1.05 && ratios.current < 0.85) return kLongNextRRGrade;
  if (ratios.next > 1.1 && NextRR() > ReferenceRR + Dur75 && ratios.current < 0.95) {
    return ratios.around < 2.5F ? kCompensatedGrade : kOverlongPauseGrade;
  }
  if (HasIntervalWithinQt(Dur50)) return kWithinQtGrade;
  if (ratios.current < 0.85 && ReferenceRR - CurrentRR() > Dur100) return GradeByPreviousBeat(ratios);
  return kEarlyGrade;
}

bool HasModestPause(const CycleRatios& ratios) {
  return ratios.next >= 1.1 && ratios.around < 2.3 && static_cast<double>(CurrentRR()) / NextRR() < 0.82 &&
         NextRR() - CurrentRR() > Dur100;
}

Verdict GradePrematureBeat(const CycleRatios& ratios) {
  if (KeepsPaceWithPreviousBeat()) {
    TimingGrade = kEarlyGrade;
    return Verdict::kFinal;
  }
  if (const std::optional<int> grade = GradeOfWedgedBeat(ratios)) {
    TimingGrade = *grade;
    return Verdict::kOpen;
  }
  if (SplitsCycleOfNeighbours()) {
    TimingGrade = kInterpolatedGrade;
    return Verdict::kFinal;
  }
  const int grade = GradeByNextInterval(ratios);
  TimingGrade = grade == kEarlyGrade && HasModestPause(ratios) ? kCompensatedGrade : grade;
  return Verdict::kOpen;
}

/// A beat that is only a little ahead of the reference counts as early when a longer interval follows.
bool IsSlightlyEarly(const CycleRatios& ratios) {
  const bool ahead = ratios.current < 0.93 || (ratios.current < 0.95 && TimingFactor < 0.85);
  const bool longer_interval_follows = ratios.next > 1.05 && ratios.around < 3.4;
  return ahead && (longer_interval_follows || EndsShortOfAlternatingRR(CurrentRR() < 0.85 * NextRR()));
}

Verdict GradeByIntervals(const CycleRatios& ratios) {
  if (IsPlainlyOnTime(ratios) || GradeByContext(ratios) == Verdict::kFinal) return Verdict::kFinal;
  if (IsPremature(ratios)) return GradePrematureBeat(ratios);
  if (IsSlightlyEarly(ratios)) TimingGrade = kEarlyGrade;
  return Verdict::kOpen;
}

void GradeTiming() {
  TimingGrade = kOnTimeGrade;
  TimingFactor = 1.0F;
  RRAboveRecentReference = ExceedsRecentReference() ? 1 : 0;
  if (NextRR() <= 0 || CurrentRR() <= 0) return;

  RecordHeartRate = RoundHalfEven(static_cast<double>(PortionLength2) / CurrentRR());
  RenewReferenceInSteadyRhythm();

  TimingFactor = IntervalRatio(CurrentRR(), NextRR());
  const CycleRatios ratios;
  if (GradeByIntervals(ratios) == Verdict::kOpen) CorrectGradeByNeighbours(ratios);
  VerifyGrade(ratios);
}

}  // namespace
}  // namespace ecg::classifier

void ecg::UpdateReferenceRR() { classifier::GradeTiming(); }
