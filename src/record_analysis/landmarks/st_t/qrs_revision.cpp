#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/landmarks/st_t/st_t_steps.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::right_side {
namespace {

class QrsRevision : StTStep {
 public:
  using StTStep::StTStep;

  void DropFalseFirstR();
  void DropAtrialWaves();

 private:
  bool RStandsOut() const;
  void BeginAtR() {
    qrs_onset_.CopyFrom(r_);
    r_foot_.CopyFrom(r_);
  }
  bool HasAtrialSize(int height) const {
    return height < 2 * LeadAtrialWaveAmplitude[lead_] || (height < LargestAtrialWaveAmplitude && height < 20);
  }
};

/// The more unrest the lead has between the beats, the more is asked of the rise to R.
bool QrsRevision::RStandsOut() const {
  const int noise = AtrialActivityLevel[lead_];
  const int swing = LeadLevelMax[lead_];
  const int rise = r_.height - q_.height;
  if (r_.height < 2 || r_.height - 0.5 * noise < 1.0 || rise < 2) return false;
  if (noise > 3 && rise - 0.5 * noise < 2.4) return false;
  if ((noise > 4 || swing > 20) && rise - 0.25 * noise < 4.0) return false;
  return StTConditionFlag == 0 || (noise <= 2 && swing <= 3) || rise - 0.5 * noise >= 5.0;
}

/// Whether a complex begins with a tiny r or with Q decides on an infarction, so that noise must not count as an r.
void QrsRevision::DropFalseFirstR() {
  if (RStandsOut()) return;

  const bool second_r_dominates =
      second_r_.height > 10 && -s_.height < second_r_.height && -q_.height < second_r_.height;
  if (second_r_dominates) {
    if (q_.height > s_.height) {
      if (!q_.IsSet()) BeginAtR();
      q_.CopyFrom(s_);
    }
    r_.TakeOver(second_r_);
    s_.Clear();
    return;
  }

  // The complex is one negative wave, and what was taken for R is its onset or a notch on its way down.
  if (qrs_onset_.height - 8 > r_.height) delta_code_ = WaveCode::kDeltaWave;
  if (q_.height < -4) {
    r_foot_.at = qrs_onset_.at;
  } else {
    BeginAtR();
  }
  q_.Clear();
  r_.Clear();
}

/// In flutter or fibrillation an atrial wave can touch the complex: it is the smaller R, and lies outside the bounds
/// that the other leads give.
void QrsRevision::DropAtrialWaves() {
  if (AtrialWaveAmplitudeSum <= 0) return;

  if (r_.height < second_r_.height) {
    const bool begins_early = CurrentQrsOnset == 0 || qrs_onset_.at < CurrentQrsOnset;
    if (!HasAtrialSize(r_.height) || !begins_early) return;
    r_.height = 0;
  } else {
    const int expected_end = ExpectedLandmark[Landmark::kJPoint];
    const bool no_real_s_follows = !last_s_.IsSet() || (last_s_.at > expected_end && HasAtrialSize(last_s_.height));
    const bool ends_late = expected_end == 0 || (j_point_.at > expected_end && no_real_s_follows);
    if (!HasAtrialSize(second_r_.height) || !ends_late) return;
    second_r_.Clear();
    last_s_.Clear();
  }
  notch_code_ = 0;
  r_code_ = 0;
}

}  // namespace

void DropFalseFirstR(StTCycle& st_t) { QrsRevision(st_t).DropFalseFirstR(); }

void DropAtrialWavesFromQrs(StTCycle& st_t) { QrsRevision(st_t).DropAtrialWaves(); }

}  // namespace ecg::right_side
