#pragma once

#include "monitoring/p_waves/lead_search/searched_lead.h"

// The sums and maxima of the waves that are not the P wave of a lead (lead_waves.h). Sizes are amplitudes without their
// sign. A sum stays at the largest value that its table holds: electrode artefacts of many millivolts can get there.
namespace ecg::atrial::lead_search {

/// Adds to WaveAmplitudeSum and MaxWaveAmplitude.
void AddWaveSize(int lead, int size);
/// The same, and counts the wave in WaveAmplitudeCount.
void CountWave(int lead, int size);
/// Adds to PZoneAmplitudeSum and PZoneMaxAmplitude.
void AddToPZone(int lead, int size);

/// Counts a notch or ripple of a listed wave that is about to vanish from the list, if it lies near enough to the QRS.
void AddWaveAmplitude(const SearchedLead& searched, int wave, int amplitude);

}  // namespace ecg::atrial::lead_search
