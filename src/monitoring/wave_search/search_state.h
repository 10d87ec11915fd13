#pragma once

#include "monitoring/complex_window.h"
#include "monitoring/qrs_descriptor.h"
#include "monitoring/wave_search/wave_search.h"
#include "monitoring/window_samples.h"

namespace ecg::wave_search {

/// No heart makes a larger swing (14 mV).
inline constexpr int kArtefactSwing = 1400;

/// The signal as seen from one position: `at[n]` is how far the sample n places later lies above the one there.
class SignalAround {
 public:
  SignalAround(WindowLead signal, int position) : signal_(signal), position_(position), level_(signal[position]) {}
  int operator[](int offset) const { return signal_[position_ + offset] - level_; }

 private:
  WindowLead signal_;
  int position_;
  int level_;
};

/// A change of level over `samples` (not 0). Unlike SlopePer5Ms, it depends on the rate of the recorder.
float SlopePerSample(int change, int samples);

/// What one search knows of its complex. Two more values steer it and outlive it: WaveSearchResult.Grade, and the
/// bounds. SearchBegin is also the position of most walks, so after a rejection it tells how far the search had come.
///
/// kNoPosition lies before every position: `SecondR > R` also says that there is a second R.
struct WaveSearchState {
  WaveSearchState(int searched_lead, int first_left_limit, int level_of_baseline, WaveSearchMode search_mode);

  // ---- The task

  const int lead;
  const WindowLead signal;
  /// Walks towards the onset go freely up to here. Restarts move it to keep a wave out of the complex.
  int left_limit;
  const int base_level;
  const WaveSearchMode mode;
  const bool has_pacemaker;

  // ---- What complexes of this patient look like

  /// Mean amplitudes of the current form in this lead, and its QRS duration.
  const LeadElements& form_amplitudes;
  const int form_qrs;
  /// The longer QRS duration of the two main forms.
  const int widest_form_qrs;

  // ---- The points. A complex has one or two pairs of a peak and the trough after it; a QS complex has R at its onset.

  int Onset = kNoPosition;
  int Q = kNoPosition;
  int R = kNoPosition;
  int S = kNoPosition;
  int SecondR = kNoPosition;
  int SecondS = kNoPosition;
  int QrsEnd = kNoPosition;
  int TPeak = kNoPosition;
  int TEnd = kNoPosition;
  /// The main downstroke: from one of the peaks to one of the troughs.
  int Top = kNoPosition;
  int Bottom = kNoPosition;
  int Notch = kNoPosition;
  /// Size and width of the notch.
  int ExcursionAmplitude = 0;
  int ExcursionWidth = 0;
  /// The peak that the onset walk passed last; where a look back found none, the place that it looked from.
  int ExcursionPos = kNoPosition;

  // ---- The walks

  /// How far they have come: the candidates for onset and end.
  int LeftPos = kNoPosition;
  int RightPos = kNoPosition;
  /// The latest end that the complex may have.
  int EndCap = kNoPosition;
  /// The latest hump that a descent went over.
  int RePeakPos = kNoPosition;
  /// The downstroke that the pass began with, and the largest one that it has met.
  int FirstSwingPeak = kNoPosition;
  int FirstSwingTrough = kNoPosition;
  int LargestSwingPeak = kNoPosition;
  int LargestSwingTrough = kNoPosition;
  /// The top of a steep downstroke that has given way to a larger one behind it.
  int SavedMainPeak = kNoPosition;
  /// Of the main downstroke, per 5 ms, when it was last compared with another.
  float MainSlope = 0.0F;

  // ---- What keeps the search from going round in circles

  /// 1 at first; goes up when the complex is rebuilt, and is 2 when the second pass begins.
  int SearchPassCount = 1;
  /// Walks of the pass that were taken up again or begun anew.
  int RestartCount = 0;
  bool LeftSideDone = false;
  bool RightSideDone = false;
  bool LateWaveDone = false;

  // ---- Measures, as of the last time they were taken: the points may have moved since

  int MainSwing = 0;
  int ComplexWidth = 0;
  int SwingDuration = 0;
  /// Against the onset level, positive in the wave's own direction.
  int QDepth = 0;
  int RHeight = 0;
  int SDepth = 0;
  int PeakHeight = 0;
  int TroughDepth = 0;
  /// End level less onset level.
  int EndLevel = 0;

  // ---- Reading the signal

  SignalAround Around(int position) const { return {signal, position}; }
  int Rise(int from, int to) const { return signal[to] - signal[from]; }
  int Fall(int from, int to) const { return signal[from] - signal[to]; }
  /// Of a position against the onset level.
  int Height(int position) const { return Rise(Onset, position); }
  int Depth(int position) const { return Fall(Onset, position); }
  /// How far the complex ends below its onset. A whole complex returns to where it began.
  int LevelStep() const { return Depth(RightPos); }
  /// The last of the highest samples.
  int FindMaximumSample(int first, int last) const;

  // ---- Changing the complex

  /// Makes RightPos the QRS end and takes the measures, all but MainSwing.
  void MeasureQrsAmplitudes();
  /// The second pair takes the place of the first.
  void DropFirstPair();
  void DropSecondPair();
  /// What lay before Q is no part of the complex.
  void MoveOnsetToQ();

  struct Excursion {
    int LowestPos;
    /// The extremum, if the walk went forwards and a fall of twice the searched downstroke follows it.
    int FollowingWavePeak = kNoPosition;
  };
  enum class ExtremumUse { kNotch, kNotchAndFirstPeak };

  /// Looks at what a stride of `count` samples (backwards when below 0) would jump over. The sample that lies farthest
  /// beyond the start level, kUpwards or kDownwards, may become the notch.
  Excursion WalkToExtremum(int start, int count, int polarity, ExtremumUse use = ExtremumUse::kNotch);
};

/// Lowers the grade of the search to `grade`, if it is better.
void CapGrade(int grade);

}  // namespace ecg::wave_search
