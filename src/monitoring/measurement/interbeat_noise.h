#pragma once

namespace ecg {

// Deflections between the complexes that belong to no wave. They are kept in the noise fields of QrsComplex.

/// Measures the noise around a complex (0..4) anew, so that what AddInterbeatDeflection entered is lost, and sums it up
/// with SummarizeComplexNoise. Does nothing when there is no complex before it.
void MeasureInterbeatActivity(int complex);

/// Enters a deflection into the sums and maxima of complex 2. It lies in the interval before `following_complex` (1 or
/// 2), and may become one of the two largest there.
void AddInterbeatDeflection(int lead, int amplitude, int following_complex);

/// Only lets a deflection of the interval before a complex become one of the two largest there.
void RankInterbeatDeflection(int complex, int lead, int amplitude);

/// Forms the noise totals of a complex from its leads, and lowers the lead codes of noisy ones.
void SummarizeComplexNoise(int complex);

/// Makes leads of complexes 0 and 1 noisy that have several sharp falls behind the QRS.
void FlagSpikyLeads();

}  // namespace ecg
