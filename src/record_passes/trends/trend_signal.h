#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/signal_window.h"

namespace ecg {

// Cleans the signal of the window for storage: noise and mains hum would take more room than the ECG. The monitoring
// stores no signal and calls none of this.

/// The cleaned signal, by row and position as PortionSignalWindow.
RECORDED(Table<SmallInt, 1, kMaxLeads, kFirstWindowPosition, kLastWindowPosition>) SmoothedSignalWindow;

/// Smooths every lead over one period of the mains, 20 ms. That also blunts the QRS complexes.
void SmoothSignalWindow();

/// Cleans positions up to `length` (at most PortionLength) of the leads that are stored, and keeps the steep stretches
/// sharp: the hum that is measured beside one is subtracted within it. With a pacemaker nothing is smoothed between
/// them either, so that stimuli stay.
///
/// A length of 800 or 2500 is that of a short record with no signal around it. Its ends are continued in
/// PortionSignalWindow, and the result also goes to RecordSignal.
void FilterTrendLeads(int length);

}  // namespace ecg
