#include "record_analysis/landmarks/qrs_end.h"

#include <cstdlib>

#include "record_analysis/landmarks/cycle_in_lead.h"
#include "record_analysis/landmarks/cycle_stimuli.h"
#include "record_analysis/landmarks/qrs_end_corrections.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

// Angles of segments that still belong to the QRS complex, with growing certainty.
constexpr int kSloping = 22;
constexpr int kMarked = 27;
constexpr int kSteep = 35;

/// Samples from the QRS onset to its end where nothing better is known (160 ms).
constexpr int kAssumedQrsLength = 40;
/// From this heart rate on the ST segment itself rises steeply into the T wave.
constexpr int kRacingHeartRate = 150;

/// Walks down the R wave and up the S wave until the signal calms down. A further peak behind the S wave is a second R,
/// and the walk goes down again from there.
class QrsEndWalk : right_side::CycleInLead, VertexWalk {
 public:
  QrsEndWalk(int& vertex, int lead, int cycle) : CycleInLead(lead, cycle), VertexWalk(vertex) {}

  /// False = the polyline ended first.
  bool Run();

 private:
  enum class Phase { kDescent, kTrough, kAscent, kPeak, kEndOnDescent, kEndOnAscent, kFound, kLost };

  Phase Descend();
  Phase PassFallingSegment();
  Phase PassPlateau();
  Phase MarkTrough();
  Phase Ascend();
  Phase FollowRise() const;
  Phase JudgeTurnDown();
  Phase MarkPeak();
  Phase EndOnDescent();
  Phase EndOnAscent();

  bool QrsGoesOn() const;
  bool StillRisesSteeply() const;
  bool FlattensAtBaseline() const;
  bool DeepWaveLiesAhead() const;
  void CompareWithSecondR();
  void ClimbToJPoint();

  bool IsBeyondLimit(int ahead) const { return ahead > VerticesLeft() || Sample(ahead) > limit_ + 7; }

  /// With hardly any R the complex points down, and a slur on its way down is a negative delta wave.
  bool HasLowR() const { return r_.height < 10; }
  bool IsOnFirstDownstroke() const { return HasLowR() && !second_r_.IsSet() && !last_s_.IsSet(); }

  /// Where the complex is expected to end.
  const int limit_ = ExpectedLandmark[Landmark::kJPoint] != 0 ? int{ExpectedLandmark[Landmark::kJPoint]}
                                                              : CurrentQrsOnset + kAssumedQrsLength;
};

bool QrsEndWalk::Run() {
  BaselineOrigin = qrs_onset_.at;
  BaselineLevel = HasValue(qrs_onset_.at) ? Level(qrs_onset_) : RecordLevel(qrs_onset_.at);

  // The polyline begins before the R apex, and its second vertex is that apex. A QS complex falls to its trough there.
  vertex_ = 2;
  const bool is_trough = SegmentAngle(1) < 0 && SegmentAngle(2) > 0;
  for (Phase phase = is_trough ? Phase::kTrough : Phase::kDescent;;) {
    // clang-format off
    switch (phase) {
      case Phase::kDescent:      phase = Descend(); break;
      case Phase::kTrough:       phase = MarkTrough(); break;
      case Phase::kAscent:       phase = Ascend(); break;
      case Phase::kPeak:         phase = MarkPeak(); break;
      case Phase::kEndOnDescent: phase = EndOnDescent(); break;
      case Phase::kEndOnAscent:  phase = EndOnAscent(); break;
      case Phase::kFound:        return true;
      case Phase::kLost:         return false;
    }
    // clang-format on
  }
}

// ---- Down the R wave

QrsEndWalk::Phase QrsEndWalk::Descend() {
  if (!Advance()) return Phase::kLost;

  // A long rise from the baseline is the ST segment; the upstroke of an S wave is short or comes from below.
  const bool may_be_upstroke = Height() <= -6 || Length() <= 10;
  if (Angle() > kSteep && may_be_upstroke) return Phase::kTrough;
  if (Angle() < -kSloping && Length() <= 10) return PassFallingSegment();
  if (Angle() < -kSteep && Height() > MinWaveHeight) return PassFallingSegment();
  if (IsBeyondLimit(1)) return Phase::kEndOnDescent;
  if (Angle() > kSloping && may_be_upstroke) return Phase::kTrough;
  if (Angle() >= 17 && (Height() <= -10 || Length() <= 8)) return Phase::kTrough;
  if (!QrsGoesOn()) return Phase::kEndOnDescent;
  return Angle() > 0 ? Phase::kTrough : PassPlateau();
}

/// Whether one of the next two segments is steep enough for the QRS. The farther the signal is from the baseline, the
/// gentler its way back may be.
bool QrsEndWalk::QrsGoesOn() const {
  for (const int ahead : {1, 2}) {
    if (IsBeyondLimit(ahead + 1)) return false;
    const int angle = Angle(ahead);
    const bool comes_up = (angle > kMarked && Height() < -10) || (angle > kSloping && Height() < -15);
    const bool comes_down = (angle < -kMarked && Height() > 30) || (angle < -kSloping && Height() > 40);
    if (Steepness(ahead) > kSteep || comes_up || comes_down) return true;
  }
  return false;
}

