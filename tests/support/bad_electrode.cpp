#include "support/bad_electrode.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>
#include <numbers>
#include <random>

#include "base/errors.h"

namespace ecg {
namespace {

constexpr int kFramesPerSecond = 250;
constexpr std::size_t kFirstDisturbedFrame = 20 * kFramesPerSecond;

/// Gives the disturbance frame by frame, between -1 and 1.
class Course {
 public:
  explicit Course(Disturbance disturbance) : disturbance_(disturbance) {}

  double Next() {
    ++frame_;
    switch (disturbance_) {
      case Disturbance::kHum:
        return Wave(50);
      case Disturbance::kMuscle:
        return Chance();
      case Disturbance::kWander:
        return Wave(0.3);
      case Disturbance::kJumps:
        if (generator_() % kFramesPerSecond == 0) level_ = level_ == 0 ? Chance() : 0;  // about once a second
        return level_;
    }
    return 0;
  }

 private:
  double Wave(double hertz) const { return std::sin(2 * std::numbers::pi * hertz * frame_ / kFramesPerSecond); }
  double Chance() { return generator_() / 2147483648.0 - 1; }

  const Disturbance disturbance_;
  int frame_ = 0;
  double level_ = 0;
  std::mt19937 generator_;
};

}  // namespace

std::string WithBadElectrode(std::string signal, int lead_count, const BadElectrode& electrode) {
  using Sample = std::int16_t;
  using Range = std::numeric_limits<Sample>;
  const auto is_recorded = [lead_count](int lead) { return lead >= 1 && lead <= lead_count; };
  if (!std::ranges::all_of(electrode.leads, is_recorded)) throw Error("the bad electrode has leads that aren't there");

  const std::size_t frames = signal.size() / (lead_count * sizeof(Sample));
  Course course(electrode.disturbance);
  for (std::size_t frame = kFirstDisturbedFrame; frame < frames; ++frame) {
    const double added = electrode.amplitude * course.Next();
    for (const int lead : electrode.leads) {
      char* place = &signal.at((frame * lead_count + lead - 1) * sizeof(Sample));
      Sample sample = 0;
      std::memcpy(&sample, place, sizeof sample);
      sample = static_cast<Sample>(std::clamp<double>(sample + added, Range::min(), Range::max()));
      std::memcpy(place, &sample, sizeof sample);
    }
  }
  return signal;
}

}  // namespace ecg
