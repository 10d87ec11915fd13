#include "monitoring/complex_window.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

/// A baseline that falls towards the QRS is the last of the T wave. The segment then starts at the foot of that fall,
/// if there is one within 50 ms on either side.
void MoveStartOffTWave(int lead) {
  const WindowLead signal(lead);
  const int end_level = signal[SegmentEnd];
  const auto leads_down = [&](int from, int to) { return signal[to] <= signal[from] && signal[to] > end_level; };
  const int earliest_p = CurrentComplex().Onset - MaxReferencePQ;

  int start = SegmentStart;
  while (start > SegmentOrigin - Dur50 && leads_down(start, start - 1)) --start;
  while (start < SegmentOrigin + Dur50 && start < earliest_p && leads_down(start, start + 1)) ++start;
  SegmentStart = start;
}

/// A steeper fall is put up with when the segment is hardly longer than PQ: then the P wave sits on the T wave.
bool IsTooSteep(float slope) {
  const bool has_room_before_p = SegmentEnd - SegmentStart > CurrentPReference().RefPQ + Dur25;
  return slope > AmplitudeLimit4 || slope < -1.5F || (slope < -1.0F && has_room_before_p);
}

/// Sets the lead's segment and its slope, and tells whether a P wave could be recognised there.
bool PrepareSegment(int lead) {
  const QrsComplex& complex = CurrentComplex();
  SegmentBaselineSlope[lead] = 0;
  if (complex.LeadCodes[lead] < kGoodLead || complex.ComplexLargestDeflection[lead] >= 50) return false;

  SegmentStart = SegmentOrigin;
  SegmentEnd = complex.Onset - 2;
  if (SegmentEnd - SegmentStart <= Dur60) return false;

  float slope = BaselineSlopeBetween(lead, SegmentStart, SegmentEnd);
  SegmentBaselineSlope[lead] = slope;
  if (slope < -AmplitudeLimit3) {
    MoveStartOffTWave(lead);
    slope = BaselineSlopeBetween(lead, SegmentStart, SegmentEnd);
  }
  if (IsTooSteep(slope)) return false;
  SegmentBaselineSlope[lead] = slope;
  return true;
}

}  // namespace

void SearchWavesOfAllLeads() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (PrepareSegment(lead)) SearchLeadWaves(lead);
  }
}

}  // namespace ecg::atrial
