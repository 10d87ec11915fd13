#pragma once

#include "monitoring/beat_classes.h"
#include "monitoring/fibrillation/counted_beats.h"
#include "monitoring/forms/form_table.h"
#include "record_passes/stored_beats.h"
#include "recording/beat_tables.h"
#include "recording/start_references.h"

// What the passes that revise single beats share.
namespace ecg::stored_beats {

// They look ahead of the last beat, even when the tables are full.
using fibrillation::IntervalOf;
using fibrillation::IsCounted;

/// The changes of conduction that have a name.
inline constexpr CodeSet kNamedConductions{kLeftBundleBranchBlock, kRightBundleBranchBlock, kPreExcitation};

/// Tells whether the interval before the beat is less than this share of the one behind it. Not so for the last beat.
inline bool IsEarlierThan(int beat, double share) {
  const int next = IntervalOf(beat + 1);
  return next != 0 && static_cast<float>(static_cast<double>(BeatRR[beat]) / next) < share;
}

/// Clearly early, or part of a pattern that only extrasystoles form.
inline bool IsTimedLikeExtrasystole(int beat) {
  return IsEarlierThan(beat, 0.7) || HasMark(beat, {kInterpolatedMark, kBigeminyMark, kTrigeminyMark, kParoxysmMark});
}

}  // namespace ecg::stored_beats
