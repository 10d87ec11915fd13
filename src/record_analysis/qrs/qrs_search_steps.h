#pragma once

#include <array>
#include <cstdlib>

#include "record_analysis/cycle_tables.h"

namespace ecg {

// The steps of FindQrsPoints and what they hand on. The search begins with the greatest steep fall, that from the R
// peak to the S wave, and walks from there backwards to the onset and forwards to the end of the complex.
//
// A walk moves on as long as the signal keeps rising (or falling). A small step asks for little, a wide one, which may
// leap over noise and notches, for a clear difference. So the rules of each step stand in the order of their reach, and
// the first that applies decides.

/// The stretch of LeadWorkSignal in which the complex is searched, and the isoline that holds there.
class QrsSearchWindow {
 public:
  QrsSearchWindow(int from, int to, int onset_over_leads, int lead, int cycle);

  int operator[](int sample) const { return LeadWorkSignal[sample]; }
  /// These read samples by their distance from sample i.
  auto Before(int i) const {
    return [this, i](int distance) { return (*this)[i - distance]; };
  }
  auto After(int i) const {
    return [this, i](int distance) { return (*this)[i + distance]; };
  }
  bool MissesSamples() const;

  /// Level of the isoline at a sample; `otherwise` when there is no isoline.
  float IsolineAt(int sample, float otherwise) const {
    if (!has_isoline) return otherwise;
    return isoline_level + static_cast<float>(sample - isoline_point_) * isoline_slope_;
  }

  const int first;
  const int last;
  /// Onset of the complex over all leads, 0 or less = not known.
  const int common_onset;
  const bool has_isoline;
  /// Level at the isoline point, 0 = there is no isoline.
  const float isoline_level;

 private:
  const int isoline_point_;
  const float isoline_slope_;
};

/// A steep limb of a wave, from its top to its bottom or the other way round. All 0 = none.
struct Swing {
  int top = 0;
  int bottom = 0;
  int amplitude = 0;

  int Width() const { return std::abs(bottom - top); }
  double Steepness() const { return static_cast<double>(amplitude) / Width(); }
  /// Whether this is a steep rise that starts less than 25 samples before the foot of the complex (or later).
  bool IsSteepBefore(int foot) const { return bottom > 0 && bottom > foot - 25 && top > bottom && Steepness() > 2.0; }
};

/// The steep swings of a window.
struct QrsSwings {
  /// The greatest fall; its top is the R peak.
  Swing r;
  /// A fall shortly before it that was taken for R until the greater one was found.
  Swing earlier_fall;
  /// The latest fall that was too small for R.
  Swing smaller_fall;
  /// The last two rises, the latest first.
  std::array<Swing, 2> rises;
};

/// The points of a complex in a lead; 0 = none.
struct QrsPoints {
  int onset = 0;
  int foot = 0;          ///< where the first rising limb starts: that of R, or of a wave before R
  int early_peak = 0;    ///< top of a wave before R
  int early_trough = 0;  ///< between that wave and R
  int r_peak = 0;
  int r_bottom = 0;     ///< of the fall behind R
  int late_peak = 0;    ///< top of a wave after that
  int late_trough = 0;  ///< behind the late wave, when the signal rises again
  int end = 0;

  /// The points 1 to 9 of QrsPointTable.
  std::array<int, 9> InTableOrder() const {
    return {onset, foot, early_peak, early_trough, r_peak, r_bottom, late_peak, late_trough, end};
  }
};

QrsSwings FindQrsSwings(const QrsSearchWindow& window);
/// Sets the points before R.
void FindQrsStart(const QrsSearchWindow& window, const QrsSwings& swings, QrsPoints& points);
/// Sets the points after the fall behind R.
void FindQrsEnd(const QrsSearchWindow& window, const QrsSwings& swings, QrsPoints& points);
/// Moves the onset when what lies before R belongs to the wave before the complex (P or the T wave of the last beat).
void ExcludePrecedingWaves(const QrsSearchWindow& window, const QrsSwings& swings, QrsPoints& points);

}  // namespace ecg
