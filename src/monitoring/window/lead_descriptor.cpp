/*
 * Rebuilds the amplitudes, distances and widths of one lead of complex 0 from its wave points and
 * the signal. The helper class holds references into the complex, so each step writes its results
 * straight there, where later steps read them. Levels and distances from the onset come first,
 * then the durations and widths of the QRS waves, then the ST slope and the largest swing. The
 * clearing of empty elements has to be last, because it judges the finished values.
 */
#include "monitoring/window/lead_descriptor.h"

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/complex_window.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"

namespace ecg::beat_window {
namespace {

// Depths are stored as positive numbers: a trough 30 below the onset gives 30.
constexpr CodeSet kDownwardElements{kQElement, kSElement, kSecondSElement, kBottomElement};
constexpr CodeSet kUpwardElements{kRElement, kSecondRElement, kTopElement};
/// Their amplitude is a level, which may well be 0 or below.
constexpr CodeSet kLandmarkElements{kQrsEndElement, kStElement, kTEndElement};

class LeadDescription {
 public:
  LeadDescription(QrsComplex& complex, int lead)
      : signal_(lead),
        points_(complex.WavePoints[lead]),
        amplitudes_(complex.SetA[lead]),
        distances_(complex.SetB[lead]),
        widths_(complex.SetC[lead]) {}

  void ShiftOnset(int shift) {
    // The point has to move first: Level() reads it, and the amplitude below must refer to the new
    // onset.
    points_[kOnsetPoint] += shift;
    if (IsPosition(points_[kBeforeOnsetPoint])) amplitudes_[kOnsetElement] = Level(points_[kBeforeOnsetPoint]);
    distances_[kOnsetElement] += shift;
    widths_[kOnsetElement] += shift;
  }

  void Recompute() {
    MeasurePoints();
    MeasureQrsWaves();
    MeasureStSlope();
    MeasureLargestSwing();
    ClearEmptyElements();
  }

 private:
  /// The signal against that at the lead's onset.
  int Level(int position) const { return signal_[position] - signal_[points_[kOnsetPoint]]; }

  void Clear(int element) {
    amplitudes_[element] = 0;
    distances_[element] = 0;
    widths_[element] = 0;
  }

  /// The amplitudes of T, U and the notch stay as they were measured.
  void MeasurePoints() {
    for (int element = kQElement; element <= kNotchElement; ++element) {
      const int point = points_[element];
      if (!IsPosition(point)) {
        Clear(element);
        continue;
      }
      // For the QRS waves this is only a first value, which MeasureQrsWaves() replaces by their
      // duration.
      distances_[element] = point - points_[kOnsetPoint];
      if (kDownwardElements.Has(element)) amplitudes_[element] = -Level(point);
      if ((kUpwardElements | kLandmarkElements).Has(element)) amplitudes_[element] = Level(point);
    }
  }

  /// A wave ends where the signal crosses the level of the onset on its way to the next one.
  int EndOfWave(int wave, int sign) const {
    for (int next = wave + 1; next <= kSecondSPoint; ++next) {
      if (!IsPosition(points_[next])) continue;
      // Searches backwards from the next wave found, and stops one sample behind this peak at the
      // latest.
      int end = points_[next];
      while (end > points_[wave] + 1 && sign * Level(end) < 0) --end;
      return end;
    }
    return points_[kQrsEndPoint];
  }

  // Both limits close in on the peak while the next sample is still short of half the amplitude.
  // With an amplitude of 40 at position 100, and samples below 20 up to 95 and from 106 on, they
  // stop at 95 and 106: the width is 11.
  int WidthAtHalfAmplitude(int wave, int sign, int start, int end) const {
    const int peak = points_[wave];
    const int half_level = signal_[peak] - sign * RoundHalfEven(amplitudes_[wave] * 0.5);
    const auto is_outside = [&](int position) { return sign * (half_level - signal_[position]) > 0; };
    while (start + 1 < peak && is_outside(start + 1)) ++start;
    while (end - 1 > peak && is_outside(end - 1)) --end;
    return end - start;
  }

  void MeasureQrsWaves() {
    int start = points_[kOnsetPoint];
    for (int wave = kQPoint; wave <= kSecondSPoint; ++wave) {
      if (!IsPosition(points_[wave])) continue;
      const int sign = kUpwardElements.Has(wave) ? 1 : -1;
      const int end = EndOfWave(wave, sign);
      distances_[wave] = end - start;
      widths_[wave] = WidthAtHalfAmplitude(wave, sign, start, end);
      // The next wave present begins here, so a missing one leaves no gap between the durations.
      start = end;
    }
    widths_[kTopElement] = widths_[points_[kTopPoint] == points_[kRPoint] ? kRElement : kSecondRElement];
    widths_[kBottomElement] = widths_[points_[kBottomPoint] == points_[kSPoint] ? kSElement : kSecondSElement];
  }

  void MeasureStSlope() {
    const int duration = points_[kTOnsetPoint] - points_[kQrsEndPoint];
    const int rise = amplitudes_[kStElement] - amplitudes_[kQrsEndElement];
    widths_[kStElement] = duration > 0 ? duration : 0;
    // The width of the QRS end holds the ST slope, times ten: a rise of 6 in 30 samples gives 2
    // times RateFactor.
    widths_[kQrsEndElement] = duration > 0 ? RoundHalfEven(rise * 10.0 / duration * RateFactor) : 0;
  }

  void MeasureLargestSwing() {
    const int fall = signal_[points_[kTopPoint]] - signal_[points_[kBottomPoint]];
    const int duration = points_[kBottomPoint] - points_[kTopPoint];
    amplitudes_[kSwingElement] = fall;
    widths_[kSwingElement] = duration;
    distances_[kSwingElement] = duration > 0 ? RoundHalfEven(static_cast<double>(fall) / duration * RateFactor) : 0;
  }

  /// A wave without size or width is none, and neither is one that points the wrong way.
  void ClearEmptyElements() {
    constexpr CodeSet kQrsSizes = kDownwardElements | kUpwardElements | kSwingElement;
    for (int element = kOnsetElement; element <= kNotchElement; ++element) {
      const bool has_size = kQrsSizes.Has(element) ? amplitudes_[element] > 0 : amplitudes_[element] != 0;
      const bool is_shown = kLandmarkElements.Has(element) || (has_size && widths_[element] > 0);
      // An R of -5 is cleared, while a QRS end at -5 stays as long as its distance is at least 1.
      if (distances_[element] < 1 || !is_shown) Clear(element);
    }
  }

  const WindowLead signal_;
  WavePointTable& points_;
  LeadElements& amplitudes_;
  LeadElements& distances_;
  LeadElements& widths_;
};

}  // namespace

void RecomputeLeadDescriptor(int lead, int shift) {
  LeadDescription description(NewComplex(), lead);
  if (shift != 0) description.ShiftOnset(shift);
  description.Recompute();
  NewComplex().RemeasureLead[lead] = 1;
}

}  // namespace ecg::beat_window
