#include "support/synthetic_ecg.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

#include "record_analysis/cycle_tables.h"
#include "recording/raw_signal.h"

namespace ecg {
namespace {

constexpr double kSamplesPerSecond = 250.0;

/// The electrodes measure these leads; the other limb leads follow from I and II.
constexpr int kMeasuredLeads = 8;  // I, II, V1 to V6

struct Wave {
  double delay;                                   // of its peak from the R peak, in seconds
  double width;                                   // standard deviation of the bell curve, in seconds
  std::array<double, kMeasuredLeads> amplitudes;  // microvolts
};

constexpr Wave kPWave{-0.160, 0.020, {70, 110, 50, 60, 60, 55, 50, 50}};
constexpr Wave kEctopicPWave{-0.130, 0.018, {-30, -70, -40, -40, -35, -30, -30, -30}};
constexpr Wave kQWave{-0.028, 0.007, {-60, -80, 0, 0, 0, -40, -70, -80}};
constexpr Wave kRWave{0.0, 0.010, {850, 1150, 250, 500, 850, 1350, 1300, 1050}};
constexpr Wave kSWave{0.028, 0.009, {-130, -170, -900, -1300, -750, -350, -180, -80}};
constexpr Wave kTWave{0.280, 0.042, {180, 270, -60, 350, 420, 380, 300, 230}};
constexpr Wave kWideQrs{0.0, 0.028, {900, -1300, 1100, 1500, 1200, -900, -1300, -1200}};
constexpr Wave kWideQrsEnd{0.075, 0.022, {-250, 350, -200, -300, -250, 250, 350, 300}};
constexpr Wave kOppositeTWave{0.300, 0.055, {-300, 420, -350, -480, -400, 300, 420, 380}};

constexpr double kSpikeAmplitude = 2500.0;

using MeasuredFrame = std::array<double, kMeasuredLeads>;

/// Adds a wave; `stretch` moves it away from the R peak and widens it.
void AddWave(std::vector<MeasuredFrame>& frames, double r_time, const Wave& wave, double stretch = 1.0) {
  const double peak = r_time + wave.delay * stretch;
  const double width = wave.width * stretch;
  const int last = std::min(static_cast<int>(frames.size()), static_cast<int>((peak + 5 * width) * kSamplesPerSecond));
  for (int sample = std::max(1, static_cast<int>((peak - 5 * width) * kSamplesPerSecond)); sample <= last; ++sample) {
    const double distance = (sample / kSamplesPerSecond - peak) / width;
    const double height = std::exp(-0.5 * distance * distance);
    for (int lead = 0; lead < kMeasuredLeads; ++lead) frames[sample - 1][lead] += height * wave.amplitudes[lead];
  }
}

void AddBeat(std::vector<MeasuredFrame>& frames, const SyntheticBeat& beat, double interval_before) {
  // The faster the heart, the earlier its T wave.
  const double t_stretch = std::sqrt(std::clamp(interval_before, 0.35, 1.2));
  if (beat.kind == BeatKind::kVentricularPremature) {
    AddWave(frames, beat.time, kWideQrs);
    AddWave(frames, beat.time, kWideQrsEnd);
    AddWave(frames, beat.time, kOppositeTWave, std::max(t_stretch, 0.9));
    return;
  }
  AddWave(frames, beat.time, beat.kind == BeatKind::kNormal ? kPWave : kEctopicPWave);
  AddWave(frames, beat.time, kQWave);
  AddWave(frames, beat.time, kRWave);
  AddWave(frames, beat.time, kSWave);
  AddWave(frames, beat.time, kTWave, t_stretch);
}

/// About normally distributed; the same on every machine.
double Noise(std::mt19937& generator) {
  double sum = -6.0;
  for (int i = 0; i < 12; ++i) sum += generator() / 4294967296.0;
  return sum;
}

std::vector<MeasuredFrame> MeasuredSignal(const SyntheticEcg& ecg) {
  std::vector<MeasuredFrame> frames(static_cast<std::size_t>(std::lround(ecg.seconds * kSamplesPerSecond)));
  double previous = ecg.beats.empty() ? 0.0 : ecg.beats.front().time - 0.8;
  for (const SyntheticBeat& beat : ecg.beats) {
    AddBeat(frames, beat, beat.time - previous);
    previous = beat.time;
  }
  for (const double time : ecg.spikes) {
    const long sample = std::lround(time * kSamplesPerSecond);
    if (sample < 1 || sample > static_cast<long>(frames.size())) continue;
    for (double& value : frames[sample - 1]) value += kSpikeAmplitude;
  }
  if (ecg.noise > 0.0) {
    std::mt19937 generator;
    for (MeasuredFrame& frame : frames) {
      for (double& value : frame) value += ecg.noise * Noise(generator);
    }
  }
  return frames;
}

/// A lead (1..12) in whole microvolts.
long LeadValue(const MeasuredFrame& frame, int lead) {
  const long i = std::lround(frame[0]);
  const long ii = std::lround(frame[1]);
  switch (lead) {
    case 1:
      return i;
    case 2:
      return ii;
    case 3:
      return ii - i;
    case 4:
      return -(i + ii) / 2;
    case 5:
      return i - ii / 2;
    case 6:
      return ii - i / 2;
    default:
      return std::lround(frame[lead - 5]);
  }
}

std::vector<std::int16_t> LeadSamples(const SyntheticEcg& ecg, const std::vector<MeasuredFrame>& frames, int lead) {
  std::vector<std::int16_t> samples(frames.size());
  if (std::ranges::find(ecg.missing_leads, lead) != ecg.missing_leads.end()) return samples;
  std::ranges::transform(frames, samples.begin(), [lead](const MeasuredFrame& frame) {
    return static_cast<std::int16_t>(LeadValue(frame, lead));
  });
  return samples;
}

}  // namespace

std::vector<SyntheticBeat> RegularBeats(double seconds, double interval) {
  std::vector<SyntheticBeat> beats;
  for (double time = 0.5; time <= seconds - 0.5; time += interval) beats.push_back({time});
  return beats;
}

std::vector<SyntheticBeat> BeatsWith(std::vector<SyntheticBeat> beats, int place, SyntheticBeat changed) {
  beats[place] = changed;
  return beats;
}

std::vector<SyntheticBeat> BeatsWithout(std::vector<SyntheticBeat> beats, int place) {
  beats.erase(beats.begin() + place);
  return beats;
}

std::string SampleBytes(const std::vector<std::int16_t>& samples) {
  return {reinterpret_cast<const char*>(samples.data()), samples.size() * sizeof(std::int16_t)};
}

std::string EcgSignal(const SyntheticEcg& ecg) {
  const std::vector<MeasuredFrame> frames = MeasuredSignal(ecg);
  const std::size_t lead_count = ecg.leads.size();
  std::vector<std::int16_t> signal(frames.size() * lead_count);
  for (std::size_t position = 0; position < lead_count; ++position) {
    const std::vector<std::int16_t> samples = LeadSamples(ecg, frames, ecg.leads[position]);
    for (std::size_t frame = 0; frame < samples.size(); ++frame) signal[frame * lead_count + position] = samples[frame];
  }
  return SampleBytes(signal);
}

void UseAsRecord(const SyntheticEcg& ecg) { UseAsRecord(EcgSignal(ecg), ecg.leads); }

void UseAsRecord(std::string_view signal, const std::vector<int>& leads) {
  const int lead_count = static_cast<int>(leads.size());
  RecordLength = RawSampleCount(signal) / leads.size();
  RecordedLeadCount = lead_count;
  LeadCount = lead_count;
  RecordLeadCount = lead_count;
  PassCount = 1;
  std::ranges::copy(leads, LeadList.begin());
  std::size_t index = 0;
  for (int i = 1; i <= RecordLength; ++i) {
    for (const int lead : leads) RecordSignal[lead][i] = ReadRawSample(signal, index++);
  }
}

}  // namespace ecg
