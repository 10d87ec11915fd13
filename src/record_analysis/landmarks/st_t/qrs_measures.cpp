/*
 * Measures the Q, R and S waves of one cycle in one lead from landmarks already placed, and stores
 * heights, depths and durations in LandmarkLevel. The steps also correct the landmarks and wave
 * codes as they go, so their order matters. The Q step fixes where the first positive wave begins,
 * and the R step measures from there and decides whether a second peak stays a wave of its own.
 * The S depths and the durations are then taken from the waves that are left.
 */
#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/landmarks/st_t/st_t_steps.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::right_side {
namespace {

class QrsMeasures : StTStep {
 public:
  using StTStep::StTStep;

  void MeasureQ();
  void MeasureR();
  void MeasureSDepths();
  void MeasureDurations();

 private:
  int QStart() const;

  void MeasureOnlyR(const WavePoint& r, int parameter);
  bool SecondRIsJNotch() const;
  void TakeAsJNotch();
  void TakeAsNotchOfS();
  bool PeaksAreApart() const;
  void MergePeaks();
  void MeasureRsr();

  int SteepPartEnd() const;
  void MeasureSDuration(int qrs_end);
  int SWidth() const;

  /// Where the signal meets the baseline between a trough and a peak.
  int Crossing(const WavePoint& trough, const WavePoint& peak) const {
    return InterpolateToBaseline(lead_, trough.landmark, peak.landmark);
  }
  int EndOfR(const WavePoint& r) const {
    // Without a last S below zero the R wave lasts until the J point.
    return last_s_.IsSet() && last_s_.height < 0 ? Crossing(last_s_, r) : int{j_point_.at};
  }
  /// Where the fall of the second R ends, and how high and long it is.
  const WavePoint& FallEnd() const { return last_s_.IsSet() ? last_s_ : j_point_; }
  int FallHeight() const { return second_r_.height - FallEnd().height; }
  int FallLength() const { return FallEnd().at - second_r_.at; }

  void NoteSecondRIsGone() {
    if (r_code_ == WaveCode::kRsr) {
      r_code_ = WaveCode::kHasR;
    } else {
      end_code_ = WaveCode::kEndBehindS;
    }
  }
  void SetHeightOfSingleR() {
    LandmarkLevel[EcgParameter::kFirstR] = r_.height;
    LandmarkLevel[EcgParameter::kR] = r_.height;
  }

