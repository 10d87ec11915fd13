#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "recording/recorder_constants.h"
#include "recording/signal_window.h"

namespace ecg {

// How the monitoring reads its signal. Rules look some samples to the left and right of what they have found, and so
// past the ends of the window: there they see the nearest sample of the lead. No sample of the window is missing.
//
// kNoPosition can be read like any position: ask IsPosition first.

// Directions in time and in level; differences are multiplied by them.
inline constexpr int kForwards = 1;
inline constexpr int kBackwards = -1;
inline constexpr int kUpwards = 1;
inline constexpr int kDownwards = -1;

/// Slope of a change over a number of samples, in signal units per 5 ms; 0 when that number isn't above 0.
inline float SlopePer5Ms(int change, int samples) {
  return samples > 0 ? static_cast<float>(static_cast<double>(change) / samples * RateFactor) : 0.0F;
}

/// Samples of a lead that lie side by side in memory; see WindowLead::Stretch. Use it while the window stands still.
class SignalStretch {
 public:
  explicit SignalStretch(std::span<const SmallInt> of_window) : samples_(of_window) {}
  explicit SignalStretch(std::vector<SmallInt> copied) : copied_(std::move(copied)), samples_(copied_) {}
  SignalStretch(const SignalStretch&) = delete;

  /// Not checked: the bounds of the loop must keep `index` from 0 to size() - 1.
  int operator[](int index) const { return samples_[index]; }
  int size() const { return static_cast<int>(samples_.size()); }
  auto begin() const { return samples_.begin(); }
  auto end() const { return samples_.end(); }

 private:
  std::vector<SmallInt> copied_;
  std::span<const SmallInt> samples_;
};

/// One lead (position in LeadList) of the signal window. Cheap to make and to copy; a sample costs one comparison.
///
///     const WindowLead signal(lead);
///     while (signal[position + 1] > signal[position]) ++position;
class WindowLead {
 public:
  explicit WindowLead(int lead) : WindowLead(PortionSignalWindow[lead]) {}
  /// The lead in ReceivedSignalWindow.
  static WindowLead Received(int lead) { return WindowLead(ReceivedSignalWindow[lead]); }

  int operator[](int position) const {
    const unsigned place = static_cast<unsigned>(position) - static_cast<unsigned>(kFirstWindowPosition);
    if (place >= WindowSignal::kSize) [[unlikely]] {
      return first_[position < 0 ? 0 : WindowSignal::kSize - 1];
    }
    return first_[place];
  }

  /// The samples from `first` to `last`, none when `last` is the smaller. The ends of the window are looked at once, so
  /// that a loop over the stretch has no comparisons of its own and can take several samples at a time.
  SignalStretch Stretch(int first, int last) const {
    if (last < first) return SignalStretch(std::span<const SmallInt>());
    if (first < kFirstWindowPosition || last > kLastWindowPosition) return SignalStretch(Copy(first, last));
    return SignalStretch(std::span(first_ + (first - kFirstWindowPosition), last - first + 1));
  }

  /// Slope of the line through two samples, named in either order, per 5 ms; 0 when they are the same one.
  float Slope(int from, int to) const {
    const auto [earlier, later] = std::minmax(from, to);
    return SlopePer5Ms((*this)[later] - (*this)[earlier], later - earlier);
  }
  /// How the signal bends over 20 ms to both sides: above 0 in a trough, below 0 on a crest.
  int Curvature(int position) const {
    return (*this)[position - Dur20] + (*this)[position + Dur20] - 2 * (*this)[position];
  }

 private:
  explicit WindowLead(const WindowSignal& signal) : first_(signal.begin()) {}

  [[gnu::cold, gnu::noinline]] std::vector<SmallInt> Copy(int first, int last) const {
    std::vector<SmallInt> samples;
    for (int position = first; position <= last; ++position) samples.emplace_back((*this)[position]);
    return samples;
  }

  const SmallInt* first_;
};

/// A single sample.
inline int WindowSample(int lead, int position) { return WindowLead(lead)[position]; }

/// A single slope.
inline float BaselineSlopeBetween(int lead, int from, int to) { return WindowLead(lead).Slope(from, to); }

}  // namespace ecg
