#pragma once

#include "record_analysis/r_peaks/peak_candidates.h"

namespace ecg {

/// How much of a complex is only a step of the baseline.
enum class BaselineStep { kNone, kMarked, kStrong };

/// A QRS complex as it was found in LeadWorkSignal. Positions are samples, heights are in signal units.
struct QrsCandidate {
  int onset = 0;   ///< foot of the upstroke
  int peak = 0;    ///< main peak: the one before the steep fall
  int trough = 0;  ///< end of that fall
  int end = 0;     ///< where the signal has come back up

  // A complex with two peaks also has these; 0 = none.
  int first_peak = 0;
  int first_trough = 0;  ///< behind the first peak
  int second_peak = 0;   ///< behind the main peak

  int highest = 0;  ///< the highest of the peaks
  int lowest = 0;   ///< the lowest of the troughs
  int swing = 0;    ///< from the lowest to the highest
  /// How far the end lies below the onset; negative = above.
  int baseline_fall = 0;
  BaselineStep baseline_step = BaselineStep::kNone;
  int steepness = 0;  ///< largest fall within 5 to 10 samples
  int sharpness = 0;  ///< bend at the larger of main peak and trough
  int noise = 0;      ///< height of the small waves around it, summed; only measured in records of one lead
  bool rejected = false;

  int Upstroke() const;  ///< from onset to main peak
  int Recovery() const;  ///< from trough to end
  int Width() const { return trough - onset; }
};

/// Shapes the complex around a steep fall. `fall` is a sample on it; the search for the peak before it goes back to
/// `earliest` at most.
QrsCandidate ShapeCandidate(const PeakSearch& search, const PreviousCandidate& previous, int earliest, int fall);

}  // namespace ecg
