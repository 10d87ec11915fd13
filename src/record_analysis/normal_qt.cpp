#include "record_analysis/normal_qt.h"

#include <cmath>

#include "base/rounding.h"
#include "recording/patient_info.h"
#include "recording/working_files.h"

namespace ecg {

int NormalQtAtRate(int rate) {
  const bool adult_woman = !PacientInfo.Gender && PatientAge >= 15;
  // Fixed values at fast rates; below them QT grows with the root of the interval, after Bazett.
  if (rate > 195) return adult_woman ? 23 : 22;
  if (rate > 185) return adult_woman ? 24 : 23;
  if (rate > 175) return adult_woman ? 25 : 24;
  if (rate > 165) return adult_woman ? 26 : 25;
  if (rate > 135) return adult_woman ? 27 : 25;
  const double qt_at_60 = adult_woman ? 40.0 : 37.0;
  return RoundHalfEven(qt_at_60 * std::sqrt(60.0 / rate));
}

int LongestNormalQt() {
  if (PatientAge <= 1) return 40;
  if (PatientAge <= 3) return 43;
  if (PatientAge <= 7) return 46;
  return PatientAge <= 15 ? 48 : 50;
}

}  // namespace ecg
