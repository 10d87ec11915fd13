#include "monitoring/classification/expected_qt.h"

#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "recording/patient_info.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

// QT in hundredths of a second. It is longer in women, from puberty on.

int LongestExpectedQt(int age) {
  if (age <= 1) return 40;
  if (age <= 3) return 43;
  if (age <= 7) return 46;
  return age <= 15 ? 48 : 50;
}

int QtOfTachycardia(int rate, bool adult_woman) {
  if (rate > 195) return adult_woman ? 23 : 22;
  if (rate > 185) return adult_woman ? 24 : 23;
  if (rate > 175) return adult_woman ? 25 : 24;
  if (rate > 165) return adult_woman ? 26 : 25;
  return adult_woman ? 27 : 25;
}

/// QT grows with the square root of the interval, except at high rates.
int QtOfRate(int rate) {
  const bool adult_woman = !PacientInfo.Gender && PatientAge >= 15;
  if (rate > 135) return QtOfTachycardia(rate, adult_woman);
  const double qt_at_60 = adult_woman ? 40.0 : 37.0;
  return std::min(RoundHalfEven(qt_at_60 * std::sqrt(60.0 / rate)), LongestExpectedQt(PatientAge));
}

}  // namespace

void SetExpectedQt() {
  if (ReferenceRR <= 0) return;
  RecordHeartRate = RoundHalfEven(static_cast<double>(PortionLength2) / ReferenceRR);
  const int samples_at_200_hz = 2 * QtOfRate(RecordHeartRate);
  MonitorExpectedQt = RoundHalfEven(static_cast<float>(samples_at_200_hz) * RateFactor);
}

}  // namespace ecg
