#pragma once

#include "monitoring/beat_classes.h"

namespace ecg::fibrillation {

/// The votes of the beats of a block. Waves in place of a P wave speak for fibrillation, a clear P wave against it; and
/// the longer the interval that shows them, the more points they give.
struct AtrialEvidence {
  /// Number of votes.
  int AnalysedBeatCount = 0;
  int IrregularEvidence = 0;
  int RegularEvidence = 0;
  /// The part of IrregularEvidence that stems from regular trains of waves.
  int ExtraWaveEvidence = 0;
};

/// Adds the vote of a beat, in which RRVerdict has a say.
void ScoreAtrialEvidence(int beat, AtrialEvidence& evidence);

/// Extrasystoles that come as every second or third beat; the mark is the length of that period.
inline constexpr CodeSet kAllorhythmiaMarks{kBigeminyMark, kTrigeminyMark};

enum class AllorhythmiaRole { kAfterExtrasystole, kExtrasystole };

/// How a beat of such a pattern differs from the beats one period away.
struct NeighbourComparison {
  /// Largest difference of the intervals, in samples.
  int NeighbourRRChange = 0;
  /// Atrial waves dominate in its place of the pattern.
  bool NeighbourAtrialFlag = false;
};

/// Compares a beat with these neighbours. When it has one, this sets RRVerdict and adds a vote.
NeighbourComparison ScoreAllorhythmiaBeat(AllorhythmiaRole role, int period, int beat, AtrialEvidence& evidence);

}  // namespace ecg::fibrillation
