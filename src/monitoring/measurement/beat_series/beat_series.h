#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"
#include "base/table.h"
#include "monitoring/recent_beats.h"

namespace ecg::beat_series {

// The steps of MeasureBeatRepolarization. In each lead the signal behind the QRS of the beat under analysis goes into
// the ring of recent_beats.h and is set against the series of comparable beats there: first its ST segment, then the
// whole curve. The beats that agree give the lead's estimate of QT.

/// Entry i lies i + 1 samples behind the QRS end.
using Curve = Table<SmallInt, 1, kMaxRepolarizationLength>;

/// The first entries of a curve.
using CurvePart = std::span<const SmallInt>;

/// Some of the beats in the ring of one lead.
struct Series {
  int lead;
  /// Ascending.
  std::vector<int> slots;

  int Size() const { return static_cast<int>(slots.size()); }
  int BeatIn(int slot) const { return RepolRingBeats[lead][slot]; }
  const Curve& CurveIn(int slot) const { return RepolRingCurves[lead][slot]; }
  /// That of the beat under analysis, whether it belongs to the series or not.
  const Curve& CurrentCurve() const { return CurveIn(RepolRingSlot); }
};

/// Entries 1..length of the mean curve of a series; 0 without beats.
class MeanCurve {
 public:
  MeanCurve(const Series& series, int length);

  CurvePart Entries() const { return mean_.Slice(1, length_); }
  /// Takes out the curve of one of its beats.
  void LeaveOut(const Curve& curve);

 private:
  void Divide();

  const int length_;
  int count_;
  /// Of these two only entries 1..length are set.
  Table<int, 1, Curve::kLast> sums_;
  Curve mean_;
};

// ---- beat_series.cpp

/// Puts the beat under analysis into slot RepolRingSlot of a lead.
void StoreCurve(int lead);

/// The beats of the last 5 seconds since the conduction has changed, the beat under analysis among them.
Series ComparableBeats(int lead);

/// Tells whether several beats of the series have come at another heart rate than the beat under analysis.
bool RateHasChanged(const Series& series);

// ---- st_values.cpp

/// Stores the ST values of the beat; its ST segment is entries 1..length of the curves, at least 2.
void MeasureStValues(const Series& series, int length);

// ---- t_deviation.cpp

/// Takes beats that stand out from the series, and stores how far entries 1..length of the beat under analysis lie from
/// the rest.
void MeasureTDeviation(Series& series, int length);

/// Signed amplitude of the last phase of T.
int LastTPhase(int beat, int lead);

// ---- beat_qt.cpp

struct QtEstimate {
  int qt = 0;
  /// Grows with the size of the T waves and the sharpness of their ends; 0 = the lead has no estimate.
  int weight = 0;
  /// Number of beats behind it, and the mean size of their T waves.
  int beats = 0;
  int t_size = 0;
};

QtEstimate EstimateQt(Series series);

/// Sets BeatQt, when the estimates of the leads carry enough weight.
void ChooseBeatQt(const std::vector<QtEstimate>& estimates);

}  // namespace ecg::beat_series
