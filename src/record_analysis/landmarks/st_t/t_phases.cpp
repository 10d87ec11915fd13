#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "record_analysis/landmarks/st_t/st_t_steps.h"
#include "record_analysis/measurement/qt_interval.h"

namespace ecg::right_side {
namespace {

class TPhases : StTStep {
 public:
  using StTStep::StTStep;

  bool CloseWindow();
  void Revise();

 private:
  void CompleteEnds();
  bool TEndIsBetterEnd() const;

  void NoteJWaveBeforeT();
  bool OnsetIsLateWave() const;
  bool OnsetDwarfsApex() const;
  void MakeOnsetFirstPhase();
  bool FirstPhaseIsOnset() const;
  void MakeFirstPhaseOnset();
  void JudgeSmallerSecondPhase();
  void EndTAtSecondPhase();
  bool SecondPhaseIsFootOfRise() const;

  /// In this lead; 0 = none.
  int NextQrsOnset() const { return HasNextCycle() ? int{QrsPointTable[kQrsOnset][lead_][cycle_ + 1]} : 0; }
};

// ---- The end of the cycle

bool TPhases::CloseWindow() {
  CompleteEnds();
  if (t_onset_.at <= j_point_.at) t_onset_.at = 0;
  if (!u_apex_.IsSet() && t_end_.at < u_end_.at && std::abs(Level(u_end_) - Level(t_end_)) < 20) {
    // No U wave and no step lie between the two ends: one of them is the end of T.
    const int end = TEndIsBetterEnd() ? t_end_.at : u_end_.at;
    t_end_.at = end;
    u_end_.at = end;
  }

  r_foot_.at = std::max<int>(r_foot_.at, qrs_onset_.at);
  if (q_.IsSet()) r_foot_.at = std::min<int>(r_foot_.at, q_.at);

  D2 = NearestValue(u_end_.at);
  AimBaselineAtWindowEnd(lead_);
  if (std::abs(BaselineSlope) > kSteepestBaseline) return false;

  for (int landmark = Landmark::kRApex; landmark <= kLandmarks; ++landmark) {
    const int amplitude = AmplitudeOf(landmark);
    LandmarkAmplitude[landmark] = amplitude < -kMissingSample ? amplitude : 0;
  }
  return true;
}

void TPhases::CompleteEnds() {
  if (!t_end_.IsSet()) t_end_.at = NearestValue(D2);
  t_end_.at = std::max<int>(t_end_.at, second_t_.at);
  u_end_.at = std::max<int>({u_end_.at, t_end_.at, u_apex_.at});
  if (u_apex_.at < t_end_.at + 3 || u_apex_.at > u_end_.at - 3) u_apex_.at = 0;
}

/// The later end must not reach into the next P wave, and must lie at least as near to the resting level.
bool TPhases::TEndIsBetterEnd() const {
  const int next_onset = NextQrsOnset();
  if (next_onset > 0 && CycleType[pass_][cycle_ + 1] == kOrdinaryCycle && next_onset - 70 < u_end_.at) return true;

  const auto is_nearer_to = [&](const WavePoint& rest) {
    return std::abs(Level(rest) - Level(t_end_)) < std::abs(Level(rest) - Level(u_end_));
  };
  return (t_onset_.IsSet() && is_nearer_to(t_onset_)) || is_nearer_to(qrs_onset_);
}

// ---- The phases

void TPhases::Revise() {
  NoteJWaveBeforeT();
  if (OnsetIsLateWave()) MakeOnsetFirstPhase();

  if (!second_t_.IsSet()) {
    if (OnsetDwarfsApex()) {
      MakeOnsetFirstPhase();
      if (st_point_.IsSet()) t_onset_.TakeOver(st_point_);
    }
    return;
  }
  if (std::abs(t_apex_.height) < 10 && std::abs(second_t_.height) < 10) return;

  if (!SecondPhaseIsLarger()) {
    JudgeSmallerSecondPhase();
  } else if (FirstPhaseIsOnset()) {
    MakeFirstPhaseOnset();
  }
}

/// The signal dips right behind the J point before it rises to a tall T wave.
void TPhases::NoteJWaveBeforeT() {
  const bool t_begins_at_once = !st_point_.IsSet() && t_onset_.IsSet() && t_onset_.at - j_point_.at <= 10;
  const bool dips = t_onset_.height + 3 < j_point_.height && j_point_.height + 30 < t_apex_.height;
  if (j_code_ < WaveCode::kJWave && sign_ > 0 && t_begins_at_once && dips) j_code_ = WaveCode::kJWave;
}

/// An onset far behind the J point, on the other side of the baseline and clearly off the ST level, is a phase.
bool TPhases::OnsetIsLateWave() const {
  if (second_t_.IsSet() || sign_ * t_onset_.height >= 0 || t_onset_.at - j_point_.at <= 30) return false;
  const int size = std::abs(t_onset_.height);
  const bool is_slight = size <= 10 && 3 * size <= std::abs(t_apex_.height);
  const auto is_level_with = [&](const WavePoint& point) { return std::abs(t_onset_.height - point.height) <= 10; };
  return !is_slight && !is_level_with(j_point_) && !(st_point_.IsSet() && is_level_with(st_point_));
}

bool TPhases::OnsetDwarfsApex() const {
  return std::abs(t_apex_.height) < 6 && t_onset_.at > j_point_.at + 15 && sign_ * t_onset_.height < -20;
}

void TPhases::MakeOnsetFirstPhase() {
  second_t_.CopyFrom(t_apex_);
  t_apex_.TakeOver(t_onset_);
  sign_ = -sign_;
}

/// A first phase of a few units is only where the larger second one begins.
bool TPhases::FirstPhaseIsOnset() const {
  const int size = sign_ * t_apex_.height;
  const int least_phase = sign_ > 0 ? 4 : 5;
  if (size != least_phase) return size < least_phase;
  const double factor = sign_ > 0 ? 3.0 : 2.5;
  return std::abs(second_t_.height) > factor * size && t_apex_.at - j_point_.at < 40;
}

void TPhases::MakeFirstPhaseOnset() {
  if (t_onset_.IsSet() && std::abs(st_point_.height) < std::abs(t_onset_.height)) st_point_.CopyFrom(t_onset_);
  t_onset_.CopyFrom(t_apex_);
  t_apex_.TakeOver(second_t_);
  sign_ = -sign_;
}

/// A second phase that is slight, or low and later than the QT of this heart rate allows, isn't part of T.
void TPhases::JudgeSmallerSecondPhase() {
  const int first = sign_ * t_apex_.height;
  const int second = sign_ * -second_t_.height;
  const bool is_late = second_t_.at - qrs_onset_.at > ExpectedQt - 5;

  if (sign_ < 0) {
    if (second < 0.2 * first || (second < 3 && is_late)) {  // it is the U wave
      t_end_.at = InterpolateToBaseline(lead_, t_apex_.landmark, second_t_.landmark);
      u_apex_.at = second_t_.at;
      second_t_.Clear();
    }
    return;
  }

  const bool is_blunt = std::abs(SlopeAngleChange(lead_, second_t_.at)) < 80;
  if ((second < 0.2 * first && is_blunt) || second < 0.1 * first || (second < 4 && is_late)) {
    EndTAtSecondPhase();
  } else if (second < 0.3 * first && is_blunt && is_late && SecondPhaseIsFootOfRise()) {
    second_t_.Clear();
  }
}

/// The trough is the baseline: window and baseline end there.
void TPhases::EndTAtSecondPhase() {
  if (!u_apex_.IsSet()) u_apex_.at = t_end_.at;
  t_end_.at = second_t_.at;
  second_t_.at = 0;
  D2 = t_end_.at;
  AimBaselineAtWindowEnd(lead_);

  // A rising baseline that rests on one point shall not make up a depression: depths only get half of its rise.
  LevelLine gentler = CurrentBaseline();
  gentler.slope *= 0.5F;
  for (int landmark = Landmark::kRApex; landmark <= kLandmarks; ++landmark) {
    int amplitude = AmplitudeOf(landmark);
    if (landmark >= Landmark::kJPoint && amplitude < 0 && BaselineSlope > 0.05) {
      amplitude = gentler.HeightOf(Level(LandmarkVector[landmark]), LandmarkVector[landmark]);
    }
    LandmarkAmplitude[landmark] = amplitude;
  }
}

/// Whether the trough is shallow and the signal rises from it for long: then it only looks like a wave against a
/// baseline that ends too high.
bool TPhases::SecondPhaseIsFootOfRise() const {
  if (RecordLevel(qrs_onset_.at) >= RecordLevel(t_end_.at)) return false;
  const int limit = NextQrsOnset() - 10;
  int top = t_end_.at;
  while (top < limit && (RecordLevel(top + 1) > RecordLevel(top) || RecordLevel(top + 2) > RecordLevel(top))) ++top;
  return top - second_t_.at > 14 && second_t_.height > -20;
}

}  // namespace

bool CloseWindow(StTCycle& st_t) { return TPhases(st_t).CloseWindow(); }

void ReviseTPhases(StTCycle& st_t) { TPhases(st_t).Revise(); }

}  // namespace ecg::right_side
