#pragma once

#include <random>
#include <string>
#include <vector>

#include "fuzz_input.h"
#include "support/real_recordings.h"

namespace ecg::fuzz {

/// The real recordings; where there are none, a synthetic one.
const std::vector<RealRecording>& Recordings();

/// Mostly few, for the time that an input takes grows with them.
int DescribeLeadCount(Input& input);

/// A signal without end that a few bytes describe: a real recording from some place on, and what befalls it when.
class DescribedSignal {
 public:
  enum class Event {
    // Of the heart.
    kOtherRate,
    kSkips,  ///< the recording jumps ahead again and again: early and broken beats
    kStandstill,
    kOtherHeart,
    kOtherBeats,  ///< the same, on and off
    kFlutter,
    kPacingSpikes,
    // Of electrodes and amplifier.
    kOtherGain,
    kFlatLine,
    kAtTheRail,
    kNoise,
    kHum,
    kDrift,
    kPops,
    kRailToRail,  ///< an electrode that makes contact on and off
    // Of no patient.
    kSquareWave,
    kFullScaleNoise,
    kSawTooth,
  };

  /// Takes all that is left of the input. The events begin within the first `frames`, after `calm_frames`.
  DescribedSignal(Input& input, int lead_count, int frames, bool of_a_patient, int calm_frames = 0);

  /// The next frames, as the host delivers them.
  std::string Next(int frames);

 private:
  struct Episode {
    Event event;
    int first;
    int length;
    unsigned leads;  ///< one bit for each
    int strength;    ///< 0..255
    int period;      ///< in frames
  };

  void AppendFrame(std::vector<std::int16_t>& samples);
  double Disturbed(double value, const Episode& episode);
  double Random() { return static_cast<double>(random_()) / std::minstd_rand::max() * 2 - 1; }

  const int lead_count_;
  const int recording_;
  const int first_lead_;
  double place_;  ///< in the recording, in frames
  std::vector<Episode> episodes_;
  int frame_ = 0;
  std::minstd_rand random_;
};

}  // namespace ecg::fuzz
