// The atrial stimulus of a complex: a lone, sharp and narrow spike in the 300 ms before the QRS that stands out from
// whatever else the lead shows between the beats.

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/pacing/listed_stimuli.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_terms.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

/// A spike nearer to the QRS onset than so many samples is not looked for.
constexpr int kNearestAtrialStimulus = 14;

struct Spike {
  int position = 0;
  /// 0 = there is no spike.
  int sharpness = 0;
};

struct SharpestSpikes {
  Spike best;
  Spike second;
};

struct SpikeSize {
  int amplitude = 0;
  int width = 0;
};

/// By how much a sample stands out from both of those two samples away, upwards or downwards.
int Sharpness(const WindowLead& signal, int position) {
  const int rise = signal[position] - signal[position - 2];
  const int fall = signal[position] - signal[position + 2];
  return rise * fall > 0 ? std::min(std::abs(rise), std::abs(fall)) : 0;
}

SharpestSpikes FindSharpestSpikes(const WindowLead& signal, int first, int last) {
  SharpestSpikes spikes;
  for (int position = first; position <= last; ++position) {
    const Spike spike{position, Sharpness(signal, position)};
    const bool apart_from_best = spikes.best.sharpness > 0 && position - spikes.best.position > 3;
    if (spike.sharpness > spikes.best.sharpness) {
      if (apart_from_best) spikes.second = spikes.best;
      spikes.best = spike;
    } else if (apart_from_best && spike.sharpness > spikes.second.sharpness) {
      spikes.second = spike;
    }
  }
  return spikes;
}

/// Where the flank of a spike levels off, before it (side -1) or behind it (side 1). `polarity` is 1 for a spike that
/// points up. Beyond the window the signal is level, so the walk ends at its edge.
int FootOfFlank(const WindowLead& signal, int tip, int polarity, int side) {
  const auto height = [&](int position) { return polarity * signal[position]; };
  int foot = tip + 2 * side;
  if (height(tip + side) < height(foot)) foot = tip + side;
  for (int next = tip + 3 * side; height(next) < height(foot) - 2; next += side) foot = next;
  return foot;
}

SpikeSize MeasureSpike(const WindowLead& signal, const Spike& spike) {
  if (spike.sharpness == 0) return {};
  const int tip = spike.position;
  const int polarity = signal[tip] > signal[tip - 2] ? 1 : -1;
  const int begin = FootOfFlank(signal, tip, polarity, -1);
  const int end = FootOfFlank(signal, tip, polarity, 1);
  return {.amplitude = std::abs(RoundHalfEven((2 * signal[tip] - signal[begin] - signal[end]) * 0.5)),
          .width = end - begin};
}

bool Exceeds(int amplitude, float factor, int other) {
  return static_cast<float>(amplitude) > factor * static_cast<float>(other);
}

bool StandsOutFromNoise(const QrsComplex& complex, int lead, int amplitude) {
  const int largest = complex.ComplexLargestDeflection[lead];
  return Exceeds(amplitude, 1.5F, largest) &&
         (amplitude > complex.ComplexPrecedingNoise[lead] || Exceeds(amplitude, 2.5F, largest) || amplitude > 25);
}

/// Position of the stimulus in one lead.
std::optional<int> FindStimulusInLead(const QrsComplex& complex, int lead) {
  if (complex.LeadCodes[lead] < kVeryGoodLead || !pacing::IsQuietBefore(complex, lead)) return std::nullopt;
  const int first = complex.Onset - Dur300;
  if (first <= kFirstWindowPosition + Dur15) return std::nullopt;

  const WindowLead signal(lead);
  const auto [best, second] = FindSharpestSpikes(signal, first, complex.Onset - kNearestAtrialStimulus);
  if (best.sharpness <= 12) return std::nullopt;

  const SpikeSize size = MeasureSpike(signal, best);
  const bool narrow = size.width < 10;
  const bool alone = Exceeds(size.amplitude, 2.5F, MeasureSpike(signal, second).amplitude);
  const bool biphasic = second.sharpness > 0 && std::abs(best.position - second.position) < Dur40;
  if (narrow && (alone || biphasic) && StandsOutFromNoise(complex, lead, size.amplitude)) return best.position;
  return std::nullopt;
}

void SearchLeadsForStimulus(QrsComplex& complex) {
  int distances = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const std::optional<int> position = FindStimulusInLead(complex, lead);
    if (!position) continue;
    ++PCandidateLeadCount;
    distances += complex.Onset - *position;
  }
  complex.PCandidateDistance[kAtrialSpike] = RoundedMean(distances, PCandidateLeadCount);
}

}  // namespace

void FindPacingStimulus(int complex) {
  PCandidateLeadCount = 0;
  if (PacingFileOpen != 0) {
    pacing::TakeListedStimuli(complex);
  } else {
    SearchLeadsForStimulus(ComplexWindow[complex]);
  }
}

}  // namespace ecg
