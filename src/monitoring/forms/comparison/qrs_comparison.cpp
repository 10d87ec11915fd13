#include "monitoring/forms/comparison/qrs_comparison.h"

#include <algorithm>
#include <bit>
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

/// From `mean`, the form's own value, out to the farthest bins that hold at least `least_count` values, whatever the
/// bins between hold.
AmplitudeRange RangeOfBinsWith(int least_count, const ElementHistogram& histogram, int mean) {
  unsigned full_bins = 0;  // bit 0 is the first bin
  for (int bin = kHistogramBins; bin >= 1; --bin) {
    full_bins = 2 * full_bins + (histogram.Bins[bin] >= least_count ? 1 : 0);
  }
  if (full_bins == 0) return {mean, mean};
  const int first = std::countr_zero(full_bins) + 1;
  const int last = static_cast<int>(std::bit_width(full_bins));
  return {std::min(mean, histogram.Low + (first - 1) * histogram.Width),
          std::max(mean, histogram.Low + last * histogram.Width)};
}

/// The bins with at least a tenth of the values, and at least four.
AmplitudeRange UsualRange(const ElementHistogram& histogram, int mean) {
  return RangeOfBinsWith(std::max((histogram.Count + 9) / 10, 4), histogram, mean);
}

/// Those with more than a tenth, and at least six: for waves that are graded anew.
AmplitudeRange StrictUsualRange(const ElementHistogram& histogram, int mean) {
  return RangeOfBinsWith(std::max(histogram.Count / 10 + 1, 6), histogram, mean);
}

/// What an amplitude has in common with the values of a histogram: the mean of min(value, amplitude). Each value counts
/// as the centre of its bin, Low + RoundHalfEven((bin - 0.5) * Width).
int MeanCommonAmplitude(const ElementHistogram& histogram, int amplitude) {
  // Centres two bins apart differ by 2 * Width, an even number, and so round alike: the first two give all the others.
  const int width = histogram.Width;
  const int first_centres[] = {histogram.Low + RoundedHalf(width), histogram.Low + RoundedHalf(3 * width)};
  std::int64_t sum = 0;
  for (int place = 0; place < kHistogramBins; ++place) {
    const int centre = first_centres[place % 2] + place / 2 * 2 * width;
    sum += std::int64_t{std::min(centre, amplitude)} * histogram.Bins[place + 1];
  }
  return RoundedMean(sum, histogram.Count);
}

int DistanceFrom(AmplitudeRange range, int amplitude) {
  return std::max({range.low - amplitude, amplitude - range.high, 0});
}

/// The difference of two durations as a part of the shorter one. Both are exact in single precision.
float RelativeDifference(int first, int second) {
  return static_cast<float>(std::abs(first - second)) / static_cast<float>(std::min(first, second));
}

