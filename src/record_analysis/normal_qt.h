#pragma once

namespace ecg {

// The QT that is normal for the patient, in hundredths of a second: at rest and in the monitoring alike.

/// QT follows the square root of the RR interval, except in a tachycardia. It is longer in women, from puberty on.
/// The rate is per minute and above 0.
int NormalQtAtRate(int rate);

/// However slow the heart, no longer QT is expected at the patient's age.
int LongestNormalQt();

}  // namespace ecg
