#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "base/text_1251.h"
#include "recording/lead_list.h"

namespace ecg {

inline constexpr int kMaxRecordSamples = 70'000;

// A short record has this rate whatever the recorder; the monitoring goes by recorder_constants.h.
inline constexpr int kSamplesPerSecond = 250;
inline constexpr double kSamplesPerMinute = 60.0 * kSamplesPerSecond;
inline constexpr double kSecondsPerSample = 0.004;

/// A sample that is missing or was blanked, in every signal of the library.
inline constexpr int kMissingSample = -32'000;

/// One lead of a short record: samples 1.. at 250 a second in tenths of a millimetre (10 microvolts).
using LeadSignal = Table<SmallInt, 1, kMaxRecordSamples>;

/// The short record under analysis, in practice the ECG at rest, by lead number.
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kMaxRecordSamples>) RecordSignal;
/// Samples of each lead in RecordSignal.
RECORDED(Integer) RecordLength;
/// RecordLength, but at least 2500: how far the windows of the analysis reach.
RECORDED(Integer) WorkLength;
/// Names of the leads by lead number; only SetLeadOrderByMode fills them.
RECORDED(Table<TextBuffer<3>, 1, kMaxLeads>) RecordLeadNames;

}  // namespace ecg
