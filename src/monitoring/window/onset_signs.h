#pragma once

#include "monitoring/complex_window.h"
#include "monitoring/window_samples.h"

namespace ecg::beat_window {

// What tells the first wave of a QRS from the end of a P or T wave, in one lead (position in LeadList).

/// Slower than a limb of the QRS.
inline bool FallsGently(int lead, int from, int to) { return WindowLead(lead).Slope(from, to) > -4.5; }

inline bool BeginsWithQ(const WavePointTable& points) { return points[kQPoint] > points[kOnsetPoint]; }

inline bool HasTwoRWaves(const WavePointTable& points) {
  return points[kRPoint] > points[kOnsetPoint] && points[kSecondRPoint] > points[kOnsetPoint] &&
         points[kSPoint] > points[kRPoint];
}

inline bool HasMainPeaks(const WavePointTable& points) {
  return IsPosition(points[kTopPoint]) && IsPosition(points[kBottomPoint]);
}

/// Tells whether the lead has its Q wave at this position, about as deep and as long as that of the present main form.
bool HasUsualQWaveAt(const QrsComplex& complex, int lead, int position);

/// Tells whether the sinus P wave ends less than `gap` before the QRS, so that its last limb can be taken for a Q wave.
bool SinusPEndsWithin(int gap);

/// Tells whether the signal has risen to this position by more than `height`, in the time that a P wave takes for it.
bool RisesLikeP(int lead, int position, double height);

}  // namespace ecg::beat_window
