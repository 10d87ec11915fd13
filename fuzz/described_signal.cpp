/*
 * Makes an ECG signal out of recordings and up to twelve episodes, each an event that changes it
 * for some time. The constructor draws all choices; after that Next needs no input and goes on
 * from the frame where the last call stopped, so the cut into portions doesn't change the signal.
 * For each frame AppendFrame first settles which recording plays and how far its place moves, then
 * passes each lead's sample through Disturbed for the episodes that cover it.
 */
#include "described_signal.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "support/synthetic_ecg.h"

namespace ecg::fuzz {
namespace {

constexpr int kMaxEpisodes = 12;
constexpr double kFullScale = 32767;

std::vector<RealRecording> ReadRecordings() {
  std::vector<RealRecording> recordings;
  for (const char* collection : {"twelve", "arrhythmia", "intervals"}) {
    if (!std::filesystem::exists(RecordingsFolder(collection))) continue;
    for (const auto& path : ListRecordings(RecordingsFolder(collection))) recordings.push_back(ReadRecording(path));
  }
  // The list must not be empty: the constructor and AppendFrame take numbers modulo its size.
  if (recordings.empty()) {
    recordings.push_back({.name = "synthetic", .signal = EcgSignal({.beats = RegularBeats(10, 0.8), .noise = 5})});
  }
  return recordings;
}

/// A recording begins again at its end. Leads (from 0) that one of two leads lacks are other views of these two.
double SampleOf(const RealRecording& recording, int lead, double place) {
  const std::size_t frame_size = recording.lead_count * sizeof(std::int16_t);
  const std::size_t frame = static_cast<std::size_t>(place) % (recording.signal.size() / frame_size);
  const auto recorded = [&](int recorded_lead) {
    std::int16_t sample = 0;
    std::memcpy(&sample, &recording.signal[frame * frame_size + recorded_lead * sizeof sample], sizeof sample);
    return sample;
  };
  if (lead < recording.lead_count) return recorded(lead);
  // With two recorded leads, lead 2 is 0.8 of the first plus 0.1 of the second, and lead 11 is the
  // second minus the first.
  return (1.2 - 0.2 * lead) * recorded(0) + (0.3 * (lead % 6) - 0.5) * recorded(1);
}

double Sine(int frame, double period) { return std::sin(2 * std::numbers::pi * frame / period); }

}  // namespace

const std::vector<RealRecording>& Recordings() {
  static const std::vector<RealRecording> recordings = ReadRecordings();
  return recordings;
}

int DescribeLeadCount(Input& input) {
  const int choice = input.Below(64);
  // Of the 64 choices 16 each go to one, two and three leads, one each to 4 up to 11, and eight to
  // 12. A zero gives two leads.
  return choice < 48 ? 1 + (choice + 1) % 3 : std::min(12, choice - 48 + 4);
}

// There can be at most 12 leads. With 3 of them the first is 0 to 9, so the highest one asked of
// SampleOf is 9 + 2 = 11.
DescribedSignal::DescribedSignal(Input& input, int lead_count, int frames, bool of_a_patient, int calm_frames)
    : lead_count_(lead_count),
      recording_(input.Below(static_cast<int>(Recordings().size()))),
      first_lead_(input.Below(13 - lead_count)),
      place_(input.Below(0x10000) * 7) {
  const int last_event = static_cast<int>(of_a_patient ? Event::kRailToRail : Event::kSawTooth);
  while (!input.AtEnd() && episodes_.size() < kMaxEpisodes) {
    Episode& episode = episodes_.emplace_back();
    episode.event = static_cast<Event>(input.Between(0, last_event));
    // frames must be greater than calm_frames, or this divides by zero. The draw takes three bytes
    // because an hour has 900000 frames, more than two bytes can reach.
    episode.first = calm_frames + input.Below(0x1000000) % (frames - calm_frames);
    const int parts = input.Between(1, 32);
    episode.length = frames / 32 * parts >> input.Below(6);
    const int leads = input.Below(0x2000);
    episode.leads = leads < 0x1000 ? leads : 0xFFF;
    episode.strength = input.Below(256);
    // The period is at least 2, so it can serve as a divisor. Its factor is drawn in a separate
    // statement, since the operands of one product may be evaluated in either order.
    const int period = input.Between(2, 257);
    episode.period = period * input.Between(1, 3);
  }
}

std::string DescribedSignal::Next(int frames) {
  std::vector<std::int16_t> samples;
  samples.reserve(frames * lead_count_);
  for (int i = 0; i < frames; ++i, ++frame_) AppendFrame(samples);
  return SampleBytes(samples);
}

void DescribedSignal::AppendFrame(std::vector<std::int16_t>& samples) {
  const auto is_on = [this](const Episode& e) { return frame_ >= e.first && frame_ - e.first < e.length; };

  std::size_t heart = recording_;
  double step = 1;
  // Where episodes overlap, the later one in the list decides on recording and step, while skips
  // add up.
  for (const Episode& episode : episodes_) {
    if (!is_on(episode)) continue;
    const int time = frame_ - episode.first;
    const bool other_beat = episode.event == Event::kOtherBeats && time / episode.period % 2 == 0;
    if (episode.event == Event::kOtherHeart || other_beat) heart = episode.strength % Recordings().size();
    if (episode.event == Event::kOtherRate) step = 0.3 + episode.strength / 80.0;
    if (episode.event == Event::kSkips && time % episode.period == 0) place_ += episode.strength;
    if (episode.event == Event::kStandstill || episode.event == Event::kFlutter) step = 0;
  }
  place_ += step;

  for (int lead = 0; lead < lead_count_; ++lead) {
    double value = SampleOf(Recordings()[heart], first_lead_ + lead, place_) + 2 * Random();
    for (const Episode& episode : episodes_) {
      if (is_on(episode) && (episode.leads >> lead & 1U) != 0) value = Disturbed(value, episode);
    }
    // The bounds come before the cast, for converting a double that doesn't fit into 16 bits is
    // undefined.
    samples.push_back(static_cast<std::int16_t>(std::clamp(value, -kFullScale - 1, kFullScale)));
  }
}

double DescribedSignal::Disturbed(double value, const Episode& episode) {
  const int time = frame_ - episode.first;
  const int phase = time % episode.period;
  const int sign = episode.strength % 2 == 0 ? 1 : -1;
  const int half_wave = 2 * phase < episode.period ? 1 : -1;
  // Strength 16 gives 128 and strength 255 gives -32512.5, as odd strengths are negative.
  const double size = sign * episode.strength * episode.strength / 2.0;  // mostly small, but up to full scale

  switch (episode.event) {
    case Event::kFlutter:
      return value + size / 8 * Sine(time, 25 + episode.period % 70) * (1 + 0.4 * Sine(time, 613));
    case Event::kPacingSpikes:
      return value + (phase == 0 ? size : phase == 1 ? -size / 3 : 0);
    case Event::kOtherGain:
      // Strength 90 is a gain of about 1.01, and 89 one of about -0.99, which turns the lead
      // upside down.
      return value * size / 4000;
    case Event::kFlatLine:
      return episode.strength < 128 ? 0 : size;
    case Event::kAtTheRail:
      return sign * 2 * kFullScale;
    case Event::kNoise:
      return value + size / 8 * Random();
    case Event::kHum:
      return value + size * Sine(time, sign > 0 ? 250 / 50.0 : 250 / 60.0);
    case Event::kDrift:
      return value + size * Sine(time, 100 + 4 * episode.period);
    case Event::kPops:
      return value + size * std::exp(-phase / 30.0);
    case Event::kRailToRail:
      return half_wave > 0 ? value : (time / episode.period % 3 == 0 ? 2 : -2) * kFullScale;
    case Event::kSquareWave:
      return 1.1 * size * half_wave;
    case Event::kFullScaleNoise:
      return 2 * size * Random();
    case Event::kSawTooth:
      return size * (2.0 * phase / episode.period - 1);
    // The other events of the heart have already taken effect in AppendFrame, through the
    // recording, the step and the place.
    default:
      return value;
  }
}

}  // namespace ecg::fuzz
