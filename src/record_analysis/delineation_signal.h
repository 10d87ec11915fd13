#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"
#include "recording/record_signal.h"

namespace ecg {

/// The record as the delineation of the waves sees it: every sample inside the QRS complexes, and between them one mean
/// for every 5 samples, at their middle. kMissingSample elsewhere.
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kMaxRecordSamples>) DelineationSignal;

/// Samples of a block: so far apart lie the means of DelineationSignal.
inline constexpr int kBlockLength = 5;

/// DelineationSignal and RecordSignal of one lead, for rules that look some samples to the side. Outside the tables,
/// as at a landmark that isn't set, the first has no value (kMissingSample) and the second goes on level.
int DelineationSample(int lead, int position);
int RecordSample(int lead, int position);

/// Signal units per sample, as slopes are kept; 0 between two equal positions.
float SlopeOf(int rise, int run);

/// The sample nearest to `position` at which the lead of DelineationSignal has a value, within 1..RecordLength - 1; of
/// two that are equally near the earlier one. In a lead without any value it is the position, limited to that range.
int NearestValidSample(int lead, int position);

/// Puts the mean of every complete block of samples first..last of RecordSignal at the block's middle.
void SetBlockMeans(int lead, int first, int last);

}  // namespace ecg
