/*
 * Gives a complex one position that stands for its main peaks in the good leads, and derives RR
 * intervals from it. The position is stored twice: within the window, and with WindowOffset added
 * as an absolute one. The intervals are differences of absolute positions. A complex takes part in
 * two of them, so setting its reference can change its own RR and that of the next newer complex.
 */
#include <algorithm>
#include <cstdint>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/window/complex_bounds.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

/// A main peak lies near the onset of its complex, and within none of the neighbours.
bool CanBePeakOf(int complex, int position) {
  const int onset = ComplexWindow[complex].Onset;
  // Place complex + 1 holds the older neighbour and complex - 1 the newer one. The newest complex
  // has no newer neighbour, and the test for kNewComplex keeps place -1 from being read.
  const bool between_neighbours = position > ComplexWindow[complex + 1].QrsEnd &&
                                  (complex == kNewComplex || position < ComplexWindow[complex - 1].QrsEnd);
  return between_neighbours && position > onset - Dur200 && position < onset + Dur250;
}

int LargestNoiseOfGoodLeads(const QrsComplex& complex) {
  int largest = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (complex.LeadCodes[lead] >= kGoodLead) largest = std::max<int>(largest, complex.ComplexNoiseSumMid[lead]);
  }
  return largest;
}

/// The mean position of the larger main peak of each good lead. Large peaks in quiet, clean leads weigh most.
int MeanPeakPosition(int complex) {
  const QrsComplex& beat = ComplexWindow[complex];
  // The scale is at least 50 and exceeds the noise of each good lead by at least 50. So the
  // division below is never by zero, and even the noisiest good lead keeps a positive noise
  // factor. With a largest noise of 30 the scale is 80: that lead gets 50/80, one with noise 10
  // gets 70/80.
  const std::int64_t noise_scale = std::int64_t{LargestNoiseOfGoodLeads(beat)} + 50;
  float weighted_positions = 0.0F;
  float weights = 0.0F;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (beat.LeadCodes[lead] < kGoodLead) continue;
    const WavePointTable& points = beat.WavePoints[lead];
    const LeadElements& sizes = beat.SetA[lead];
    // The top counts only when it is the larger peak and lies in a plausible place. Otherwise the
    // bottom is tried, even if smaller, and the lead is left out when that is misplaced too.
    const bool by_top = sizes[kBottomElement] < sizes[kTopElement] && CanBePeakOf(complex, points[kTopPoint]);
    const int peak = points[by_top ? kTopPoint : kBottomPoint];
    if (!CanBePeakOf(complex, peak)) continue;

    const std::int64_t merit = (noise_scale - beat.ComplexNoiseSumMid[lead]) * (beat.LeadCodes[lead] - kUnsteadyLead);
    const auto quality = static_cast<float>(static_cast<double>(merit) / static_cast<double>(7 * noise_scale));
    const float weight = static_cast<float>(sizes[by_top ? kTopElement : kBottomElement]) * quality;
    weighted_positions += static_cast<float>(peak) * weight;
    weights += weight;
  }
  return weights > 0.0F ? RoundHalfEven(weighted_positions / weights) : beat.Onset + Dur40;
}

}  // namespace

void SetComplexReferencePoint(int complex) {
  QrsComplex& beat = ComplexWindow[complex];
  beat.ReferencePoint = MeanPeakPosition(complex);
  beat.AbsoluteReference = WindowOffset + beat.ReferencePoint;

  const QrsComplex& older = ComplexWindow[complex + 1];
  if (IsPosition(older.ReferencePoint)) {
    // A reference that isn't later than that of the older complex leaves both intervals as they
    // were.
    if (beat.AbsoluteReference <= older.AbsoluteReference) return;
    beat.RR = beat.AbsoluteReference - older.AbsoluteReference;
  }
  if (complex == kNewComplex) return;

  // The RR of the newer complex reaches back to this one, so it is measured again from the new
  // reference. A negative interval is stored as 1.
  QrsComplex& newer = ComplexWindow[complex - 1];
  if (!IsPosition(newer.ReferencePoint)) return;
  const int interval = newer.AbsoluteReference - beat.AbsoluteReference;
  newer.RR = interval < 0 ? 1 : interval;
}

}  // namespace ecg
