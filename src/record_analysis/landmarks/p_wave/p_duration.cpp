// Onset and end of the P wave to the sample, on RecordSignal: each is the sharpest bend near the foot of its limb. They
// give the duration of P and PQ. Only the onset is kept as a landmark.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/landmarks/p_wave/p_delineation.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::p_landmarks {
namespace {

/// A bend is measured between the samples so far before and behind it.
constexpr int kBendReach = 5;
/// The other hump of a notched wave lies about so far from the apex.
constexpr int kHumpDistance = 10;

/// The limb of a phase of P, from where the search for its foot starts up to the apex.
struct Limb {
  int start;
  int apex;
  int height;
  int sign;
};

class DurationMeasurement : public PStepBase {
 public:
  using PStepBase::PStepBase;

  PStep Measure() {
    if (p_onset_ != 0 && (choice_.is_credible || p_height_ >= 15)) {
      const Limb limb = FirstLimb();
      const int onset = FindOnset(limb);
      p_onset_ = NearestValue(onset);
      if (p_first_apex_ <= p_onset_) p_first_apex_ = 0;
      const bool is_only_drift = limb.apex - onset > 30 && ChordSlope(onset, limb.apex) < 0.25;
      if (is_only_drift) return PStep::kCorrect;

      MeasurePq(onset);
      const int end = FindEnd(LastLimb(), onset);
      if (IsNotchedP() && noise_ > 2) WaveKindCodes[EcgLeadCode::kNotchedP] = 0;
      if (end <= onset) {
        // The corrections still follow: they may find a wave that belongs to the cycle before.
        RejectCycle(lead_, cycle_);
        return PStep::kCorrect;
      }
      p_duration_ = std::min<float>(static_cast<float>(Duration(onset, end)), pq_);
    }
    TakeBackKindOfSmallWave();
    return PStep::kCorrect;
  }

 private:
  /// Between two different positions, without sign, in signal units per sample.
  double ChordSlope(int from, int to) const {
    return std::abs((RecordLevel(to) - RecordLevel(from)) / static_cast<double>(to - from));
  }

  /// Above 0 = the signal bends towards the apex.
  int Bend(const Limb& limb, int position, int behind) const {
    return limb.sign * (RecordLevel(position - kBendReach) + RecordLevel(behind) - 2 * RecordLevel(position));
  }

  bool HasSureNotch() const { return IsNotchedP() && noise_ == 0; }

  Limb FirstLimb() const {
    if (p_first_apex_ <= 0) return {p_onset_, p_apex_ - (HasSureNotch() ? kHumpDistance : 0), p_height_, sign_};
    const bool first_phase_counts = p_first_height_ >= 3 || 2 * std::abs(p_first_height_) >= std::abs(p_height_);
    if (first_phase_counts) return {p_onset_, p_first_apex_, p_first_height_, -sign_};
    return {p_first_apex_, p_apex_, p_height_, sign_};
  }

  /// Walks up the limb until the signal has left the noise.
  int FindOnset(const Limb& limb) const {
    int onset = limb.start;
    int sharpest = 0;
    bool sharpest_is_trough = false;
    int risen = 0;
    const auto may_come_later = [&](int i) {
      return i <= limb.apex - 10 || (i <= limb.apex - 5 && sharpest < 2.0 + 2.5 * noise_);
    };
    for (int i = std::max(limb.start - 1, kBendReach + 1); may_come_later(i) && risen < noise_ + 3; ++i) {
      risen = limb.sign * RecordAmplitude(i);
      const int bend = Bend(limb, i, i + kBendReach);
      const bool is_trough = limb.sign * (RecordLevel(i - kBendReach) - RecordLevel(i)) > 2 &&
                             limb.sign * (RecordLevel(i + kBendReach) - RecordLevel(i)) > 2;
      if (bend > sharpest + 1 && (is_trough || !sharpest_is_trough)) {
        sharpest = bend;
        sharpest_is_trough = is_trough;
        onset = i;
      }
      if (risen < 2 && (sharpest < 3 || bend > sharpest)) onset = i;

      // The signal bends back while it is still low: the bend before was a ripple.
      const bool bends_back_low = bend < 0 && i <= limb.apex - 10 && risen < 0.4 * limb.height;
      const bool undoes_bend = bend < -sharpest && (risen < noise_ + 2 || risen < 5);
      if (bends_back_low && (undoes_bend || risen <= 0.25 * limb.height)) {
        sharpest = 0;
        sharpest_is_trough = false;
      }
    }
    return onset;
  }

