#include "record_analysis/cycles/missed_complex.h"

#include <algorithm>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/r_peaks/lead_walks.h"

namespace ecg {
namespace {

/// Begins at every steep fall, finds the complex around it and judges it by its size, its sharpness and its distance
/// from the complex before the pause.
class MissedComplexSearch {
 public:
  MissedComplexSearch(int mode, int lead, int cycle)
      : confirmation_(mode == kConfirmationSearch),
        lead_(lead),
        previous_peak_(QrsPointTable[kRPeak][lead][cycle - 1]),
        previous_end_(QrsPointTable[kQrsEnd][lead][cycle - 1]) {}

  void Run() {
    while (ComplexSearchPos < AnalysisLimit) {
      ++ComplexSearchPos;
      const int fall = Fall(ComplexSearchPos, ComplexSearchPos + 5);
      if (fall < 8) continue;
      if (fall > kArtefactFall) {
        ComplexSearchPos += 10;
        continue;
      }
      peak_ = ComplexSearchPos;
      trough_ = peak_ + 5;
      if (FindPeakAndTrough()) {
        FindOnset();
        FindEnd();
        Measure();
        if (IsQrs() && amplitude_ > MissedComplexAmplitude[lead_]) Keep();
      }
      ComplexSearchPos = trough_;
      last_trough_ = trough_;
    }
  }

 private:
  enum class FallEnd { kTrough, kWindowEnd, kLaterWave };

  // ---- The points of the complex

  /// False = the complex is cut by the start of the record or by the end of the window.
  bool FindPeakAndTrough() {
    FallEnd fall_end;
    do {
      while (const int step = StepBackToPeak()) peak_ -= step;
      if (peak_ < 5) return false;
      SettleOnExtremes(peak_, trough_);
      fall_end = FollowFall();
    } while (fall_end == FallEnd::kLaterWave);
    if (fall_end == FallEnd::kWindowEnd && trough_ - peak_ < 5) return false;
    SettleOnExtremes(peak_, trough_);
    return true;
  }

  /// Never back to the trough of the complex before.
  int StepBackToPeak() const {
    if (peak_ < 5) return 0;
    if (peak_ - 1 > last_trough_ && Rise(peak_, peak_ - 1) > 0) return 1;
    if (peak_ - 2 > last_trough_ && Rise(peak_, peak_ - 2) > 1) return 2;
    if (peak_ - 3 > last_trough_ && Rise(peak_, peak_ - 3) > 5) return 3;
    return 0;
  }

  /// Goes down to the last trough. A wave on the way that is higher than the peak takes its place.
  FallEnd FollowFall() {
    for (;;) {
      const int t = trough_;
      if (t > AnalysisLimit - 5) return FallEnd::kWindowEnd;
      if (const int step = StepDown(t)) {
        trough_ += step;
        continue;
      }
      if (t > AnalysisLimit - 7) return FallEnd::kWindowEnd;
      if (const int step = StepDownOverNotch(t)) {
        trough_ += step;
        continue;
      }
      if (t > AnalysisLimit - 11) return FallEnd::kWindowEnd;
      if (Rise(peak_, t + 5) > 0) return FallEnd::kTrough;
      if (Fall(t, t + 10) > 10 && Fall(t + 5, t + 10) > 7) {
        if (StepOverWave(10, 5)) return FallEnd::kLaterWave;
        continue;
      }
      if (t > AnalysisLimit - 16) return FallEnd::kWindowEnd;
      if (Rise(peak_, t + 10) > 0) return FallEnd::kTrough;
      if (!FallsBehindWave(t)) return FallEnd::kTrough;
      if (StepOverWave(15, 10)) return FallEnd::kLaterWave;
    }
  }

  /// Passes the next `length` samples when one of them is higher than the peak, which moves there; otherwise fewer.
  bool StepOverWave(int length, int shorter_step) {
    for (int i = trough_; i < trough_ + length; ++i) {
      if (Rise(peak_, i) <= 0) continue;
      peak_ = i;
      trough_ += length;
      return true;
    }
    trough_ += shorter_step;
    return false;
  }

  void FindOnset() {
    onset_ = peak_;
    while (const int step = StepBackToFoot()) onset_ -= step;
  }

  /// One step back down the upstroke of R, 0 = this is its foot. The wider the step, the more it has to descend.
  int StepBackToFoot() const {
    if (onset_ <= 2) return 0;
    if (Fall(onset_, onset_ - 1) > 2) return 1;
    if (Fall(onset_, onset_ - 2) > 3) return 2;
    if (onset_ <= 5) return 0;
    if (Fall(onset_, onset_ - 3) > 6) return 3;
    if (Fall(onset_, onset_ - 5) > 7) return 5;

    // The upstroke halts. That is only a notch or a slur when it is steep again further back.
    if (onset_ <= 15) return 0;
    if (Fall(onset_, onset_ - 10) > 10 && Fall(onset_ - 5, onset_ - 10) > 7) return 5;
    const int fall = Fall(onset_, onset_ - 15);
    const bool goes_on = (fall > 15 && (Fall(onset_ - 10, onset_ - 15) > 10 || Fall(onset_ - 5, onset_ - 15) > 20)) ||
                         (fall > 5 && (Fall(onset_ - 10, onset_ - 15) > 20 || Fall(onset_ - 5, onset_ - 15) > 12));
    return goes_on ? 10 : 0;
  }

