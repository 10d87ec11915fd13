#pragma once

#include <cstdint>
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

inline const std::vector<int> kAllLeads = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};

enum class BeatKind {
  kNormal,
  /// The same QRS behind a small negative P wave.
  kSupraventricularPremature,
  /// A wide QRS of another form without P wave, its T wave in the opposite direction. With a spike 40 ms before it, it
  /// is a paced beat.
  kVentricularPremature,
};

struct SyntheticBeat {
  /// Time of the R peak in seconds: the peak lies in sample 250 * time, where the first sample is number 1.
  double time;
  BeatKind kind = BeatKind::kNormal;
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
