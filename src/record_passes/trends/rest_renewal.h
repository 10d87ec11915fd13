#pragma once

#include <optional>

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// The ECG at rest should show the patient at rest. Where the walk over the beats meets a clean, regular stretch that is
// slower than the present one, ten seconds from there take its place in MonitoringResult.
//
// That needs the signal of an earlier block, which this library doesn't keep: the stretches are found, but only
// somebody who fills BlockSignal and calls RenewRestEcg gets a new ECG at rest.

/// Heart rate of the present ECG at rest with normal and with changed conduction; 0 = there is none.
RECORDED(SmallInt) RestHeartRate;
RECORDED(SmallInt) RestHeartRateAlt;
/// The beat of the latest attempt at a new one.
RECORDED(Integer) RestRerunBeat;

/// The signal of one 30-second block, by position of the lead in LeadList.
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, 7500>) BlockSignal;

/// The two beats before a beat, the beat itself and the one behind it.
struct FourBeatWindow {
  /// Of the underlying rhythm, per minute.
  int heart_rate;
  /// Bigeminy or trigeminy reaches into them.
  bool has_pattern;
};

/// None when these beats are disturbed or irregular. `beat` is neither one of the first two nor the last.
std::optional<FourBeatWindow> MeasureFourBeats(int beat);

/// Starts from the ECG at rest of the recording, which has the conduction of its first beat.
void StartRestRenewal();

/// Makes an attempt at a new ECG at rest if the beats around this one of the block call for it.
void OfferRestStretch(int beat, int block);

/// Makes the ten seconds of BlockSignal behind sample `start` the record under analysis, at 250 samples a second.
void ResampleRestEcg(int start);

/// Runs the start pass over these ten seconds, whose beats have this heart rate. When they can serve as the ECG at rest
/// for ConductionState, MonitoringResult is saved in "usr.tmp"; otherwise it stays as it was. Tells which.
bool RenewRestEcg(int start, int heart_rate);

}  // namespace ecg
