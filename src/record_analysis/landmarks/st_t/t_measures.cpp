#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "record_analysis/landmarks/st_t/st_t_steps.h"
#include "record_analysis/measurement/qt_interval.h"
#include "recording/record_signal.h"

namespace ecg::right_side {
namespace {

// The usual range of QT in seconds, corrected for the heart rate.
constexpr double kShortestQtc = 0.36;
constexpr double kLongestQtc = 0.44;

/// Samples over which the slope of a limb is taken.
constexpr int kTangentLength = 10;

class TMeasures : StTStep {
 public:
  using StTStep::StTStep;

  void Run();

 private:
  void MeasureShape();
  bool SecondPhaseEndsT() const;
  int EndOfT(int apex, int end);
  int TangentEnd(int apex, int end);
  float QtcTo(int position) const;
  bool GivesUsualQt(int position) const { return QtcTo(position) >= kShortestQtc && QtcTo(position) < kLongestQtc; }

  Single& limb_slope_ = TEndSlope[lead_][cycle_];
};

void TMeasures::Run() {
  for (WavePoint* point : {&st_point_, &t_onset_, &t_apex_, &second_t_}) point->height = AmplitudeOf(point->landmark);
  MeasureShape();
  if (u_apex_.IsSet() && u_apex_.at < u_end_.at) UWaveAmplitude = u_apex_.height;
  if (second_t_.IsSet()) BiphasicTPolarity = t_apex_.height > 0 ? 1 : -1;

  limb_slope_ = 0;
  int end = 0;
  if (SecondPhaseEndsT()) {
    end = EndOfT(second_t_.at, t_end_.at);
  } else if (std::abs(t_apex_.height) > 5) {
    end = EndOfT(t_apex_.at, second_t_.AtOr(t_end_));
  }
  if (end > 0) LandmarkLevel[EcgParameter::kQt] = end - qrs_onset_.at;
}

void TMeasures::MeasureShape() {
  if (SecondPhaseIsLarger()) {
    SideAngleDifference(lead_, t_apex_.landmark, second_t_.landmark, t_end_.landmark);
  } else {
    SideAngleDifference(lead_, (t_onset_.IsSet() ? t_onset_ : j_point_).landmark, t_apex_.landmark,
                        (second_t_.IsSet() ? second_t_ : t_end_).landmark);
  }
  LandmarkLevel[EcgParameter::kTSharpness] =
      std::max(std::abs(SlopeAngleChange(lead_, t_apex_.at)), std::abs(SlopeAngleChange(lead_, second_t_.at)));
  LandmarkLevel[EcgParameter::kPositiveT] = (sign_ > 0 ? t_apex_ : second_t_).height;
  LandmarkLevel[EcgParameter::kNegativeT] = -(sign_ > 0 ? second_t_ : t_apex_).height;
}

/// A small second phase counts for QT only when it comes early: else it may be the U wave.
bool TMeasures::SecondPhaseEndsT() const {
  if (!second_t_.IsSet()) return false;
  const int size = std::abs(second_t_.height);
  const int time = second_t_.at - BaselineOrigin;
  const bool is_distinct = size > 10 || (size > 6 && time < QtWindow.lower + 10);
  return is_distinct && (size >= 15 || 3 * size >= std::abs(t_apex_.height) || time <= QtWindow.upper - 10);
}

/// The end of T on the limb from `apex` to `end`, 0 = none. When the tangent makes QT too short, a landmark that gives
/// a usual one is preferred.
int TMeasures::EndOfT(int apex, int end) {
  if (end <= apex) return 0;
  if (end - apex < kTangentLength) {
    limb_slope_ = std::abs(RecordLevel(apex) - RecordLevel(end)) * 0.1;
    return end;
  }
  const int tangent_end = TangentEnd(apex, end);
  if (tangent_end == 0 || RecordMeanRR <= 0 || QtcTo(tangent_end) >= kShortestQtc) return tangent_end;

  const bool second_phase_was_left_out = second_t_.at >= end;
  if (!second_phase_was_left_out) return GivesUsualQt(t_end_.at) ? int{t_end_.at} : tangent_end;
  if (QtcTo(t_end_.at) < kLongestQtc) return EndOfT(second_t_.at, t_end_.at);
  return second_t_.at > tangent_end && GivesUsualQt(second_t_.at) ? int{second_t_.at} : 0;
}

/// Where the tangent at the steepest part of the limb meets the baseline; 0 = the limb has no such part.
int TMeasures::TangentEnd(int apex, int end) {
  const int direction = RecordLevel(apex) > RecordLevel(end) ? 1 : -1;  // 1 = the limb falls
  float steepest = 0;
  int start = 0;
  for (int i = apex + kTangentLength; i <= end; ++i) {
    const float slope = static_cast<float>((RecordLevel(i - kTangentLength) - RecordLevel(i)) * 0.1 * direction);
    if (slope > steepest) {
      steepest = slope;
      start = i;
    }
  }
  if (start == 0) return 0;
  limb_slope_ = steepest;

  const LevelLine baseline = CurrentBaseline();
  const LevelLine tangent{start, RecordLevel(start), direction > 0 ? -steepest : steepest};
  int last = start;
  for (int i = start; i < end; ++i) {
    const float tangent_height = tangent.LevelAt(i) - baseline.LevelAt(i);
    const float signal_height = static_cast<float>(RecordLevel(i)) - baseline.LevelAt(i);
    // An upright T wave may trail off: it goes on while the signal is farther above than the tangent is below.
    const bool trails = signal_height > 2 && signal_height > -tangent_height;
    if (direction > 0 ? tangent_height < 0 && !trails : tangent_height > 0) break;
    last = i;
  }
  return last;
}

/// QT in seconds, divided by the root of RR in seconds.
float TMeasures::QtcTo(int position) const {
  return static_cast<float>((position - qrs_onset_.at) * kSecondsPerSample /
                            std::sqrt(RecordMeanRR * kSecondsPerSample));
}

}  // namespace

void MeasureTWave(StTCycle& st_t) { TMeasures(st_t).Run(); }

}  // namespace ecg::right_side
