/*
 * Scales a QT range of 0.36 to 0.44 s by the square root of the RR interval, which is 1 at 60
 * beats a minute, and takes the one expected QT from the normal value for the rate.
 */
#include "record_analysis/delineation/normal_limits.h"

#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/normal_qt.h"
#include "recording/record_signal.h"
#include "recording/working_files.h"

namespace ecg {

void SetNormalLimits() {
  const int rate = RecordHeartRate;
  const double root_of_rr = std::sqrt(60.0 / rate);
  QtWindow.lower = RoundHalfEven(0.36 * root_of_rr * kSamplesPerSecond);
  QtWindow.upper = RoundHalfEven(root_of_rr * 0.44 * kSamplesPerSecond);

  int hundredths = NormalQtAtRate(rate);
  const bool has_slower_cycles = LowestHeartRate > 0 && LowestHeartRate < 0.9 * rate;
  // At a rate of 80, a lowest rate below 72 adds 0.01 s.
  if (has_slower_cycles) ++hundredths;
  hundredths = std::min(hundredths, LongestNormalQt());

  ExpectedQtSeconds = static_cast<float>(hundredths) * 0.01F;
  ExpectedQt = RoundHalfEven(ExpectedQtSeconds * kSamplesPerSecond);
}

}  // namespace ecg
