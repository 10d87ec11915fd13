/*
 * Searches for samples that have a value and measures chords and heights between them, for the
 * steps right of the R apex.
 */
#include "record_analysis/landmarks/cycle_in_lead.h"

namespace ecg::right_side {

std::optional<int> CycleInLead::ValueFrom(int position) const {
  for (; position <= RecordLength; ++position) {
    if (HasValue(position)) return position;
  }
  return std::nullopt;
}

std::optional<int> CycleInLead::ValueUpTo(int position) const {
  for (; position >= 1; --position) {
    if (HasValue(position)) return position;
  }
  return std::nullopt;
}

double CycleInLead::ChordDegrees(int from, int to) const {
  return from == to ? 0.0 : AngleOfSlope((Level(to) - Level(from)) / static_cast<double>(to - from));
}

// Computed afresh from the current baseline, so it can differ from the stored LandmarkAmplitude
// once the baseline has turned.
int CycleInLead::AmplitudeOf(int landmark) const {
  const int position = LandmarkVector[landmark];
  return position == 0 ? 0 : AmplitudeAt(lead_, position);
}

}  // namespace ecg::right_side
