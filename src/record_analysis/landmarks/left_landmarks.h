#pragma once

#include "record_analysis/landmarks/lead_signals.h"

namespace ecg {

/// Base of the steps that work on the leftward polyline: short names for their part of the landmark record. It has no
/// state of its own.
class LeftLandmarks : protected LeadSignals {
 protected:
  explicit LeftLandmarks(int lead) : LeadSignals(lead) {}

  /// Clears a landmark and returns where it was, for a point that gets another meaning.
  static int Take(Integer& landmark) {
    const int position = landmark;
    landmark = 0;
    return position;
  }

  static void MarkDeltaWave() { WaveKindCodes[EcgLeadCode::kWpw] = WaveCode::kDeltaWave; }
  static void MarkNotchedP() { WaveKindCodes[EcgLeadCode::kNotchedP] = WaveCode::kTwoHumps; }
  static bool IsNotchedP() { return WaveKindCodes[EcgLeadCode::kNotchedP] == WaveCode::kTwoHumps; }

  /// Where the leads together have the QRS onset.
  const int common_onset_ = CurrentQrsOnset;
  /// Where the P wave should begin at the earliest, 0 = not known.
  const int p_limit_ = ExpectedLandmark[Landmark::kPOnset];

  Integer& p_onset_ = LandmarkVector[Landmark::kPOnset];
  Integer& p_earlier_apex_ = LandmarkVector[Landmark::kEarlierPApex];
  Integer& p_first_apex_ = LandmarkVector[Landmark::kFirstPApex];
  Integer& p_apex_ = LandmarkVector[Landmark::kPApex];
  Integer& p_end_ = LandmarkVector[Landmark::kPEnd];
  Integer& qrs_onset_ = LandmarkVector[Landmark::kQrsOnset];
  Integer& q_apex_ = LandmarkVector[Landmark::kQApex];
  Integer& r_foot_ = LandmarkVector[Landmark::kRFoot];
  Integer& r_apex_ = LandmarkVector[Landmark::kRApex];
  Integer& s_apex_ = LandmarkVector[Landmark::kSApex];
  Integer& second_r_apex_ = LandmarkVector[Landmark::kSecondRApex];

  SmallInt& p_onset_height_ = LandmarkAmplitude[Landmark::kPOnset];
  SmallInt& p_first_height_ = LandmarkAmplitude[Landmark::kFirstPApex];
  SmallInt& p_height_ = LandmarkAmplitude[Landmark::kPApex];
  SmallInt& p_end_height_ = LandmarkAmplitude[Landmark::kPEnd];
  SmallInt& q_height_ = LandmarkAmplitude[Landmark::kQApex];
  SmallInt& r_height_ = LandmarkAmplitude[Landmark::kRApex];
  SmallInt& s_height_ = LandmarkAmplitude[Landmark::kSApex];
  SmallInt& second_r_height_ = LandmarkAmplitude[Landmark::kSecondRApex];

  /// Measures of the P wave: the sizes of its upright and its inverted phase, their sum, and two durations.
  Single& positive_p_ = LandmarkLevel[EcgParameter::kPositiveP];
  Single& negative_p_ = LandmarkLevel[EcgParameter::kNegativeP];
  Single& p_size_ = LandmarkLevel[EcgParameter::kP];
  Single& p_duration_ = LandmarkLevel[EcgParameter::kPDuration];
  Single& pq_ = LandmarkLevel[EcgParameter::kPq];
};

/// The same with a place on the polyline: the next vertex lies to the left. "Rising" and "falling" are meant as the
/// walk sees it, against the direction of time.
class LeftwardWalk : protected LeftLandmarks, protected VertexWalk {
 protected:
  LeftwardWalk(int lead, int& vertex) : LeftLandmarks(lead), VertexWalk(vertex) {}
};

}  // namespace ecg
