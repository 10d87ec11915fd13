#include "start/patient_limits.h"

#include <algorithm>

#include "recording/patient_info.h"
#include "recording/working_files.h"
#include "start/rest_cycles.h"

namespace ecg::start_pass {
namespace {

/// PacingChamber of the modes in PacemakerModeNames.
// clang-format off
constexpr Table<int, 0, kLastPacemakerMode> kChambersOfMode{
    kNoPacing,           // not given
    kVentricularPacing,  // V00
    kAtrialPacing,       // A00
    kDualPacing,         // D00
    kAtrialPacing,       // AAI
    kVentricularPacing,  // VVI
    kVentricularPacing,  // VVT
    kVentricularPacing,  // VAT
    kVentricularPacing,  // VDD
    kDualPacing,         // DVI
    4,                   // DDD: both on demand
};
// clang-format on

void SetPacingChamber() {
  if (PacientInfo.HeartPacemakerType > kLastPacemakerMode) PacientInfo.HeartPacemakerType = 0;
  PacingChamber = kChambersOfMode[PacientInfo.HeartPacemakerType];
}

// A child's heart is smaller: it is excited sooner and beats faster.

float WidestNormalQrs(int age) {
  if (age < 1) return 0.07F;
  if (age < 3) return 0.08F;
  if (age < 4) return 0.09F;
  return age < 16 ? 0.1F : 0.111F;
}

int HighestNormalRate(int age) {
  constexpr Table<int, 0, 11> kByAge{155, 138, 130, 122, 115, 112, 110, 108, 105, 103, 102, 100};
  return kByAge[std::min(age, kByAge.kLast)];
}

int FromSamplesAt200Hz(int samples) { return RoundHalfEven(static_cast<float>(samples) * RateFactor); }

}  // namespace

void SetPatientLimits() {
  if (PacemakerFlag != 0) SetPacingChamber();
  QrsWidthLimit = WidestNormalQrs(PatientAge);
  QrsWidthLimitSamples = ToSamples(QrsWidthLimit);
  NormalRateLimit = HighestNormalRate(PatientAge);

  constexpr double kMinuteAt200Hz = 12'000.0;
  constexpr double kIntervalAtHigherRate = 0.7936507936507936;  // 1 / 1.26
  ShortRRLimit = FromSamplesAt200Hz(RoundHalfEven(kMinuteAt200Hz / NormalRateLimit * kIntervalAtHigherRate));
}

}  // namespace ecg::start_pass
