#include "monitoring/classification/ectopy_patterns.h"

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

// Each search looks back from the extrasystole `beat`, and tells whether it has marked its pattern.

// ---- Extrasystoles in a row

bool IsVentricular(int beat) { return HasClass(beat, kVentricularGroup); }

bool MayBeSupraventricular(int beat) { return HasClass(beat, kSupraventricularGroup) || IsUncertainOfMainForm(beat); }

bool MarkEctopicRun(int beat) {
  const bool supraventricular =
      HasClass(beat, kSupraventricularGroup) || (IsUncertainOfMainForm(beat) && MayBeSupraventricular(beat - 1));
  const auto is_member = supraventricular ? MayBeSupraventricular : IsVentricular;
  if (!is_member(beat) || !is_member(beat - 1) || !is_member(beat - 2)) return false;
  for (int member = beat - 2; member <= beat; ++member) {
    if (EctopyMarks[member] != kParoxysmMark) EctopyMarks[member] = kRunMark;
  }
  return true;
}

bool MarkEctopicPair(int beat) {
  const int first = beat - 1;
  if (!HasClass(beat, kEctopicClasses) || !HasClass(first, kEctopicClasses)) return false;
  const bool of_one_group = MayBeSupraventricular(beat) ? MayBeSupraventricular(first) : IsVentricular(first);
  const int mark = of_one_group ? kPairMark : kMixedPairMark;

  // The marks below that of a pair are those of single extrasystoles.
  if (EctopyMarks[first] < kPairMark) EctopyMarks[first] = mark;
  if (EctopyMarks[beat] >= kPairMark) return false;
  EctopyMarks[beat] = mark;
  return true;
}

// ---- Extrasystoles at every second, third or fourth beat

/// Within a tenth, or within 50 ms.
bool IntervalsAgree(int beat, int earlier_beat) {
  const int interval = BeatRR[beat];
  const int earlier = BeatRR[earlier_beat];
  return (interval > 0.9 * earlier || interval > earlier - Dur50) &&
         (interval < 1.1 * earlier || interval < earlier + Dur50);
}

/// The intervals of the period that ends at the beat repeat those of the period before it.
bool PeriodRepeats(int beat, int period) {
  for (int member = beat; member > beat - period; --member) {
    if (!IntervalsAgree(member, member - period)) return false;
  }
  return true;
}

int SumOfIntervals(int last_beat, int count) {
  int sum = 0;
  for (int beat = last_beat; beat > last_beat - count; --beat) sum += BeatRR[beat];
  return sum;
}

// While such a pattern lasts, few intervals or none lie between two normal beats, and ReferenceRR could not follow the
// rhythm. It is taken from the last two periods instead.

void TakeReferenceFromBigeminy(int beat, bool supraventricular) {
  if (beat <= 4 || !PeriodRepeats(beat, 2)) return;
  const int mean = RoundHalfEven(SumOfIntervals(beat, 4) * 0.25);
  // Interpolated ventricular beats would halve it.
  if (supraventricular || mean > 0.7 * ReferenceRR) ReferenceRR = mean;
}

void TakeReferenceFromTrigeminy(int beat, bool supraventricular) {
  if (beat <= 6 || !PeriodRepeats(beat, 3)) return;
  const bool with_pause = BeatRR[beat - 1] < BeatRR[beat - 2];
  if (supraventricular || with_pause) ReferenceRR = RoundHalfEven(SumOfIntervals(beat, 6) * 0.16666666666666666);
}

void TakeReferenceFromQuietBeats(int beat, bool /*supraventricular*/) {
  if (beat <= 6 || !IntervalsAgree(beat - 1, beat - 2) || !IntervalsAgree(beat - 5, beat - 6)) return;
  ReferenceRR = RoundHalfEven((SumOfIntervals(beat - 1, 2) + SumOfIntervals(beat - 5, 2)) * 0.25);
}

struct PeriodicPattern {
  int period;
  int mark;
  /// Classes of the beats between the extrasystoles.
  CodeSet quiet_classes;
  void (*take_reference)(int beat, bool supraventricular);
};

