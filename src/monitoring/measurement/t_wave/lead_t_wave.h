#pragma once

#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/sloping_line.h"
#include "monitoring/window_samples.h"

namespace ecg::t_wave {

// The steps of MeasureComplexLeads. Each lead gets a window for its T wave with a baseline through it, then the one or
// two phases of T, the end of T, the U wave and the place where T leaves the ST segment. At last the leads agree on QT.

/// The rounded mean of an odd number of samples. It never lies halfway between two whole numbers. Counted from the
/// lowest sample there can be, the sum has no sign, and the division rounds the same way on both sides of 0.
template <int Count>
int MeanOfOdd(int sum) {
  static_assert(Count % 2 == 1);
  constexpr int kLowestSample = -32'768;
  return static_cast<int>(static_cast<unsigned>(sum - Count * kLowestSample + Count / 2) / Count) + kLowestSample;
}

/// The largest deviation of T from the baseline in one direction.
struct Phase {
  /// 1 = above the baseline, -1 = below it.
  int sign;
  /// Signed; 0 = T has no such phase.
  int amplitude = 0;
  int position = kNoPosition;

  bool Exists() const { return amplitude != 0; }
  int Size() const { return std::abs(amplitude); }
  void Remove() { amplitude = 0; }
};

/// What is known of the T wave of one lead while it is measured.
struct LeadTWave {
  LeadTWave(int complex_number, int lead_position);

  const int number;
  const int lead;
  QrsComplex& complex;
  /// The lead's own wave points.
  WavePointTable& points;
  const WindowLead signal;
  /// The onset that the leads have in common, and that of the following complex (kNoPosition without one).
  const int onset;
  const int next_onset;
  /// The common QRS end; in the newest complex the lead's own one.
  const int qrs_end;

  /// The baseline is the line through this sample with this slope per 5 ms.
  int baseline_point = kNoPosition;
  float baseline_slope = 0;

  int window_start = kNoPosition;
  /// Where T was expected to be over, and how far it is searched now.
  int nominal_window_end = kNoPosition;
  int window_end = kNoPosition;

  Phase positive{1};
  Phase negative{-1};
  int t_onset = kNoPosition;
  int t_end = kNoPosition;

  SlopingLine Baseline() const { return {baseline_point, signal[baseline_point], baseline_slope / RateFactor}; }
  /// Distance from the baseline of the mean of 3 and of 5 samples around the position.
  int Deviation3(int position) const { return MeanOfOdd<3>(SumOf3(position)) - Baseline().At(position); }
  int Deviation5(int position) const {
    return MeanOfOdd<5>(signal[position - 2] + SumOf3(position) + signal[position + 2]) - Baseline().At(position);
  }
  int SumOf3(int position) const { return signal[position - 1] + signal[position] + signal[position + 1]; }

  bool HasPhase() const { return positive.Exists() || negative.Exists(); }
  bool IsBiphasic() const { return positive.Exists() && negative.Exists(); }
  /// With a single phase both are that one.
  Phase& FirstPhase();
  Phase& LastPhase();

  /// Makes the element 0 in all three sets.
  void ClearElement(int element);
  /// Lowers the lead code to `code`. A lead that was built from swings has no T wave to be judged by.
  void LowerCode(int code);
};

/// Removes one of the two phases of T from the description of a lead.
void ClearTPhase(QrsComplex& complex, int lead, int element);

// ---- t_window.cpp

/// The longest QT that is to be expected of a complex.
int QtAllowance(int complex);

enum class WindowOutcome {
  kPlaced,
  /// The next complex is too near, or the baseline too steep.
  kLeadUnfit,
  /// The window ends right at the baseline point: the complex keeps what it has.
  kComplexUnfit,
};

/// Places window and baseline. In the newest complex every lead with a wide QRS adds to `qt_allowance`.
WindowOutcome PlaceWindow(LeadTWave& t, int& qt_allowance);

void FindPhases(LeadTWave& t);

// ---- t_end.cpp

/// Finds the end of T, removes phases that belong to something else, and stores the others.
void FindTEnd(LeadTWave& t);

// ---- t_neighbours.cpp

/// Finds and stores the U wave.
void MeasureUWave(LeadTWave& t);

/// Finds the place where T leaves the ST segment.
void FindTOnset(LeadTWave& t);

// ---- complex_qt.cpp

/// Sets TEnd and QT of a complex from its leads with a code above `min_code`. When none of them has a plausible end of
/// T, QT stays and TEnd lies `qt_allowance` behind the onset.
void ChooseComplexQt(QrsComplex& complex, int min_code, int qt_allowance);

}  // namespace ecg::t_wave
