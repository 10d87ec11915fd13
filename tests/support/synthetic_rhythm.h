#pragma once

#include <string>
#include <string_view>

#include "support/synthetic_ecg.h"

namespace ecg {

/// Writes down the rhythm of a synthetic recording, a letter for each event. A number repeats the letter or the bracket
/// behind it, and blanks mean nothing:
///
///     Rhythm(75).Then("25N 4(NV) 10N").Pause(3.0).Then("10N").Ecg()
///
///     N  sinus beat                          L, R  sinus beat with a left or right bundle branch block
///     I  beat behind an inverted P           J     beat without P
///     S  supraventricular extrasystole: it resets the sinus node
///     H  the same, so early that its P lies in the T wave before it
///     h  an early P of 0.2 mV that notches the end of the T wave and isn't conducted
///     V  ventricular extrasystole: the sinus node goes on, and its next beat is lost
///     W  ventricular extrasystole between two sinus beats, for slow rates
///     A, P, D  beat paced in the atrium, in the ventricle, in both
///     b  sinus P that is blocked             x     ventricular stimulus that fails to capture
class Rhythm {
 public:
  /// Beats a minute.
  explicit Rhythm(double rate) { Rate(rate); }

  Rhythm& Then(std::string_view events);
  /// So many sinus beats, in which the rate moves evenly to this one.
  Rhythm& Towards(double rate, int beats);
  /// The sinus node stops: the next beat comes so long after the last one.
  Rhythm& Pause(double seconds);
  // One of the next two, once in a recording.
  /// Beats without P ('J') at the present mean rate, but at any interval, on the waves of fibrillation.
  Rhythm& Fibrillation(int beats);
  /// Beats without P ('J') on the waves of flutter. The digits tell in turn how many waves go to a beat.
  Rhythm& Flutter(int beats, std::string_view conduction);

  // These hold for the beats that follow.
  Rhythm& Rate(double rate);
  Rhythm& Pq(double seconds);
  Rhythm& Focus(int focus);

  /// A quiet recording that ends just before the next beat is due.
  SyntheticEcg Ecg() const;

 private:
  static constexpr double kUsualPq = 0.16;

  void Add(char event);
  void AddBeat(const SyntheticBeat& beat);
  void AddOnTime(BeatKind kind);
  void AddVentricular(char letter);
  void AddSupraventricular(char letter);

  SyntheticEcg ecg_{.noise = 4.0, .spike_amplitude = 300.0, .breathing = 50.0, .gradual_qt = true};
  double interval_ = 0.0;
  /// When the R peak of the next regular beat is due.
  double due_ = 0.5;
  double last_time_ = 0.0;
  double pq_ = kUsualPq;
  int focus_ = 0;
};

/// The events one by one: "2N 2(NV)" gives "NNNVNV".
std::string SpelledOut(std::string_view events);

/// The recording that ./run replays. Sinus rhythm at 75 a minute, and in every half minute after the ECG at rest two
/// ventricular extrasystoles, a supraventricular one and a pause.
SyntheticEcg SampleRecording(double seconds = 60.0);

}  // namespace ecg
