#include "monitoring/forms/comparison/qrs_comparison.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/forms/comparison/wave_grades.h"

namespace ecg::qrs_forms {
namespace {

/// Fewer values say nothing about how a form scatters.
constexpr int kMinValuesForStatistics = 20;

/// The waves of a QRS point down and up in turn, so the next one of the same direction is two elements on.
constexpr int kSameDirectionStep = 2;

/// From `mean`, the form's own value, out to the farthest bins for whose count `is_usual` holds.
AmplitudeRange UsualRange(const ElementHistogram& histogram, int mean, const auto& is_usual) {
  AmplitudeRange range{mean, mean};
  for (int bin = 1; bin <= kHistogramBins; ++bin) {
    if (!is_usual(histogram.Bins[bin])) continue;
    range.low = std::min(range.low, histogram.Low + (bin - 1) * histogram.Width);
    range.high = std::max(range.high, histogram.Low + bin * histogram.Width);
  }
  return range;
}

/// The bins with a tenth of the values.
AmplitudeRange UsualRange(const ElementHistogram& histogram, int mean) {
  return UsualRange(histogram, mean, [&](int count) { return count > 3 && 10 * count >= histogram.Count; });
}

/// The same, a little stricter: for waves that are graded anew.
AmplitudeRange StrictUsualRange(const ElementHistogram& histogram, int mean) {
  return UsualRange(histogram, mean, [&](int count) { return count > 5 && 10 * count > histogram.Count; });
}

/// What an amplitude has in common with the values of a histogram, on average.
int MeanCommonAmplitude(const ElementHistogram& histogram, int amplitude) {
  std::int64_t sum = 0;
  for (int bin = 1; bin <= kHistogramBins; ++bin) {
    const int count = histogram.Bins[bin];
    if (count == 0) continue;
    const int centre = histogram.Low + RoundHalfEven((bin - 0.5) * histogram.Width);
    sum += std::int64_t{std::min(centre, amplitude)} * count;
  }
  return RoundedMean(sum, histogram.Count);
}

int DistanceFrom(AmplitudeRange range, int amplitude) {
  return std::max({range.low - amplitude, amplitude - range.high, 0});
}

/// The difference of two durations as a part of the shorter one.
float RelativeDifference(int first, int second) {
  return static_cast<float>(static_cast<double>(std::abs(first - second)) / std::min(first, second));
}

/// Different widths weigh the more, the larger the two waves are.
int WaveWidthPenalty(Wave reference, Wave candidate, int common_amplitude, double factor) {
  const int difference = std::abs(reference.duration - candidate.duration);
  if (difference == 0) return 0;
  const float relative = std::min(RelativeDifference(reference.duration, candidate.duration), 4.0F);
  return RoundHalfEven(static_cast<float>(4 * difference) * relative * static_cast<float>(common_amplitude * factor));
}

/// Tells whether the QRS has two R or two S waves.
bool IsSplit(const LeadElements& amplitudes) {
  return (amplitudes[kRElement] > 4 && amplitudes[kSecondRElement] > 4) ||
         (amplitudes[kSElement] > 4 && amplitudes[kSecondSElement] > 4);
}

/// Two waves of one direction with nothing between them are one wave. The mean of beats whose waves were numbered
/// differently can look like that.
void JoinUnseparatedWaves(LeadElements& amplitudes) {
  if (amplitudes[kRElement] > 4 && amplitudes[kSecondRElement] > 4 && amplitudes[kSElement] < 1) {
    amplitudes[kRElement] = std::max<int>(amplitudes[kRElement], amplitudes[kSecondRElement]);
    amplitudes[kSecondRElement] = 0;
    amplitudes[kSElement] = amplitudes[kSecondSElement];
    amplitudes[kSecondSElement] = 0;
  }
  if (amplitudes[kSElement] > 4 && amplitudes[kSecondSElement] > 4 && amplitudes[kSecondRElement] < 1) {
    amplitudes[kSElement] = std::max<int>(amplitudes[kSElement], amplitudes[kSecondSElement]);
    amplitudes[kSecondSElement] = 0;
  }
}

/// A tiny r in front turns the Q and R of a complex into S and R'. Tells whether that may have happened to `late`, seen
/// from `early`.
bool MayBeNumberedLater(const LeadElements& late, const LeadElements& early) {
  return late[kSecondRElement] >= 2 || early[kQElement] > 0.4 * early[kSElement];
}

/// The QRS width less two successive waves.
int WidthWithoutPair(const LeadElements& durations, int first_wave) {
  return durations[kQrsEndElement] - std::max<int>(durations[first_wave], 0) -
         std::max<int>(durations[first_wave + 1], 0);
}

class QrsComparison {
 public:
  QrsComparison(const ComparatorSides& sides, const ComparatorOptions& options, int lead, FormMatchRecord& record)
      : sides_(sides),
        options_(options),
        lead_(lead),
        reference_amplitudes_(sides.reference.SetA[lead]),
        candidate_amplitudes_(sides.candidate.SetA[lead]),
        amplitude_grades_(record.AmplitudeGrades[lead]),
        duration_grades_(record.PositionGrades[lead]) {}