  void FindEnd() {
    end_ = trough_;
    while (end_ <= AnalysisLimit - 5 && Rise(onset_, end_) <= 10) {
      const int step = StepToEnd(end_, onset_);
      if (step == 0) break;
      end_ += step;
    }
  }

  // ---- Is it a QRS complex?

  void Measure() {
    amplitude_ = MeasureAmplitude();
    const int fall = Fall(onset_, end_);
    // A QRS complex ends near the level at which it began.
    const bool steps_down =
        (fall > 80 && (2 * fall > amplitude_ || fall > Rise(onset_, peak_))) || 1.25 * fall > amplitude_;
    const bool steps_up = fall < -100 || (fall < -40 && -fall > amplitude_);
    on_baseline_step_ = steps_down || steps_up;
    const int peak_sharpness = Fall(peak_, std::max(peak_ - 10, onset_)) + Fall(peak_, std::min(peak_ + 10, trough_));
    const int trough_sharpness =
        Rise(trough_, std::max(trough_ - 10, peak_)) + Rise(trough_, std::min(trough_ + 10, end_));
    sharpness_ = std::max(peak_sharpness, trough_sharpness);
  }

  /// The largest fall within 5 to 10 samples: a slow fall is no sign of a QRS complex.
  int MeasureAmplitude() const {
    if (trough_ - peak_ <= 10) return Fall(peak_, trough_);
    int largest = 0;
    for (int i = peak_; i <= trough_ - 10; ++i) {
      for (int j = i + 5; j <= i + 10; ++j) largest = std::max(largest, Fall(i, j));
    }
    return largest;
  }

  bool IsQrs() const {
    const int reference = ComplexSearchRefAmp;
    const int from_peak = peak_ - previous_peak_;
    const bool tiny = amplitude_ < 0.625 * reference && amplitude_ < 26;
    const bool low_and_blunt = amplitude_ < 1 / 1.85 * reference && amplitude_ < 50 && sharpness_ < 45;

    if (IsSpike(peak_, trough_, amplitude_, on_baseline_step_)) return false;
    if (tiny || (!confirmation_ && low_and_blunt)) return false;
    if (from_peak < 50 && !on_baseline_step_) return false;  // within 200 ms the ventricles are still refractory
    if (amplitude_ > reference) return true;
    if (from_peak < 125 && on_baseline_step_) return false;
    return !MayBeTWave();
  }

  /// A T wave is lower, wider and blunter than a QRS complex. The nearer a wave is to the complex before, the fewer of
  /// these signs it may show.
  bool MayBeTWave() const {
    const int reference = ComplexSearchRefAmp;
    const int reference_width = RefQrsWidth[lead_];
    const int from_peak = peak_ - previous_peak_;
    const int gap = onset_ - previous_end_;
    const int width = trough_ - onset_;
    const bool small = amplitude_ < 1 / 1.3 * reference;
    const bool wide = width > 38 && amplitude_ < 200;
    const bool small_and_blunt = small && sharpness_ < 60;

    const bool early_and_widened = from_peak < 100 && width > 1.5 * reference_width;
    if (!confirmation_ && early_and_widened && (wide || (width > 25 && small_and_blunt))) return true;

    const bool very_near = gap < 40 || from_peak < 70;
    if (very_near && (small || wide)) return true;
    const bool near = gap < 55 || from_peak < 81;
    if (near) return small_and_blunt || (wide && sharpness_ < 70);

    const bool very_wide = width > 2 * reference_width && width > 50;
    const bool low = small && amplitude_ < 100;
    return from_peak < 125 && very_wide && low && sharpness_ < 70;
  }

  // ---- The result

  void Keep() {
    const int r_amplitude = Rise(onset_, peak_);
    const int s_amplitude = Rise(trough_, end_);
    MissedComplexAmplitude[lead_] = LimitedAmplitude(amplitude_);
    MissedComplexPeak[lead_] = peak_;
    MissedComplexTrough[lead_] = trough_;
    MissedComplexOnset[lead_] = onset_;
    MissedComplexEnd[lead_] = end_;
    MissedComplexWidth[lead_] = end_ - onset_;
    MissedComplexRAmplitude[lead_] = LimitedAmplitude(r_amplitude);
    MissedComplexSAmplitude[lead_] = LimitedAmplitude(s_amplitude);

    const QrsExtent qrs{onset_, peak_, trough_, end_};
    if (r_amplitude > 0) MissedComplexRWidth[lead_] = MeasureRWidth(qrs, r_amplitude, OnTie::kOuter);
    if (s_amplitude > 0) MissedComplexSWidth[lead_] = MeasureSWidth(qrs, s_amplitude);
  }

  const bool confirmation_;
  const int lead_;
  const int previous_peak_;
  const int previous_end_;

  int last_trough_ = 0;  // of the complex examined before this one
  int peak_ = 0;
  int trough_ = 0;
  int onset_ = 0;
  int end_ = 0;
  int amplitude_ = 0;
  int sharpness_ = 0;
  bool on_baseline_step_ = false;
};

}  // namespace

void SearchMissedComplex(int mode, int lead, int cycle) { MissedComplexSearch(mode, lead, cycle).Run(); }

}  // namespace ecg
