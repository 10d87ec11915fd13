#pragma once

#include "record_analysis/delineation_signal.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "record_analysis/landmarks/vertices.h"

namespace ecg {

// What the steps that place the landmarks share. A parameter named `landmark` is a Landmark, one named `position` a
// sample.

// ---- Signal and baseline

/// The angle of a SlopeOf on the scale of the polyline (AngleOfSlope), as angles are kept.
float AngleOfChord(int rise, int run);

/// A straight line through the signal, computed in single precision.
struct LevelLine {
  int origin;  ///< position
  int level;   ///< at the origin
  float slope;

  float LevelAt(int position) const;
  /// How far a sample of this value lies above the line, rounded.
  int HeightOf(int value, int position) const;
};
/// The line of BaselineOrigin, BaselineLevel and BaselineSlope as they are now.
LevelLine CurrentBaseline();
/// Height of DelineationSignal above that line.
int AmplitudeAt(int lead, int position);

// ---- Landmarks

/// Gives the cycle up in this lead.
void RejectCycle(int lead, int cycle);

/// Puts the landmark on the apex (the kink) of the vertex, or on the vertex itself when it has none.
void SetLandmarkAtApex(int landmark, int vertex);
void SetLandmarkAtKink(int landmark, int vertex);

/// The position between two landmarks at which the signal rises through the baseline, coming from the first. Where the
/// signal doesn't show it, it is estimated from their LandmarkAmplitude, and may then lie outside the two.
int InterpolateToBaseline(int lead, int from_landmark, int to_landmark);

// ---- Measures of a wave

/// Sets LandmarkLevel[kTSymmetry]: by how many degrees the right limb of the wave is steeper than the left one (for a
/// trough: flatter). Nothing is set unless the landmarks lie in this order.
void SideAngleDifference(int lead, int onset_landmark, int apex_landmark, int end_landmark);

/// Sets LandmarkLevel[kRWidth]: the width of the higher R wave at 40 % of its height, 0 = there is no R.
void MeasureRWaveWidth(int lead);

/// The position of the highest (lowest) sample of RecordSignal at most 3 samples away; the first of equal ones.
int RecordMaxNear(int lead, int position);
int RecordMinNear(int lead, int position);

/// Sharpness of the peak or trough of RecordSignal near the position: the angle between its flanks in degrees. 0 for
/// position 0 and at the edges of the record.
float SlopeAngleChange(int lead, int position);

}  // namespace ecg
