#pragma once

namespace ecg {

// What the delineation measured of the P waves, and how far a lead can be believed about them.

/// Heights in the unit of EcgResult, durations in seconds; 0 = not measured.
struct PWave {
  float positive;
  float negative;
  /// Both phases together in a cycle, the larger one in EcgResult.
  float size;
  float sharpness;
  float duration;
  float pq;
};
/// The P wave of a cycle in a lead, and that which EcgResult has for the lead.
PWave PWaveOf(int lead, int cycle);
PWave PWaveOfResult(int lead);

/// V3 to V5, where the end of a T wave is most easily taken for a P wave. With fewer than 6 leads none can be spared,
/// and the answer is no.
bool HasLargestTWaves(int lead);

/// Whether a P wave with this PQ begins well behind the T wave of the cycle before.
bool LiesClearOfTWave(int pass, int cycle, float pq);
/// Whether the lead can be believed about a P wave with this PQ: it is none of V2 to V5, there are fewer than 6
/// leads, or the P wave lies clear.
bool IsSafeFromTWave(int pass, int lead, int cycle, float pq);

/// Samples from the onset of a P wave to its apex, where only one of the two is known.
inline constexpr int kPOnsetToApex = 10;

/// The share of a P wave's height that the tremor and the atrial waves of the lead may have made.
double PWaveNoise(int lead);

}  // namespace ecg