/// The fall pauses and goes on: a notch.
QrsEndWalk::Phase QrsEndWalk::PassPlateau() {
  const bool eases = Angle(-1) < Angle();
  if (eases && Angle(1) < Angle() && Length(-1) > 2 && Length() > 2) {
    notch_code_ = WaveCode::kNotchedQrs;
    if (IsOnFirstDownstroke()) delta_code_ = WaveCode::kDeltaWave;
  }
  if (eases && Angle(1) < Angle(-1) - 10 && Height() > 30) notch_code_ = WaveCode::kNotchedQrs;
  return Phase::kDescent;
}

/// The signal falls on; a change of its slope is a delta wave, a notch or a J wave, by where it lies.
QrsEndWalk::Phase QrsEndWalk::PassFallingSegment() {
  const bool is_short_and_low = Length() > 2 && Length() < 10 && Height() > -kDeltaWaveHeight && Height() < -15;
  if (IsOnFirstDownstroke() && is_short_and_low && Angle() < Angle(-1) - 20) delta_code_ = WaveCode::kDeltaWave;

  const bool plunges = Angle() < Angle(-1) - 35 && Angle() < -45;
  if (plunges && Height() > 40 && Length(-1) > 2) notch_code_ = WaveCode::kNotchedQrs;

  const bool slurs = Angle() > Angle(-1) + 35 && Angle() > -45 && Length() >= 2;
  if (j_code_ < WaveCode::kJWave && slurs && Height() < 20) {
    j_code_ = WaveCode::kJWave;
    return Phase::kDescent;
  }

  const bool gentler_than_before = Angle() > Angle(-1) + 15 || Angle() > Angle(-2) + 25;
  const bool gentler_than_after = HasVertex(vertex_ + 2) && (Angle() > Angle(1) + 5 || Angle() > Angle(2) + 15);
  if (gentler_than_before && gentler_than_after && Length() > 2 && Height() > 17) notch_code_ = WaveCode::kNotchedQrs;
  return Phase::kDescent;
}

QrsEndWalk::Phase QrsEndWalk::EndOnDescent() {
  end_code_ = WaveCode::kEndAtOnce;
  j_point_.at = Sample();
  if (vertex_ + 2 < VertexCount() && j_code_ < WaveCode::kJWave) {
    const bool falls_gently = Angle() > -35 && Angle() < -7 && Length() >= 3 && Length() <= 15;
    const bool tapers_off = falls_gently && Angle() > Angle(-1) + 20 && Angle(1) > Angle();
    const bool has_small_hump = Angle() > 5 && Length() <= 5 && Angle(1) < 0;
    if (tapers_off || has_small_hump) j_code_ = WaveCode::kJWave;
  }
  return Phase::kFound;
}

// ---- Up the S wave

QrsEndWalk::Phase QrsEndWalk::MarkTrough() {
  const bool deeper_one_is_known = last_s_.IsSet() && Level(Sample()) > Level(last_s_);
  if (!deeper_one_is_known) {
    SetLandmarkAtApex(last_s_.landmark, vertex_);
    end_code_ = WaveCode::kEndBehindS;
    j_code_ = 0;
  }
  return Phase::kAscent;
}

QrsEndWalk::Phase QrsEndWalk::Ascend() {
  if (++vertex_ >= VertexCount()) return Phase::kLost;

  if (StillRisesSteeply()) return FollowRise();
  if (Angle() < -kSteep) return Phase::kPeak;
  if (IsBeyondLimit(1)) return Phase::kEndOnAscent;
  if (Angle() < -kSloping) return JudgeTurnDown();
  if (IsBeyondLimit(2)) return Phase::kEndOnAscent;

  const bool calm_stretch_follows = Steepness(1) < kSteep && Length() + Length(1) >= 15;
  if (calm_stretch_follows) return Phase::kEndOnAscent;
  if (IsBeyondLimit(3) && FlattensAtBaseline()) return Phase::kEndOnAscent;

  const bool bends_into_rising_st = Angle() < 65 && Angle(-1) - Angle() > 15 && Height() > -20;
  if (RecordHeartRate >= kRacingHeartRate && bends_into_rising_st) return Phase::kEndOnAscent;
  return Angle() > 0 ? Phase::kAscent : JudgeTurnDown();
}

bool QrsEndWalk::StillRisesSteeply() const {
  if (Angle() > 2 * kMarked && RecordHeartRate < kRacingHeartRate) return true;

  const bool is_short = Length() < 5;
  if (Angle() > kSteep && SegmentStartAngle(vertex_) > kSteep && (Height() < -30 || is_short)) return true;

  // The last bit of an upstroke that rounds off.
  const bool rounds_off = Angle() > 20 && Angle(-1) - Angle() < 1.35 * Angle() && Steepness(1) <= Angle() - 8;
  if (rounds_off && is_short && Sample(1) - qrs_onset_.at < 50) return true;

  return Angle() > kSteep && Sample(1) < limit_ + 5 && (Height() < -10 || is_short);
}

