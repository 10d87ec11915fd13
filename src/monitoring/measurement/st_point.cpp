// Where ST is measured in the beat under analysis, and in which leads. A lead has to be quiet, its baseline steady, and
// a J point (the QRS end) off the baseline must not be the work of a misplaced QRS onset or end.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/current_beat.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/measurement/repolarization.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

// The drift of a baseline that still allows to measure ST, and its change from one beat to the next: per 5 ms.
constexpr double kSteepestDrift = 0.6;
constexpr double kLargestDriftChange = 0.8;

bool IsQuietAndGood(int lead, int form) {
  const QrsComplex& current = CurrentComplex();
  const bool quiet = current.ComplexNoiseSumNear[lead] < 50 && current.ComplexNoiseMaxNear[lead] < 40;
  const bool known_form = current.MatchStatus == kCurrentFormMatch || form == kChangedForm;
  return quiet && current.LeadCodes[lead] >= (known_form ? kGoodLead : kVeryGoodLead) &&
         IsPosition(current.WavePoints[lead][kQrsEndPoint]);
}

/// Tells whether the complex may have the ST and T of the present rhythm.
bool HasNoOtherForm(const QrsComplex& complex) {
  return complex.MatchStatus == kNoFormMatch || complex.MatchStatus == kCurrentFormMatch;
}

/// How far a sample lies above the line through `origin` with this slope per 5 ms.
int AboveLine(const WindowLead& signal, int position, int origin, float slope) {
  const float line = static_cast<float>(signal[origin]) + slope / RateFactor * static_cast<float>(position - origin);
  return RoundHalfEven(static_cast<float>(signal[position]) - line);
}

// ---- The baseline, seen at the onsets, in the ST segments and behind the T waves

bool OnsetsAreSteady(int lead) {
  const float slope = CommonOnsetSlope[lead][kToNextBeat];
  const float change = CommonOnsetSlope[lead][kFromPreviousBeat] - slope;
  return !(std::abs(slope) > kSteepestDrift || std::abs(change) > kLargestDriftChange);
}

bool StSegmentsAreSteady(const WindowLead& signal) {
  const int qrs_duration = WaveOffsets[kQrsDuration];
  const int current = CurrentComplex().Onset + qrs_duration + Dur60;
  const int previous = PreviousComplex().Onset + qrs_duration + Dur60;
  const int next = LatestComplex().Onset + qrs_duration + 12;

  const float before = HasNoOtherForm(PreviousComplex()) ? signal.Slope(previous, current) : 0.0F;
  if (std::abs(before) > kSteepestDrift) return false;
  return !HasNoOtherForm(LatestComplex()) || std::abs(before - signal.Slope(current, next)) <= kLargestDriftChange;
}

bool TpSegmentsAreSteady(const WindowLead& signal) {
  const QrsComplex& current = CurrentComplex();
  const int next_onset = LatestComplex().Onset;
  const int behind_t = current.Onset + CurrentQt + Dur20;
  const int longer_t = HasNoOtherForm(PreviousComplex()) ? 0 : int{Dur80};
  const int previous = std::min(PreviousComplex().Onset + CurrentQt + Dur20 + longer_t, current.Onset - Dur20);
  const float slope = signal.Slope(previous, std::min(behind_t, next_onset - Dur20));
  if (std::abs(slope) > kSteepestDrift) return false;

  const auto is_on_line = [&](int position) {
    if (next_onset - position < Dur20) position = next_onset - 2;
    return std::abs(AboveLine(signal, position, previous, slope)) <= 30;
  };
  return is_on_line(behind_t) || (IsPosition(current.TEnd) && is_on_line(current.TEnd));
}

// ---- The J point

/// Judges the deviation of the J point from the level of the onset. It is doubted when half of it goes away with
/// another onset or end near by.
class JPointCheck {
 public:
  explicit JPointCheck(int lead)
      : signal_(lead),
        points_(CurrentComplex().WavePoints[lead]),
        onset_(CurrentComplex().Onset),
        j_point_(CurrentComplex().QrsEnd),
        deviation_(AboveLine(signal_, j_point_, onset_, CommonOnsetSlope[lead][kToNextBeat])) {}

  bool IsTrustworthy() const {
    if (std::abs(deviation_) <= 5 || HasFlatPqSegment()) return true;
    const int own_onset = points_[kOnsetPoint];
    const int own_end = points_[kQrsEndPoint];
    const bool begins_earlier = IsPosition(own_onset) && own_onset < onset_ && ExplainsHalf(own_onset, onset_);
    const bool ends_later = own_end > j_point_ && ExplainsHalf(j_point_, own_end);
    return !begins_earlier && !ends_later && !HasWaveBeforeOnset() && !RecoversAtOnce();
  }

