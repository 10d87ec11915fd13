#pragma once

namespace ecg::durations {

/// Writes the rhythm marks of one walk, and answers its questions about the stretch between two marks.
///
/// A day of fibrillation or of pacing can be one such stretch with thousands of runs in it. What was learnt about it is
/// therefore kept from one question to the next, which holds as long as all marks are set here.
class MarkEditor {
 public:
  void Set(int beat, int rhythm);

  /// The nearest beat before this one (above 1) at which the rhythm or the conduction changes; else beat 1.
  int MarkedBeatBefore(int beat);
  /// Tells whether at least 60 % of the beats from this one to the next rhythm mark are paced.
  bool IsMostlyPacedFrom(int beat);

 private:
  struct Stretch {
    int from = 0;
    int to = 0;
  };

  /// The beats behind `from` up to `to` have no mark of either kind.
  Stretch unmarked_;
  /// Those here have no rhythm mark up to `to`, and so many from `from` to the beat before `to` are paced.
  Stretch counted_;
  int paced_beats_ = 0;
  int latest_mark_ = 0;
};

}  // namespace ecg::durations