/// A rise that ends both late and high is the T wave already.
QrsEndWalk::Phase QrsEndWalk::FollowRise() const {
  const bool ends_within_qrs = Sample(1) < limit_ + 15 || Level(Sample(1)) < Level(qrs_onset_) + 50;
  return ends_within_qrs ? Phase::kAscent : Phase::kEndOnAscent;
}

bool QrsEndWalk::FlattensAtBaseline() const {
  if (Steepness() < kSloping) {
    const bool stays_level = std::abs(Height() - Height(1)) < 5 && Height() > -10 && Angle(1) > -kSloping;
    if (stays_level || std::abs(Height()) < 15) return true;
  }
  const int bend = Angle(-1) - Angle();
  const bool bends = (Angle() < kMarked && bend > 15) || (Angle() < kSteep && bend > 30);
  return bends && Height() > -5 && Height() < 15;
}

/// The upstroke is over: above the baseline that is a peak, below it a notch of the S wave.
QrsEndWalk::Phase QrsEndWalk::JudgeTurnDown() {
  if (Length() <= 15 && Height() > 5) return Phase::kPeak;
  if (Height() < -10 && Angle(1) > kSteep) {
    notch_code_ = WaveCode::kNotchedQrs;
    return Phase::kDescent;
  }
  return Phase::kEndOnAscent;
}

QrsEndWalk::Phase QrsEndWalk::EndOnAscent() {
  // In the second sweep the limit comes from the typical cycle, and what lies before it can be trusted to be QRS.
  if (DelineationSweep == 2 && DeepWaveLiesAhead()) {
    if (Angle() < 0 && Height() > 0) return Phase::kPeak;
    notch_code_ = WaveCode::kNotchedQrs;
    return Phase::kAscent;
  }
  j_point_.at = Sample();
  ClimbToJPoint();
  return Phase::kFound;
}

bool QrsEndWalk::DeepWaveLiesAhead() const {
  for (int ahead = 1; HasVertex(vertex_ + ahead + 1) && Sample(ahead + 1) <= limit_ + 3; ++ahead) {
    if (Steepness(ahead) > 20 && Height(ahead) < -20) return true;
  }
  return false;
}

/// Takes the J point sample by sample up the rest of the upstroke: as far as the level of the onset, and beyond it
/// where the samples at the full rate are about to end.
void QrsEndWalk::ClimbToJPoint() {
  for (int j = j_point_.at; HasValue(j + 1) && Level(j + 1) > Level(j) + 2; ++j) {
    if (Level(j + 1) > Level(qrs_onset_) && HasValue(j + 2) && HasValue(j + 3)) return;
    j_point_.at = j + 1;
  }
}

// ---- A peak behind the S wave

QrsEndWalk::Phase QrsEndWalk::MarkPeak() {
  j_code_ = 0;
  if (r_code_ == WaveCode::kRsr) {
    CompareWithSecondR();
    return Phase::kDescent;
  }
  const bool is_notch_of_r = Sample() - r_.at < 4 && Level(Sample()) - Level(last_s_) < 10;
  if (is_notch_of_r) {
    notch_code_ = WaveCode::kNotchedQrs;
  } else {
    r_code_ = WaveCode::kRsr;
    s_.at = last_s_.at;
    SetLandmarkAtApex(second_r_.landmark, vertex_);
  }
  last_s_.at = 0;
  return Phase::kDescent;
}

/// There are three peaks and room for two.
void QrsEndWalk::CompareWithSecondR() {
  const int depth = Level(qrs_onset_) - Level(second_r_);
  if (HasLowR() && depth > 10 && depth < kDeltaWaveHeight && second_r_.at - s_.at > 2) {
    delta_code_ = WaveCode::kDeltaWave;
    return;
  }

  notch_code_ = WaveCode::kNotchedQrs;
  const bool second_r_is_highest = Level(Sample()) < Level(second_r_) && Level(r_) < Level(second_r_);
  if (second_r_is_highest) {
    if (Level(last_s_) <= -5) return;  // a real S wave follows it
    if (Level(last_s_) < Level(s_)) s_.at = last_s_.at;
  } else {
    SetLandmarkAtApex(second_r_.landmark, vertex_);
    if (Level(last_s_) <= Level(s_)) s_.at = last_s_.at;
  }
  last_s_.at = 0;
}

}  // namespace

void DelineateQrsEnd(int& vertex, int lead, int cycle) {
  if (!QrsEndWalk(vertex, lead, cycle).Run()) {
    RejectCycle(lead, cycle);
    return;
  }
  if (PacemakerFlag != 0) right_side::FindCycleStimuli(lead, cycle);
  right_side::CorrectQrsEnd(vertex, lead, cycle);
}

}  // namespace ecg
