// A first look at the T wave: enough for the scan of the lead to skip it.

#include <algorithm>
#include <cmath>

#include "monitoring/wave_search/final_tests.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::wave_search {
namespace {

/// Seen from the QRS end, the signal moves away in this direction, at once or after a flat ST segment.
bool StartsWave(SignalAround at, int polarity) {
  const auto gain = [&](int from, int to) { return polarity * (at[to] - at[from]); };
  if (gain(0, Dur20) < -12 || gain(0, Dur40) < -12) return false;
  if (gain(Dur40, Dur80) < 3 || gain(Dur20, Dur40) < -3) return false;
  if (gain(Dur20, Dur40) <= 2 && gain(Dur80, Dur100) < 3) return false;
  return gain(Dur40, Dur80) > 8 || gain(Dur80, Dur120) > 8 || gain(Dur100, Dur100 + Dur40) >= 13;
}

int FindPeak(const WaveSearchState& qrs, int polarity) {
  for (int position = qrs.QrsEnd + 12; position <= qrs.QrsEnd + 80;) {
    const SignalAround at = qrs.Around(position);
    if (polarity * at[1] >= 0 || polarity * at[2] >= 0) {
      ++position;
    } else if (polarity * at[Dur20] > 0) {
      position += Dur20;
    } else {
      return position;
    }
  }
  return kNoPosition;
}

/// Seen from its peak, the wave comes back as a T wave does; a wandering baseline doesn't.
bool Returns(SignalAround at, int polarity) {
  const auto loss = [&](int from, int to) { return polarity * (at[from] - at[to]); };
  if (loss(0, Dur40) <= 0 || loss(Dur40, Dur60) < 5) return false;
  return loss(0, Dur40) > 8 || loss(Dur40, Dur80) > 8 || loss(Dur100, Dur100 + Dur40) >= 13;
}

/// Where the wave is nearly back at the onset level, or comes no nearer.
int FindEnd(const WaveSearchState& qrs, int peak, int polarity) {
  for (int position = peak + Dur20;; ++position) {
    if (polarity * qrs.Height(position) <= 20) return position - 1;
    const SignalAround at = qrs.Around(position);
    if (polarity * at[1] >= 0 && polarity * at[2] >= 0 && polarity * at[Dur20] >= -2) return position;
  }
}

}  // namespace

void FindTWave(WaveSearchState& qrs) {
  const int start = qrs.QrsEnd;
  const int polarity = StartsWave(qrs.Around(start), kUpwards) ? kUpwards : kDownwards;
  if (polarity == kDownwards && !StartsWave(qrs.Around(start), kDownwards)) return;
  const int peak = FindPeak(qrs, polarity);
  if (!IsPosition(peak) || peak - start > 0.75 * TrackedQt || !Returns(qrs.Around(peak), polarity)) return;
  const int end = FindEnd(qrs, peak, polarity);

  // A steep or pointed wave is the next complex.
  const float slope = SlopePer5Ms(qrs.Rise(start, peak) + qrs.Fall(peak, end), 2 * (end - start));
  const int sharpness = qrs.Rise(std::max(peak - Dur20, start), peak) + qrs.Fall(peak, std::min(peak + Dur20, end));
  if (std::abs(slope) < 3.5F && polarity * sharpness < 50) {
    qrs.TPeak = peak;
    qrs.TEnd = end;
  }
}

}  // namespace ecg::wave_search
