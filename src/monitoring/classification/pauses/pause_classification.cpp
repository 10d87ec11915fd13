#include <optional>

#include "monitoring/classification/pauses.h"
#include "monitoring/classification/pauses/pause_stages.h"
#include "monitoring/p_waves/hidden_atrial_wave.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace pauses {
namespace {

/// Beats that came when the pacemaker was due: it has paced them, or its stimulus fell into them.
constexpr CodeSet kTimedByPacemaker{kPacedBeat, kUnconfirmedPacedBeat, kPseudofusionBeat};

double InReferenceIntervals(int samples) { return static_cast<double>(samples) / ReferenceRR; }

/// An early beat of the usual form is followed by a longer interval anyway.
bool IsLongAfterEarlyBeat() {
  const int rr = CurrentRR();
  if (rr >= Dur2000 || rr > 1.8 * ReferenceRR) return true;
  if (rr > 1.4 * ReferenceRR && (rr >= Dur1500 || InReferenceIntervals(rr + NextRR()) > 2.3)) return true;
  return rr > 1.5 * ReferenceRR && rr >= Dur1250 && HiddenAtrialWaveCode[CurrentBeat] > 0;
}

/// Tells whether the interval is more than the compensation for an extrasystole.
bool IsLongAfterExtrasystole() {
  const int rr = CurrentRR();
  const bool extrasystole_came_late = PreviousRR() > Dur900 && rr > Dur1400;
  if (extrasystole_came_late || rr >= Dur2000) return true;
  if (rr >= Dur1500 && (rr > 1.9 * ReferenceRR || InReferenceIntervals(rr + NextRR()) > 2.5)) return true;
  return rr > 1.5 * ReferenceRR && rr >= Dur1800 && HiddenAtrialWaveCode[CurrentBeat] > 0;
}

/// So late a beat is no extrasystole, whatever its form: it is the escape beat that ends a pause.
bool IsPauseBeforeEscapeBeat(int rr) { return rr >= Dur2000 && rr > 1.45 * ReferenceRR; }

/// A pacemaker waits longer after a beat that isn't of its own kind.
bool IsLongForPacemaker(int rr) {
  const auto clearly_exceeds = [rr](int usual) { return rr >= usual + Dur200 && rr >= 1.3 * usual; };
  if (!clearly_exceeds(PacedRR) || !clearly_exceeds(ReferenceRR)) return false;
  const bool follows_other_kind = HasClass(PreviousBeat, kTimedByPacemaker)
                                      ? BeatSubtype[PreviousBeat] != BeatSubtype[CurrentBeat]
                                      : HasOtherClass(PreviousBeat, {kNormalBeat, kArtefactBeat});
  return !follows_other_kind || rr >= Dur1200;
}

bool IsWorthExamining() {
  if (HasClass(PreviousBeat, kSupraventricularVariantBeat)) return IsLongAfterEarlyBeat();
  if (HasClass(PreviousBeat, kEctopicClasses)) return IsLongAfterExtrasystole();
  if (HasClass(CurrentBeat, kEctopicClasses) && !IsPauseBeforeEscapeBeat(CurrentRR())) return false;
  if (HasClass(CurrentBeat, kConductionBeat) && CurrentRR() < Dur1500) return false;
  if (PacemakerFlag > 0 && CurrentRR() < Dur1000) return false;
  return !HasClass(CurrentBeat, kTimedByPacemaker) || IsLongForPacemaker(CurrentRR());
}

/// The interval before, or one before the artefact that this began with. One that begins with an artefact will only do
/// when the reference says that the beat is late.
std::optional<int> IntervalToCompareWith() {
  if (PreviousRR() > 0 && !HasClass(CurrentBeat - 2, kArtefactBeat)) return PreviousRR();
  const int older = CurrentBeat - 4;
  if (HasClass(older, kNormalBeat) && HasClass(older + 1, kNormalBeat) && BeatRR[older] > 0) return BeatRR[older];
  if (PreviousRR() > 0 && InReferenceIntervals(CurrentRR()) > 1.4) return PreviousRR();
  return std::nullopt;
}

void Examine() {
  Interval interval;
  const std::optional<int> usual = IntervalToCompareWith();
  if (!usual) return;
  interval.over_previous = static_cast<float>(static_cast<double>(CurrentRR()) / *usual);
  interval.over_reference = static_cast<float>(InReferenceIntervals(CurrentRR()));

  ExamineAtrialWaves(interval);
  DecidePause(interval);
  ReviewPause(interval);
  if (interval.paced) return;
  if (IsPauseLike(CurrentBeat)) {
    RememberPause(interval);
  } else {
    CheckEndOfPauseRun();
  }
}

}  // namespace
}  // namespace pauses

void ClassifyPause() {
  if (HasClass(CurrentBeat, kNormalBeat)) BeatSubtype[CurrentBeat] = kNoSubtype;
  PauseKind[CurrentBeat] = 0;
  HiddenWaveScore = 0;  // that of an earlier beat must not decide where this one isn't searched

  if (pauses::IsWorthExamining()) {
    pauses::Examine();
  } else {
    pauses::CheckEndOfPauseRun();
  }
}

}  // namespace ecg
