// The sweeps over all beats. form_verdict.h finds the form of a doubtful beat, class_revision.h draws the conclusions.

#include "monitoring/beat_pass.h"
#include "monitoring/classification/ectopy_patterns.h"
#include "record_passes/beats/beat_passes.h"
#include "record_passes/beats/beat_terms.h"
#include "record_passes/beats/class_revision.h"
#include "record_passes/param_file.h"
#include "recording/lead_limits.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

using namespace stored_beats;

BeatContext ContextAtPassStart() {
  return PassesTakeParts() ? BeatContext{PassStartRhythm, PassStartConduction} : BeatContext{};
}

// ---- Single beats

bool IsDoubtful(int beat) {
  const bool quiet_artefact = HasClass(beat, kArtefactBeat) && HasMark(beat, kNoMark) && PacemakerFlag == 0 &&
                              BeatNoiseTotal[beat] < ActivityLimit;
  return quiet_artefact ||
         HasClass(beat, kVentricularGroup | CodeSet{kSupraventricularBeat, kConductionBeat, kParasystolicBeat});
}

/// An early beat behind what has only now become a supraventricular extrasystole was overlooked with it.
bool NextBeatIsOverlooked(int beat) {
  const int next = beat + 1;
  return HasClass(beat, kSupraventricularGroup) && HasOtherMark(beat, {kRunMark, kParoxysmMark}) &&
         HasOtherClass(next, kEctopicClasses) && BeatClasses[next] < kPacedBeat &&
         BeatRR[next] < 0.85 * BeatReferenceRR[next];
}

void MakeSupraventricular(int beat) {
  const bool with_pause = beat < BeatCount && BeatRR[beat + 1] > 1.07 * BeatReferenceRR[beat + 1];
  const bool certain = BeatRR[beat] < 0.8 * BeatReferenceRR[beat] && with_pause;
  BeatClasses[beat] = certain ? kSupraventricularBeat : kSupraventricularVariantBeat;
  MarkEctopyPattern(beat, BeatClasses[beat]);
}

void ReviseDoubtfulBeats() {
  ParamFile file;
  BeatContext context = ContextAtPassStart();
  int settled_beat = 0;
  for (int beat = PassStartBeat; beat < BeatCount; ++beat) {
    FollowRhythm(beat, context.rhythm);
    FollowConduction(beat, context.conduction);
    if (beat <= 2 || beat == settled_beat || !IsDoubtful(beat)) continue;

    const int old_class = BeatClasses[beat];
    file.Read(beat, ParamRecord);
    ReviseBeatClass(beat, MatchStoredBeat(beat), context);
    if (BeatClasses[beat] == old_class) continue;

    if (HasClass(beat, kEctopicClasses) && HasOtherMark(beat, kParoxysmMark))
      MarkEctopyPattern(beat, BeatClasses[beat]);
    if (NextBeatIsOverlooked(beat)) {
      settled_beat = beat + 1;
      MakeSupraventricular(settled_beat);
    }
  }
}

// ---- Runs of beats with changed conduction

bool AreConductionBeats(int first, int last) {
  for (int beat = first; beat <= last; ++beat) {
    if (beat > BeatCount || !HasClass(beat, kConductionBeat)) return false;
  }
  return true;
}

/// A run ends before a mark of conduction. It goes on over one other beat when two more of its kind follow.
int EndOfRun(int last) {
  while (last < BeatCount && BeatConductionCodes[last + 1] < 0) {
    if (HasClass(last + 1, kConductionBeat)) {
      ++last;
    } else if (AreConductionBeats(last + 2, last + 3)) {
      last += 3;
    } else {
      break;
    }
  }
  return last;
}

/// The run becomes an episode of the other conduction, in which its beats are the usual ones.
void MakeEpisode(int first, int last, int conduction_around) {
  const int kind = kNamedConductions.Has(ConductionCode) ? int{ConductionCode} : kWorseConduction;
  BeatConductionCodes[first] = conduction_around == kNormalConduction ? kind : kNormalConduction;

  const auto unmarked = [](int beat) { return beat <= BeatCount && BeatConductionCodes[beat] < 0; };
  if (unmarked(last + 1) && unmarked(last + 2) && unmarked(last + 3)) BeatConductionCodes[last + 1] = conduction_around;

  for (int beat = first; beat <= last; ++beat) {
    if (HasClass(beat, kConductionBeat)) {
      BeatClasses[beat] = kNormalBeat;
    } else if (HasClass(beat, kNormalBeat)) {
      Relabel(beat, kConductionBeat, conduction_around);
    }
  }
}

void MakeEpisodesOfConductionRuns() {
  int conduction = ContextAtPassStart().conduction;
  for (int beat = PassStartBeat; beat < BeatCount - 1; ++beat) {
    FollowConduction(beat, conduction);
    if (!AreConductionBeats(beat, beat + 2)) continue;
    const int last = EndOfRun(beat + 2);
    MakeEpisode(beat, last, conduction);
    // The beat behind a run starts no new one, but its mark counts.
    beat = last + 1;
    if (beat <= BeatCount) FollowConduction(beat, conduction);
  }
}

}  // namespace

void ReclassifyBeats() {
  ReviseDoubtfulBeats();
  MakeEpisodesOfConductionRuns();
}

void MarkEctopyAllCycles() {
  for (int beat = PassStartBeat; beat > 0 && beat < BeatCount; ++beat) {
    if (HasClass(beat, kEctopicClasses)) MarkEctopyPattern(beat, BeatClasses[beat]);
  }
}

}  // namespace ecg
