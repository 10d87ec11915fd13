#pragma once

#include <cmath>

#include "base/angles.h"
#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// The delineation sees one lead of one cycle at a time, as a polyline on DelineationSignal against the baseline. The
// polyline is drawn twice, from the far side of the R peak: leftwards over the QRS onset and the P wave, then
// rightwards over the QRS end and the T wave. The steps that place the landmarks read each before the next one replaces
// it.
//
// Positions are samples, levels are in signal units. Angles are in degrees; one sample counts as two signal units, so
// that 2 units per sample are 45 degrees.

// ---- Window and baseline, set for every lead and cycle. Steps that find them wrong move them.

/// First sample of the window, behind the T wave before: there the leftward polyline ends.
RECORDED(Integer) D1;
/// Last sample of the window, the end of the cycle's own T wave: there the rightward polyline ends.
RECORDED(Integer) D2;
/// DelineationSignal at D1 and at D2, in signal units.
RECORDED(SmallInt) D1Level;
RECORDED(SmallInt) D2Level;
/// D1 before the first landmark was placed.
RECORDED(Integer) InitialD1;

/// The baseline has BaselineLevel at BaselineOrigin, a sample at the QRS onset, and changes by BaselineSlope per
/// sample.
RECORDED(Integer) BaselineOrigin;
RECORDED(SmallInt) BaselineLevel;
RECORDED(Single) BaselineSlope;
/// Angle of the baseline in degrees, in the direction in which the polyline is drawn: leftwards, a rising baseline
/// falls.
RECORDED(Single) B0;
/// Height of BaselineLevel above D1Level when the QRS onset stands clearly above both ends of the window, else 0.
RECORDED(SmallInt) OriginRise;

/// The directions in which a polyline is drawn, as the step from one sample to the next.
inline constexpr int kLeftwards = -1;
inline constexpr int kRightwards = 1;

/// The angle of a line that rises by `slope` signal units per sample.
inline double AngleOfSlope(double slope) { return std::atan(0.5 * slope) * kDegreesPerRadian; }

/// 1, -1 or 0 by the sign of the value.
inline int FloatSign(float value) { return value == 0.0F ? 0 : value > 0.0F ? 1 : -1; }

/// Rounded level of the baseline at a sample.
int BaselineLevelAt(int sample);

/// Sets B0 by BaselineSlope, for a polyline in this direction.
void SetBaselineAngle(int direction);

// ---- The polyline

inline constexpr int kMaxVertices = 50;

/// Vertices are numbered in the direction in which the polyline is drawn, segment i goes from vertex i to i + 1. What
/// lies beyond vertex jk has no meaning. An empty polyline has its start as the only vertex.
struct CyclePolyline {
  /// Number of vertices.
  StartsAt<SmallInt, 1> jk;
  /// Sample of the vertex.
  Table<Integer, 1, kMaxVertices> B;
  /// Sample near the vertex where the signal leaves the baseline or reaches it, 0 = nowhere.
  Table<Integer, 1, kMaxVertices> Biz;
  /// Sample of the apex of the peak or trough at the vertex, 0 = it has none.
  Table<Integer, 1, kMaxVertices> Bwer;
  /// Height of the vertex above the baseline in signal units, below 0 = under it.
  Table<SmallInt, 1, kMaxVertices> H;
  /// Angle of the segment in degrees from B0: 0 = along the baseline, above 0 = the signal rises in the direction of
  /// drawing. A segment begins at the apex of its first vertex when that has one.
  Table<SmallInt, 1, kMaxVertices> A;
  /// Length of the segment in samples.
  Table<SmallInt, 1, kMaxVertices> D;
  /// Angle of the signal right behind the vertex, as in A.
  Table<SmallInt, 1, kMaxVertices> StartAngle;
};
RECORDED(CyclePolyline) Polyline;

/// 1 while the averaged cycles are delineated. Their R peaks are those that FindQrsPoints found last (QrsSearchPoints).
RECORDED(Byte) AveragedCyclePass;

/// Draws Polyline over a cycle of a lead, from the far side of its R peak kLeftwards to D1 or kRightwards to D2.
/// Window, baseline and B0 are set before. Where no polyline can be drawn, CycleRejected is set and Polyline has no
/// meaning.
void ApproximatePolyline(int lead, int cycle, int direction);

}  // namespace ecg
