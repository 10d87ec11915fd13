#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// Spans of time in samples, as the recorder's sampling rate makes them. The analysis compares positions and intervals
// with these and never converts milliseconds itself.
//
// A recorder whose description doesn't name it as a 250-Hz one gets the values for 200 Hz.

/// 30 s: one block of the monitoring, and how far the signal window moves on. While monitoring always 7500.
RECORDED(SmallInt) PortionLength;
/// Samples per minute: divided by an interval they give the heart rate.
RECORDED(SmallInt) PortionLength2;

/// The sampling rate against 200 Hz: turns a slope per sample into one per 5 ms.
RECORDED(Single) RateFactor;
/// The sampling rate against 250 Hz, and its inverse: between this recorder and the ECG at rest, which has 250 Hz.
RECORDED(Single) RateFactorLow;
RECORDED(Single) RateFactorHigh;
RECORDED(SmallInt) MsPerSample;

/// Samples per lead of the averaged signal of a QRS form (625 ms).
RECORDED(SmallInt) FormWaveformLength;
/// Samples per lead of the averaged complex (900 ms).
RECORDED(SmallInt) AverageQrsLength;

// DurN is N milliseconds.
RECORDED(SmallInt) Dur15;
RECORDED(SmallInt) Dur20;
RECORDED(SmallInt) Dur25;
RECORDED(SmallInt) Dur30;
RECORDED(SmallInt) Dur35;
RECORDED(SmallInt) Dur40;
RECORDED(SmallInt) Dur50;
RECORDED(SmallInt) Dur60;
RECORDED(SmallInt) Dur65;
RECORDED(SmallInt) Dur70;
RECORDED(SmallInt) Dur75;
RECORDED(SmallInt) Dur80;
RECORDED(SmallInt) Dur90;
RECORDED(SmallInt) Dur100;
RECORDED(SmallInt) Dur110;
RECORDED(SmallInt) Dur120;
RECORDED(SmallInt) Dur125;
RECORDED(SmallInt) Dur150;
RECORDED(SmallInt) Dur175;
RECORDED(SmallInt) Dur200;
RECORDED(SmallInt) Dur225;
RECORDED(SmallInt) Dur250;
RECORDED(SmallInt) Dur275;
RECORDED(SmallInt) Dur300;
RECORDED(SmallInt) Dur325;
RECORDED(SmallInt) Dur350;
RECORDED(SmallInt) Dur400;
RECORDED(SmallInt) Dur435;
RECORDED(SmallInt) Dur450;
RECORDED(SmallInt) Dur500;
RECORDED(SmallInt) Dur550;
RECORDED(SmallInt) Dur600;
RECORDED(SmallInt) Dur650;
RECORDED(SmallInt) Dur700;
RECORDED(SmallInt) Dur750;
RECORDED(SmallInt) Dur800;
RECORDED(SmallInt) Dur850;
RECORDED(SmallInt) Dur900;
RECORDED(SmallInt) Dur1000;
RECORDED(SmallInt) Dur1200;
RECORDED(SmallInt) Dur1250;
RECORDED(SmallInt) Dur1275;
RECORDED(SmallInt) Dur1350;
RECORDED(SmallInt) Dur1400;
RECORDED(SmallInt) Dur1500;
RECORDED(SmallInt) Dur1800;
RECORDED(SmallInt) Dur2000;
RECORDED(SmallInt) Dur2500;
RECORDED(SmallInt) Dur3000;
RECORDED(SmallInt) Dur4000;
RECORDED(SmallInt) Dur5000;
RECORDED(SmallInt) Dur6000;
RECORDED(SmallInt) Dur7500;
RECORDED(SmallInt) Dur15000;
RECORDED(SmallInt) Dur25000;

/// Fixes what depends on the recorder and on its leads, from the description in PacientInfo: the spans of time, the
/// number of leads (corrected in PacientInfo where it can't be right) and their list, and the limits of lead_limits.h.
void SetupAnalysisConstants();

}  // namespace ecg
