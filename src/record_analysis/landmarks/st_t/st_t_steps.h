#pragma once

#include "record_analysis/landmarks/cycle_in_lead.h"

// The steps of DelineateStT, in their order.
namespace ecg::right_side {

/// What the steps hand on, beside the landmark record.
struct StTCycle {
  int pass;
  int lead;
  int cycle;
  /// 1 when the first phase of T points up, -1 when it points down. Heights and angles are multiplied by it, so that
  /// one rule serves both: "towards T" is then above 0.
  int t_sign = 0;
};

/// Base of the steps.
class StTStep : protected CycleInLead {
 public:
  explicit StTStep(StTCycle& st_t) : CycleInLead(st_t.lead, st_t.cycle), pass_(st_t.pass), sign_(st_t.t_sign) {}

 protected:
  /// An averaged cycle has none, and no pass either.
  bool HasNextCycle() const { return cycle_ > 0 && cycle_ < Cikl[pass_]; }
  /// Whether the second phase of T reaches farther from the baseline than the first.
  bool SecondPhaseIsLarger() const { return sign_ * -second_t_.height > sign_ * t_apex_.height; }
  /// Angle of a segment of the polyline, above 0 when it runs the way the T wave points.
  int TowardsT(int vertex) const { return sign_ * SegmentAngle(vertex); }
  /// How much more that way the polyline runs behind the vertex than before it.
  int BendTowardsT(int vertex) const { return TowardsT(vertex) - TowardsT(vertex - 1); }

  const int pass_;
  int& sign_;
};

/// No baseline drifts by more signal units per sample: the electrode has moved.
inline constexpr float kSteepestBaseline = 1.5F;

/// Turns the baseline about its origin so that it meets the signal at D2.
void AimBaselineAtWindowEnd(int lead);

/// The vertices at the apexes of the T wave, 0 = none.
struct TVertices {
  int first = 0;
  int second = 0;
  /// Angle of the segment behind the QRS end, towards the earlier extreme: also when that wasn't taken for T.
  int entry_angle = 0;
};
/// Chooses them among the vertices behind `qrs_end_vertex`, and sets the sign of T if there are any.
TVertices ChooseTVertices(StTCycle& st_t, int qrs_end_vertex);

/// Moves `vertex` on from the QRS end and places what it finds of kStPoint..kUEnd. False = the baseline is too steep.
bool WalkOverStT(StTCycle& st_t, const TVertices& apexes, int& vertex);

/// Gives the cycle an end in any case, moves window and baseline there and measures the landmarks from the R apex on.
/// False = the baseline is too steep.
bool CloseWindow(StTCycle& st_t);

// ---- Only with a T apex

/// Decides by their heights which of the waves found are phases of T.
void ReviseTPhases(StTCycle& st_t);

/// Places T onset and ST point anew, and leaves in HiddenAtrialWave... a small wave that rides on ST or T: in a fast
/// rhythm, a block or flutter it is atrial. Of the following searches the last one that finds a wave counts.
void DelineateTWave(StTCycle& st_t);
void PlaceTOnset(StTCycle& st_t);
void FindShoulderOfT(StTCycle& st_t);
/// The highest sample of RecordSignal near `position` if it is too pointed for a T wave, else 0.
int PointedApexNear(int lead, int position);

/// Heights, sharpness and symmetry of T, and QT.
void MeasureTWave(StTCycle& st_t);

// ---- With or without one

/// Drops the QRS waves that noise or atrial waves can explain.
void DropFalseFirstR(StTCycle& st_t);
void DropAtrialWavesFromQrs(StTCycle& st_t);
/// Makes those two revisions, merges a second R that is only a notch, and sets the measures and codes of the QRS.
void MeasureQrsWaves(StTCycle& st_t);

/// Level, angle and form of the ST segment. It may move BaselineOrigin and change the sign of T.
void MeasureStSegment(StTCycle& st_t);

}  // namespace ecg::right_side
