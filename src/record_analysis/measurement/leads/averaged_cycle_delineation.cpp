/*
 * Runs the averaged cycle of each lead through the delineation as one more cycle at the end of the
 * record. The samples are appended, condensed with the QRS complex put back in full, and
 * delineated first up to R, then behind it. The steps hand on their state in globals such as
 * CurrentQrsOnset, ExpectedLandmark, BaselineOrigin and QrsSearchPoints, so their order is fixed.
 * A lead that fails at one step is left there, and the loop goes on with the next.
 */
#include "record_analysis/measurement/leads/averaged_cycle_delineation.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/lead/cycle_polyline.h"
#include "record_analysis/delineation/lead/lead_delineation.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/delineation_signal.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "record_analysis/landmarks/landmark_routines.h"
#include "record_analysis/landmarks/landmarks.h"
#include "record_analysis/measurement/leads/p_shape.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/qrs/qrs_point_search.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

constexpr int kNoPass = 0;

/// Makes the appended samples a part of the record for as long as it lives.
class RecordExtension {
 public:
  RecordExtension() { RecordLength = ExtendedLength; }
  ~RecordExtension() { RecordLength = length_; }
  RecordExtension(const RecordExtension&) = delete;
  RecordExtension& operator=(const RecordExtension&) = delete;

 private:
  // The initializer runs before the constructor body, so this holds the old length by the time
  // RecordLength is overwritten.
  const int length_ = RecordLength;
};

// Offsets count backwards from the QRS onset: with the onset at 1000, an offset of 60 gives 940
// and one of -40 gives 1040. An offset of 0 means that no typical value exists; the J point then
// falls back to 40 samples behind the onset, the others to 0. The cap keeps landmarks behind the
// onset within the appended samples.
void ExpectTypicalLandmarks() {
  CurrentQrsOnset = WorkLength + AveragedCyclePreOnset;
  const auto typical = [](int landmark, int without_offset) {
    return TypicalOffset[landmark] != 0 ? CurrentQrsOnset - TypicalOffset[landmark] : without_offset;
  };
  const int latest = ExtendedLength - 3;
  ExpectedLandmark[Landmark::kPOnset] = typical(Landmark::kPOnset, 0);
  ExpectedLandmark[Landmark::kJPoint] = std::min(typical(Landmark::kJPoint, CurrentQrsOnset + 40), latest);
  for (const int landmark : {Landmark::kTOnset, Landmark::kTEnd, Landmark::kUEnd}) {
    ExpectedLandmark[landmark] = std::min(typical(landmark, 0), latest);
  }
}

// ---- The signal of a lead, made like that of the record

void AppendAveragedCycle(int lead) {
  for (int i = 1; i <= kAveragedCycleLength; ++i) {
    RecordSignal[lead][WorkLength + i] = AveragedCycle[lead][i];
    // Emptied over the whole stretch, so that nothing left from an earlier call can mix with the
    // new block means.
    DelineationSignal[lead][WorkLength + i] = kMissingSample;
  }
}

/// Averaging has evened out the drift: the isoline is level and lies at the onset.
void SetIsoline(int lead) {
  IsolineSlope[lead][kRepresentativeCycle] = 0;
  IsolinePoint[lead][kRepresentativeCycle] = NearestValidSample(lead, CurrentQrsOnset);
  IsolineLength[lead][kRepresentativeCycle] = kBlockLength;
}

/// Leaves the complex in QrsSearchPoints.
void SearchQrs(int lead) {
  for (int i = WorkLength + 1; i <= ExtendedLength; ++i) LeadWorkSignal[i] = RecordSignal[lead][i];
  // At a fast rate T follows closely.
  const bool fast = RecordMeanRR <= 120;
  const int expected_end = ExpectedLandmark[Landmark::kJPoint];
  const int from = CurrentQrsOnset - 10;
  const int to = expected_end > 0 ? expected_end + (fast ? 2 : 10) : from + (fast ? 30 : 40);
  FindQrsPoints(from, std::min(to, ExtendedLength - 6), CurrentQrsOnset, lead, kRepresentativeCycle);
}

void InsertQrs(int lead) {
  for (int point = kQrsOnset; point <= kQrsEnd; ++point) {
    QrsPointTable[point][lead][kRepresentativeCycle] = QrsSearchPoints[point];
  }
  const int onset = QrsSearchPoints[kQrsOnset];
  const int end = QrsSearchPoints[kQrsEnd];
  // Inside the complex every sample is kept, and the gap on either side sets them apart from the
  // block means around.
  for (int i = onset; i <= end; ++i) DelineationSignal[lead][i] = RecordSignal[lead][i];
  DelineationSignal[lead][onset - 1] = kMissingSample;
  DelineationSignal[lead][end + 1] = kMissingSample;
}

/// False = it shows no QRS complex.
bool CondenseAveragedCycle(int lead) {
  SetBlockMeans(lead, WorkLength + 1, ExtendedLength - 1);
  SetIsoline(lead);
  SearchQrs(lead);
  if (QrsSearchPoints[kRPeak] == 0) {
    RejectCycle(lead, kRepresentativeCycle);
    return false;
  }
  InsertQrs(lead);
  SetIsoline(lead);  // the onset may have a value of its own now
  return true;
}

// ---- Delineation

