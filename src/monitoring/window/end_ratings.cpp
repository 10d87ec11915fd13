#include "monitoring/window/end_ratings.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::beat_window {
namespace {

/// The course of the signal up to a position, and in the 20 ms behind it.
struct Bend {
  int position = 0;
  int rise_before = 0;
  int rise_after = 0;

  int Size() const { return std::min(FullSize(), 100); }
  int FullSize() const { return std::abs(rise_before - rise_after); }
  bool Flattens() const { return std::abs(rise_after) < std::abs(rise_before); }
  /// Where the signal turns back, this is the peak of a wave and not the end of the QRS.
  bool TurnsBack() const { return rise_before > 0 ? rise_after <= -6 : rise_after >= 6; }
};

inline Bend BendAt(const WindowLead& signal, int from, int position) {
  return {position, signal[position] - signal[from], signal[position + Dur20] - signal[position]};
}

bool IsTooNoisy(int lead) { return NewComplex().ComplexNoiseSumMid[lead] >= ScaledLimit160; }

/// What is left of a bend in view of the lead's noise; at least 1.
int Damped(int size, int lead) {
  if (IsTooNoisy(lead)) return 1;
  const double quietness = 1.0 - static_cast<double>(NewComplex().ComplexNoiseSumMid[lead]) / ScaledLimit160;
  return std::max(RoundHalfEven(size * quietness), 1);
}

/// The signal comes to the bend in one direction, and leaves it without a wiggle.
bool IsSmooth(const WindowLead& signal, const Bend& bend) {
  const int far_before = signal[bend.position - Dur20];
  const int before = signal[bend.position - 2];
  const int at = signal[bend.position];
  const int after = signal[bend.position + 2];
  const int far_after = signal[bend.position + Dur20];
  const bool steady_approach = std::min(far_before, at) < before && before < std::max(far_before, at);
  return steady_approach && std::min(at, far_after) - 2 <= after && after <= std::max(at, far_after) + 2;
}

/// The lead's own QRS goes on behind the bend, and far from where the bend points to.
bool GoesOnBehind(int lead, const Bend& bend, int end) {
  const int own_end = NewComplex().WavePoints[lead][kQrsEndPoint];
  if (own_end <= end + Dur15) return false;
  const int rest = WindowSample(lead, own_end) - WindowSample(lead, bend.position + Dur20);
  const bool reverses = rest * bend.rise_after < 0;
  return std::abs(rest) > (reverses ? 15 : 30);
}

/// The bend by which a lead confirms the QRS end of another one.
std::optional<Bend> SupportingBend(int lead, int end) {
  const WindowLead signal(lead);
  Bend best;
  for (int position = end - 2; position <= end + 2; ++position) {
    const Bend bend = BendAt(signal, position - Dur20, position);
    if (bend.Flattens() && IsSmooth(signal, bend) && bend.FullSize() > best.FullSize()) best = bend;
  }
  if (best.Size() == 0 || best.TurnsBack() || GoesOnBehind(lead, best, end)) return std::nullopt;
  return best;
}

std::optional<int> LastPeakInQrs(const WavePointTable& points) {
  for (int wave = kSecondSPoint; wave >= kRPoint; --wave) {
    if (NewComplex().Onset < points[wave] && points[wave] < points[kQrsEndPoint] - 1) return points[wave];
  }
  return std::nullopt;
}

EndRating RateEnd(int lead) {
  const QrsComplex& complex = NewComplex();
  const int end = complex.WavePoints[lead][kQrsEndPoint];
  if (complex.LeadCodes[lead] <= kMissingLead || end <= complex.Onset) return {};
  const std::optional<int> last_peak = LastPeakInQrs(complex.WavePoints[lead]);
  if (!last_peak) return {};

  const int last_limb = end - *last_peak;
  const bool trails_off = last_limb > Dur125 || (last_limb > Dur100 && end - complex.Onset > Dur250);
  if (trails_off || IsTooNoisy(lead)) return {.sharpness = 1};

  const Bend bend = BendAt(WindowLead(lead), std::max(*last_peak, end - Dur20), end);
  const bool is_sharp = bend.Flattens() && !bend.TurnsBack();
  return {.sharpness = is_sharp ? Damped(bend.Size(), lead) : 1, .is_distinct = true};
}

}  // namespace

EndRatings RateLeadEnds() {
  EndRatings ratings;
  for (int lead = 1; lead <= LeadCount; ++lead) ratings[lead] = RateEnd(lead);
  return ratings;
}

EndSupport SupportOfEnd(int lead, const EndRating& rating) {
  if (!rating.is_distinct) return {};
  const QrsComplex& complex = NewComplex();
  const int end = complex.WavePoints[lead][kQrsEndPoint];
  EndSupport support;
  for (int other = 1; other <= LeadCount; ++other) {
    if (other == lead || complex.LeadCodes[other] <= kMissingLead) continue;
    if (const std::optional<Bend> bend = SupportingBend(other, end)) {
      ++support.count;
      support.weight += Damped(bend->Size(), other);
    }
  }
  return support;
}

}  // namespace ecg::beat_window
