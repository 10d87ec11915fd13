/*
 * Runs the delineation of one cycle in one lead as two chains of steps, leftwards and rightwards
 * from the R peak. The steps pass their results on through the shared landmark record, and a
 * rejection through CycleRejected, which is read again between steps. The record has to be cleared
 * first, and the left side comes before the right, which builds on its landmarks.
 */
#include "record_analysis/landmarks/landmarks.h"

#include "record_analysis/delineation/lead/cycle_polyline.h"
#include "record_analysis/landmarks/landmark_routines.h"
#include "record_analysis/landmarks/p_wave/p_wave.h"
#include "record_analysis/landmarks/qrs_end.h"
#include "record_analysis/landmarks/qrs_waves.h"
#include "record_analysis/landmarks/st_t/st_t.h"

namespace ecg {
namespace {

bool QrsHasHeight() {
  return LandmarkLevel[EcgParameter::kQ] != 0.0F || LandmarkLevel[EcgParameter::kR] != 0.0F ||
         LandmarkLevel[EcgParameter::kS] != 0.0F;
}

}  // namespace

// LandmarkAmplitude keeps its old heights, so a height means something only while its position is
// set.
void ClearLandmarkRecord(int lead, int cycle) {
  CycleRejected[lead][cycle] = kCycleAccepted;
  QrsOnsetShiftedFlag[lead] = 0;
  LandmarkVector.Fill(0);
  LandmarkLevel.Fill(0.0F);
  WaveKindCodes.Fill(0);

  UWaveAmplitude = 0;
  BiphasicTPolarity = 0;
  TEndSlope[lead][cycle] = 0.0F;

  ExtraPApex = 0;
  ExtraPHeight = 0;
  PCandidateLevel = 0.0F;
  HiddenAtrialWavePeak = 0;
  HiddenAtrialWaveStart = 0;
  HiddenAtrialWaveHeight = 0;

  PacingStimulusCode = 0;
  PacingStimulusValues.Fill(0);
  PacingStimulusDistance.Fill(0);
  PacingStimulusLeadValue.Fill(0);
}

bool DelineateLeftSide(int pass, int lead, int cycle) {
  ApproximatePolyline(lead, cycle, kLeftwards);
  if (!IsAcceptedIn(lead, cycle)) return false;
  // Both steps get the same vertex, so the QRS waves must come first.
  int vertex = 0;
  DelineateQrsWaves(vertex, lead, cycle);
  if (!IsAcceptedIn(lead, cycle)) return false;
  DelineatePWaveAndQrsOnset(pass, lead, cycle, vertex);
  return IsAcceptedIn(lead, cycle);
}

bool DelineateRightSide(int pass, int lead, int cycle) {
  ApproximatePolyline(lead, cycle, kRightwards);
  if (!IsAcceptedIn(lead, cycle)) return false;
  int vertex = 0;
  DelineateQrsEnd(vertex, lead, cycle);
  if (!IsAcceptedIn(lead, cycle)) return false;
  DelineateStT(vertex, pass, lead, cycle);
  // Tested last because most measures are taken along with ST and T; one nonzero level of Q, R or
  // S is enough.
  if (QrsHasHeight()) return true;
  RejectCycle(lead, cycle);
  return false;
}

}  // namespace ecg
