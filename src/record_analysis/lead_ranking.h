#pragma once

namespace ecg {

/// Ranks the leads of the pass by the mean height of R or S in their ordinary cycles (LeadProcessingOrder) and leaves
/// these means in RefRAmplitude and RefSAmplitude.
void RankLeads(int pass);

/// The first two leads of that order guide the others: an R peak that lies outside the QRS complex of both is another
/// wave, and the lead is searched again within the first one's complex.
void RemeasureStrayRPeaks(int pass);

}  // namespace ecg
