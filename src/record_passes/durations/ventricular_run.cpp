/*
 * Settles a finished VRun in two steps: it measures the normal beats around the run and the shapes
 * of the wide beats inside it, then weighs the counts by majority. The verdict picks one of three
 * relabelling passes, which overwrite BeatClasses in place. The counts read those same classes, so
 * all measuring has to come before any relabelling.
 */
#include "record_passes/durations/ventricular_run.h"

#include <set>

#include "base/value_sum.h"
#include "monitoring/classification/reference_rr.h"
#include "record_passes/param_file.h"

namespace ecg::durations {
namespace {

bool IsLikeMainForm(int beat) { return BeatScoreMainForm[beat] > 0 || BeatScoreAltForm[beat] > 0; }
// Exactly half is not enough: 3 beats of 6 fail, 4 pass.
bool IsMostOfRun(int beats) { return 2 * beats > VRun.Beats; }

/// The normal beats within 7.5 seconds of the run.
struct Surroundings {
  ValueSum rr_before;
  ValueSum rr_after;
  ValueSum qrs;
};

Surroundings MeasureSurroundings() {
  Surroundings around;
  const auto add = [&around](int beat, ValueSum& rr) {
    if (!HasClass(beat, kNormalBeat)) return;
    around.qrs.Add(QrsDuration(beat));
    // An interval counts only between two normal beats, so one that borders on an ectopic beat
    // can't distort the mean. The QRS counts either way.
    if (HasClass(beat - 1, kNormalBeat)) rr.Add(BeatRR[beat]);
  };
  const int earliest = BeatOnset[VRun.FirstBeat] - Dur7500;
  // A rhythm mark ends the way back, and the marked beat itself is left out.
  for (int beat = VRun.FirstBeat - 1; beat > 1 && RhythmMarks[beat] < 0 && BeatOnset[beat] > earliest; --beat) {
    add(beat, around.rr_before);
  }
  const int latest = BeatOnset[VRun.LastBeat] + Dur7500;
  for (int beat = VRun.LastBeat + 1; beat < BeatCount && BeatOnset[beat] < latest; ++beat) add(beat, around.rr_after);
  return around;
}

struct RunShapes {
  int narrow = 0;
  int like_main_form = 0;
  int aberrant = 0;
  std::set<int> aberrant_forms;
};

RunShapes CountShapes(int normal_qrs) {
  RunShapes shapes;
  for (int beat = VRun.FirstBeat; beat <= VRun.LastBeat; ++beat) {
    if (!HasClass(beat, kWideClasses)) continue;
    // The fixed margin of 2 matters for small values: a normal QRS of 10 admits 12, where the
    // ratio alone would stop below 11. At 40 the ratio is the wider one and admits 43.
    shapes.narrow += QrsDuration(beat) < 1.1 * normal_qrs || QrsDuration(beat) <= normal_qrs + 2;
    shapes.like_main_form += IsLikeMainForm(beat);
    if (HasClass(beat, kAberrantBeat)) {
      ++shapes.aberrant;
      shapes.aberrant_forms.insert(BeatForm[beat]);
    }
  }
  return shapes;
}

// One aberrant beat is enough to carry its form: the other wide beats of that form in the run
// follow it.
void LabelAberrant(const std::set<int>& forms) {
  for (int beat = VRun.FirstBeat; beat <= VRun.LastBeat; ++beat) {
    if (HasClass(beat, kWideClasses) && forms.contains(BeatForm[beat])) BeatClasses[beat] = kAberrantBeat;
  }
}

void LabelVentricular() {
  for (int beat = VRun.FirstBeat; beat <= VRun.LastBeat; ++beat) {
    if (HasClass(beat, {kUncertainVentricularBeat, kConductionBeat})) BeatClasses[beat] = kVentricularBeat;
  }
}

/// Beats of a main form come from the atria: on time they show a changed conduction, early they are extrasystoles. One
/// whose timing isn't on file stays what it is.
void LabelConducted() {
  ParamFile file;
  ComplexRecord record;
  for (int beat = VRun.FirstBeat; beat <= VRun.LastBeat; ++beat) {
    if (!HasClass(beat, kVentricularGroup) || !IsLikeMainForm(beat) || !file.TryRead(beat, record)) continue;
    if (record.TimingGrade == kOnTimeGrade) {
      Relabel(beat, kConductionBeat, kWorseConduction);
    } else {
      BeatClasses[beat] = kSupraventricularVariantBeat;
    }
  }
}

}  // namespace

std::optional<RunEpisode> CloseEctopicEpisode() {
  const int mean_rr = VRun.MeanRr();
  const Surroundings around = MeasureSurroundings();
  const RunShapes shapes = CountShapes(around.qrs.Mean());

  if (IsMostOfRun(shapes.aberrant)) {
    LabelAberrant(shapes.aberrant_forms);
    return RunEpisode{kAberrantTachycardia, mean_rr, VRun.HeartRate()};
  }
  // Keeping pace with one side is enough. With a mean of 800 before the run, its own mean must
  // exceed 680.
  const bool keeps_pace = mean_rr > 0.85 * around.rr_before.Mean() || mean_rr > 0.85 * around.rr_after.Mean();
  if (IsMostOfRun(shapes.narrow) && IsMostOfRun(shapes.like_main_form) && keeps_pace) {
    LabelConducted();
    return std::nullopt;
  }
  LabelVentricular();
  return RunEpisode{kVentricularRhythm, mean_rr, VRun.HeartRate()};
}

}  // namespace ecg::durations
