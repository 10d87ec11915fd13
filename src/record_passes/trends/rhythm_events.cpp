/*
 * Keeps the rhythm in force and the list of its changes. StartRhythmEvents sets both from the
 * first beat, FollowStoredRhythmMark catches up at the start of a pass, and FollowRhythmMark looks
 * at the beat under BeatCursor. The latter two go through ChangeRhythm, which refuses the change
 * if an ectopic rhythm soon resumes, and otherwise moves the current rhythm to the previous one,
 * lists the new one and updates the flags for fibrillation and ST episodes.
 */
#include "record_passes/trends/rhythm_events.h"

#include <algorithm>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "record_passes/alarms/rate_alarms.h"
#include "record_passes/pass_position.h"
#include "record_passes/st_episodes/st_episodes.h"
#include "record_passes/stored_marks.h"
#include "recording/monitoring_events.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr CodeSet kEctopicRhythms = kWideRhythms | CodeSet{kFibrillationRhythm, kSupraventricularTachycardia};

/// An ectopic rhythm that is marked again before a second beat of another kind has come was only interrupted. Each pair
/// or run of its own beats starts that count anew.
bool ResumesAfter(int rhythm, int beat) {
  constexpr int kLookAhead = 29;
  if (!kEctopicRhythms.Has(rhythm)) return false;
  // Beats of these classes don't speak against the rhythm. Artefacts, added below, say nothing
  // either way.
  const CodeSet kindred =
      kWideRhythms.Has(rhythm) ? kVentricularGroup : kSupraventricularGroup | kUncertainVentricularBeat;
  const int last = std::min<int>(beat + kLookAhead, BeatCount);
  int misfits = 0;
  for (int next = beat + 1; next <= last && misfits < 2; ++next) {
    if (RhythmMarks[next] == rhythm) return true;
    if (HasClass(next, ClassOfRhythm(rhythm)) && HasMark(next, {kPairMark, kRunMark, kParoxysmMark})) {
      // After one misfit, a pair of its own beats brings the count back to 0, so the next misfit
      // is again the first and the search goes on.
      misfits = 0;
    } else if (HasOtherClass(next, kindred | kArtefactBeat)) {
      ++misfits;
    }
  }
  return false;
}

/// Tells whether the fibrillation that has just been listed is new. A ventricular or paced rhythm hides the atria: then
/// the rhythm before that one decides.
bool FibrillationHasSetIn(CodeSet no_evidence) {
  if (PreviousRhythm < kVentricularRhythm) return true;
  if (RhythmEventList.count <= 2) return false;
  // The last entry is the fibrillation itself and the one before it the rhythm that hid the atria,
  // hence count - 2. In the sequence fibrillation, ventricular, fibrillation this finds the first
  // one, and nothing new has set in.
  const int earlier = RhythmEventList.codes[RhythmEventList.count - 2];
  return earlier < kVentricularRhythm && !no_evidence.Has(earlier);
}

bool AnyStEpisodeIsOpen() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    for (const int kind : {kElevation, kDepression}) {
      if (StEpisodeStart[kind][lead] > 0 || StEpisodeSuspect[kind][lead] > 0) return true;
    }
  }
  return false;
}

/// `no_onset_after`: the rhythms from which fibrillation doesn't count as setting in, across a ventricular one.
void ChangeRhythm(int block, CodeSet no_onset_after) {
  const int beat = BeatCursor;
  // A refused change leaves everything as it was, so later marks are still compared with the old
  // rhythm.
  if (ResumesAfter(CurrentRhythm, beat)) return;
  // Has to run while CurrentRhythm and CurrentRhythmBeat still describe the rhythm that ends.
  if (AlarmMode != 0 && (kEctopicRhythms | kAvRhythm).Has(CurrentRhythm)) AddMeanHrToAlarmLines(block);

  PreviousRhythm = CurrentRhythm;
  PreviousRhythmBeat = CurrentRhythmBeat;
  CurrentRhythm = RhythmMarks[beat];
  CurrentRhythmBeat = beat;
  AddRhythmEvent();

  // Needs the new entry in the list already. Fibrillation marked within the first ten beats counts
  // as present from the start. The flag stays set until StartRhythmEvents clears it.
  if (CurrentRhythm == kFibrillationRhythm && beat > 10 && FibrillationHasSetIn(no_onset_after)) AfOnsetFlag = 1;
  if (kWideRhythms.Has(CurrentRhythm)) StEpisodeOpenFlag = AnyStEpisodeIsOpen();
}

// In a full list entries 101 to 1000 move to 1 to 900, the freed tail becomes 0, and the new entry
// is number 901. Beats and codes must shift alike, because they belong together by index.
void AppendEvent(int beat, int rhythm) {
  constexpr int kDropped = 100;
  RhythmEventTable& list = RhythmEventList;
  if (list.count >= kMaxRhythmEvents) {
    std::fill(std::shift_left(list.beats.begin(), list.beats.end(), kDropped), list.beats.end(), 0);
    std::fill(std::shift_left(list.codes.begin(), list.codes.end(), kDropped), list.codes.end(), 0);
    list.count = kMaxRhythmEvents - kDropped;
  }
  ++list.count;
  list.beats[list.count] = beat;
  list.codes[list.count] = rhythm;
}

}  // namespace

CodeSet ClassOfRhythm(int rhythm) {
  switch (rhythm) {
    case kVentricularRhythm:
      return kVentricularBeat;
    case kAberrantTachycardia:
      return kAberrantBeat;
    case kFibrillationRhythm:
    case kSupraventricularTachycardia:
      return kSupraventricularBeat;
    default:
      return {};
  }
}

void AddRhythmEvent() { AppendEvent(BeatCursor, RhythmMarks[BeatCursor]); }

void StartRhythmEvents() {
  // A negative mark means that no rhythm is marked at the beat; the recording then starts in sinus
  // rhythm.
  CurrentRhythm = RhythmMarks[1] >= 0 ? int{RhythmMarks[1]} : kSinusRhythm;
  CurrentRhythmBeat = 1;
  PreviousRhythmBeat = 1;
  VentricularRhythmFlag = IsExcitedFromWithin(CurrentRhythm, PacingStateMarks[1]);
  AfOnsetFlag = 0;
  RhythmEventList = RhythmEventTable{};
  // Takes CurrentRhythm rather than going through AddRhythmEvent, which would list the negative
  // mark of an unmarked first beat.
  AppendEvent(1, CurrentRhythm);
}

void FollowRhythmMark(int block) {
  const int mark = RhythmMarks[BeatCursor];
  if (mark >= 0 && mark != CurrentRhythm) ChangeRhythm(block, {kFibrillationRhythm, kUndeterminedRhythm});
}

void FollowStoredRhythmMark() {
  if (StoredMarkChanged == 1 && RhythmMarks[StoredMarkBeat] >= 0) {
    // ChangeRhythm and AddRhythmEvent read the mark at BeatCursor, so it has to move to the stored
    // beat first.
    BeatCursor = StoredMarkBeat;
    ChangeRhythm(PassStartBlock, kFibrillationRhythm);
  }
  // Comes after the possible change, as it depends on the rhythm now in force, and is set anew
  // even without one.
  VentricularRhythmFlag = IsExcitedFromWithin(CurrentRhythm, PassStartPacedState);
}

}  // namespace ecg
