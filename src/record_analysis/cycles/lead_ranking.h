#pragma once

#include "base/numbers.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

/// The larger one of RefRAmplitude and RefSAmplitude.
int LargerAmplitude(int lead);

/// Fills `order` with the leads of the pass by decreasing LargerAmplitude; of equal leads the later one comes first.
void OrderLeadsByAmplitude(int pass, Table<Byte, 1, kMaxLeads>& order);

/// Ranks the leads of the pass by the mean height of R or S in their ordinary cycles (LeadProcessingOrder) and leaves
/// these means in RefRAmplitude and RefSAmplitude.
void RankLeads(int pass);

/// The first two leads of that order guide the others: an R peak that lies outside the QRS complex of both is another
/// wave, and the lead is searched again within the first one's complex.
void RemeasureStrayRPeaks(int pass);

}  // namespace ecg
