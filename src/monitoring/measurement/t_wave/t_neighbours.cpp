// What lies next to the T wave of a lead: the end of the ST segment before it, and the U wave behind it.

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/measurement/t_wave/lead_t_wave.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::t_wave {
namespace {

/// The lowest sample of the fall that goes on behind the end of T.
int TroughBehindT(const LeadTWave& t) {
  int trough = t.t_end;
  for (int x = t.t_end + 1; x < t.t_end + Dur60 && t.signal[x] <= t.signal[trough]; ++x) {
    if (t.signal[x] < t.signal[trough]) trough = x;
  }
  return trough;
}

/// The trough itself when nothing rises above it.
int PeakOfU(const LeadTWave& t, int trough) {
  int peak = trough;
  int lower_samples = 0;
  for (int x = trough + Dur20; x < t.t_end + Dur150; ++x) {
    if (t.signal[x] > t.signal[peak]) {
      peak = x;
      lower_samples = 0;
    } else if (t.signal[x] < t.signal[peak] - 1) {
      ++lower_samples;
    }
    if (x > t.t_end + Dur80 && lower_samples > 3) break;
  }
  return peak;
}

/// The lowest upward bend before the signal rises again.
int EndOfU(const LeadTWave& t, int peak) {
  const int last = std::min(t.next_onset - Dur100, t.t_end + Dur300);
  int end = peak + Dur20;
  int low = t.signal[peak];
  int higher_samples = 0;
  for (int x = peak + Dur20; x <= last && higher_samples <= 3; ++x) {
    if (t.signal.Curvature(x) > 0 && t.signal[x] < low) {
      end = x;
      low = t.signal[x];
      higher_samples = 0;
    } else if (t.signal[x] > low + 1) {
      ++higher_samples;
    }
  }
  return end;
}

/// A U wave is round; a pointed one is a P wave or noise.
bool IsRound(const LeadTWave& t, int trough, int peak, int end) {
  const int left = std::max(trough, peak - 8);
  const int right = std::min(end, peak + 8);
  const double flanks = 2 * t.signal[peak] - t.signal[left] - t.signal[right];
  return static_cast<float>(flanks / (right - left) * RateFactor) <= 0.5;
}

/// T begins neither within 20 ms of the QRS nor before a normal QRS would be over. Behind a very wide one it may begin
/// where the lead's own QRS ends.
int EarliestTOnset(const LeadTWave& t) {
  const int limit = t.qrs_end + Dur20 - t.onset > Dur175 ? t.qrs_end : t.qrs_end + Dur20;
  const int own_end = t.points[kQrsEndPoint];
  if (limit - t.onset > Dur175 && t.number != kNewComplex && IsPosition(own_end) && own_end < limit) return own_end;
  return std::max(limit, t.onset + WaveOffsets[kQrsDuration]);
}

}  // namespace

void MeasureUWave(LeadTWave& t) {
  const bool has_room = IsPosition(t.t_end) && IsPosition(t.next_onset) && t.next_onset - t.t_end >= Dur300;
  if (!has_room || t.positive.amplitude <= 30) return;

  const int trough = TroughBehindT(t);
  const int peak = PeakOfU(t, trough);
  const int height = t.signal[peak] - t.signal[trough];
  const bool too_high = height > 35 || (height > 0.3 * t.positive.Size() && height > 0.3 * t.negative.Size());
  if (height == 0 || too_high) return;

  const int end = EndOfU(t, peak);
  if (!IsRound(t, trough, peak, end)) return;
  t.points[kUEndPoint] = end;
  t.complex.SetA[t.lead][kUElement] = RoundHalfEven(0.5 * (height + t.signal[peak] - t.signal[end]));
  t.complex.SetB[t.lead][kUElement] = end - t.points[kOnsetPoint];
  t.complex.SetC[t.lead][kUElement] = end - t.t_end;
}

void FindTOnset(LeadTWave& t) {
  if (!t.HasPhase()) return;
  const bool begins_negative =
      t.negative.Exists() && (!t.positive.Exists() || t.negative.position < t.positive.position - 2);
  const Phase& phase = begins_negative ? t.negative : t.positive;

  // Back from the peak, to the last place that is bent towards the wave and lies further down its flank than the one
  // before: by 10 units or more; or by less, but over a tenth of its depth below the peak, and with a stronger bend.
  const int earliest = EarliestTOnset(t);
  const int reach = Dur20;
  const int first = earliest - reach;
  const SignalStretch samples = t.signal.Stretch(first, phase.position - 2 + reach);
  const int sign = phase.sign;
  const int peak = sign * t.signal[phase.position];
  // Heights count in the direction of the wave.
  int best_curvature = 0;
  int best_height = 32'000;
  for (int i = samples.size() - 1 - reach; i >= reach; --i) {
    const int height = sign * samples[i];
    const int further_down = best_height - height;
    // This is sign * WindowLead::Curvature.
    const int curvature = sign * (samples[i - reach] + samples[i + reach]) - 2 * height;
    const bool clearly = further_down >= 10;
    const int curvature_to_exceed = clearly ? 0 : best_curvature;
    // A place counts only if further_down > 0 and curvature > curvature_to_exceed, which is never below 0. Noise
    // decides each at random, but together they seldom hold: one test is faster than two.
    if (std::min(further_down, curvature - curvature_to_exceed) <= 0) continue;

    const int below_peak = peak - height;
    if (clearly || 10 * further_down > below_peak) {
      best_curvature = curvature;
      best_height = height;
      t.t_onset = first + i;
    }
  }
}

}  // namespace ecg::t_wave
