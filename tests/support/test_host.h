#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "support/working_directory.h"

namespace ecg {

/// An answer of the library.
struct HostAnswer {
  /// The value of the first member of this name, such as "qrs", "val2" or "text1"; empty when there is none.
  std::string Value(std::string_view name) const;
  /// The same as a number; 0 when there is none.
  double Number(std::string_view name) const;
  /// The lines of "abnormalities".
  std::vector<std::string> Phrases() const;

  std::string text;
};

/// Plays a signal through the real start and the real portions, as a host would, but without Java and without a log.
///
///     TestHost host(12);
///     ASSERT_TRUE(host.Play(EcgSignal(ecg)));
///     EXPECT_EQ(host.Errors(), "");
///     EXPECT_EQ(host.Answer().Number("vent_count"), 2);
///
/// The tables of the library describe the recording until the next one is started.
class TestHost {
 public:
  static constexpr int kFramesPerSecond = 250;
  static constexpr int kInitialFrames = 10 * kFramesPerSecond;

  explicit TestHost(int lead_count = 12, bool paced = false);

  /// To describe the patient further, before the start.
  const WorkingDirectory& Directory() const { return directory_; }

  /// Starts with the first ten seconds of the signal, or where these are refused with the next ten, for a minute; then
  /// delivers the rest. Result: whether a start was accepted.
  bool Play(std::string_view signal, int portion_frames = kFramesPerSecond);

  /// The two halves of Play: one try to start, and signal in as many portions as it takes.
  bool Start(std::string_view initial_signal);
  void Deliver(std::string_view signal, int portion_frames = kFramesPerSecond);

  const HostAnswer& StartAnswer() const { return start_answer_; }
  /// The answer to the latest portion.
  const HostAnswer& Answer() const { return answer_; }

  /// Frames of the signal before the first portion: absolute position p of the monitoring is sample FramesBefore() + p
  /// of the signal, where the first sample is number 1.
  int FramesBefore() const { return frames_before_; }
  /// How much of the signal has been delivered, the initial signal included.
  double Seconds() const { return static_cast<double>(frames_before_ + frames_delivered_) / kFramesPerSecond; }

  /// Errors that the guard around the analysis has caught, and portions that were refused: their number, and a line
  /// with the time and the message for each of the first few.
  int ErrorCount() const { return error_count_; }
  const std::string& Errors() const { return errors_; }

  /// The setting "stLevel" of the portions, in tenths of a millimetre.
  int st_level = 10;
  /// Is called with the answer to every portion.
  std::function<void(const HostAnswer&)> on_answer;

 private:
  void DeliverPortion(std::string_view portion);
  void NoteError(const char* message);

  const std::size_t frame_size_;
  const WorkingDirectory directory_;
  HostAnswer start_answer_;
  HostAnswer answer_;
  int frames_before_ = 0;
  int frames_delivered_ = 0;
  int error_count_ = 0;
  std::string errors_;
};

}  // namespace ecg
