#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// The stretch of signal that the monitoring looks at. New frames (one sample of each lead) are appended; when the
// analysis has come far enough, everything moves back by PortionLength, so that the window never runs full.
//
// Samples are tenths of a millimetre (10 microvolts), 250 a second. Positions 1..WindowWriteIndex hold the signal since
// the latest move, positions below 1 the end of what was there before. Wherever a position is stored, the first one of
// the window stands for "none".

inline constexpr int kFirstWindowPosition = -7'500;
inline constexpr int kLastWindowPosition = 15'000;
/// When the window moves, the signal from here on is kept. Complexes can stand further back, but the samples there are
/// 0.
inline constexpr int kFirstKeptPosition = -1'000;

/// One lead of the window.
using WindowSignal = Table<SmallInt, kFirstWindowPosition, kLastWindowPosition>;

/// PortionSignalWindow[p] is the p-th lead of LeadList. A blanked sample is kMissingSample.
RECORDED(Table<SmallInt, 1, kMaxLeads, kFirstWindowPosition, kLastWindowPosition>) PortionSignalWindow;
/// The same signal as it was received, blanked samples included. The tests for a dead lead (a flat or stepping signal)
/// read it.
RECORDED(Table<SmallInt, 1, kMaxLeads, kFirstWindowPosition, kLastWindowPosition>) ReceivedSignalWindow;

/// Position of the newest frame; 0 = the window is empty.
RECORDED(Integer) WindowWriteIndex;
/// 1 = the analysis has come far enough: the window moves before the next portion is stored.
RECORDED(Byte) WindowShiftFlag;
/// 1 = the window has moved; the analysis then moves the positions it has kept and clears the flag.
RECORDED(Byte) WindowMovedFlag;
/// Number of the place of the window in the recording, and of the 30-second block that starts there: 1, 2, ...
RECORDED(SmallInt) WindowNumber;
/// Sample number of position 0 in the recording: (WindowNumber - 1) * PortionLength.
RECORDED(Integer) WindowOffset;

}  // namespace ecg
