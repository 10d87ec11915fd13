#include "record_analysis/delineation/normal_limits.h"

#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "record_analysis/measurement/qt_interval.h"
#include "recording/patient_info.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr int kSamplesPerSecond = 250;

/// In hundredths of a second. QT follows the square root of the RR interval, except in a tachycardia; women have the
/// longer one.
int QtByRate(int rate, double root_of_rr) {
  const bool woman = !PacientInfo.Gender && PatientAge >= 15;
  if (rate >= 196) return woman ? 23 : 22;
  if (rate >= 186) return woman ? 24 : 23;
  if (rate >= 176) return woman ? 25 : 24;
  if (rate >= 166) return woman ? 26 : 25;
  if (rate >= 136) return woman ? 27 : 25;
  return RoundHalfEven((woman ? 40 : 37) * root_of_rr);
}

/// In hundredths of a second.
int LongestQtAtAge(int years) {
  if (years <= 1) return 40;
  if (years <= 3) return 43;
  if (years <= 7) return 46;
  if (years <= 15) return 48;
  return 50;
}

}  // namespace

void SetNormalLimits() {
  const int rate = RecordHeartRate;
  const double root_of_rr = std::sqrt(60.0 / rate);
  QtWindow.lower = RoundHalfEven(0.36 * root_of_rr * kSamplesPerSecond);
  QtWindow.upper = RoundHalfEven(root_of_rr * 0.44 * kSamplesPerSecond);

  int hundredths = QtByRate(rate, root_of_rr);
  const bool has_slower_cycles = LowestHeartRate > 0 && LowestHeartRate < 0.9 * rate;
  if (has_slower_cycles) ++hundredths;
  hundredths = std::min(hundredths, LongestQtAtAge(PatientAge));

  ExpectedQtSeconds = static_cast<float>(hundredths) * 0.01F;
  ExpectedQt = RoundHalfEven(ExpectedQtSeconds * float{kSamplesPerSecond});
}

}  // namespace ecg
