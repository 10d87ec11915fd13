#pragma once

#include <vector>

#include "base/rounding.h"
#include "record_analysis/landmarks/landmark_routines.h"
#include "support/pulses.h"

namespace ecg {

/// A cycle of straight lines on a level baseline, from its QRS onset on. The corners are the vertices of its polyline;
/// behind the QRS they lie on block middles (samples ending in 3 or 8).
struct DrawnCycle {
  /// The QRS onset at level 0, the R apex, and so on; the last one ends the window.
  std::vector<Corner> corners;
  /// Last sample that DelineationSignal has at the full rate.
  int qrs_end;
  int lead = kLeadI;
};

/// Starts a record at 60 beats per minute whose cycle 1 is ready for DelineateQrsEnd.
inline void PrepareRightSide(const DrawnCycle& cycle) {
  ResetRecordedData();
  RecordLength = 2500;
  RecordMeanRR = 250;
  RecordHeartRate = 60;
  Cikl[1] = 1;
  DelineationSweep = 1;
  MinWaveHeight = 8;

  const std::vector<Corner>& corners = cycle.corners;
  const int onset = corners.front().sample;
  DrawLines(RecordSignal[cycle.lead], corners);
  for (int i = 1; i <= RecordLength + 200; ++i) {
    const bool is_block_middle = i % 5 == 3 && i != onset - 1 && i != cycle.qrs_end + 1 && i <= RecordLength;
    const bool has_value = is_block_middle || (i >= onset && i <= cycle.qrs_end);
    DelineationSignal[cycle.lead][i] = has_value ? int{RecordSignal[cycle.lead][i]} : kMissingSample;
  }

  Polyline.jk = corners.size() - 1;
  for (int vertex = 1; vertex <= Polyline.jk; ++vertex) {
    const Corner from = corners[vertex - 1];
    const Corner to = corners[vertex];
    Polyline.B[vertex] = from.sample;
    Polyline.H[vertex] = from.value;
    Polyline.D[vertex] = to.sample - from.sample;
    Polyline.A[vertex] = RoundHalfEven(AngleOfSlope(SlopeOf(to.value - from.value, to.sample - from.sample)));
    Polyline.StartAngle[vertex] = Polyline.A[vertex];
  }

  InitialD1 = onset - 122;
  D2 = corners.back().sample;
  BaselineOrigin = onset;
  CurrentQrsOnset = onset;
  ExpectedLandmark[Landmark::kJPoint] = onset + 40;
  LandmarkVector[Landmark::kQrsOnset] = onset;
  LandmarkVector[Landmark::kRFoot] = onset;
  LandmarkVector[Landmark::kRApex] = corners[1].sample;
  LandmarkAmplitude[Landmark::kRApex] = corners[1].value;
  WaveKindCodes[EcgLeadCode::kR] = WaveCode::kHasR;
}

/// The positions of the landmarks first..last.
inline std::vector<int> LandmarkPositions(int first, int last) {
  std::vector<int> positions;
  for (int landmark = first; landmark <= last; ++landmark) positions.push_back(LandmarkVector[landmark]);
  return positions;
}

}  // namespace ecg