  WavePairing Compare() {
    const bool both_split = IsSplit(reference_amplitudes_) && IsSplit(candidate_amplitudes_);
    const WavePairing pairing = both_split ? CompareMainPeaks() : CompareWaveByWave();
    if (options_.with_grades && pairing.shift != LastWaveShift) GradeWavesAnew(pairing.shift);
    return pairing;
  }

 private:
  using Grades = Table<Single, 0, 15>;

  /// The small waves of a split complex come and go: only Q and the highest and the lowest peak are compared.
  WavePairing CompareMainPeaks() {
    MatchPoints points;
    for (const int element : {kQElement, kTopElement, kBottomElement}) {
      points += CompareWave(element, WaveOf(sides_.candidate, lead_, element), 0.025);
    }
    points.unlike += QrsWidthPenalty(0, 2);
    return {points, 0};
  }

  WavePairing CompareWaveByWave() {
    JoinUnseparatedWaves(reference_amplitudes_);
    const int first = MayBeNumberedLater(reference_amplitudes_, candidate_amplitudes_) ? -kSameDirectionStep : 0;
    const int last = MayBeNumberedLater(candidate_amplitudes_, reference_amplitudes_) ? kSameDirectionStep : 0;

    WavePairing best;
    for (int shift = first; shift <= last; shift += kSameDirectionStep) {
      LastWaveShift = shift;
      MatchPoints points;
      for (int element = kQElement; element <= kSecondSElement; ++element) {
        points += CompareWave(element, PartnerOf(element, shift), 0.0125);
      }
      points.unlike += QrsWidthPenalty(shift, 4);
      best.TakeIfBetter({points, shift});
    }
    return best;
  }

  MatchPoints CompareWave(int element, Wave candidate, double width_factor) {
    const Wave reference = WaveOf(sides_.reference, lead_, element);
    MatchPoints points{std::min(reference.amplitude, candidate.amplitude),
                       std::abs(reference.amplitude - candidate.amplitude)};
    if (options_.with_grades) GradeAgainstMean(element, reference, candidate);

    if (const ElementHistogram* const histogram = StatisticsOf(element)) {
      const AmplitudeRange usual = UsualRange(*histogram, reference.amplitude);
      points.like = WithStatistics(points.like, MeanCommonAmplitude(*histogram, candidate.amplitude));
      points.unlike = WithStatistics(points.unlike, DistanceFrom(usual, candidate.amplitude));
      if (options_.with_grades) GradeAgainstRange(element, usual, candidate);
    }
    if (ComparesWidths(reference, candidate)) {
      points.unlike += WaveWidthPenalty(reference, candidate, points.like, width_factor);
    }
    return points;
  }

  int WithStatistics(int by_mean, int by_statistics) const {
    const int weight = options_.statistics_weight;
    return RoundedMean(by_mean + weight * std::min(by_statistics, 500), weight + 1);
  }

