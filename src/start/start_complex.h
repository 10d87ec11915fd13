#pragma once

#include <algorithm>

#include "recording/answer_state.h"
#include "start/rest_cycles.h"

namespace ecg::start_pass {

/// The mean of the cycles of the current form, in signal units against the level before the QRS. Sample
/// 1 - WaveOffsets[kPStart] is the QRS onset.
struct AveragedBeat {
  /// Samples of each lead at the recorder's rate, at most AverageQrsLength.
  int length;
  /// By position in LeadList. They have the 250 Hz of the record until ResampleToRecorderRate.
  Table<ComplexCurve<SmallInt>, 1, kMaxLeads> curves;
  /// How many cycles the lead's curve is the mean of; without any it is 0 throughout.
  Table<int, 1, kMaxLeads> cycle_counts;

  /// A very long QRS or QT puts landmarks outside the curve: its nearest sample stands in.
  static int Within(int index) { return std::clamp(index, 1, kMaxAverageQrsLength); }
  int At(int position, int index) const { return curves[position][Within(index)]; }
};

/// In mm, by position in LeadList.
using StLevels = Table<Single, 1, kMaxLeads>;

/// Fits P start and T end of WaveOffsets into AverageQrsLength, sets StPointOffset, and averages the cycles that are
/// marked for CurrentForm, each freed from the drift of its baseline.
AveragedBeat AverageStartComplex(const CycleMarks& marks);

/// In how many of these cycles, summed over the leads, the ST segment strays from the averaged one by more than
/// `tolerance` signal units.
int CountDisturbedStSegments(const CycleMarks& marks, const AveragedBeat& beat, int tolerance);

/// The value of the ST segment that lies nearest to the baseline. A lead without cycles has the level of EcgResult.
StLevels MeasureStartStLevels(const AveragedBeat& beat);

/// For a recorder of 200 Hz, brings the curves and StPointOffset to that rate.
void ResampleToRecorderRate(AveragedBeat& beat);

}  // namespace ecg::start_pass
