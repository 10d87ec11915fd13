/*
 * Passes one StTCycle through the steps in a fixed order, since each builds on the landmarks and
 * baseline the earlier ones left.
 */
#include "record_analysis/landmarks/st_t/st_t.h"

#include "record_analysis/landmarks/st_t/st_t_steps.h"

namespace ecg {

void DelineateStT(int& vertex, int pass, int lead, int cycle) {
  using namespace right_side;
  // Steps keep a reference to t_sign, so a flip in PlaceTOnset reaches those that follow.
  StTCycle st_t{pass, lead, cycle};

  WaveKindCodes[EcgLeadCode::kT] = 0;
  BaselineLevel = DelineationSample(lead, BaselineOrigin);
  AimBaselineAtWindowEnd(lead);

  const TVertices apexes = ChooseTVertices(st_t, vertex);
  // Without a first apex the walk is skipped, but CloseWindow still runs.
  const bool baseline_holds = apexes.first == 0 || WalkOverStT(st_t, apexes, vertex);
  if (!baseline_holds || !CloseWindow(st_t)) {
    RejectCycle(lead, cycle);
    return;
  }

  if (LandmarkVector[Landmark::kTApex] != 0) {
    ReviseTPhases(st_t);
    DelineateTWave(st_t);
    MeasureTWave(st_t);
  }
  MeasureQrsWaves(st_t);
  MeasureStSegment(st_t);
}

void right_side::AimBaselineAtWindowEnd(int lead) {
  D2Level = DelineationSample(lead, D2);
  BaselineSlope = SlopeOf(D2Level - BaselineLevel, D2 - BaselineOrigin);
  SetBaselineAngle(kRightwards);
}

}  // namespace ecg