  /// The waves that `shift` leaves without a partner don't count for the width.
  int QrsWidthPenalty(int shift, int factor) const {
    const LeadElements& reference_durations = sides_.reference.SetB[lead_];
    const LeadElements& candidate_durations = sides_.candidate.SetB[lead_];
    int reference = reference_durations[kQrsEndElement];
    int candidate = candidate_durations[kQrsEndElement];
    if (shift != 0) {
      reference = WidthWithoutPair(reference_durations, shift < 0 ? kQElement : kSecondRElement);
      candidate = WidthWithoutPair(candidate_durations, shift < 0 ? kSecondRElement : kQElement);
    }
    if (!options_.with_durations || reference <= 0 || candidate <= 0) return 0;

    // The bounds of a low complex are uncertain.
    const bool both_low = reference_amplitudes_[kSwingElement] < 50 && candidate_amplitudes_[kSwingElement] < 50;
    const bool excused = options_.width_lenient && candidate > reference;
    const float weight = both_low || excused ? 0.5F : 1.0F;
    const auto difference = static_cast<float>(factor * std::abs(reference - candidate));
    return RoundHalfEven(difference * RelativeDifference(reference, candidate) * weight);
  }

  /// A wave whose widths can't be compared keeps the duration grade that it got with an earlier shift.
  void GradeAgainstMean(int element, Wave reference, Wave candidate) {
    if (ComparesWidths(reference, candidate)) duration_grades_[element] = GradeWaveDuration(reference, candidate);
    amplitude_grades_[element] =
        GradeWaveAmplitude(reference.amplitude, candidate.amplitude, duration_grades_[element]);
  }

  /// A wave of the usual width that is within the form's scatter departs no more than clearly.
  void GradeAgainstRange(int element, AmplitudeRange usual, Wave candidate) {
    if (duration_grades_[element] != 0.0F) return;
    const float grade = GradeAmplitudeToRange(usual, candidate.amplitude);
    amplitude_grades_[element] = grade != 0.0F ? grade : std::clamp<float>(amplitude_grades_[element], -1.0F, 1.0F);
  }

  /// The grades in hand are those of the shift that was tried last, which need not be the best one.
  void GradeWavesAnew(int shift) {
    LastWaveShift = shift;
    for (int element = kQElement; element <= kSecondSElement; ++element) {
      const Wave reference = WaveOf(sides_.reference, lead_, element);
      const Wave candidate = PartnerOf(element, shift);
      duration_grades_[element] = 0.0F;
      GradeAgainstMean(element, reference, candidate);
      if (const ElementHistogram* const histogram = StatisticsOf(element)) {
        GradeAgainstRange(element, StrictUsualRange(*histogram, reference.amplitude), candidate);
      }
    }
  }

  Wave PartnerOf(int element, int shift) const {
    return IsQrsWave(element + shift) ? WaveOf(sides_.candidate, lead_, element + shift) : Wave{};
  }

  bool ComparesWidths(Wave reference, Wave candidate) const {
    return options_.with_durations && reference.duration > 0 && candidate.duration > 0;
  }

  /// Null when there are none that can be relied on.
  const ElementHistogram* StatisticsOf(int element) const {
    if (sides_.statistics == nullptr) return nullptr;
    const ElementHistogram& histogram = (*sides_.statistics)[lead_][element];
    return histogram.Count >= kMinValuesForStatistics ? &histogram : nullptr;
  }

  const ComparatorSides& sides_;
  const ComparatorOptions& options_;
  const int lead_;
  LeadElements& reference_amplitudes_;
  const LeadElements& candidate_amplitudes_;
  Grades& amplitude_grades_;
  Grades& duration_grades_;
};

}  // namespace

WavePairing CompareQrs(const ComparatorSides& sides, const ComparatorOptions& options, int lead,
                       FormMatchRecord& record) {
  return QrsComparison(sides, options, lead, record).Compare();
}

}  // namespace ecg::qrs_forms
