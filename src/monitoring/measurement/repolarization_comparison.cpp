// ST and T of two complexes in one lead, sample by sample.

#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/measurement/repolarization.h"
#include "monitoring/sloping_line.h"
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

/// The line from the onset of a complex to the end of the compared stretch.
SlopingLine Chord(const WindowLead& signal, int onset, int length) {
  return {onset, signal[onset],
          static_cast<float>(signal[onset + length] - signal[onset]) / static_cast<float>(length)};
}

/// The samples from `first` to `last` against a line. Index 0 is `first`.
class LevelledCurve {
 public:
  LevelledCurve(const WindowLead& signal, const SlopingLine& line, int first, int last)
      : samples_(signal.Stretch(first - kReach, last + kReach)), line_(line, first, last) {}

  int operator[](int i) const { return samples_[i + kReach] - line_[i]; }
  bool IsFlatAt(int i) const { return std::abs(samples_[i + 2 * kReach] - samples_[i]) <= 7; }

 private:
  /// Flatness is judged over so many samples to both sides.
  static constexpr int kReach = 2;

  SignalStretch samples_;
  LineStretch line_;
};

/// 0 on a flank, where the smallest shift makes a large difference.
inline int DifferenceAt(const LevelledCurve& a, const LevelledCurve& b, int i) {
  const bool a_is_flat = a.IsFlatAt(i);
  const bool b_is_flat = b.IsFlatAt(i);
  return (a[i] - b[i]) * (a_is_flat & b_is_flat);  // no branch: a loop takes several samples at a time
}

constexpr int kSmallDifference = 10;

/// The runs of large differences of one sign.
int CountRuns(const LevelledCurve& a, const LevelledCurve& b, int count) {
  int runs = 0;
  int run_sign = 0;
  for (int i = 0; i < count; ++i) {
    const int difference = DifferenceAt(a, b, i);
    const int sign = difference > 0 ? 1 : -1;
    if (std::abs(difference) > kSmallDifference && sign != run_sign) {
      run_sign = sign;
      ++runs;
    }
  }
  return runs;
}

RepolarizationComparison Compare(const LevelledCurve& a, const LevelledCurve& b, int count) {
  int highest = 0;
  int lowest = 0;
  for (int i = 0; i < count; ++i) {
    const int difference = DifferenceAt(a, b, i);
    highest = std::max(highest, difference);
    lowest = std::min(lowest, difference);
  }
  // It takes large differences of both signs to make more than one run.
  const int signs = (highest > kSmallDifference) + (lowest < -kSmallDifference);
  return {.max_difference = std::min(std::max(highest, -lowest), 32'000),
          .sign_changes = signs < 2 ? signs : CountRuns(a, b, count)};
}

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

  const WindowLead signal(lead);
  const auto curve = [&](int onset, int shift) {
    return LevelledCurve(signal, Chord(signal, onset, length), onset + shift + start, onset + shift + length);
  };
  return Compare(curve(a.Onset, shift_a), curve(b.Onset, shift_b), length - start + 1);
}

}  // namespace ecg
