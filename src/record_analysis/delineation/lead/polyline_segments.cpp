/*
 * Finishes the open last segment of the shared Polyline and decides whether the bend before it is
 * worth keeping. Close measures the segment and may then merge it backwards, which lowers jk. It
 * adds no vertex itself: the caller sets the last one before the call and appends the next.
 */
#include "record_analysis/delineation/lead/polyline_segments.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "base/saturation.h"
#include "record_analysis/delineation/lead/cycle_polyline.h"
#include "record_analysis/delineation_signal.h"

namespace ecg::polyline_drawing {
namespace {

/// The segment before the last one is short and has nearly the same direction.
bool PreviousRunsAlike() {
  const int last = Polyline.jk;
  return std::abs(Polyline.A[last - 1] - Polyline.A[last]) <= 5 && Polyline.D[last - 1] < 5;
}

}  // namespace

int Segments::Level(int sample) const { return DelineationSample(lead_, sample); }

double Segments::ChordAngle(int from, int to) const {
  if (from == to) return 0.0;
  // Leftwards both factors are negative, so the run stays positive: from 100 to 90 with a rise of
  // 20 gives 2 units per sample, 45 degrees.
  return AngleOfSlope(static_cast<double>(Level(to) - Level(from)) / ((to - from) * direction_));
}

int Segments::OpenStart() const {
  const int apex = Polyline.Bwer[Polyline.jk];
  return apex > 0 ? apex : int{Polyline.B[Polyline.jk]};
}

void Segments::Close(int end) const {
  const int last = Polyline.jk;
  const int vertex = Polyline.B[last];
  Polyline.D[last] = std::abs(end - OpenStart());
  Polyline.A[last] = AngleFromBaseline(OpenStart(), end);
  // The baseline of a very short window may be so steep that it leaves every signal behind.
  Polyline.H[last] = SaturatedHeight(Level(vertex) - BaselineLevelAt(vertex));

  // PreviousIsRipple reads segment last - 2, which exists only from the third on.
  if (last <= 2) return;
  if (Polyline.D[last - 1] < 3) {
    if (!PreviousIsRipple()) return;
    JoinToPrevious(end);
  }
  // After a join this compares the merged segment with its new neighbour, so one call can remove
  // two vertices.
  if (PreviousRunsAlike()) JoinToPrevious(end);
}

int Segments::AngleFromBaseline(int from, int to) const {
  return RoundHalfEven(static_cast<float>(ChordAngle(from, to)) - B0);
}

/// Judges a segment of one or two samples between its neighbours.
bool Segments::PreviousIsRipple() const {
  const int last = Polyline.jk;
  const int before = Polyline.A[last - 2];
  const int angle = Polyline.A[last - 1];
  const int after = Polyline.A[last];
  const bool rounds_a_curve = (before - angle) * (angle - after) > 0;
  if (rounds_a_curve) return false;

  const int height = std::abs(Level(Polyline.B[last]) - Level(Polyline.B[last - 1]));
  const bool on_gentle_line = std::abs(before) <= 60 && std::abs(before - after) <= 25;
  if (on_gentle_line) {
    const int kink = std::max(std::abs(before - angle), std::abs(angle - after));
    // A kink of 25 degrees is still smoothed away at height 4 but not at 6; one of 35 already
    // stays at 4.
    return !(kink > 30 && height > 3) && !(kink > 20 && height > 5);
  }
  const bool is_spike = 2 * std::max(std::abs(before), std::abs(after)) < std::abs(angle);
  const bool turns_back = before * angle < 0 && height >= 2;
  return Polyline.D[last - 1] < 2 && !is_spike && !turns_back;
}

void Segments::JoinToPrevious(int end) const {
  const int joined = Polyline.jk - 1;
  Polyline.D[joined] += Polyline.D[joined + 1];
  // The angle is measured afresh up to the new end, not averaged; H stays valid because the first
  // vertex is the same.
  Polyline.A[joined] = AngleFromBaseline(Polyline.B[joined], end);
  Polyline.jk = joined;
}

}  // namespace ecg::polyline_drawing
