/*
 * Adds the disturbance of a bad electrode to chosen leads of a raw signal of interleaved 16-bit
 * samples. WithBadElectrode unpacks the bytes, takes one value per frame from Course, scales it by
 * the amplitude, adds it to each chosen lead and packs the samples again. Course keeps the time
 * and the random state, so its values depend on being asked once per frame, in order.
 */
#include "support/bad_electrode.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>
#include <numbers>
#include <random>

#include "base/errors.h"
#include "recording/raw_signal.h"
#include "recording/record_signal.h"
#include "support/synthetic_ecg.h"

namespace ecg {
namespace {

constexpr std::size_t kFirstDisturbedFrame = 20 * kSamplesPerSecond;

/// Gives the disturbance frame by frame, between -1 and 1.
class Course {
 public:
  explicit Course(Disturbance disturbance) : disturbance_(disturbance) {}

  double Next() {
    // Time starts at 0 with the first disturbed frame, so the waves set in at zero and without a
    // step.
    const double time = frame_++ / double{kSamplesPerSecond};
    switch (disturbance_) {
      case Disturbance::kHum:
        return Wave(50, time);
      case Disturbance::kMuscle:
        return Chance();
      case Disturbance::kWander:
        return Wave(0.3, time);
      case Disturbance::kJumps:
        // The level stays until the next jump, which leads back to 0 if the contact was off and to
        // a random level if it was on.
        if (generator_() % kSamplesPerSecond == 0) level_ = level_ == 0 ? Chance() : 0;  // about once a second
        return level_;
    }
    return 0;
  }

 private:
  static double Wave(double hertz, double time) { return std::sin(2 * std::numbers::pi * hertz * time); }
  // The generator gives 0 to 2^32 - 1, so dividing by 2^31 and subtracting 1 gives -1 up to just
  // below 1.
  double Chance() { return generator_() / 2147483648.0 - 1; }

  const Disturbance disturbance_;
  int frame_ = 0;
  double level_ = 0;
  // The default seed makes each run disturb a signal in the same way.
  std::mt19937 generator_;
};

}  // namespace

std::string WithBadElectrode(std::string signal, int lead_count, const BadElectrode& electrode) {
  if (electrode.leads.empty()) return signal;
  const auto is_recorded = [lead_count](int lead) { return lead >= 1 && lead <= lead_count; };
  // This keeps the index below within its frame. It also stops a lead count of 0 before the
  // division, as no lead can then be recorded.
  if (!std::ranges::all_of(electrode.leads, is_recorded)) throw Error("the bad electrode has leads that aren't there");

  using Range = std::numeric_limits<std::int16_t>;
  std::vector<std::int16_t> samples(RawSampleCount(signal));
  std::memcpy(samples.data(), signal.data(), samples.size() * sizeof(std::int16_t));
  const std::size_t frames = samples.size() / lead_count;
  Course course(electrode.disturbance);
  for (std::size_t frame = kFirstDisturbedFrame; frame < frames; ++frame) {
    // Drawn once for all leads, since they share the electrode and have to move together.
    const double added = electrode.amplitude * course.Next();
    for (const int lead : electrode.leads) {
      std::int16_t& sample = samples[frame * lead_count + lead - 1];
      // Clipped like a saturated input: 32000 + 1000 becomes 32767 and doesn't wrap to a negative
      // value.
      sample = static_cast<std::int16_t>(std::clamp<long>(std::lround(sample + added), Range::min(), Range::max()));
    }
  }
  return SampleBytes(samples);
}

}  // namespace ecg