/// Different widths weigh the more, the larger the two waves are.
int WaveWidthPenalty(Wave reference, Wave candidate, int common_amplitude, double factor) {
  const int difference = std::abs(reference.duration - candidate.duration);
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
        reference_widths_(sides.reference.SetC[lead]),
        candidate_widths_(sides.candidate.SetC[lead]),
        statistics_(sides.statistics != nullptr ? &(*sides.statistics)[lead] : nullptr),
        amplitude_grades_(record.AmplitudeGrades[lead]),
        duration_grades_(record.PositionGrades[lead]) {}

  WavePairing Compare() {
    const bool both_split = IsSplit(reference_amplitudes_) && IsSplit(candidate_amplitudes_);
    return both_split ? CompareMainPeaks() : CompareWaveByWave();
  }

 private:
  using Grades = Table<Single, 0, 15>;

  /// The small waves of a split complex come and go: only Q and the highest and the lowest peak are compared.
  WavePairing CompareMainPeaks() {
    MatchPoints points;
    for (const int element : {kQElement, kTopElement, kBottomElement}) {
      const Wave candidate = CandidateWave(element);
      points += CompareWave(element, candidate, 0.025);
      if (options_.with_grades) GradeWave(element, candidate, UsualRange);
    }
    points.unlike += QrsWidthPenalty(0, 2);
    // The grades depend on what was compared before, and results rest on that: main peaks are never shifted, so
    // LastWaveShift is still that of an earlier lead or comparison. If it is 0, the waves behind Q stay without grades.
    if (options_.with_grades && LastWaveShift != 0) GradeWavesAnew(0);
    return {points, 0};
  }

  WavePairing CompareWaveByWave() {
    JoinUnseparatedWaves(reference_amplitudes_);
    const int first = MayBeNumberedLater(reference_amplitudes_, candidate_amplitudes_) ? -kSameDirectionStep : 0;
    const int last = MayBeNumberedLater(candidate_amplitudes_, reference_amplitudes_) ? kSameDirectionStep : 0;

    // The order counts: of equally good pairings the first is taken, and the grades depend on which was tried last.
    WavePairing best;
    if (first < 0) best.TakeIfBetter(PairWaves<-kSameDirectionStep>());
    best.TakeIfBetter(PairWaves<0>());
    if (last > 0) best.TakeIfBetter(PairWaves<kSameDirectionStep>());

    if (!options_.with_grades) return best;
    if (best.shift == last) {
      GradeWavesAsTried(first, last);
    } else {
      GradeWavesAnew(best.shift);
    }
    return best;
  }

  /// The shift is a constant, so that the compiler knows which waves have no partner.
  template <int kShift>
  WavePairing PairWaves() {
    LastWaveShift = kShift;
    MatchPoints points;
    for (int element = kQElement; element <= kSecondSElement; ++element) {
      points += CompareWave(element, PartnerOf(element, kShift), 0.0125);
    }
    points.unlike += QrsWidthPenalty(kShift, 4);
    return {points, kShift};
  }

  /// Alike is the smaller of the two amplitudes, unlike their difference. Each is averaged with what the statistics of
  /// the form say, if there are any; they aren't read where both are sure to be 0. Different widths add to unlike.
  MatchPoints CompareWave(int element, Wave candidate, double width_factor) const {
    const Wave reference = ReferenceWave(element);
    MatchPoints points{std::min(reference.amplitude, candidate.amplitude),
                       std::abs(reference.amplitude - candidate.amplitude)};
    if (const ElementHistogram* const histogram = StatisticsOf(element)) {
      // A wave that the candidate lacks has nothing in common with any bin from 0 upwards.
      const bool shares_nothing = candidate.amplitude == 0 && points.like == 0 && histogram->Low >= 0;
      if (!shares_nothing) {
        points.like = WithStatistics(points.like, MeanCommonAmplitude(*histogram, candidate.amplitude));
      }
      // The mean itself is always usual: RangeOfBinsWith sees to that.
      if (points.unlike != 0) {
        const AmplitudeRange usual = UsualRange(*histogram, reference.amplitude);
        points.unlike = WithStatistics(points.unlike, DistanceFrom(usual, candidate.amplitude));
      }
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

  /// The rule: each shift that is tried grades all waves, over the grades of the shift before, and those of the last
  /// one stand if it is the best. A wave whose widths can't be compared there keeps the duration grade of an earlier
  /// shift. So the earlier shifts need only their duration grades, in the order in which CompareWaveByWave tries them.
  void GradeWavesAsTried(int first_shift, int last_shift) {
    for (int element = kQElement; element <= kSecondSElement; ++element) {
      for (int shift = first_shift; shift < last_shift; shift += kSameDirectionStep) {
        GradeDuration(element, PartnerOf(element, shift));
      }
      GradeWave(element, PartnerOf(element, last_shift), UsualRange);
    }
  }

  /// The grades for a shift other than LastWaveShift. Unlike in GradeWavesAsTried, nothing is taken over from other
  /// shifts, and the usual range is the strict one. Results depend on this difference.
  void GradeWavesAnew(int shift) {
    LastWaveShift = shift;
    for (int element = kQElement; element <= kSecondSElement; ++element) {
      duration_grades_[element] = 0.0F;
      GradeWave(element, PartnerOf(element, shift), StrictUsualRange);
    }
  }

  void GradeDuration(int element, Wave candidate) {
    const Wave reference = ReferenceWave(element);
    if (ComparesWidths(reference, candidate)) duration_grades_[element] = GradeWaveDuration(reference, candidate);
  }

  /// The grades say how far a wave departs from the reference in width and in amplitude (wave_grades.h). The amplitude
  /// is compared with that of the reference; if the width is as usual and the form has statistics, with the usual
  /// range. A wave that doesn't depart from that range keeps the first grade, but at most that of a clear departure.
  void GradeWave(int element, Wave candidate, const auto& usual_range) {
    GradeDuration(element, candidate);
    const int mean = reference_amplitudes_[element];
    const float by_mean = GradeWaveAmplitude(mean, candidate.amplitude, duration_grades_[element]);
    amplitude_grades_[element] = by_mean;
    // What doesn't depart from the mean doesn't depart from a range around it either (see DepartsFromRange).
    if (by_mean == 0.0F || duration_grades_[element] != 0.0F) return;

    if (const ElementHistogram* const histogram = StatisticsOf(element)) {
      const float by_range = GradeAmplitudeToRange(usual_range(*histogram, mean), candidate.amplitude);
      amplitude_grades_[element] = by_range != 0.0F ? by_range : std::clamp(by_mean, -1.0F, 1.0F);
    }
  }

  Wave ReferenceWave(int element) const { return {reference_amplitudes_[element], reference_widths_[element]}; }
  Wave CandidateWave(int element) const { return {candidate_amplitudes_[element], candidate_widths_[element]}; }

  Wave PartnerOf(int element, int shift) const {
    return IsQrsWave(element + shift) ? CandidateWave(element + shift) : Wave{};
  }

  bool ComparesWidths(Wave reference, Wave candidate) const {
    return options_.with_durations && reference.duration > 0 && candidate.duration > 0;
  }

  /// Null when there are none that can be relied on.
  const ElementHistogram* StatisticsOf(int element) const {
    if (statistics_ == nullptr) return nullptr;
    const ElementHistogram& histogram = (*statistics_)[element];
    return histogram.Count >= kMinValuesForStatistics ? &histogram : nullptr;
  }

  const ComparatorSides& sides_;
  const ComparatorOptions options_;
  const int lead_;
  LeadElements& reference_amplitudes_;
  const LeadElements& candidate_amplitudes_;
  const LeadElements& reference_widths_;
  const LeadElements& candidate_widths_;
  const ElementHistograms::Element* const statistics_;
  Grades& amplitude_grades_;
  Grades& duration_grades_;
};

}  // namespace

MatchPoints CompareQrs(const ComparatorSides& sides, const ComparatorOptions& options, int lead,
                       FormMatchRecord& record) {
  const WavePairing pairing = QrsComparison(sides, options, lead, record).Compare();
  record.ComponentShift[lead] = pairing.shift;
  return pairing.points;
}

}  // namespace ecg::qrs_forms
