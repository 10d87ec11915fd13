// ST and T of two complexes in one lead, sample by sample.

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/measurement/repolarization.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

/// 1 or -1 for a T wave whose first phase is clear and the larger one, else 0.
int ClearTDirection(const QrsComplex& complex, int lead) {
  const int first = complex.SetA[lead][kFirstTElement];
  if (std::abs(first) <= std::max(20, std::abs(complex.SetA[lead][kSecondTElement]))) return 0;
  return first > 0 ? 1 : -1;
}

/// How much later T peaks in `a` than in `b`, where it is the same wave that has only moved with the heart rate.
int TDelay(const QrsComplex& a, const QrsComplex& b, int lead) {
  const int direction = ClearTDirection(a, lead);
  if (direction == 0 || direction != ClearTDirection(b, lead)) return 0;
  const int delay = (a.WavePoints[lead][kFirstTPoint] - a.Onset) - (b.WavePoints[lead][kFirstTPoint] - b.Onset);
  return std::abs(delay) < 20 ? delay : 0;
}

/// How far behind its onset a complex can be compared. The signal behind the newest one may not have arrived yet.
int ComparableLength(int complex, int shift) {
  if (complex == kNewComplex) return CurrentQt - Dur100 + shift;
  return std::min(CurrentQt + Dur50 + shift, ComplexWindow[complex - 1].Onset - ComplexWindow[complex].Onset);
}

/// A complex against the line from its onset to the end of the compared stretch, read `shift` samples later.
class LevelledCurve {
 public:
  LevelledCurve(int lead, int onset, int length, int shift)
      : signal_(lead),
        onset_(onset),
        shift_(shift),
        slope_(static_cast<float>(signal_[onset + length] - signal_[onset]) / static_cast<float>(length)) {}

  int operator[](int i) const {
    return signal_[onset_ + shift_ + i] - signal_[onset_] - RoundHalfEven(slope_ * static_cast<float>(shift_ + i));
  }
  bool IsFlatAt(int i) const {
    return std::abs(signal_[onset_ + shift_ + i + 2] - signal_[onset_ + shift_ + i - 2]) <= 7;
  }

 private:
  WindowLead signal_;
  int onset_;
  int shift_;
  float slope_;
};

}  // namespace

RepolarizationComparison CompareRepolarization(int lead, int complex_a, int complex_b) {
  const QrsComplex& a = ComplexWindow[complex_a];
  const QrsComplex& b = ComplexWindow[complex_b];
  const bool signal_is_gone = a.Onset < kFirstKeptPosition || b.Onset < kFirstKeptPosition;
  if (signal_is_gone || !IsPosition(a.QrsEnd) || !IsPosition(b.QrsEnd)) return {};

  const int delay = TDelay(a, b, lead);
  const int shift_a = std::max(delay, 0);
  const int shift_b = std::max(-delay, 0);
  const int start = std::max(a.QrsEnd - a.Onset, b.QrsEnd - b.Onset);
  const int length = std::min(ComparableLength(complex_a, shift_a), ComparableLength(complex_b, shift_b));
  if (length <= std::max(start, 0)) return {};

  const LevelledCurve curve_a(lead, a.Onset, length, shift_a);
  const LevelledCurve curve_b(lead, b.Onset, length, shift_b);
  RepolarizationComparison result;
  int run_sign = 0;
  for (int i = start; i <= length; ++i) {
    // On a flank the smallest shift makes a large difference.
    if (!curve_a.IsFlatAt(i) || !curve_b.IsFlatAt(i)) continue;
    const int difference = curve_a[i] - curve_b[i];
    const int sign = difference > 0 ? 1 : -1;
    result.max_difference = std::max(result.max_difference, std::abs(difference));
    if (std::abs(difference) > 10 && sign != run_sign) {
      run_sign = sign;
      ++result.sign_changes;
    }
  }
  result.max_difference = std::min(result.max_difference, 32'000);
  return result;
}

}  // namespace ecg
