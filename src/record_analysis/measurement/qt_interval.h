#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"

namespace ecg {

// The QT interval of the record, from the common QRS onset to the end of the T wave: what the patient's heart rate, sex
// and age let expect, and what the cycles show. DelineateCycles sets all of it; the later stages look for the end of T
// by it. Where the T waves end is CycleTEnd (t_wave_end.h).

/// Expected QT in samples. InterpretRecord replaces it by the measured QT of the record, if there is one.
RECORDED(SmallInt) ExpectedQt;
/// Expected QT in seconds, in whole hundredths; it stays.
RECORDED(Single) ExpectedQtSeconds;

/// Shortest and longest QT in samples that the heart rate allows.
struct QtLimits {
  SmallInt lower;
  SmallInt upper;
};
RECORDED(QtLimits) QtWindow;

/// QT of the cycle in samples as it was first measured, 0 = none. Corrections of CycleTEnd don't change it.
RECORDED(Table<SmallInt, 1, kMaxPasses, 1, kMaxCycles>) CycleQt;
/// The CycleQt that those of all cycles are nearest to, 0 = none.
RECORDED(SmallInt) TypicalQt;

}  // namespace ecg