  /// Where the first positive wave begins.
  int q_end_ = 0;
  /// Samples that the complex spends above and below the baseline.
  int r_width_ = 0;
  // MeasureRsr sets it to the trough between the peaks, and MeasureSDuration then adds a last S
  // below zero; for a QS it is the whole complex.
  int s_width_ = 0;
};

// ---- Q

void QrsMeasures::MeasureQ() {
  const bool is_small_r_before_s = r_.height > 4 && r_.height < 40 && -s_.height > r_.height;
  if (is_small_r_before_s) delta_code_ = 0;

  // Stays at the foot of R unless a Q at least 3 deep is found; a shallower one is stored as depth
  // 0 and gets no duration here.
  q_end_ = r_foot_.at;
  if (q_.IsSet() && qrs_onset_.IsSet()) {
    const int depth = -q_.height >= 3 ? -q_.height : 0;
    LandmarkLevel[EcgParameter::kQ] = depth;
    if (depth > 0) {
      const WavePoint& peak = r_.IsSet() ? r_ : second_r_;
      q_end_ = peak.IsSet() ? Crossing(q_, peak) : int{j_point_.at};
      LandmarkLevel[EcgParameter::kQDuration] = q_end_ - QStart();
    }
  }
  // Pre-excitation leaves no room for a real Q wave.
  if (q_.height <= -10 || (q_.height <= 7 && LandmarkLevel[EcgParameter::kQDuration] >= 7)) delta_code_ = 0;

  // A last S above zero behind a positive second R is no trough below the baseline, so the J point
  // takes its place before MeasureR looks for the end of the fall.
  const bool last_s_is_no_wave = second_r_.height > 0 && last_s_.IsSet() && last_s_.height > 0;
  if (last_s_is_no_wave) j_point_.TakeOver(last_s_);
}

/// The last sample before the signal is clearly below the baseline.
int QrsMeasures::QStart() const {
  const LevelLine baseline = CurrentBaseline();
  const int first = qrs_onset_.at - 1;
  for (int i = first; i <= q_.at; ++i) {
    // The lower bound matters when the very first sample is already more than 2 below the
    // baseline. With the onset at 100 the scan begins at 99: a drop found at 103 gives 102, one
    // found at 99 gives 99.
    if (static_cast<float>(RecordLevel(i)) - baseline.LevelAt(i) < -2.0F) return std::max(i - 1, first);
  }
  return q_.at;
}

// ---- R

void QrsMeasures::MeasureR() {
  // The order of the cases counts: a low second peak with a short, small fall is a J notch before
  // it can be a notch of S, and the last two cases rely on both peaks being set.
  if (!second_r_.IsSet()) {
    MeasureOnlyR(r_, EcgParameter::kFirstR);
  } else if (!r_.IsSet()) {
    MeasureOnlyR(second_r_, EcgParameter::kSecondR);
  } else if (SecondRIsJNotch()) {
    TakeAsJNotch();
  } else if (second_r_.height < 5) {
    TakeAsNotchOfS();
  } else if (!PeaksAreApart()) {
    MergePeaks();
  } else {
    MeasureRsr();
  }
}

// An R that is not above zero stores no height and leaves r_width_ at 0.
void QrsMeasures::MeasureOnlyR(const WavePoint& r, int parameter) {
  if (r.height > 0) {
    LandmarkLevel[parameter] = r.height;
    LandmarkLevel[EcgParameter::kR] = r.height;
    r_width_ = EndOfR(r) - q_end_;
  }
  r_code_ = LandmarkLevel[EcgParameter::kR] > 0 ? WaveCode::kHasR : WaveCode::kNoR;
}

/// A peak from which the signal hardly falls. In V1 and V2 even a small r' means something.
bool QrsMeasures::SecondRIsJNotch() const {
  // A fall of 12 within 8 samples can thus be a J notch in other leads, but remains a second R in
  // V1 and V2.
  const int highest = lead_ == kLeadV1 || lead_ == kLeadV2 ? 5 : 15;
  return FallHeight() <= highest && FallLength() <= 10 && last_s_.height >= 0 && j_code_ <= WaveCode::kJWave;
}

void QrsMeasures::TakeAsJNotch() {
  // Both are read first, because they depend on second_r_ and j_point_, which change below.
  const int height = FallHeight();
  const int length = FallLength();
  if (j_point_.at - second_r_.at > 6 && height <= 10) {  // its slow fall is the ST segment already
    // The old J point is kept as the ST point before it is overwritten.
    if (!st_point_.IsSet()) st_point_.at = j_point_.at;
    j_point_.at = second_r_.at;
  }
  r_code_ = WaveCode::kHasR;
  end_code_ = WaveCode::kEndBehindS;
  // A fall of 3 needs 2 samples to count as a J wave, a fall of 2 needs 3.
  if ((height > 2 && length > 1) || (height == 2 && length > 2)) j_code_ = WaveCode::kJWave;
  if (height > 10 && length > 2) notch_code_ = WaveCode::kNotchedQrs;

  second_r_.Clear();
  SetHeightOfSingleR();
  last_s_.TakeOver(s_);
  // Must follow the change of last_s_, since the trough behind R is now the last S and bounds the
  // R wave.
  r_width_ = Crossing(last_s_, r_) - q_end_;
}

/// The second R hardly passes the baseline: the deeper of its two troughs is the S wave.
void QrsMeasures::TakeAsNotchOfS() {
  if (qrs_onset_.height - 10 > r_.height) delta_code_ = WaveCode::kDeltaWave;
  NoteSecondRIsGone();

  // How long the signal stays within the levels of the notch.
  int first = second_r_.at;
  while (first > s_.at && Level(first - 1) > Level(FallEnd()) - 3) --first;
  int last = FallEnd().at;
  while (last < j_point_.at && Level(last + 1) < Level(second_r_) + 3) ++last;
  // A second R at 2 between troughs at -4 and -3 rises by 6 and 5, so it is a notch however short
  // it is.
  const bool is_high = second_r_.height - s_.height >= 5 && second_r_.height - last_s_.height >= 5;
  if (last - first >= 2 || is_high) notch_code_ = WaveCode::kNotchedQrs;

  second_r_.Clear();
  SetHeightOfSingleR();
  // The deeper trough ends up in last_s_, and r_width_ is measured to that one.
  if (!last_s_.IsSet() || s_.height < last_s_.height) last_s_.CopyFrom(s_);
  s_.Clear();
  r_width_ = Crossing(last_s_, r_) - q_end_;
}

/// They are when the trough between them goes below the baseline, or is at least deep.
bool QrsMeasures::PeaksAreApart() const {
  // Above -5 the trough must lie 20 below both peaks. Peaks of 40 and 36 are apart with a trough
  // at 12, but not with one at 18, where the second rise is only 18.
  if (s_.height <= -5) return true;
  const bool trough_is_deep = r_.height - s_.height >= 20 && second_r_.height - s_.height >= 20;
  const bool peaks_are_high = FallHeight() >= 40 && r_.height - AtrialActivityLevel[lead_] >= 10;
  return trough_is_deep && (peaks_are_high || s_.height <= 15);
}

void QrsMeasures::MergePeaks() {
  NoteSecondRIsGone();
  const int first_fall = r_.height - s_.height;
  const int second_rise = second_r_.height - s_.height;
  // With peaks of 20 and 60 and a trough at 12, the first fall is 8 and the first peak a mere step
  // on the way up.
  const bool first_is_step_of_upstroke = second_r_.height - r_.height > 30 && first_fall < 12;
  if (first_is_step_of_upstroke && s_.height > MinWaveHeight) delta_code_ = WaveCode::kDeltaWave;

  const auto is_clear_limb = [](int length, int height) { return length >= 4 || (length >= 2 && height >= 3); };
  if (is_clear_limb(s_.at - r_.at, first_fall) && is_clear_limb(second_r_.at - s_.at, second_rise) && r_.height >= 6) {
    notch_code_ = WaveCode::kNotchedQrs;
  }

  s_.Clear();
  // Measured from the second peak, as the merged wave lasts until that one ends; hence before
  // second_r_ is cleared. The higher peak then stands for the whole wave.
  r_width_ = EndOfR(second_r_) - q_end_;
  if (r_.height < second_r_.height) r_.CopyFrom(second_r_);
  second_r_.Clear();
  SetHeightOfSingleR();
}

void QrsMeasures::MeasureRsr() {
  // MeasureSDepths negates this height, so a trough above the baseline would otherwise be stored
  // as a negative depth.
  if (s_.height > 0) s_.height = 0;
  r_code_ = WaveCode::kRsr;
  if (r_.height > 0) LandmarkLevel[EcgParameter::kFirstR] = r_.height;
  LandmarkLevel[EcgParameter::kSecondR] = second_r_.height;
  LandmarkLevel[EcgParameter::kR] = std::max<int>(r_.height, second_r_.height);

  s_width_ = Crossing(s_, second_r_) - Crossing(s_, r_);
  // With q_end_ at 100, crossings at 112 and 118 and the end at 130, the trough takes 6 samples
  // and the two R waves 24.
  r_width_ = EndOfR(second_r_) - q_end_ - s_width_;
}

// ---- S

void QrsMeasures::MeasureSDepths() {
  const int last_depth = std::max(-last_s_.height, 0);
  const int first_depth = s_.IsSet() ? -s_.height : 0;
  LandmarkLevel[EcgParameter::kFirstS] = first_depth;
  LandmarkLevel[EcgParameter::kSecondS] = last_depth;
  LandmarkLevel[EcgParameter::kS] = std::max(first_depth, last_depth);
  if (notch_code_ != WaveCode::kSecondR && first_depth > 0 && last_depth > 0) notch_code_ = WaveCode::kNotchedQrs;

  if (r_code_ != WaveCode::kRsr) return;
  // kRsr only lasts from MeasureRsr to here; afterwards the notch code tells of the second R.
  r_code_ = WaveCode::kHasR;
  const float first_r = LandmarkLevel[EcgParameter::kFirstR];
  const float second_r = LandmarkLevel[EcgParameter::kSecondR];
  // After a first R of 8 a second one of 6 counts, being more than half as high; after one of 14
  // it does not.
  if (first_r > 3 && (second_r > 10 || (second_r > 5 && second_r > 0.5F * first_r))) {
    notch_code_ = WaveCode::kSecondR;
  } else if (last_depth > 3) {
    notch_code_ = WaveCode::kNotchedQrs;
  }
}

// ---- Durations

void QrsMeasures::MeasureDurations() {
  const int qrs_end = SteepPartEnd();
  const int duration = qrs_end - r_foot_.at;
  LandmarkLevel[EcgParameter::kQrs] = duration;
  if (last_s_.IsSet() || (s_.IsSet() && s_.height < 0)) MeasureSDuration(qrs_end);
  LandmarkLevel[EcgParameter::kRMinusSWidth] = r_width_ - s_width_;

  MeasureRWaveWidth(lead_);
  LandmarkLevel[EcgParameter::kSWidth] = SWidth();
  for (const int parameter : {EcgParameter::kRWidth, EcgParameter::kSWidth}) {
    // A width that is negative or longer than the whole QRS is discarded as 0.
    Single& width = LandmarkLevel[parameter];
    if (width < 0 || width > static_cast<float>(duration)) width = 0;
  }
}

/// The J point less the flat run before it, which takes at most 70 % of the last limb.
int QrsMeasures::SteepPartEnd() const {
  int last_wave = j_point_.at;
  // The waves are listed in order of time, so the last one set wins.
  for (const WavePoint* wave : {&r_, &s_, &second_r_, &last_s_}) {
    if (wave->IsSet()) last_wave = wave->at;
  }
  // With the J point at 130 and the last wave at 110, the end moves back to 116 at most.
  const int earliest = j_point_.at - RoundHalfEven(0.7 * (j_point_.at - last_wave));
  int end = j_point_.at;
  for (int i = end - 1; i >= earliest; --i) {
    if (!HasValue(i)) continue;
    // Compares with the latest end, not with the J point, and allows less than 3 per sample;
    // across one sample without a value the difference may therefore reach 5.
    if (std::abs(Level(i) - Level(end)) >= 3 * (end - i)) break;
    end = i;
  }
  return end;
}

void QrsMeasures::MeasureSDuration(int qrs_end) {
  const bool has_second_r = second_r_.height > 0;
  if (r_.height <= 0 && !has_second_r) {  // QS
    s_width_ = qrs_end - r_foot_.at;
    LandmarkLevel[EcgParameter::kSDuration] = s_width_;
    return;
  }
  // A last S runs from its crossing to the end of the QRS. Otherwise the first S is measured, up
  // to the second R if there is one.
  const int duration = last_s_.IsSet() ? qrs_end - Crossing(last_s_, has_second_r ? second_r_ : r_)
                                       : (has_second_r ? Crossing(s_, second_r_) : qrs_end) - Crossing(s_, r_);
  LandmarkLevel[EcgParameter::kSDuration] = duration;
  if (last_s_.height < 0) s_width_ += duration;
}

/// Width of the main S wave at half its depth, 0 = there is none.
int QrsMeasures::SWidth() const {
  if (!s_.IsSet() && !last_s_.IsSet()) return 0;
  const bool last_is_own_wave = last_s_.height <= s_.height || second_r_.height >= 10;
  const bool last_is_deep = 3 * last_s_.height <= s_.height || last_s_.height < -19;
  // With S at -12, a second R of 12 and a last S at -6, the last S is taken, as three times its
  // depth reaches 18; at -3 it reaches only 9 and S is kept.
  const bool takes_last = !s_.IsSet() || (last_s_.IsSet() && last_is_own_wave && last_is_deep);
  const WavePoint& trough = takes_last ? last_s_ : s_;

  // Half the depth counts from the level at the QRS onset: 5 there and a trough of -30 give -10.
  const int half_level = RecordLevel(qrs_onset_.at) + RoundHalfEven(trough.height * 0.5);
  const auto is_within = [&](int position, const WavePoint& edge) {
    return RecordLevel(position) <= half_level && RecordLevel(edge.at) - RecordLevel(position) >= 10;
  };
  int first = takes_last && second_r_.IsSet() && second_r_.height > 10 ? int{second_r_.at} : r_.AtOr(qrs_onset_);
  while (first < trough.at && !is_within(first, qrs_onset_)) ++first;
  int last = j_point_.at;
  while (last > trough.at && !is_within(last, j_point_)) --last;
  // Both ends are included, so the width is 1 when neither scan meets a low enough sample before
  // the trough.
  return last - first + 1;
}

}  // namespace

// One object has to run all four steps, because q_end_ and the two widths pass from step to step
// inside it.
void MeasureQrsWaves(StTCycle& st_t) {
  QrsMeasures measures(st_t);
  DropFalseFirstR(st_t);
  measures.MeasureQ();
  DropAtrialWavesFromQrs(st_t);
  measures.MeasureR();
  measures.MeasureSDepths();
  measures.MeasureDurations();
}

}  // namespace ecg::right_side
