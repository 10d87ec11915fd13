#pragma once

#include <cstdlib>

#include "record_analysis/delineation/lead/cycle_polyline.h"

namespace ecg {

// The polyline as the rules for the landmarks read it. They look a few vertices ahead without asking whether the
// polyline has them: whatever lies outside it reads as 0. So a walk has to test its bounds itself.

inline int VertexCount() { return Polyline.jk; }
inline bool HasVertex(int vertex) { return vertex >= 1 && vertex <= VertexCount(); }

/// Position of the vertex (Polyline.B).
inline int VertexSample(int vertex) { return HasVertex(vertex) ? int{Polyline.B[vertex]} : 0; }
/// Where the signal near the vertex leaves the baseline or reaches it (Polyline.Biz), 0 = nowhere.
inline int VertexKink(int vertex) { return HasVertex(vertex) ? int{Polyline.Biz[vertex]} : 0; }
/// Apex of the peak or trough at the vertex (Polyline.Bwer), 0 = it has none.
inline int VertexApex(int vertex) { return HasVertex(vertex) ? int{Polyline.Bwer[vertex]} : 0; }
/// Height of the vertex above the baseline as it was when the polyline was drawn (Polyline.H).
inline int VertexHeight(int vertex) { return HasVertex(vertex) ? int{Polyline.H[vertex]} : 0; }

/// Angle (Polyline.A) and length (Polyline.D) of the segment that leaves the vertex in the direction of drawing.
inline int SegmentAngle(int vertex) { return HasVertex(vertex) ? int{Polyline.A[vertex]} : 0; }
inline int SegmentLength(int vertex) { return HasVertex(vertex) ? int{Polyline.D[vertex]} : 0; }
/// Angle of the signal right behind the vertex (Polyline.StartAngle).
inline int SegmentStartAngle(int vertex) { return HasVertex(vertex) ? int{Polyline.StartAngle[vertex]} : 0; }

/// Base of a walk along the polyline. Vertices are counted from the one where it stands: 1 is the next one, -1 the one
/// that it came from. Angle and length are those of the segment that leaves the vertex.
class VertexWalk {
 protected:
  explicit VertexWalk(int& vertex) : vertex_(vertex) {}

  int Sample(int ahead = 0) const { return VertexSample(vertex_ + ahead); }
  int Height(int ahead = 0) const { return VertexHeight(vertex_ + ahead); }
  int Angle(int ahead = 0) const { return SegmentAngle(vertex_ + ahead); }
  int Steepness(int ahead = 0) const { return std::abs(Angle(ahead)); }
  int Length(int ahead = 0) const { return SegmentLength(vertex_ + ahead); }
  int VerticesLeft() const { return VertexCount() - vertex_; }

  /// Goes to the next vertex; false = the polyline has none.
  bool Advance() { return ++vertex_ <= VertexCount(); }

  int& vertex_;
};

}  // namespace ecg
