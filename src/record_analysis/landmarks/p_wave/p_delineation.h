#pragma once

#include "record_analysis/landmarks/left_landmarks.h"
#include "record_analysis/landmarks/p_wave/p_onset_choice.h"
#include "record_analysis/rhythm/extra_p_waves.h"

// What the steps of DelineatePWaveAndQrsOnset share.

namespace ecg::p_landmarks {

/// A phase of up to 40 microvolts has no direction to speak of.
constexpr float kSmallPSize = 4.0F;

/// The steps in their usual order. Each ends by naming the one that follows.
enum class PStep {
  // apex_walk.cpp
  kLeaveQrs,
  kCrossPqSegment,
  kSeekApex,
  // onset_walk.cpp
  kSeekOnset,
  kSeekEarlierApex,   ///< the signal has turned once: kFirstPApex is set
  kSeekEarlierOnset,  ///< it has turned twice: kEarlierPApex is set too
  // p_shape.cpp
  kDecideShape,
  // p_completion.cpp
  kFinishWalk,
  kComplete,
  // p_qrs_boundary.cpp
  kReviseBoundary,
  // p_kind.cpp
  kClassify,
  // p_duration.cpp
  kMeasureDuration,
  // p_corrections.cpp
  kCorrect,

  kDone,
  kRejected,
};

/// What one step tells the next, beside the landmark record.
struct PDelineation {
  int pass;
  int lead;
  int cycle;
  int& vertex;

  /// Direction of the wave at Landmark::kPApex: 1 = up, -1 = down.
  int wave_sign = 0;

  /// On the way up to the apex: the first vertex, and the first at which the rise flattened abruptly. 0 = none yet.
  int first_rising_vertex = 0;
  int first_knee = 0;

  OnsetChoice onset_choice = {};
  /// At the onset, or where the signal first turned before the apex: the change of angle, and its level over the apex.
  int onset_angle_change = 0;
  int onset_over_apex = 0;
  /// There is nothing to find before the onset: the window ends there, or the QRS is far away.
  bool onset_is_final = false;

  /// These keep the search from going round in circles. The second is the onset that was last made a first phase
  /// because it lies on the T wave before.
  bool boundary_revised = false;
  int onset_on_t_wave = 0;
  bool search_repeated = false;
};

/// Base of the classes that carry out the steps.
class PStepBase : protected LeftwardWalk {
 public:
  explicit PStepBase(PDelineation& search) : LeftwardWalk(search.lead, search.vertex), search_(search) {}

 protected:
  /// Above 0 = the walk moves in the direction in which the apex points.
  int AngleTowardsApex(int ahead = 0) const { return sign_ * Angle(ahead); }
  bool HasNextVertex() const { return Sample(1) > 0; }

  /// At a fast rate P begins on the T wave before. Only known when the cycles are delineated again.
  bool BeginsOnT() const { return cycle_ > 0 && CyclePOnT[pass_][cycle_] != 0; }

  /// The other phase becomes the main one, and the former apex the end of the wave.
  void MakeFirstPhaseMain() {
    p_end_ = p_apex_;
    p_apex_ = Take(p_first_apex_);
    sign_ = -sign_;
  }

  /// The wave lies one point later than was thought, and the other way round.
  void ShiftTowardsQrs(int new_apex, int new_sign) {
    p_onset_ = p_apex_;
    p_apex_ = new_apex;
    p_end_ = 0;
    sign_ = new_sign;
  }

  PDelineation& search_;
  const int pass_ = search_.pass;
  const int cycle_ = search_.cycle;
  int& sign_ = search_.wave_sign;
  OnsetChoice& choice_ = search_.onset_choice;
};

PStep LeaveQrs(PDelineation& search);
PStep CrossPqSegment(PDelineation& search);
PStep SeekApex(PDelineation& search);
PStep SeekOnset(PDelineation& search);
PStep SeekEarlierApex(PDelineation& search);
PStep SeekEarlierOnset(PDelineation& search);
PStep DecideShape(PDelineation& search);
PStep FinishWalk(PDelineation& search);
PStep Complete(PDelineation& search);
PStep ReviseBoundary(PDelineation& search);
PStep Classify(PDelineation& search);
PStep MeasureDuration(PDelineation& search);
PStep Correct(PDelineation& search);

/// Runs the steps from this one on.
void RunSteps(PStep step, PDelineation& search);

}  // namespace ecg::p_landmarks