constexpr CodeSet kTimelyClasses{kNormalBeat, kLateBeat};
constexpr PeriodicPattern kPeriodicPatterns[]{
    {2, kBigeminyMark, kTimelyClasses, TakeReferenceFromBigeminy},
    {3, kTrigeminyMark, kTimelyClasses | kArtefactBeat, TakeReferenceFromTrigeminy},
    {4, kFourBeatPeriodMark, kTimelyClasses | kArtefactBeat, TakeReferenceFromQuietBeats},
};

bool IsOfKind(int beat, int beat_class, const PeriodicPattern& pattern) {
  if (kSupraventricularGroup.Has(beat_class)) {
    if (!IsUncertainOfMainForm(beat)) return HasClass(beat, kSupraventricularGroup);
    // A bigeminy changes the class of such a beat, and asks for a clear likeness first.
    return pattern.mark != kBigeminyMark || BeatScoreMainForm[beat] > MatchLimit58;
  }
  const bool uncertain_of_further_form = HasClass(beat, kUncertainVentricularBeat) && BeatForm[beat] > kMainForm;
  return HasClass(beat, beat_class) || (beat_class == kVentricularBeat && uncertain_of_further_form);
}

/// The beat is an extrasystole of this kind, and quiet beats fill the rest of its period.
bool OpensPeriod(int beat, int beat_class, const PeriodicPattern& pattern) {
  if (!IsOfKind(beat, beat_class, pattern)) return false;
  for (int quiet = beat + 1; quiet < beat + pattern.period; ++quiet) {
    if (!HasClass(quiet, pattern.quiet_classes)) return false;
  }
  return true;
}

/// It takes three extrasystoles to begin a pattern; one that goes on is known by its mark.
bool MarkPeriodicPattern(int beat, int beat_class, const PeriodicPattern& pattern) {
  int first = beat - pattern.period;
  if (!OpensPeriod(first, beat_class, pattern)) return false;
  if (EctopyMarks[first] != pattern.mark) {
    first -= pattern.period;
    if (!OpensPeriod(first, beat_class, pattern)) return false;
  }

  const bool supraventricular = kSupraventricularGroup.Has(beat_class);
  if (EctopyMarks[beat] == kNoMark) pattern.take_reference(beat, supraventricular);
  for (int member = first; member <= beat; member += pattern.period) {
    // The pattern removes the doubt about its beats.
    const bool doubtful = HasClass(member, kSupraventricularVariantBeat) ||
                          (pattern.mark == kBigeminyMark && IsUncertainOfMainForm(member));
    if (supraventricular && doubtful) {
      BeatClasses[member] = kSupraventricularBeat;
      BeatSubtype[member] = kNoSubtype;
    }
    if (EctopyMarks[member] == kNoMark) EctopyMarks[member] = pattern.mark;
  }
  return true;
}

}  // namespace

void MarkEctopyPattern(int beat, int beat_class) {
  if (MarkEctopicRun(beat) || MarkEctopicPair(beat)) return;
  if (EctopyMarks[beat] == kInterpolatedMark || !kEctopicClasses.Has(beat_class)) return;
  for (const PeriodicPattern& pattern : kPeriodicPatterns) {
    if (MarkPeriodicPattern(beat, beat_class, pattern)) return;
  }
}

void MarkParoxysm() {
  const bool analysis_has_just_begun = WindowNumber == 1 && BeatOnset[CurrentBeat] < Dur2500;
  // A supraventricular run can end in an uncertain ventricular beat. That is no ventricular tachycardia.
  const bool ventricular_run =
      IsVentricular(CurrentBeat) && IsVentricular(CurrentBeat - 1) && IsVentricular(CurrentBeat - 2);
  if (analysis_has_just_begun || !ventricular_run) return;
  for (int beat = CurrentBeat; IsVentricular(beat); --beat) EctopyMarks[beat] = kParoxysmMark;
}

}  // namespace ecg
