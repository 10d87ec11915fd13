/*
 * Builds the beats and pacing spikes of a SyntheticEcg from a rhythm written as text or asked for
 * call by call. Two times carry the state between calls: due_, when the next regular beat comes,
 * and last_time_, the last beat that wasn't a blocked P. Regular events are placed at due_ and
 * move it on by interval_; premature ones are placed relative to last_time_ and may shift due_.
 * The order of calls is thus the order of time. SampleRecording places its beats without a Rhythm.
 */
#include "support/synthetic_rhythm.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <stdexcept>

namespace ecg {
namespace {

/// From the stimulus to the peak of the wave that it starts.
constexpr double kAtrialLatency = 0.05;
constexpr double kVentricularLatency = 0.065;

/// Takes events off the text, up to its end or a closing bracket.
std::string TakeEvents(std::string_view& text) {
  std::string events;
  int count = 0;
  while (!text.empty()) {
    const char next = text.front();
    text.remove_prefix(1);
    if (next == ')') break;
    if (next >= '0' && next <= '9') {
      count = 10 * count + (next - '0');
    } else if (next != ' ') {
      // The nested call takes the text up to its closing bracket, so this loop goes on behind it.
      // In "2(NV)L" it returns NV, which is added twice; L then has a count of 0, which means
      // once.
      const std::string repeated = next == '(' ? TakeEvents(text) : std::string(1, next);
      for (int i = 0; i < std::max(count, 1); ++i) events += repeated;
      count = 0;
    }
  }
  return events;
}

}  // namespace

std::string SpelledOut(std::string_view events) { return TakeEvents(events); }

Rhythm& Rhythm::Then(std::string_view events) {
  for (const char event : SpelledOut(events)) Add(event);
  return *this;
}

Rhythm& Rhythm::Towards(double rate, int beats) {
  const double from = 60 / interval_;
  // Rate comes before Add, so that the new interval already lies before the beat: from 60 to 90 in
  // 3 beats gives 70, 80 and 90.
  for (int i = 1; i <= beats; ++i) Rate(from + (rate - from) * i / beats).Add('N');
  return *this;
}

Rhythm& Rhythm::Pause(double seconds) {
  due_ = last_time_ + seconds;
  return *this;
}

Rhythm& Rhythm::Fibrillation(int beats) {
  std::mt19937 generator(ecg_.beats.size());
  const auto chance = [&generator] { return generator() / 4294967296.0; };
  const double from = last_time_;
  for (int i = 0; i < beats; ++i) {
    // Never shorter than the AV node allows, now and then much longer than the mean.
    const double first = chance();
    // The mean factor is 0.62 + 0.4 / 2 + 0.54 / 3 = 1, which keeps the present rate. It ranges
    // from 0.62 to just under 1.56.
    due_ = last_time_ + interval_ * (0.62 + 0.4 * chance() + 0.54 * first * first);
    Add('J');
  }
  ecg_.fibrillation = true;
  ecg_.atrial_waves = {from, last_time_};
  return *this;
}

Rhythm& Rhythm::Flutter(int beats, std::string_view conduction) {
  constexpr double kFlutterInterval = 0.2;
  const double from = last_time_;
  for (int i = 0; i < beats; ++i) {
    // The digits are used in turn, over and over, so there must be at least one: "24" gives
    // intervals of 0.4 and 0.8 s, whatever the rate.
    due_ = last_time_ + kFlutterInterval * (conduction[i % conduction.size()] - '0');
    Add('J');
  }
  ecg_.flutter_interval = kFlutterInterval;
  // The trough of a wave comes a long PQ before the QRS that it causes.
  ecg_.atrial_waves = {from + 0.14, last_time_};
  return *this;
}

Rhythm& Rhythm::Rate(double rate) {
  // The next beat is already due at the old interval, so it moves by the difference: 0.2 s later
  // when 75 a minute becomes 60. The first beat stays at 0.5 s.
  if (!ecg_.beats.empty()) due_ += 60 / rate - interval_;
  interval_ = 60 / rate;
  return *this;
}

Rhythm& Rhythm::Pq(double seconds) {
  pq_ = seconds;
  return *this;
}

Rhythm& Rhythm::Focus(int focus) {
  focus_ = focus;
  return *this;
}

SyntheticEcg Rhythm::Ecg() const {
  SyntheticEcg ecg = ecg_;
  ecg.seconds = due_ - 0.1;
  return ecg;
}

void Rhythm::Add(char event) {
  // Spikes go first, since adding the beat moves due_ on. For D at 10.0 s with the usual PQ they
  // lie at 9.79 and 9.935 s.
  if (event == 'A' || event == 'D') ecg_.spikes.push_back(due_ - pq_ - kAtrialLatency);
  if (event == 'P' || event == 'D' || event == 'x') ecg_.spikes.push_back(due_ - kVentricularLatency);
  switch (event) {
    case 'N':
    case 'A':
      return AddOnTime(BeatKind::kNormal);
    case 'I':
      return AddOnTime(BeatKind::kInvertedP);
    case 'J':
      return AddOnTime(BeatKind::kWithoutP);
    case 'L':
      return AddOnTime(BeatKind::kLeftBlock);
    case 'R':
      return AddOnTime(BeatKind::kRightBlock);
    case 'P':
      return AddOnTime(BeatKind::kVentricularPremature);
    case 'D':
      return AddOnTime(BeatKind::kVentricularBehindP);
    case 'S':
    case 'H':
    case 'h':
      return AddSupraventricular(event);
    case 'V':
    case 'W':
      return AddVentricular(event);
    case 'b':
      return AddOnTime(BeatKind::kBlockedP);
    case 'x':
      due_ += interval_;
      return;
    default:
      throw std::invalid_argument(std::string("no such event: ") + event);
  }
}

void Rhythm::AddBeat(const SyntheticBeat& beat) {
  ecg_.beats.push_back(beat);
  if (beat.kind != BeatKind::kBlockedP) last_time_ = beat.time;
}

void Rhythm::AddOnTime(BeatKind kind) {
  AddBeat({due_, kind, pq_ - kUsualPq, focus_});
  due_ += interval_;
}

// At 75 a minute, V after a sinus beat at 10.0 s falls at 10.496 s. The beat due at 10.8 s is lost
// and the next comes at 11.6 s, as due_ moves by whole intervals. W leaves due_ alone.
void Rhythm::AddVentricular(char letter) {
  const bool in_run = !ecg_.beats.empty() && ecg_.beats.back().kind == BeatKind::kVentricularPremature;
  const double coupling = letter == 'W' ? 0.45 * interval_ : in_run ? 0.42 : 0.62 * interval_;
  AddBeat({.time = last_time_ + coupling, .kind = BeatKind::kVentricularPremature, .focus = focus_});
  if (letter == 'W') return;
  // Sinus beats that meet the ventricles before they have recovered are lost.
  while (due_ < last_time_ + 0.8 * interval_) due_ += interval_;
}

void Rhythm::AddSupraventricular(char letter) {
  // At 75 a minute T peaks 0.25 s after the beat. The P of H lies 0.21 - 0.16 - 0.03 = 0.02 s
  // behind that peak, the P of h 0.11 s.
  const double t_peak = last_time_ + 0.28 * std::sqrt(interval_);
  SyntheticBeat beat{last_time_ + 0.68 * interval_, BeatKind::kSupraventricularPremature};
  // So early the AV node is still tired, and conducts slowly or not at all.
  if (letter == 'H') beat = {.time = t_peak + 0.21, .kind = BeatKind::kInvertedP, .longer_pq = 0.03};
  if (letter == 'h') beat = {.time = t_peak + 0.11 + kUsualPq, .kind = BeatKind::kBlockedP, .p_height = 2.0};
  AddBeat(beat);
  due_ = beat.time + 1.06 * interval_;
}

SyntheticEcg SampleRecording(double seconds) {
  constexpr double kRestSeconds = 10.0;
  constexpr double kInterval = 0.8;
  // A beat is counted only when a few more have come.
  constexpr double kQuietEnd = 6.0;
  SyntheticEcg ecg{.seconds = seconds, .noise = 8.0};
  double time = 0.5;
  for (int count = 0; time < seconds - 0.5; ++count) {
    ecg.beats.push_back({time});
    time += kInterval;
    if (time < kRestSeconds + 2 || time > seconds - kQuietEnd) continue;
    // Only sinus beats are counted. Beat 16 lies at 13.3 s, its extrasystole at 13.8 s and beat 17
    // at 14.9 s.
    switch (count % 36) {
      case 16:
      case 22:  // followed by a full compensatory pause
        ecg.beats.push_back({time - 0.3, BeatKind::kVentricularPremature});
        time += kInterval;
        break;
      case 28:
        ecg.beats.push_back({time - 0.25, BeatKind::kSupraventricularPremature});
        time += kInterval - 0.2;
        break;
      case 34:
        time += 1.7;
        break;
    }
  }
  return ecg;
}

}  // namespace ecg