  /// PQ ends where the QRS first shows in any lead.
  void MeasurePq(int onset) {
    int end = qrs_onset_;
    if (q_apex_ == 0 && r_foot_ > qrs_onset_) end = RoundHalfEven((r_foot_ + qrs_onset_) * 0.5);
    if (onset < common_onset_ && common_onset_ < end) end = common_onset_;
    pq_ = end - onset;
  }

  Limb LastLimb() const {
    const int shift = HasSureNotch() ? kHumpDistance : 0;
    const bool main_phase_is_slight = std::abs(p_height_) < 3 && 2 * std::abs(p_height_) < std::abs(p_first_height_);
    if (p_first_apex_ > 0 && main_phase_is_slight) return {p_apex_, p_first_apex_ + shift, p_first_height_, -sign_};
    const int room = qrs_onset_ - p_apex_;
    const int start = p_end_ > 0 ? int{p_end_} : room >= 10 ? qrs_onset_ - 5 : room > 5 ? p_apex_ + 5 : int{qrs_onset_};
    return {start, p_apex_ + shift, p_height_, sign_};
  }

  /// Walks up the limb, leftwards, to about a third of its height.
  int FindEnd(const Limb& limb, int onset) const {
    const int start_height = limb.sign * RecordAmplitude(limb.start);
    const int least_rise = onset > ExpectedLandmark[Landmark::kPEnd] ? 3 : 2;
    int end = limb.start;
    int sharpest = 0;
    int height = 0;
    for (int i = limb.start; i > limb.apex && (height < 4 || height - start_height < 0.35 * limb.height); --i) {
      height = limb.sign * RecordAmplitude(i);
      const int risen = height - start_height;
      const int bend = Bend(limb, i, std::min<int>(i + kBendReach, qrs_onset_));
      const bool is_low_and_as_sharp = height <= 0.4 * limb.height && (sharpest < 3 || bend >= sharpest);
      const bool undoes_bend =
          bend < -sharpest && i >= limb.apex + 10 && risen < 0.25 * limb.height && risen < noise_ + 2;
      if (bend > sharpest + 1) {
        sharpest = bend;
        end = i;
      } else if (risen < least_rise || is_low_and_as_sharp) {
        end = i;
      } else if (undoes_bend) {
        sharpest = 0;
      }
    }
    return end;
  }

  /// A wave begins and ends at about the same level. If these two points don't, the landmarks may do better.
  int Duration(int onset, int end) const {
    const auto is_flatter = [&](int from, int to) {
      return ChordSlope(onset, end) > 0.2 && from < to && ChordSlope(from, to) < ChordSlope(onset, end);
    };
    if (p_onset_ > 0 && is_flatter(p_onset_, end)) onset = p_onset_;
    const int end_landmark = p_end_ > 0 ? p_end_ : qrs_onset_;
    if (is_flatter(onset, end_landmark)) end = end_landmark;
    return end - onset;
  }

  /// The kind may stem from an earlier measurement, of another wave.
  void TakeBackKindOfSmallWave() const {
    SmallInt& kind = WaveKindCodes[EcgLeadCode::kPShape];
    if ((kind == WaveCode::kUprightP && positive_p_ < kSmallPSize) ||
        (kind == WaveCode::kInvertedP && negative_p_ < kSmallPSize)) {
      kind = WaveCode::kSmallP;
    }
  }

  const int noise_ = AtrialActivityLevel[lead_];
};

}  // namespace

PStep MeasureDuration(PDelineation& search) { return DurationMeasurement(search).Measure(); }

}  // namespace ecg::p_landmarks
