#pragma once

#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg::detection {

// In ventricular flutter and in very fast ventricular tachycardia the signal doesn't return to its baseline: it swings
// up and down like a sine wave, and the wave search can't tell where one complex ends. Such a train is traced from
// turning point to turning point, each swing gets its landmarks, and the slots of the lead are built from these.
//
// Positions are those of the signal window.

inline constexpr int kMaxTrainSwings = 3;

/// A rise to a maximum and the fall to the next minimum. Durations are in samples.
struct TracedSwing {
  int max_position = 0;
  int max_level = 0;
  int min_position = 0;
  int min_level = 0;
  int rise = 0;
  int fall = 0;
  int rise_amplitude = 0;
  int fall_amplitude = 0;
  /// From the peak of the swing before it to its own; the peaks are the minima when the swings point down.
  int period = 0;
  /// From its start to its end.
  int cycle = 0;
  /// At half its amplitude.
  int width = 0;
};

/// Swings of one lead that are like each other.
struct SwingTrace {
  /// 2 or 3; 0 = the lead shows no train.
  int count = 0;
  bool points_up = true;
  int typical_fall = 0;
  int typical_cycle = 0;
  /// The minimum of entry 0 is the start of the trace.
  Table<TracedSwing, 0, kMaxTrainSwings + 2> swings{};
};

/// Traces a lead from the onset of a slot, or else of slot 2, up to `end`.
SwingTrace TraceSwings(int lead, int slot, int end);

struct SwingLandmarks {
  int start = 0;
  int upper_turn = 0;
  int lower_turn = 0;
  int end = 0;
};

struct SwingTrain {
  /// 2 or 3; 0 = the lead shows no train.
  int count = 0;
  Table<SwingLandmarks, 1, kMaxTrainSwings> swings{};
};

/// Gives the swings their landmarks. Swings that ride on a drifting level are no train, but a moving electrode.
SwingTrain PlaceSwingLandmarks(int lead, const SwingTrace& trace);

/// Gives each swing of the train one slot of the lead, in place of the slots that lie there; their code is kSwingLead.
void RebuildSlotsFromSwings(int lead, const SwingTrain& train);

}  // namespace ecg::detection