 private:
  /// How far one sample lies beyond the other, in the direction of the deviation.
  int Beyond(int position, int other) const { return (deviation_ > 0 ? 1 : -1) * (signal_[position] - signal_[other]); }
  bool ExplainsHalf(int position, int other) const { return 2 * Beyond(position, other) > std::abs(deviation_); }

  /// A level stretch right before the QRS proves that the onset lies on the baseline.
  bool HasFlatPqSegment() const {
    const double tolerance = 0.4 * std::abs(deviation_);
    for (int last = onset_; last >= onset_ - Dur30; --last) {
      int first = last;
      while (first - 1 > last - Dur60 && std::abs(signal_[first - 1] - signal_[last]) <= tolerance) --first;
      if (last - first > Dur35) return true;
    }
    return false;
  }

  /// From where on the signal before the QRS may show the true baseline; the onset when nowhere.
  int PqSearchStart() const {
    const int pq = BeatPQ[CurrentBeat];
    const int p_duration = BeatPDuration[CurrentBeat];
    if (pq == 0 || p_duration == 0) return onset_ - Dur60;

    const int p_onset = onset_ - pq;
    const int p_end = p_onset + p_duration;
    if (p_end < onset_ - Dur60) return onset_ - Dur60;
    if (pq < Dur120 || ExplainsHalf(p_onset, onset_)) return p_onset;
    if (p_end < onset_ - Dur30) return p_end;
    return p_end < onset_ && Beyond(p_end, onset_) > 0 ? p_end - 1 : onset_;
  }

  bool HasWaveBeforeOnset() const {
    return deviation_ < 0 ? HasDipBeforeOnset(PqSearchStart()) : HasHumpBeforeOnset(PqSearchStart());
  }

  bool HasDipBeforeOnset(int start) const {
    for (int x = onset_ - 1; x > start; --x) {
      if (ExplainsHalf(x, onset_)) return true;
      if (signal_[x] < signal_[j_point_]) break;
    }
    return false;
  }

  /// What reaches the J point or the level at the start is the P wave.
  bool HasHumpBeforeOnset(int start) const {
    const int ceiling = std::min(signal_[j_point_], signal_[start]);
    for (int x = onset_ - 1; x > start && signal_[x] < ceiling; --x) {
      if (ExplainsHalf(x, onset_)) return true;
    }
    return false;
  }

  /// Then the J point still lies on the last wave of the QRS.
  bool RecoversAtOnce() const {
    for (int x = j_point_ + 1; x < j_point_ + Dur30; ++x) {
      if (ExplainsHalf(j_point_, x)) return true;
      if (Beyond(onset_, x) > 0) break;
    }
    return false;
  }

  const WindowLead signal_;
  const WavePointTable& points_;
  const int onset_;
  const int j_point_;
  const int deviation_;
};

/// At most 80 ms, and less as the heart beats faster and T comes earlier.
int StOffsetForRate() {
  return std::min<int>(RoundHalfEven(Dur100 * std::sqrt(static_cast<double>(ReferenceRR) / Dur1000)), Dur80);
}

}  // namespace

void FindStPoint(int form) {
  const int onset = CurrentComplex().Onset;
  const bool has_neighbours = IsPosition(PreviousComplex().Onset) && IsPosition(LatestComplex().Onset);
  if (!IsPosition(onset) || !has_neighbours || !HasOtherClass(CurrentBeat, kUncertainVentricularBeat)) return;

  const int qrs_end = BeatQrsEnd[CurrentBeat];
  const int wider_than_form = qrs_end - WindowOffset - onset - QrsWidthOfForm(form);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const WindowLead signal(lead);
    if (!IsQuietAndGood(lead, form)) continue;
    if (!OnsetsAreSteady(lead) || !StSegmentsAreSteady(signal) || !TpSegmentsAreSteady(signal)) continue;

    StPointOffset = StOffsetForRate();
    if (wider_than_form > 0.5 * StPointOffset || !JPointCheck(lead).IsTrustworthy()) continue;

    BeatStDeviation[CurrentBeat][lead] = kStLeadChosen;
    Integer& st_point = BeatStPoint[CurrentBeat];
    if (st_point == 0 || st_point > qrs_end + StPointOffset) st_point = qrs_end + StPointOffset;
  }
}

}  // namespace ecg
