#pragma once

#include <optional>

#include "record_analysis/landmarks/lead_signals.h"

// What the steps right of the R apex share: the QRS end, the ST segment and the T wave.
namespace ecg::right_side {

/// One landmark of the landmark record. It keeps nothing itself: `at` and `height` are the entries of LandmarkVector
/// and LandmarkAmplitude.
struct WavePoint {
  explicit WavePoint(int number) : landmark(number), at(LandmarkVector[number]), height(LandmarkAmplitude[number]) {}

  bool IsSet() const { return at > 0; }
  /// The position, or that of `other` when the landmark isn't set.
  int AtOr(const WavePoint& other) const { return IsSet() ? at : other.at; }

  // These three change position and height together.
  void Clear() {
    at = 0;
    height = 0;
  }
  void CopyFrom(const WavePoint& other) {
    at = other.at;
    height = other.height;
  }
  void TakeOver(WavePoint& other) {
    CopyFrom(other);
    other.Clear();
  }

  const int landmark;
  Integer& at;
  SmallInt& height;
};

/// The cycle that is being delineated, with its signal and its landmarks by name. Every step derives from it.
class CycleInLead : protected LeadSignals {
 public:
  CycleInLead(int lead, int cycle) : LeadSignals(lead), cycle_(cycle) {}

 protected:
  using LeadSignals::Level;
  int Level(const WavePoint& point) const { return Level(point.at); }

  /// The first sample with a value from `position` on, rightwards and leftwards; none when the record ends before.
  std::optional<int> ValueFrom(int position) const;
  std::optional<int> ValueUpTo(int position) const;

  /// Slope and angle of the chord between two samples with a value, against the horizontal; 0 when they are the same.
  float ChordSlope(int from, int to) const { return SlopeOf(Level(to) - Level(from), to - from); }
  double ChordDegrees(int from, int to) const;
  float ChordAngle(int from, int to) const { return static_cast<float>(ChordDegrees(from, to)); }

  /// Height of the landmark above the baseline as it is now; 0 when it isn't set.
  int AmplitudeOf(int landmark) const;

  const int cycle_;

  WavePoint qrs_onset_{Landmark::kQrsOnset};
  WavePoint q_{Landmark::kQApex};
  WavePoint r_foot_{Landmark::kRFoot};
  WavePoint r_{Landmark::kRApex};
  WavePoint s_{Landmark::kSApex};
  WavePoint second_r_{Landmark::kSecondRApex};
  WavePoint last_s_{Landmark::kLastSApex};
  WavePoint j_point_{Landmark::kJPoint};
  WavePoint st_point_{Landmark::kStPoint};
  WavePoint t_onset_{Landmark::kTOnset};
  WavePoint t_apex_{Landmark::kTApex};
  WavePoint second_t_{Landmark::kSecondTApex};
  WavePoint t_end_{Landmark::kTEnd};
  WavePoint u_apex_{Landmark::kUApex};
  WavePoint u_end_{Landmark::kUEnd};

  // Entries of WaveKindCodes.
  SmallInt& delta_code_ = WaveKindCodes[EcgLeadCode::kWpw];
  SmallInt& r_code_ = WaveKindCodes[EcgLeadCode::kR];
  SmallInt& end_code_ = WaveKindCodes[EcgLeadCode::kS];
  SmallInt& notch_code_ = WaveKindCodes[EcgLeadCode::kRs];
  SmallInt& j_code_ = WaveKindCodes[EcgLeadCode::kSyndrome];
};

}  // namespace ecg::right_side
