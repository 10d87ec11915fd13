#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

namespace ecg {

// A believable ECG with known beats, for tests and for trying the library out: P, QRS and T are bell curves with the
// amplitudes of a healthy heart in each lead, and the limb leads agree with each other (III = II - I and so on).
//
//     SyntheticEcg ecg{.beats = RegularBeats(10.0, 0.8)};
//     ecg.beats[5] = {4.3, BeatKind::kVentricularPremature};
//     UseAsRecord(ecg);   // for the analysis of a short record
//     EcgSignal(ecg)      // as the host delivers it
//
// synthetic_rhythm.h writes down longer rhythms. Times are in seconds, amplitudes in microvolts (100 = 1 mm).

inline const std::vector<int> kAllLeads = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};

enum class BeatKind {
  kNormal,
  /// The same QRS behind a small negative P wave.
  kSupraventricularPremature,
  /// A wide QRS of another form without P wave, its T wave in the opposite direction. With a spike 40 ms before it, it
  /// is a paced beat.
  kVentricularPremature,
  /// The normal QRS and T without a P wave, as in atrial fibrillation or flutter.
  kWithoutP,
  /// A P wave that isn't conducted. The time is that which the R peak would have had.
  kBlockedP,
  /// The normal QRS and T behind a P from low in the atrium: as large as the sinus P, but negative in II, III and aVF.
  kInvertedP,
  /// The wide QRS behind the sinus P, as when both chambers are paced.
  kVentricularBehindP,
  /// Left bundle branch block, 145 ms: a broad, notched R in I, V5 and V6, QS in V1 to V3, ST and T opposite to both.
  kLeftBlock,
  /// Right bundle branch block, 145 ms. It begins like the normal QRS; then a late R' in V1 and V2, a broad S in I, V5
  /// and V6.
  kRightBlock,
};

struct SyntheticBeat {
  /// Time of the R peak in seconds: the peak lies in sample 250 * time, where the first sample is number 1.
  double time;
  BeatKind kind = BeatKind::kNormal;
  /// Seconds by which the P wave comes earlier than at the usual PQ of 0.16 s.
  double longer_pq = 0.0;
  /// Where a ventricular beat arises. Each number up to kLastFocus gives a QRS with another axis.
  int focus = 0;
  /// Factor for the height of the P wave.
  double p_height = 1.0;
};

inline constexpr int kLastFocus = 20;

struct TimeSpan {
  double from;
  double to;
};

/// The ST segment of the beats in this time lies higher or lower. The shift takes ten seconds to come, and to go.
struct StShift {
  TimeSpan time;
  /// Of I, II and V1 to V6; the other limb leads follow from I and II.
  std::vector<int> leads;
  double amplitude;
};

/// Muscle noise, by its standard deviation.
struct NoiseBurst {
  TimeSpan time;
  double noise;
};

/// Recorded leads that are 0 for a time.
struct LeadsOff {
  TimeSpan time;
  std::vector<int> leads;
};

struct SyntheticEcg {
  double seconds = 10.0;
  /// In the order of time.
  std::vector<SyntheticBeat> beats = {};
  /// Numbers (1..12) of the recorded leads, e.g. {2} or {1, 2, 3}.
  std::vector<int> leads = kAllLeads;
  /// Recorded leads that are 0 throughout, as if their electrode was off.
  std::vector<int> missing_leads = {};
  /// Standard deviation of the noise in microvolts: 10 is a quiet recording, 50 a bad one.
  double noise = 0.0;
  /// Times of pacing spikes: one high sample in every lead.
  std::vector<double> spikes = {};
  /// As of a unipolar electrode. The spike of a bipolar one is 300 to 500.
  double spike_amplitude = 2500.0;
  /// Waves of the atria throughout the recording: the even sawtooth of flutter with this interval in seconds, and the
  /// small, uneven waves of fibrillation.
  double flutter_interval = 0.0;
  bool fibrillation = false;
  /// Confines both to a part of the recording.
  TimeSpan atrial_waves = {0.0, std::numeric_limits<double>::infinity()};
  std::vector<StShift> st_shifts = {};
  std::vector<NoiseBurst> noise_bursts = {};
  std::vector<LeadsOff> leads_off = {};
  /// Amplitude of the baseline's sway, 15 times a minute. Without it a quiet lead can be flat enough to pass for dead.
  double breathing = 0.0;
  /// Factor for the height of the T waves of normal beats.
  double t_height = 1.0;
  /// QT takes some beats to follow the rate, as in a heart. Otherwise it depends on the last interval alone.
  bool gradual_qt = false;
};

/// Normal beats at a constant interval, the first of them after half a second and none in the last half second.
std::vector<SyntheticBeat> RegularBeats(double seconds, double interval);

/// The beats with another one in this place (from 0), or without the one there.
std::vector<SyntheticBeat> BeatsWith(std::vector<SyntheticBeat> beats, int place, SyntheticBeat changed);
std::vector<SyntheticBeat> BeatsWithout(std::vector<SyntheticBeat> beats, int place);

/// Samples in the form in which hosts and recorders deliver them: signed 16-bit little-endian.
std::string SampleBytes(const std::vector<std::int16_t>& samples);

/// The signal as the host delivers it: SampleBytes in microvolts, 250 frames a second with one sample of each recorded
/// lead.
std::string EcgSignal(const SyntheticEcg& ecg);

/// Makes an ECG the record under analysis, with all leads in one pass: RecordSignal, its length, LeadList and the
/// numbers of leads. The second form takes the signal of these leads as the host delivers it.
void UseAsRecord(const SyntheticEcg& ecg);
void UseAsRecord(std::string_view signal, const std::vector<int>& leads);

}  // namespace ecg
