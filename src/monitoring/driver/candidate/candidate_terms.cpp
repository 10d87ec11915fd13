/*
 * Judges a complex by its timing and width, by the noise around it against the reference P wave,
 * and by its single wave, measured between the wave points that enclose it.
 */
#include "monitoring/driver/candidate/candidate_terms.h"

#include "monitoring/p_waves/p_reference.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {

bool IsWideWaveBehindLatest() {
  return LatestComplex().QrsEnd + Dur150 > NewComplex().Onset && NewComplex().Measures[kQrsMeasure] > Dur150;
}

// Up to a reference swing of 20 the fixed floors decide; a swing of 30 raises them to 60 and 120.
bool IsRestlessNear(const QrsComplex& complex, int lead) {
  const int largest = complex.ComplexNoiseMaxNear[lead];
  const int sum = complex.ComplexNoiseSumNear[lead];
  const int p_wave = CurrentPReference().RefSwing[lead];
  return largest > 40 && sum > 80 && largest > 2 * p_wave && sum > 4 * p_wave;
}

std::optional<MonophasicWave> FindMonophasicWave(const QrsComplex& complex, int lead) {
  const LeadElements& amplitudes = complex.SetA[lead];
  const WavePointTable& points = complex.WavePoints[lead];
  const bool downward = amplitudes[kTopElement] < 10;
  // When both extremes stay below 10, the wave counts as downward and goes on.
  if (!downward && amplitudes[kBottomElement] >= 10) return std::nullopt;

  const int first = downward ? kSElement : kRElement;
  const int second = downward ? kSecondSElement : kSecondRElement;
  const int wave = points[second] > points[first] && amplitudes[second] > amplitudes[first] ? second : first;

  // Walks outward from the wave, skipping points that are 0; yields 0 when none is left.
  const auto nearest_point = [&](int step) -> int {
    for (int point = wave + step; point >= kOnsetPoint && point <= kQrsEndPoint; point += step) {
      if (points[point] > 0) return points[point];
    }
    return 0;
  };
  const int begin = nearest_point(-1);
  const int duration = nearest_point(+1) - begin;
  // A missing end makes the duration negative, so this catches either lost bound and a zero
  // divisor.
  if (begin <= 0 || duration <= 0) return std::nullopt;

  return MonophasicWave{.upward = !downward,
                        .amplitude = amplitudes[wave],
                        .duration = duration,
                        .steepness = static_cast<float>(static_cast<double>(amplitudes[wave]) / duration)};
}

}  // namespace ecg::driver