/// Both ends of the window move on for as long as the signal comes nearer to the level at the QRS onset.
void SetWindow(int lead) {
  const auto& signal = DelineationSignal[lead];
  BaselineOrigin = NearestValidSample(lead, CurrentQrsOnset - 1);
  BaselineLevel = signal[BaselineOrigin];
  const auto deviation = [&](int sample) { return std::abs(signal[sample] - BaselineLevel); };

  int start = NearestValidSample(lead, WorkLength + 3);
  // Steps are taken only while the start lies before this limit, and each needs a gain of more
  // than 1: from a deviation of 10 the start goes on to 8 but not to 9. The end of the window,
  // further down, is content with any gain.
  const int start_limit = std::min(WorkLength + 15, BaselineOrigin - kBlockLength);
  while (start < start_limit && deviation(start + kBlockLength) < deviation(start) - 1) start += kBlockLength;

  const int last_landmark = ExpectedLandmark[Landmark::kUEnd] > 0 ? Landmark::kUEnd : Landmark::kTEnd;
  int end = NearestValidSample(lead, ExpectedLandmark[last_landmark]);
  while (end < ExtendedLength - 8 && deviation(end + kBlockLength) < deviation(end)) end += kBlockLength;

  D1 = start;
  InitialD1 = start;
  D1Level = signal[start];
  D2 = end;
  D2Level = signal[end];
}

// Has to run before DelineateBehindR, as SetWindow leaves the origin, the level and D2 that the
// right side works from. The baseline here is the line from D1 to the origin, there the one from
// the origin to D2.
bool DelineateUpToR(int lead) {
  ClearLandmarkRecord(lead, kRepresentativeCycle);
  OriginRise = 0;
  ExpectedLandmark[Landmark::kPEnd] = 0;
  SetWindow(lead);
  BaselineSlope = SlopeOf(BaselineLevel - D1Level, BaselineOrigin - D1);
  SetBaselineAngle(kLeftwards);
  return DelineateLeftSide(kNoPass, lead, kRepresentativeCycle);
}

bool DelineateBehindR(int lead) {
  BaselineSlope = SlopeOf(D2Level - BaselineLevel, D2 - BaselineOrigin);
  SetBaselineAngle(kRightwards);
  return DelineateRightSide(kNoPass, lead, kRepresentativeCycle);
}

// ---- Results

void StoreAllWaves(int lead) {
  for (int parameter = 1; parameter <= kCycleParameters; ++parameter) {
    EcgResult.Parameters[lead][parameter] = MeasuredParameter(parameter);
  }
  EcgResult.LeadCodes[lead] = WaveKindCodes;
}

/// It has the PQ of the record, and its phases have more in common with the characteristic ones than they differ.
bool IsCharacteristicP(int lead) {
  const float pq = MeasuredParameter(EcgParameter::kPq);
  if (SimilarCycleCount[lead] <= 1 || pq <= 0 || std::abs(pq - dpq0) >= 0.03) return false;
  const float up = MeasuredParameter(EcgParameter::kPositiveP);
  const float down = MeasuredParameter(EcgParameter::kNegativeP);
  // With a single positive phase the test holds between half and twice the characteristic height.
  // For a mean of 1.0, a phase of 0.8 has 0.8 in common and differs by 0.2, while one of 0.4 has
  // 0.4 in common and differs by 0.6. Without any phase, 0 > 0 fails.
  const float common = std::min<float>(MeanAp1[lead], up) + std::min<float>(MeanAp2[lead], down);
  return common > std::abs(MeanAp1[lead] - up) + std::abs(MeanAp2[lead] - down);
}

// The duration nearer to the characteristic one stays: with 0.10 as characteristic, a measured
// 0.09 replaces 0.12. Without a characteristic duration the shorter one wins.
void CorrectPDuration(int lead) {
  const float measured = MeasuredParameter(EcgParameter::kPDuration);
  if (measured <= 0.04 || measured >= dpq0) return;
  Single& duration = EcgResult.Parameters[lead][EcgParameter::kPDuration];
  const float characteristic = MeanPDuration[lead];
  const bool better = characteristic > 0 ? std::abs(characteristic - measured) < std::abs(characteristic - duration)
                                         : measured < duration;
  if (better) duration = measured;
}

/// A mean over many cycles flattens a P wave, so the higher and sharper value is the truer one.
void CorrectPWave(int lead) {
  auto& row = EcgResult.Parameters[lead];
  const float up = MeasuredParameter(EcgParameter::kPositiveP);
  const float down = MeasuredParameter(EcgParameter::kNegativeP);
  if (up > MeanAp1[lead]) row[EcgParameter::kPositiveP] = up;
  if (down > MeanAp2[lead]) row[EcgParameter::kNegativeP] = down;
  row[EcgParameter::kPSharpness] =
      std::max<float>(row[EcgParameter::kPSharpness], MeasuredParameter(EcgParameter::kPSharpness));
  ClassifyPShape(lead);
  // Taken without a comparison, since IsCharacteristicP has already held it to within 0.03 of
  // dpq0.
  row[EcgParameter::kPq] = MeasuredParameter(EcgParameter::kPq);
  CorrectPDuration(lead);
}

}  // namespace

void DelineateAveragedCycles(AveragedCycleUse use) {
  const RecordExtension extension;
  AveragedCyclePass = 1;
  ExpectTypicalLandmarks();

  for (const int lead : LeadsOfRecord()) {
    AppendAveragedCycle(lead);
    if (!IsAcceptedIn(lead, kRepresentativeCycle)) continue;
    if (!CondenseAveragedCycle(lead) || !DelineateUpToR(lead)) continue;
    if (use == AveragedCycleUse::kPWaveCorrection) {
      // The P wave lies before R, so the right side isn't delineated for this use.
      if (IsCharacteristicP(lead)) CorrectPWave(lead);
    } else if (DelineateBehindR(lead)) {
      StoreAllWaves(lead);
    }
  }
}

}  // namespace ecg
