#pragma once

namespace ecg::durations {

// What the beats of the finished SvRun show of the atria.

/// Numbers of beats, artefacts and ventricular extrasystoles left out. A P wave is clear when it is half as large again
/// as the other atrial waves.
struct RunEvidence {
  int beats = 0;
  int fibrillation_waves = 0;
  /// A clear P wave of some size, and hardly any other waves.
  int lone_p = 0;
  /// Long intervals lay the atrial waves bare: those (also next to the run) in which other waves prevail, and those
  /// with a lone sinus P.
  int pause_waves = 0;
  int pause_p = 0;
  int sinus_p = 0;
  /// Clear and like those of the beats before.
  int clear_sinus_p = 0;
  int clear_inverted_p = 0;
  /// Clear, and of the third type or unlike those of the beats before.
  int clear_other_p = 0;
  int no_p = 0;
  int changed_p = 0;
  /// A P wave far enough from the QRS to have been conducted.
  int long_pq = 0;

  /// No count: by how many samples an interval lies off the middle of its neighbours, on average.
  int irregularity = 0;

  /// Intervals next to the run against its first and its last ones: well above 1 it begins or ends abruptly. 1 = not
  /// measured.
  float onset_ratio = 1;
  float offset_ratio = 1;
};

/// The ratios aren't measured while a ventricular run is open: the intervals around would be its own.
RunEvidence GatherRunEvidence(int mean_rr);

/// How P has changed from the four beats before the run to the run, summed over the leads that show it in both.
struct PWaveChange {
  /// Below 0 = it has shrunk or turned over.
  int change = 0;
  int height_before = 0;
};
PWaveChange MeasurePWaveChange();

}  // namespace ecg::durations
