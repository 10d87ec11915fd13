#pragma once

namespace ecg {

// Values of the codes in EcgResult that the measurement decides; the conclusion rules ask for them by number. Those
// that a single cycle has too are WaveCode.

// ---- Of a lead

/// EcgLeadCode::kR, kS and kT.
struct WaveShape {
  enum : int {
    kAbsent = 1,
    kPositive = 2,
    kNegative = 3,
    kBiphasic = 4,
    kFlat = 7,
    kSlightlyNegative = 10,
  };
};

/// EcgLeadCode::kComplex.
struct ComplexForm {
  enum : int {
    kUnclear = 7,  ///< too small to have a form
    kQs = 8,
    kOrdinary = 9,  ///< begins with a clear Q or R
    kQr = 11,       ///< mainly negative, with a small R
  };
};

/// EcgLeadCode::kStForm, beside WaveCode::kPlainSt (level), kDomedSt and kSaggingSt.
struct StForm {
  enum : int { kRising = 2, kFalling = 3 };
};

/// EcgLeadCode::kStConvexity.
struct StConvexity {
  enum : int { kStraight = 1, kDownwards = 2, kUpwards = 3 };
};

/// EcgLeadCode::kPSharpness and kTSharpness.
struct ApexSharpness {
  enum : int { kPointed = 1, kRounded = 2 };
};

/// EcgLeadCode::kTSymmetry.
struct TSymmetry {
  enum : int { kSymmetric = 1, kAsymmetric = 2 };
};

// ---- Of the record

/// EcgRecordCode::kAxis; 0 = the record lacks the leads for it.
struct AxisClass {
  enum : int {
    kFarRight = 1,    ///< from 120 degrees on
    kRight = 2,       ///< 90..119
    kVertical = 3,    ///< 70..89
    kNormal = 4,      ///< 40..69
    kHorizontal = 5,  ///< 0..39
    kLeft = 6,        ///< -29..-1
    kFarLeft = 7,     ///< up to -30
    kDeepSWaves = 8,  ///< in I, II and III: the axis points backwards
  };
};

/// EcgRecordCode::kElectricalPosition.
struct HeartPosition {
  enum : int {
    kIntermediate = 1,
    kVertical = 2,
    kSemiVertical = 3,
    kSemiHorizontal = 4,
    kHorizontal = 5,
    kIndeterminate = 6,
  };
};

/// EcgRecordCode::kLowVoltage.
struct LowVoltage {
  enum : int { kNone = 1, kLimbLeads = 2, kChestLeads = 3 };
};

/// EcgRecordCode::kRate.
struct RateClass {
  enum : int { kNormal = 1, kSlow = 2, kFast = 3 };
};

}  // namespace ecg
