/*
 * Delineates one cycle of one lead and files the outcome by lead and cycle. The steps pass their
 * results on through shared working variables, which have to be copied into the tables before the
 * next call reuses them. The left side comes first, because the right baseline starts from the
 * window that the left search leaves. A rejection cuts the steps short, but not the storing.
 */
#include "record_analysis/delineation/lead/lead_delineation.h"

#include <cstdint>
#include <cstdlib>
#include <utility>

#include "record_analysis/delineation/lead/lead_window.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "record_analysis/landmarks/landmarks.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/record_signal.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

void PlaceLandmarks(int pass, int lead, int cycle, bool first_look, int tolerance) {
  SetLeftWindow(pass, lead, cycle, first_look, tolerance);
  // SetLeftWindow reports failure through CycleRejected alone, so the flag has to be read before
  // DelineateLeftSide relies on the window.
  if (!IsAcceptedIn(lead, cycle) || !DelineateLeftSide(pass, lead, cycle)) return;
  SetRightBaseline(lead, cycle, tolerance);
  if (!IsAcceptedIn(lead, cycle) || !DelineateRightSide(pass, lead, cycle)) return;
  // An atrial wave that runs into the QRS looks like a delta wave.
  if (AtrialActivityLevel[lead] >= 5) WaveKindCodes[EcgLeadCode::kWpw] = 0;
}

void StoreLandmarkRecord(int lead, int cycle) {
  CycleLandmarkTable[lead][cycle] = LandmarkVector;
  for (int k = 1; k <= kCycleParameters; ++k) CycleParameters[lead][cycle][k] = MeasuredParameter(k);
  for (int k = 1; k <= kWaveCodes; ++k) CycleFormCodes[lead][cycle][k] = WaveKindCodes[k];
  CycleLandmark19Level[lead][cycle] = UWaveAmplitude;
  CycleTPolarity[lead][cycle] = BiphasicTPolarity;

  CyclePWavePosition[lead][cycle] = ExtraPApex;
  CyclePWavePeak[lead][cycle] = ExtraPHeight;
  CyclePWaveMean[lead][cycle] = PCandidateLevel;
  // The three tables named for T receive the hidden atrial wave: its peak, its start and its
  // height without the sign.
  CycleTPoint[lead][cycle] = HiddenAtrialWavePeak;
  CycleTSecondPoint[lead][cycle] = HiddenAtrialWaveStart;
  const int height = std::abs(int{HiddenAtrialWaveHeight});
  // A height above 32767 doesn't fit 16 bits and becomes 0.
  CycleTAmplitude[lead][cycle] = std::in_range<std::int16_t>(height) ? height : 0;

  // Without a pacemaker the pacing tables keep what they held. Unlike those above, they are
  // indexed by cycle first.
  if (PacemakerFlag == 0) return;
  CyclePacingKind[cycle][lead] = PacingStimulusCode;
  CyclePacingValues[cycle][lead] = PacingStimulusValues;
  CyclePacingOffsets[cycle][lead] = PacingStimulusDistance;
  CyclePacingSpikeData[cycle][lead] = PacingStimulusLeadValue;
}

}  // namespace

void DelineateLead(int pass, int lead, int cycle, bool first_look, int tolerance) {
  ClearLandmarkRecord(lead, cycle);
  if (QrsPointTable[kRPeak][lead][cycle] != 0 && CycleLeadStatus[lead][cycle] < kLeadFarTooLarge) {
    PlaceLandmarks(pass, lead, cycle, first_look, tolerance);
  } else {
    CycleRejected[lead][cycle] = kCycleNotDelineated;
  }
  StoreLandmarkRecord(lead, cycle);
}

void ClearLeadResults() {
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    for (int cycle = 1; cycle <= kMaxCycles; ++cycle) {  // kRepresentativeCycle stays
      CycleRejected[lead][cycle] = kCycleAccepted;
      CycleParameters[lead][cycle].Fill(0);
      TEndSlope[lead][cycle] = 0;
    }
  }
  CycleFormCodes.Fill(0);
  CycleLandmark19Level.Fill(0);
  CycleTPolarity.Fill(0);
  CyclePWavePosition.Fill(0);
  CycleTPoint.Fill(0);
  CycleTSecondPoint.Fill(0);
  CycleTAmplitude.Fill(0);
  CyclePacingKind.Fill(0);
}

float MeasuredParameter(int parameter) {
  const float measured = LandmarkLevel[parameter];
  // The order of EcgParameter picks the unit: up to kNegativeT a level of 125 becomes 12.5, from
  // kRMinusSWidth on samples become seconds, and what lies between stays unscaled.
  if (parameter <= EcgParameter::kNegativeT) return measured * 0.1F;                                      // amplitudes
  if (parameter >= EcgParameter::kRMinusSWidth) return measured * static_cast<float>(kSecondsPerSample);  // durations
  return measured;
}

}  // namespace ecg
