/*
 * Puts together signals that can be repeated without a break in the rhythm. WardSignal appends
 * minute after minute, and AddEventfulMinute counts in the same EndlessSignal the events that it
 * puts into each; RacingSignal is a single regular minute without events.
 */
#include "support/ward_signal.h"

#include <vector>

#include "support/synthetic_ecg.h"

namespace ecg {
namespace {

constexpr double kMinute = 60.0;
constexpr double kQuiet = 8.0;
constexpr double kRestless = 20.0;

struct Minute {
  int rate;
  double noise = kQuiet;
  std::vector<int> missing_leads = {};
};

/// The beats of a minute, and one more on either side, whose waves may reach into it.
std::vector<SyntheticBeat> BeatsOfMinute(int rate) {
  std::vector<SyntheticBeat> beats;
  // Whatever the rate, a beat lies at 0.3 s and another at 60.3 s, which is 0.3 s of the next
  // minute, so minutes of different rates join up.
  for (int i = -1; i <= rate; ++i) beats.push_back({0.3 + i * kMinute / rate});
  return beats;
}

void AddEventfulMinute(EndlessSignal& ward, const Minute& minute) {
  std::vector<SyntheticBeat> beats = BeatsOfMinute(minute.rate);
  for (const int place : {20, 30}) {
    beats[place] = {beats[place].time - 0.3, BeatKind::kVentricularPremature};
    ++ward.ventricular;
  }
  beats[40] = {beats[40].time - 0.25, BeatKind::kSupraventricularPremature};
  ++ward.supraventricular;
  // Erased last, so that the places above still hold; the rate must be at least 50 for these two
  // to exist. At 75 a minute the gap is three intervals, 2.4 s.
  beats.erase(beats.begin() + 50, beats.begin() + 52);
  ++ward.pauses;
  ward.signal +=
      EcgSignal({.seconds = kMinute, .beats = beats, .missing_leads = minute.missing_leads, .noise = minute.noise});
}

}  // namespace

EndlessSignal WardSignal() {
  const std::vector<int> one_chest_lead = {9};
  const std::vector<int> all_chest_leads = {7, 8, 9, 10, 11, 12};
  const Minute minutes[] = {
      {75},
      {72},
      {70, kQuiet, one_chest_lead},
      {72, kQuiet, one_chest_lead},
      {75},
      {78},
      {80},
      {82, kRestless},
      {80, kRestless},
      {78},
      {75},
      {72},
      {72, kQuiet, all_chest_leads},
      {75, kRestless},
      {75},
  };
  EndlessSignal ward;
  for (const Minute& minute : minutes) AddEventfulMinute(ward, minute);
  return ward;
}

EndlessSignal RacingSignal() {
  return {.signal = EcgSignal({.seconds = kMinute, .beats = BeatsOfMinute(190), .noise = kQuiet})};
}

}  // namespace ecg
