/*
 * Builds artificial ECG signals for tests as sums of bell-shaped waves in microvolts, and can load
 * them into the global record variables. EcgSignal has MeasuredSignal fill one frame of eight
 * measured leads per sample; LeadSamples then derives and rounds each requested lead, and the
 * leads are interleaved frame by frame. Samples count from 1: sample n lies at n /
 * kSamplesPerSecond and in frames[n - 1]. The random generators start from fixed seeds, so equal
 * input gives an equal signal.
 */
#include "support/synthetic_ecg.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <random>

#include "record_analysis/cycle_tables.h"
#include "recording/raw_signal.h"
#include "recording/record_signal.h"

namespace ecg {
namespace {

/// The electrodes measure these leads; the other limb leads follow from I and II.
constexpr int kMeasuredLeads = 8;  // I, II, V1 to V6

// One bell curve, seen by all measured leads at the same moment but with a height and sign of its
// own in each. The amplitudes are in the order I, II, V1 to V6.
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
constexpr Wave kFlutterTrough{0.0, 0.028, {-30, -220, 130, 70, -40, -60, -70, -70}};
constexpr Wave kFlutterSlope{-0.050, 0.036, {-15, -90, 50, 30, -15, -25, -30, -30}};
constexpr Wave kFibrillationWave{0.0, 0.026, {30, 75, 110, 70, 45, 30, 25, 20}};
constexpr Wave kInvertedPWave{-0.160, 0.020, {10, -130, 30, -30, -60, -70, -70, -65}};

// The bells overlap and add up. The two narrow ones, 56 ms apart, notch the top of the broad one
// in I, II, V5 and V6 and leave V1 to V4 alone; the last has the signs of the T wave and leads
// over to it.
constexpr Wave kLeftBlockWaves[] = {{0.025, 0.028, {350, 250, -1400, -2000, -1600, -400, 450, 500}},
                                    {0.0, 0.013, {350, 200, 0, 0, 0, 0, 400, 450}},
                                    {0.056, 0.015, {450, 220, 0, 0, 0, 0, 520, 560}},
                                    {0.150, 0.040, {-90, -50, 160, 230, 190, 60, -100, -110}}};
constexpr Wave kLeftBlockTWave{0.330, 0.048, {-220, -120, 420, 600, 500, 200, -250, -280}};
// The normal start of the QRS stays; the late bell at 60 ms adds a second upward peak in V1 to V3
// and a broad downward one in the other leads.
constexpr Wave kRightBlockWaves[] = {kQWave,
                                     kRWave,
                                     {0.026, 0.009, {-130, -170, -550, -800, -600, -350, -180, -80}},
                                     {0.060, 0.018, {-350, -280, 1000, 750, 250, -320, -380, -330}}};
constexpr Wave kRightBlockTWave{0.310, 0.044, {220, 270, -260, -180, 200, 340, 300, 250}};

/// What each lead sees of the heart's vector: to the left, downwards, backwards.
constexpr double kLeadVectors[kMeasuredLeads][3] = {{0.63, -0.24, 0.06}, {0.24, 1.07, -0.13}, {-0.52, 0.16, -0.92},
                                                    {0.04, 0.16, -1.39}, {0.88, 0.10, -1.28}, {1.21, 0.13, -0.60},
                                                    {1.13, 0.13, -0.09}, {0.83, 0.08, 0.23}};

using MeasuredFrame = std::array<double, kMeasuredLeads>;

/// Adds a wave; `stretch` moves it away from the R peak and widens it.
void AddWave(std::vector<MeasuredFrame>& frames, double r_time, const Wave& wave, double stretch = 1.0) {
  // With a stretch of 0.8 the normal T wave peaks 0.224 s after the R peak instead of 0.280 s, and
  // its width shrinks from 0.042 s to 0.0336 s.
  const double peak = r_time + wave.delay * stretch;
  const double width = wave.width * stretch;
  // Five widths from the peak the curve is down to about 0.000004 of its height, which rounding to
  // whole microvolts removes. The limits also cut off what lies outside the record.
  const int last = std::min(static_cast<int>(frames.size()), static_cast<int>((peak + 5 * width) * kSamplesPerSecond));
  for (int sample = std::max(1, static_cast<int>((peak - 5 * width) * kSamplesPerSecond)); sample <= last; ++sample) {
    const double distance = (sample / double{kSamplesPerSecond} - peak) / width;
    const double height = std::exp(-0.5 * distance * distance);
    for (int lead = 0; lead < kMeasuredLeads; ++lead) frames[sample - 1][lead] += height * wave.amplitudes[lead];
  }
}

/// Calls `action` with each frame of the span and its time.
void ForFrames(std::vector<MeasuredFrame>& frames, TimeSpan span, const auto& action) {
  // A frame exactly at the start of the span is left out and one at its end is included, so
  // adjoining spans share no frame.
  const int last = static_cast<int>(std::min<double>(frames.size(), span.to * kSamplesPerSecond));
  for (int sample = std::max(1, static_cast<int>(span.from * kSamplesPerSecond) + 1); sample <= last; ++sample) {
    action(frames[sample - 1], sample / double{kSamplesPerSecond});
  }
}

/// Goes smoothly from 0 to 1 during the span.
double Rise(double time, TimeSpan span) {
  // The slope is zero at both ends, so no corner shows in the signal: a quarter of the way gives
  // 0.156, half gives 0.5. Times outside the span give 0 or 1. The span must not be empty, as its
  // length is the divisor.
  const double part = std::clamp((time - span.from) / (span.to - span.from), 0.0, 1.0);
  return part * part * (3 - 2 * part);
}

Wave Scaled(Wave wave, double factor) {
  for (double& amplitude : wave.amplitudes) amplitude *= factor;
  return wave;
}

/// The wave of a heart vector of this size. The directions of the foci lie evenly on a sphere; `turn` swings them.
Wave OfFocus(Wave wave, int focus, double size, double turn) {
  constexpr double kGoldenAngle = 2.39996;
  // Focus 1 lies just below +1 and kLastFocus just above -1, in equal steps, so `across` is a real
  // number for 1 to kLastFocus. Focus 0 would put `down` above 1 and the root would fail;
  // AddVentricularWaves therefore keeps the fixed amplitudes for it.
  const double down = 1 - (2.0 * focus - 1) / kLastFocus;
  const double across = std::sqrt(1 - down * down);
  const double left = across * std::cos(focus * kGoldenAngle + turn);
  const double back = across * std::sin(focus * kGoldenAngle + turn);
  for (int lead = 0; lead < kMeasuredLeads; ++lead) {
    const auto& sees = kLeadVectors[lead];
    // Projects the heart vector on the direction of the lead. A negative size turns the wave
    // round; its delay and width stay.
    wave.amplitudes[lead] = size * (sees[0] * left + sees[1] * down + sees[2] * back);
  }
  return wave;
}

/// Null = none.
const Wave* PWaveOf(BeatKind kind) {
  if (kind == BeatKind::kWithoutP || kind == BeatKind::kVentricularPremature) return nullptr;
  if (kind == BeatKind::kInvertedP) return &kInvertedPWave;
  return kind == BeatKind::kSupraventricularPremature ? &kEctopicPWave : &kPWave;
}

void AddVentricularWaves(std::vector<MeasuredFrame>& frames, const SyntheticBeat& beat, double t_stretch) {
  // The turns differ, so that the end of the QRS and the T wave don't point exactly opposite to
  // its main part.
  const auto of_focus = [&beat](const Wave& wave, double size, double turn) {
    return beat.focus == 0 ? wave : OfFocus(wave, beat.focus, size, turn);
  };
  AddWave(frames, beat.time, of_focus(kWideQrs, 1600, 0.0));
  AddWave(frames, beat.time, of_focus(kWideQrsEnd, -450, 0.8));
  // At least 0.9 keeps the peak of this T wave 0.27 s or more behind the R peak, clear of the wide
  // QRS even in fast rhythms.
  AddWave(frames, beat.time, of_focus(kOppositeTWave, -480, 0.2), std::max(t_stretch, 0.9));
}

void AddBeat(std::vector<MeasuredFrame>& frames, const SyntheticBeat& beat, double t_stretch, double t_height) {
  if (const Wave* p_wave = PWaveOf(beat.kind)) {
    // A longer PQ moves only the P wave to an earlier time; the QRS stays at beat.time.
    AddWave(frames, beat.time - beat.longer_pq, Scaled(*p_wave, beat.p_height));
  }
  switch (beat.kind) {
    case BeatKind::kBlockedP:
      // Here beat.time is only the point from which the P wave is placed; no QRS or T wave
      // follows.
      return;
    case BeatKind::kVentricularBehindP:
    case BeatKind::kVentricularPremature:
      return AddVentricularWaves(frames, beat, t_stretch);
    case BeatKind::kLeftBlock:
      for (const Wave& wave : kLeftBlockWaves) AddWave(frames, beat.time, wave);
      return AddWave(frames, beat.time, kLeftBlockTWave, t_stretch);
    case BeatKind::kRightBlock:
      for (const Wave& wave : kRightBlockWaves) AddWave(frames, beat.time, wave);
      return AddWave(frames, beat.time, kRightBlockTWave, t_stretch);
    default:
      for (const Wave& wave : {kQWave, kRWave, kSWave}) AddWave(frames, beat.time, wave);
      return AddWave(frames, beat.time, Scaled(kTWave, t_height), t_stretch);
  }
}

/// A level stretch that comes with the end of the QRS and fades with the T wave.
void AddStShift(std::vector<MeasuredFrame>& frames, double r_time, double t_stretch, const StShift& shift) {
  constexpr double kSecondsToChange = 10.0;
  // The R peak decides the share for the whole beat. For a shift from 20 to 60 s, beats at 25 s
  // and at 65 s get half of it, those between 30 and 60 s all, and those from 70 s none.
  const double part = Rise(r_time, {shift.time.from, shift.time.from + kSecondsToChange}) -
                      Rise(r_time, {shift.time.to, shift.time.to + kSecondsToChange});
  if (part == 0.0) return;
  const TimeSpan coming{r_time + 0.010, r_time + 0.050};
  const TimeSpan fading{r_time + 0.220 * t_stretch, r_time + 0.380 * t_stretch};
  ForFrames(frames, {coming.from, fading.to}, [&](MeasuredFrame& frame, double time) {
    const double height = part * shift.amplitude * (Rise(time, coming) - Rise(time, fading));
    // Leads 1 and 2 are places 0 and 1, leads 7 to 12 are places 2 to 7. Leads 3 to 6 aren't
    // measured: their index is past the end, so at() throws.
    for (const int lead : shift.leads) frame.at(lead <= 2 ? lead - 1 : lead >= 7 ? lead - 5 : kMeasuredLeads) += height;
  });
}

void AddBeats(std::vector<MeasuredFrame>& frames, const SyntheticEcg& ecg) {
  if (ecg.beats.empty()) return;
  const bool gradual = ecg.gradual_qt && ecg.beats.size() > 1;
  double recent_interval = gradual ? std::min(ecg.beats[1].time - ecg.beats[0].time, 1.2) : 0.8;
  // Gives the first beat an interval too, as if another had come before it.
  double previous = ecg.beats.front().time - recent_interval;
  for (const SyntheticBeat& beat : ecg.beats) {
    // The faster the heart, the earlier its T wave.
    const double interval = std::clamp(beat.time - previous, gradual ? 0.25 : 0.35, 1.2);
    // A stretch of 1 belongs to an interval of 1 s. With gradual_qt the recent average counts for
    // most: if it is 1.0 s and a beat comes after 0.6 s, the stretch is the root of 0.92, about
    // 0.96, instead of 0.77.
    const double t_stretch = std::sqrt(gradual ? 0.8 * recent_interval + 0.2 * interval : interval);
    AddBeat(frames, beat, t_stretch, ecg.t_height);
    // A blocked beat leaves `previous` alone, so the next beat is given the whole pause as its
    // interval.
    if (beat.kind == BeatKind::kBlockedP) continue;
    for (const StShift& shift : ecg.st_shifts) AddStShift(frames, beat.time, t_stretch, shift);
    // Only after use, so that a beat sees the average of those before it; each beat moves it by a
    // tenth of the difference.
    recent_interval += 0.1 * (interval - recent_interval);
    previous = beat.time;
  }
}

/// About normally distributed; the same on every machine.
double Noise(std::mt19937& generator) {
  // Twelve uniform numbers from 0 to 1 have a mean sum of 6 and a variance of 1, so the result has
  // mean 0 and standard deviation 1 and stays within 6 of zero. The library's normal distribution
  // may differ between implementations; the generator may not.
  double sum = -6.0;
  for (int i = 0; i < 12; ++i) sum += generator() / 4294967296.0;
  return sum;
}

void AddAtrialWaves(std::vector<MeasuredFrame>& frames, const SyntheticEcg& ecg) {
  const double from = ecg.atrial_waves.from;
  const double to = std::min(ecg.atrial_waves.to, ecg.seconds);
  // The check of the interval also keeps a step of zero from looping for ever. The slope comes 50
  // ms before the trough with the same signs, which makes each wave fall slowly and return faster.
  for (double time = from; ecg.flutter_interval > 0 && time < to; time += ecg.flutter_interval) {
    AddWave(frames, time, kFlutterSlope);
    AddWave(frames, time, kFlutterTrough);
  }
  std::mt19937 generator;
  // The steps vary from 0.120 to 0.199 s, which makes the waves irregular.
  for (double time = from; ecg.fibrillation && time < to; time += 0.12 + 0.001 * (generator() % 80)) {
    AddWave(frames, time, kFibrillationWave);
  }
}

void AddBreathing(std::vector<MeasuredFrame>& frames, double amplitude) {
  constexpr double kBreathSeconds = 4.0;
  constexpr MeasuredFrame kShares = {-0.6, 1.0, 0.8, 1.0, 1.0, 0.9, 0.8, 0.7};
  ForFrames(frames, {0.0, frames.size() / double{kSamplesPerSecond}}, [&](MeasuredFrame& frame, double time) {
    const double sway = amplitude * std::sin(2 * std::numbers::pi * time / kBreathSeconds);
    for (int lead = 0; lead < kMeasuredLeads; ++lead) frame[lead] += kShares[lead] * sway;
  });
}

void AddNoiseBursts(std::vector<MeasuredFrame>& frames, const std::vector<NoiseBurst>& bursts) {
  // Another seed than the default one of the general noise, so that the two aren't the same
  // sequence. One generator serves all bursts, so changing a burst changes the noise of those
  // after it.
  std::mt19937 generator(1);
  for (const NoiseBurst& burst : bursts) {
    ForFrames(frames, burst.time, [&](MeasuredFrame& frame, double) {
      for (double& value : frame) value += burst.noise * Noise(generator);
    });
  }
}

std::vector<MeasuredFrame> MeasuredSignal(const SyntheticEcg& ecg) {
  std::vector<MeasuredFrame> frames(static_cast<std::size_t>(std::lround(ecg.seconds * kSamplesPerSecond)));
  AddBeats(frames, ecg);
  AddAtrialWaves(frames, ecg);
  AddNoiseBursts(frames, ecg.noise_bursts);
  if (ecg.breathing > 0.0) AddBreathing(frames, ecg.breathing);
  for (const double time : ecg.spikes) {
    // A spike is one sample wide and equal in all measured leads, so it cancels out in lead III.
    // Spikes that round to a place outside the record are dropped.
    const long sample = std::lround(time * kSamplesPerSecond);
    if (sample < 1 || sample > static_cast<long>(frames.size())) continue;
    for (double& value : frames[sample - 1]) value += ecg.spike_amplitude;
  }
  if (ecg.noise > 0.0) {
    // Its own generator, so that fibrillation waves and bursts don't alter this noise.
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
  // The samples are still all zero here, so a missing lead is a flat line and keeps its place in
  // the signal.
  if (std::ranges::find(ecg.missing_leads, lead) != ecg.missing_leads.end()) return samples;
  std::ranges::transform(frames, samples.begin(), [lead](const MeasuredFrame& frame) {
    return static_cast<std::int16_t>(LeadValue(frame, lead));
  });
  const auto sample_at = [&samples](double time) {
    return samples.begin() + std::lround(std::clamp<double>(time * kSamplesPerSecond, 0, samples.size()));
  };
  for (const LeadsOff& off : ecg.leads_off) {
    // Only the finished samples of this lead are cleared. Leads derived from it keep their signal
    // unless they are listed too.
    if (std::ranges::count(off.leads, lead) > 0) std::fill(sample_at(off.time.from), sample_at(off.time.to), 0);
  }
  return samples;
}

}  // namespace

std::vector<SyntheticBeat> RegularBeats(double seconds, double interval) {
  std::vector<SyntheticBeat> beats;
  // For 10 s and an interval of 1 s the beats are at 0.5 to 9.5 s, ten in all. The interval has to
  // be positive or the loop doesn't end.
  for (double time = 0.5; time <= seconds - 0.5; time += interval) beats.push_back({time});
  return beats;
}

// The place counts from 0 and has to exist. The list is a copy, so the caller's beats stay as they
// were.
std::vector<SyntheticBeat> BeatsWith(std::vector<SyntheticBeat> beats, int place, SyntheticBeat changed) {
  beats[place] = changed;
  return beats;
}

std::vector<SyntheticBeat> BeatsWithout(std::vector<SyntheticBeat> beats, int place) {
  // The other beats keep their times, which leaves a pause.
  beats.erase(beats.begin() + place);
  return beats;
}

std::string SampleBytes(const std::vector<std::int16_t>& samples) {
  // The length is given because samples contain zero bytes, which would otherwise end the string.
  // The bytes are in the order of the machine.
  return {reinterpret_cast<const char*>(samples.data()), samples.size() * sizeof(std::int16_t)};
}

std::string EcgSignal(const SyntheticEcg& ecg) {
  const std::vector<MeasuredFrame> frames = MeasuredSignal(ecg);
  const std::size_t lead_count = ecg.leads.size();
  std::vector<std::int16_t> signal(frames.size() * lead_count);
  for (std::size_t position = 0; position < lead_count; ++position) {
    const std::vector<std::int16_t> samples = LeadSamples(ecg, frames, ecg.leads[position]);
    // With three leads, frame 2 of the lead at position 1 goes to 2 * 3 + 1 = 7.
    for (std::size_t frame = 0; frame < samples.size(); ++frame) signal[frame * lead_count + position] = samples[frame];
  }
  return SampleBytes(signal);
}

void UseAsRecord(const SyntheticEcg& ecg) { UseAsRecord(EcgSignal(ecg), ecg.leads); }

void UseAsRecord(std::string_view signal, const std::vector<int>& leads) {
  const int lead_count = static_cast<int>(leads.size());
  // The samples are shared out evenly among the leads, so the list must not be empty.
  RecordLength = RawSampleCount(signal) / leads.size();
  RecordedLeadCount = lead_count;
  LeadCount = lead_count;
  RecordLeadCount = lead_count;
  PassCount = 1;
  std::ranges::copy(leads, LeadList.begin());
  std::size_t index = 0;
  for (int i = 1; i <= RecordLength; ++i) {
    // The signal is read in sequence, so the loops have to run by frame and then in the order of
    // `leads`. RecordSignal goes by lead number, not by position, and counts samples from 1; leads
    // not listed keep what they held.
    for (const int lead : leads) RecordSignal[lead][i] = ReadRawSample(signal, index++);
  }
}

}  // namespace ecg
