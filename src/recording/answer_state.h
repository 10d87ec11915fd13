#pragma once

#include <string>
#include <string_view>

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// What the answers to the host report besides the values of the last analysed beat. Leads are positions in LeadList.

// ---- Phrases

inline constexpr int ConclusionPhraseCap = 6;

/// What the monitoring has to say, each line beginning with " - ". They stay for the rest of the recording.
RECORDED(Table<std::string, 1, ConclusionPhraseCap>) ConclusionLines;
/// Number of lines in use.
RECORDED(Byte) ConclusionLineCount;

/// Adds a phrase, the same one again if need be, unless all lines are in use. Tells whether it was added.
bool AddConclusionPhrase(std::string_view phrase);

// ---- Events

/// Numbers of beats by what is reported of them.
struct EventCounters {
  Integer ventricular;
  Integer class5;  ///< of the ventricular group, but without a reliable QRS form; not reported
  Integer supraventricular;
  Integer pauses;
};

/// Absolute positions of the counted beats, in the order of counting. Events beyond the last place aren't listed.
using EventList = Table<Integer, 1, 20'000>;
struct EventLists {
  EventList ventricular;
  EventList class5;
  EventList supraventricular;
  EventList pauses;  ///< a result: the rate of extrasystoles reads only the other three
};

RECORDED(EventCounters) EventCounts;
RECORDED(EventLists) EventPositions;

// ---- Heart rate, per minute

/// Mean of the last 5 seconds; before the first beat that of the ECG at rest.
RECORDED(SmallInt) HeartRate;
/// The rate against which a change is measured: the one at the start or at the latest phrase about it.
RECORDED(SmallInt) HeartRateReference;

// ---- Averaged QRS

inline constexpr int kMaxAverageQrsLength = 225;
/// One lead of an averaged complex, from the start of P: the first AverageQrsLength samples are in use.
template <class Sample>
using ComplexCurve = Table<Sample, 1, kMaxAverageQrsLength>;

/// Mean of the latest complexes that look alike, in signal units.
RECORDED(Table<ComplexCurve<Integer>, 1, kMaxLeads>) AverageQrs;
/// Number of its samples that hold signal, at most AverageQrsLength.
RECORDED(SmallInt) AverageQrsPoints;

// ---- ST level

/// 5-second steps of 24 hours.
inline constexpr int kMaxTrendSteps = 17'280;
/// Row of StTrend that holds RecordHeartRate.
inline constexpr int kHeartRateRow = 13;

/// ST level in mm when the monitoring started: changes are measured from here.
RECORDED(Table<Single, 1, kMaxLeads>) StartSt;
/// ST level that follows the beats, -120..120 tenths of a millimetre.
RECORDED(Table<SmallInt, 1, kMaxLeads>) StLevel;
/// The current 5-second step; 0 = none yet.
RECORDED(SmallInt) StStepCount;
/// Absolute position at which the next step is due.
RECORDED(Integer) StNextTime;
/// StLevel of each lead and step; 0 where the lead had no ST value.
RECORDED(Table<SmallInt, 1, kHeartRateRow, 1, kMaxTrendSteps>) StTrend;

}  // namespace ecg
