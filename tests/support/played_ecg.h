#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "support/bad_electrode.h"
#include "support/synthetic_ecg.h"
#include "support/test_host.h"

namespace ecg {

/// The leads of the small recorders.
inline const std::vector<int> kThreeLeads = {8, 11, 6};  // V2, V5, aVF
inline const std::vector<int> kTwoLeads = {8, 11};
inline const std::vector<int> kOneLead = {2};

struct Playback {
  std::vector<int> leads = kAllLeads;
  int portion_frames = TestHost::kFramesPerSecond;
  /// Is called with the answer to every portion.
  std::function<void(const HostAnswer&)> on_answer = {};
  BadElectrode bad_electrode = {};
};

/// A synthetic recording after the monitoring has seen it, with the beats that were found beside those that were made.
/// The patient has a pacemaker when the signal has spikes.
///
/// The first two seconds of the monitoring settle it, and the last five may still wait for it: they are left out.
class PlayedEcg {
 public:
  explicit PlayedEcg(SyntheticEcg ecg, const Playback& playback = {});

  /// What the guard has caught, or that the start was refused.
  const std::string& Errors() const { return errors_; }
  const HostAnswer& Answer() const { return host_.Answer(); }
  int CountPhrases(std::string_view part) const;

  /// A letter for each beat:
  ///
  ///     N  normal        V  ventricular    v  uncertain ventricular    S  supraventricular
  ///     !  ends a pause  l  late           C  changed conduction       A, P, D  paced in atrium, ventricle, both
  ///     ?  artefact      -  missed         +  found where none is      *  any other class
  const std::string& Letters() const { return letters_; }
  /// The same from the first to the last beat that isn't normal.
  std::string Events() const;
  /// Numbers of the beats with one of these letters; all that were found when there are none.
  std::vector<int> Beats(std::string_view letters = "") const;
  /// Number of the beat that was found nearest to this time.
  int BeatAt(double time) const;

 private:
  double OnsetTime(int beat) const;
  void LineUp(const SyntheticEcg& ecg);
  void Note(char letter, int beat);

  TestHost host_;
  std::string errors_;
  std::string letters_;
  /// For each letter; 0 = missed.
  std::vector<int> beats_;
};

}  // namespace ecg
