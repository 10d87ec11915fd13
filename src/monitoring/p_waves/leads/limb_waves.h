#pragma once

namespace ecg::atrial {

// A limb electrode that moves disturbs two of the leads I, II and III by the same amount and leaves the third alone. A
// wave of the heart hardly ever does that. Positions are those of the signal window, amplitudes are in signal units.

/// Which of the three leads shows a wave, which has to show it too, and which must not.
struct LimbPattern {
  int source_lead;
  int partner_lead;
  int quiet_lead;
  /// -1 = the partner shows it upside down, else 1.
  int partner_sign;
};

struct LimbMatch {
  int LimbWaveStart = 0;
  int LimbWavePeak = 0;
  int LimbWaveEnd = 0;
  /// Mean of the source and the partner lead, with the sign of the wave in the source lead.
  int LimbMeanAmplitude = 0;
  /// The smaller of the two, without a sign; 0 = the wave doesn't follow the pattern.
  int LimbConfirmedAmplitude = 0;
};

/// Height of a lead at the peak of the wave above the mean of its levels at the start and the end.
int ThreePointAmplitude(int lead, const LimbMatch& wave);

/// Tests the most positive, or the most negative, wave of the source lead: its number in the lead's list, 0 = none.
LimbMatch EstimatePositiveLimbWave(const LimbPattern& pattern, int wave);
LimbMatch EstimateNegativeLimbWave(const LimbPattern& pattern, int wave);

}  // namespace ecg::atrial
