#pragma once

#include <vector>

#include "record_analysis/landmarks/landmark_routines.h"
#include "record_analysis/landmarks/landmarks.h"
#include "support/drawn_cycle.h"
#include "support/pulses.h"

namespace ecg {

/// One beat of one lead, drawn with straight lines on a baseline of 0, for tests of its landmarks up to the R apex.
struct DrawnBeat {
  static constexpr int kLead = kLeadI;
  static constexpr int kCycle = 2;

  /// Everything before the QRS.
  std::vector<Corner> waves = {};
  std::vector<Corner> qrs = {{500, 0}, {508, 100}, {516, -20}, {522, 0}};
  int r_peak = 508;
  int window_start = 403;
};

/// Makes the beat cycle 2 of a record and prepares everything for DelineateLeftSide.
inline void SetUpDrawnBeat(const DrawnBeat& beat) {
  constexpr int kLead = DrawnBeat::kLead;
  ResetRecordedData();
  LeadCount = 1;
  RecordLength = 700;
  ExtendedLength = 700;
  DrawLines(RecordSignal[kLead], beat.waves);
  DrawLines(RecordSignal[kLead], beat.qrs);

  const int onset = beat.qrs.front().sample;
  const int end = beat.qrs.back().sample;
  auto& signal = DelineationSignal[kLead];
  for (int i = 1; i <= RecordLength; ++i) signal[i] = kMissingSample;
  SetBlockMeans(kLead, 1, RecordLength);
  for (int i = onset; i <= end; ++i) signal[i] = RecordSignal[kLead][i];
  signal[onset - 1] = kMissingSample;
  signal[end + 1] = kMissingSample;

  QrsPointTable[kQrsOnset][kLead][DrawnBeat::kCycle] = onset;
  QrsPointTable[kRPeak][kLead][DrawnBeat::kCycle] = beat.r_peak;
  QrsPointTable[kQrsEnd][kLead][DrawnBeat::kCycle] = end;
  RRInterval[1].Fill(250);
  CurrentQrsOnset = onset;
  D1 = beat.window_start;
  InitialD1 = beat.window_start;
  D2 = 603;
  D1Level = signal[D1];
  BaselineOrigin = NearestValidSample(kLead, onset - 1);
  BaselineLevel = signal[BaselineOrigin];
  BaselineSlope = SlopeOf(BaselineLevel - D1Level, BaselineOrigin - D1);
  SetBaselineAngle(kLeftwards);
}

inline bool DelineateDrawnBeat() { return DelineateLeftSide(1, DrawnBeat::kLead, DrawnBeat::kCycle); }

/// Puts the landmarks from the P onset on at these positions.
inline void SetLeftLandmarks(const std::vector<int>& positions) {
  int landmark = Landmark::kPOnset;
  for (const int position : positions) LandmarkVector[landmark++] = position;
}

}  // namespace ecg
