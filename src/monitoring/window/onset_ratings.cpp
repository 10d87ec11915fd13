#include "monitoring/window/onset_ratings.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::beat_window {
namespace {

/// The first peak or trough that is clear of the onset.
std::optional<int> FirstPeak(const WindowLead& signal, const WavePointTable& points) {
  const int onset = points[kOnsetPoint];
  for (int wave = kQPoint; wave <= kSecondSPoint; ++wave) {
    if (points[wave] > onset + 1 && std::abs(signal[points[wave]] - signal[onset]) > 5) return points[wave];
  }
  return std::nullopt;
}

/// How far the signal strays from the level of the onset in the 100 ms before it, as far as they are behind T.
int UnrestBefore(const WindowLead& signal, int onset) {
  const int limit = std::max<int>(onset - Dur100, LatestComplex().TEnd);
  const int level = signal[onset];
  int lowest = level;
  int highest = level;
  for (const int sample : signal.Stretch(limit + 1, onset)) {
    lowest = std::min(lowest, sample);
    highest = std::max(highest, sample);
  }
  return std::max(highest - level, level - lowest);
}

/// The change of course at the onset, less what the signal was moving before.
int Abruptness(const WindowLead& signal, int onset, int span) {
  const int rise_after = signal[onset + span] - signal[onset];
  const int rise_before = signal[onset] - signal[onset - span];
  const int bend = std::max(std::abs(rise_after - rise_before) - std::abs(rise_before), 1);
  const bool is_peak = (rise_after > 0 && rise_before < -6) || (rise_after < 0 && rise_before > 6);
  return is_peak ? std::max(bend - std::abs(rise_before), 2) : bend;
}

int ScoreOnset(int lead) {
  const QrsComplex& complex = NewComplex();
  const WavePointTable& points = complex.WavePoints[lead];
  const WindowLead signal(lead);
  const int onset = points[kOnsetPoint];
  if (complex.LeadCodes[lead] <= kMissingLead || !IsPosition(onset) || onset <= LatestComplex().Onset) return 0;
  const std::optional<int> peak = FirstPeak(signal, points);
  if (!peak) return 0;
  const int first_limb = *peak - onset;

  int score = Abruptness(signal, onset, std::min<int>(first_limb, Dur25));
  const int unrest = UnrestBefore(signal, onset);
  if (unrest > 40) {
    score = 2;
  } else if (complex.SetA[lead][kSwingElement] < 2 * unrest) {
    score = RoundHalfEven(score * 0.5);
  }

  // A lead that is wide because of a long first limb has begun on another wave; one of the usual width gains.
  const int excess_width = complex.SetB[lead][kQrsEndElement] - QrsWidthOfForm(CurrentForm);
  const bool creeps = first_limb >= Dur150 || (first_limb > Dur110 && points[kQrsEndPoint] - onset > Dur225);
  if (score > 1 && excess_width > Dur25 && creeps) return 1;
  score = std::max(score + 2 * (Dur25 - std::abs(std::min(excess_width, 10))), 2);

  const auto steepness = static_cast<float>(static_cast<double>(std::abs(signal[*peak] - signal[onset])) / first_limb);
  return std::max(RoundHalfEven(static_cast<float>(score) * std::min(steepness, 40.0F)), 1);
}

}  // namespace

OnsetRatings RateLeadOnsets() {
  OnsetRatings ratings;
  for (int lead = 1; lead <= LeadCount; ++lead) ratings[lead].score = ScoreOnset(lead);

  for (int lead = 1; lead <= LeadCount; ++lead) {
    OnsetRating& rating = ratings[lead];
    if (rating.score <= 1 || OwnOnset(lead) <= 0) continue;
    for (int other = 1; other <= LeadCount; ++other) {
      const int distance = std::abs(OwnOnset(lead) - OwnOnset(other));
      if (other == lead || ratings[other].score <= 1 || distance > Dur15) continue;
      ++rating.agreement;
      rating.support += RoundHalfEven(static_cast<double>(ratings[other].score) * (Dur20 - distance) / Dur40);
    }
    rating.total = rating.score + rating.support;
  }
  return ratings;
}

}  // namespace ecg::beat_window
