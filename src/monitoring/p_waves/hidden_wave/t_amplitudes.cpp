// A T wave hides an atrial wave when it differs from recent ones by far more than these differ among themselves.

#include <cstddef>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/t_wave_comparison.h"
#include "monitoring/p_waves/hidden_wave/hidden_wave_search.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::hidden_wave {
namespace {

constexpr std::size_t kReferenceBeats = 4;

bool IsExamined(int lead, HiddenWaveCheck purpose) {
  const WavePointTable& points = PreviousComplex().WavePoints[lead];
  const int gap = CurrentComplex().WavePoints[lead][kOnsetPoint] - points[kTEndPoint];
  // The P wave that leads to the next beat would be seen in such a gap.
  const bool p_would_show =
      purpose == HiddenWaveCheck::kAtrialOrigin && gap >= Dur150 && gap >= PReferenceTable[kSinusP].RefPQ;
  const bool has_whole_t = points[kTEndPoint] - points[kOnsetPoint] > TrackedQt - Dur20;
  return PreviousComplex().LeadCodes[lead] >= kVeryGoodLead && !p_would_show && has_whole_t;
}

bool IsCalm(int beat, int lead) {
  return BeatLeadActivity[beat][lead] < 20 && BeatRepolDeviation[beat][lead] < 13 &&
         BeatStDeviation[beat][lead] > kNoStValue;
}

/// Up to four recent beats with an undisturbed T wave, newest first. None when the beat under analysis is disturbed.
std::vector<int> ReferenceBeats(int lead) {
  std::vector<int> beats;
  for (int beat = CurrentBeat; beat >= 1 && BeatCount - beat <= 10 && beats.size() < kReferenceBeats; --beat) {
    if (beat == PreviousBeat || !HasClass(beat, kConductedClasses) || !HasClass(beat + 1, kConductedClasses)) continue;
    if (IsCalm(beat, lead)) {
      beats.push_back(beat);
    } else if (beat == CurrentBeat) {
      break;
    }
  }
  return beats;
}

struct Deformation {
  /// By how much the lead differs more than its beats vary.
  int excess = 0;
  /// What the T waves of the reference beats have in common.
  int usual_size = 0;
  /// The phase of T that differs most.
  int position = 0;
};

/// The three newest of the reference beats are compared, the noise of all four counts.
std::optional<Deformation> MeasureDeformation(int lead, const std::vector<int>& beats) {
  constexpr int kCompared = 3;
  int variation_sum = 0;
  int common_sum = 0;
  for (const int beat : beats) variation_sum += BeatLeadActivity[beat][lead];
  for (std::size_t first = 0; first < kCompared; ++first) {
    for (std::size_t second = first + 1; second < kCompared; ++second) {
      const TWaveLikenessScores pair = CompareLeadPairWithComplex(lead, TWavePair::kBeats, beats[first], beats[second]);
      if (pair.unlike > 6) return std::nullopt;
      variation_sum += pair.unlike;
      common_sum += pair.like;
    }
  }

  int departure_sum = 0;
  TWaveDeparture departure;
  for (std::size_t i = 0; i < kCompared; ++i) {
    departure = CompareLeadPairByPositions(lead, beats[i]);
    if (departure.size < 8) return std::nullopt;
    departure_sum += departure.size;
  }

  const int variation = RoundedMean(variation_sum, kCompared);
  const int mean_departure = RoundedMean(departure_sum, kCompared);
  if (mean_departure < 2.5 * variation) return std::nullopt;
  return Deformation{.excess = mean_departure - 2 * variation,
                     .usual_size = RoundedMean(common_sum, kCompared),
                     .position = PreviousComplex().WavePoints[lead][departure.element]};
}

struct Evidence {
  /// Both phases of T, summed over the examined leads.
  int t_size = 0;
  /// Of the deformed leads.
  Deformation strongest;
  int excess_sum = 0;
  int position_sum = 0;
  int count = 0;

  void Add(const Deformation& deformation) {
    if (deformation.excess > strongest.excess) strongest = deformation;
    excess_sum += deformation.excess;
    position_sum += deformation.position;
    ++count;
  }

  /// A ventricular beat is not explained away lightly.
  bool ProvesAtrialOrigin() const {
    const int excess = strongest.excess;
    return (excess > 20 && excess > 0.5 * strongest.usual_size) || excess > 25 || (excess > 15 && excess_sum > 30);
  }
  bool ExplainsPause() const {
    const int excess = strongest.excess;
    return (excess >= 15 && excess > 0.2 * strongest.usual_size) || excess > 20 ||
           (excess_sum > 20 && excess_sum > 0.2 * t_size);
  }
};

}  // namespace

std::optional<Finding> CompareWithRecentTWaves(HiddenWaveCheck purpose) {
  if (BeatCount < 4 || !HasClass(PreviousBeat, kConductedClasses)) return std::nullopt;

  Evidence evidence;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!IsExamined(lead, purpose)) continue;
    const LeadElements& amplitudes = PreviousComplex().SetA[lead];
    evidence.t_size += std::abs(amplitudes[kFirstTElement]) + std::abs(amplitudes[kSecondTElement]);

    const std::vector<int> beats = ReferenceBeats(lead);
    if (beats.size() < kReferenceBeats) return std::nullopt;
    if (const std::optional<Deformation> deformation = MeasureDeformation(lead, beats)) evidence.Add(*deformation);
  }

  if (purpose == HiddenWaveCheck::kAtrialOrigin) {
    if (evidence.ProvesAtrialOrigin()) return Finding{evidence.strongest.excess, 0};
  } else if (evidence.ExplainsPause()) {
    return Finding{evidence.excess_sum, RoundedMean(evidence.position_sum, evidence.count) - Dur40};
  }
  return std::nullopt;
}

}  // namespace ecg::hidden_wave
