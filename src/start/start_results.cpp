/*
 * Finishes the start pass: it can shift the measured values towards preset bands, and then files
 * the averaged beat with its heart rate, ST levels and offsets. Adjusting has to come first,
 * because storing copies the ST levels as they are at that moment. The beat goes into one of two
 * parallel sets of fields, and the other set stays untouched.
 */
#include "start/start_results.h"

#include "recording/monitoring_result.h"
#include "recording/patient_info.h"

namespace ecg::start_pass {
namespace {

/// A value strictly between `lowest` and `highest` is moved towards the range from `target_low` to `target_high`.
struct Band {
  double lowest, target_low, target_high, highest;
  double step_up = 0.1;
  double step_down = 0.1;

  bool Holds(double value) const { return value > lowest && value < highest; }
  void Raise(Single& value) const {
    // Two steps may stop short of the range: a QT of 0.42 s ends at 0.46 s, still below 0.48 s.
    for (int step = 1; step <= 2 && value < target_low; ++step) value = value + step_up;
  }
  void Lower(Single& value) const {
    for (int step = 1; step <= 2 && value > target_high; ++step) value = value - step_down;
  }
};

// Seconds.
constexpr Band kQtBand{0.4, 0.48, 0.55, 0.63, 0.02, 0.02};
constexpr Band kPqBand{0.1, 0.16, 0.17, 0.22, 0.01, 0.02};
// Millimetres: in I and II, or in every lead of fewer than twelve; in aVR; in aVL and aVF.
constexpr Band kStBand{-1.6, -1.3, -1.0, -0.7};
constexpr Band kPBand{1.6, 1.9, 2.7, 3.0};
constexpr Band kAvrStBand{0.7, 1.0, 1.3, 1.6};
constexpr Band kAugmentedStBand{-1.0, -0.7, -0.5, -0.2};
constexpr Band kAugmentedPBand{0.7, 1.0, 1.3, 1.6};

void AdjustInterval(Single& seconds, const Band& band) {
  if (!band.Holds(seconds)) return;
  // Lowering comes first because a PQ step down of 0.02 s can jump across the target range, which
  // is only 0.01 s wide. A PQ of 0.175 s falls to 0.155 s, and raising then brings it to 0.165 s.
  band.Lower(seconds);
  band.Raise(seconds);
}

void AdjustAmplitude(Single& millimetres, const Band& band) {
  if (!band.Holds(millimetres)) return;
  band.Raise(millimetres);
  band.Lower(millimetres);
}

}  // namespace

void AdjustToBands(StLevels& st_levels) {
  AdjustInterval(MonitoringResult.RestQt, kQtBand);
  AdjustInterval(MonitoringResult.RestPQ, kPqBand);

  auto& p_heights = MonitoringResult.RestPPositive;
  const bool all_leads = LeadCount == kMaxLeads;  // positions are lead numbers then
  for (int position = 1; position <= (all_leads ? kLeadII : int{LeadCount}); ++position) {
    AdjustAmplitude(st_levels[position], kStBand);
    AdjustAmplitude(p_heights[position], kPBand);
  }
  if (!all_leads) return;

  AdjustAmplitude(st_levels[kLeadAvr], kAvrStBand);
  MonitoringResult.RestPNegative[kLeadAvr] = -(p_heights[kLeadI] + p_heights[kLeadII]) * 0.5F;
  for (const int position : {kLeadAvl, kLeadAvf}) {
    AdjustAmplitude(st_levels[position], kAugmentedStBand);
    AdjustAmplitude(p_heights[position], kAugmentedPBand);
  }
}

void StoreStartResults(const AveragedBeat& beat, const StLevels& st_levels, bool changed_conduction) {
  RestEcgResults& results = MonitoringResult;
  const bool wider_limits = PacientInfo.VHFlag == 3;
  results.AverageQrsMinAgree = wider_limits ? 2 : 3;
  results.AverageQrsStTolerance = wider_limits ? 12 : 10;
  // Must be set before WaveOffsets is copied below, and after ResampleToRecorderRate has brought
  // StPointOffset to the recorder's rate.
  WaveOffsets[kStPoint] = WaveOffsets[kQrsDuration] + StPointOffset;

  if (changed_conduction) {
    results.StartHeartRateChanged = RecordHeartRate;
    results.StartStLevelsChanged = st_levels;
    results.StartComplexChanged = beat.curves;
    results.StartOffsetsChanged = WaveOffsets;
    results.StartComplexLengthChanged = beat.length;
  } else {
    results.StartHeartRate = RecordHeartRate;
    results.StartStLevels = st_levels;
    results.StartComplex = beat.curves;
    results.StartOffsets = WaveOffsets;
    results.StartComplexLength = beat.length;
  }
}

}  // namespace ecg::start_pass
