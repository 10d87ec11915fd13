#include "record_analysis/r_peaks/lead_walks.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"

namespace ecg {
namespace {

float Slope(int height, int samples) {
  return samples > 0 ? static_cast<float>(height) / static_cast<float>(samples) : 0.0F;
}

int BendBefore(int position) { return position > 5 ? Bend(position) : 0; }
int BendBehind(int position) { return position < AnalysisLimit - 5 ? Bend(position) : 0; }

/// Walks up or down a flank while the next sample is nearer to the level. `side` is 1 for a peak, -1 for a trough.
int FindOnFlank(int from, int direction, int extreme, int level, int side, OnTie on_tie) {
  int i = from;
  while (direction * (extreme - i) > 1) {
    const int missing = side * (level - LeadWorkSignal[i]);
    const int beyond = side * (LeadWorkSignal[i + direction] - level);
    if (missing <= 0 || beyond > missing || (beyond == missing && on_tie == OnTie::kOuter)) break;
    i += direction;
  }
  return i;
}

/// Width of the wave with the extreme `top`. Its flanks reach to the onset and the end of the complex, or to the
/// opposite extreme where that lies in between.
int MeasureWidth(const QrsExtent& qrs, int top, int opposite, int amplitude, int side, OnTie on_tie) {
  if (amplitude == 0) return 0;
  const int level = LeadWorkSignal[qrs.onset] + side * RoundHalfEven(0.4 * amplitude);
  const int left = qrs.onset < opposite && opposite < top ? opposite : qrs.onset;
  const int right = opposite > top ? opposite : qrs.end;
  return FindOnFlank(right - 1, -1, top, level, side, on_tie) - FindOnFlank(left + 1, 1, top, level, side, on_tie);
}

}  // namespace

int StepDown(int position) {
  if (Fall(position, position + 1) > 0) return 1;
  if (Fall(position, position + 2) > 1) return 2;
  if (Fall(position, position + 3) > 5) return 3;
  return 0;
}

int StepDownOverNotch(int position) {
  const bool falls = Fall(position, position + 5) > 6 || Fall(position, position + 7) > 10;
  return falls ? 5 : 0;
}

int StepUp(int position) {
  if (Rise(position, position + 1) > 2) return 1;
  if (Rise(position, position + 2) > 3) return 2;
  if (Rise(position, position + 3) > 5) return 3;
  return 0;
}

int StepToEnd(int position, int onset) {
  const int end = position;
  if (const int step = StepUp(end)) return step;

  // The rise of S halts. Look 20, 40 and 60 ms ahead: it was only a notch when the signal rises steeply there and is
  // not yet above the onset. What climbs higher is the ST segment or the T wave.
  if (end > AnalysisLimit - 6 || Rise(onset, end + 5) > 10) return 0;
  if (Rise(end, end + 5) > 6) return 5;

  if (end > AnalysisLimit - 16 || Rise(onset, end + 10) > 0) return 0;
  if (Rise(end, end + 10) > 10 && Rise(end + 5, end + 10) > 7) return 5;

  if (Rise(onset, end + 15) > 0) return 0;
  if (Rise(end, end + 15) > 15 && (Rise(end + 10, end + 15) > 10 || Rise(end + 5, end + 15) > 20)) return 10;
  if (Rise(end, end + 15) > 5 && (Rise(end + 10, end + 15) > 20 || Rise(end + 5, end + 15) > 12)) return 10;
  return 0;
}

bool FallsBehindWave(int position) {
  const int behind = position + 15;
  const int fall = Fall(position, behind);
  return (fall > 15 && (Fall(position + 10, behind) > 10 || Fall(position + 5, behind) > 20)) ||
         (fall > 5 && Fall(position + 10, behind) > 20);
}

bool IsSpike(int peak, int trough, int swing, bool on_baseline_step) {
  if (trough - peak >= 4) return false;
  const double half = 0.5 * swing;
  return on_baseline_step || (peak > 5 && Fall(peak - 5, peak - 2) > half && Fall(peak + 5, peak + 7) > half);
}

void SettleOnExtremes(int& peak, int& trough) {
  for (int i = peak + 1; i < trough; ++i) {
    if (Rise(peak, i) >= 0) peak = i;
  }
  for (int i = trough - 1; i > peak; --i) {
    if (Rise(trough, i) <= 0) trough = i;
  }
}

int MeasureRWidth(const QrsExtent& qrs, int amplitude, OnTie on_tie) {
  return MeasureWidth(qrs, qrs.highest, qrs.lowest, amplitude, 1, on_tie);
}

int MeasureSWidth(const QrsExtent& qrs, int amplitude) {
  return MeasureWidth(qrs, qrs.lowest, qrs.highest, amplitude, -1, OnTie::kOuter);
}

int WaveFlanks::SharpestBend() const { return std::max(std::abs(bend_before), std::abs(bend_behind)); }

WaveFlanks MeasureFlanks(int onset, int peak, int trough, int end, const WaveHeights& heights) {
  const float fall = Slope(heights.swing, trough - peak);
  if (heights.r > heights.s) {
    return {Slope(heights.r, peak - onset), fall, BendBefore(onset), BendBehind(trough)};
  }
  return {fall, Slope(heights.s, end - trough), BendBefore(peak), BendBehind(end)};
}

}  // namespace ecg
