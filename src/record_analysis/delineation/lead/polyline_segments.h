#pragma once

namespace ecg::polyline_drawing {

/// The segments of Polyline: the walk of ApproximatePolyline tells where the signal bends, this keeps the tables.
class Segments {
 public:
  Segments(int lead, int direction) : lead_(lead), direction_(direction) {}

  /// DelineationSignal; kMissingSample before the record.
  int Level(int sample) const;
  /// Angle of the straight line between two samples, in the direction of drawing.
  double ChordAngle(int from, int to) const;
  /// Where the open segment, the one from the last vertex on, begins.
  int OpenStart() const;

  /// Ends the open segment at a sample with a value. It is joined to the one before when that is a mere ripple.
  void Close(int end) const;

 private:
  int AngleFromBaseline(int from, int to) const;
  bool PreviousIsRipple() const;
  void JoinToPrevious(int end) const;

  const int lead_;
  const int direction_;
};

}  // namespace ecg::polyline_drawing
