#include "record_analysis/measurement/leads/st_t_codes.h"

#include <cmath>

#include "record_analysis/measurement/result_codes.h"
#include "record_analysis/record_setup.h"
#include "recording/working_files.h"

namespace ecg::measurement {
namespace {

/// The form of ST that the cycles vote for, or that of the averaged cycle when enough of them show a bend; 0 = none.
int StFormByCycles(const MeasuredLead& lead) {
  const int all = lead.CycleCount();
  if (all == 0) return 0;
  const int domed = lead.CyclesWith(EcgLeadCode::kStForm, WaveCode::kDomedSt);
  const int sagging = lead.CyclesWith(EcgLeadCode::kStForm, WaveCode::kSaggingSt);
  const float convexity = lead.row[EcgParameter::kStConvexity];
  if (domed >= 0.5 * all && convexity > 0) return WaveCode::kDomedSt;
  if (sagging >= 0.5 * all) return WaveCode::kSaggingSt;
  const bool often_bent = 3 * domed > all || 3 * sagging > all;
  return often_bent && (lead.HasRepresentativeCycle() || convexity >= 0) ? lead.codes[EcgLeadCode::kStForm] : 0;
}

int FormOfSt(const MeasuredLead& lead) {
  const float angle = lead.row[EcgParameter::kStAngle];
  // A slight rise that leads into no upright T is as good as level.
  const bool upright_t = lead.row[EcgParameter::kPositiveT] > lead.row[EcgParameter::kNegativeT];
  if (!upright_t && angle >= 0 && angle < 15.0) return WaveCode::kPlainSt;

  const int voted = StFormByCycles(lead);
  if (voted >= WaveCode::kDomedSt) return voted;
  if (std::abs(angle) < 5.5) return WaveCode::kPlainSt;
  if (angle <= 0) return StForm::kFalling;
  // Without an S wave to rise from, the segment has dipped before.
  if (lead.row[EcgParameter::kSecondS] == 0) return WaveCode::kSaggingSt;
  return StForm::kRising;
}

int ConvexityOfSt(float angle) {
  if (std::abs(angle) < 5.0) return StConvexity::kStraight;
  return angle < 0 ? StConvexity::kDownwards : StConvexity::kUpwards;
}

int ShapeOfT(const MeasuredLead& lead) {
  const float up = lead.row[EcgParameter::kPositiveT];
  const float down = lead.row[EcgParameter::kNegativeT];
  const float st_angle = lead.row[EcgParameter::kStAngle];
  // An elevated ST that rises steeply is the positive phase of a T wave that ends negative.
  const bool st_is_first_phase = lead.row[EcgParameter::kSt] >= 0.6 && st_angle > 20.0;

  if (up > 0.4 && down > 0.4 && down > 0.25F * up) return WaveShape::kBiphasic;
  if (down >= 0.9 && (up >= 0.9 || st_is_first_phase)) return WaveShape::kBiphasic;
  if (up > 0.75F) {
    // A slow rise and a faster fall is the form of a healthy T wave, which may be lower.
    const bool healthy_form = st_angle > 2.0 && lead.row[EcgParameter::kTSymmetry] > 3.0;
    return ShapeOfUprightT(lead, healthy_form ? 14 : 12);
  }
  if (down >= 2.0) return WaveShape::kNegative;
  return up < down && down > 0.3 ? WaveShape::kSlightlyNegative : WaveShape::kFlat;
}

/// With these diagnoses a low T wave gets no benefit of the doubt.
bool HasDiagnosisForLowT() {
  const auto lowers_t = [](int diagnosis) { return (diagnosis >= 4 && diagnosis <= 7) || diagnosis == 12; };
  return lowers_t(EcgPatientData.DiagnosisCode1) || lowers_t(EcgPatientData.DiagnosisCode2);
}

}  // namespace

int ShapeOfUprightT(const MeasuredLead& lead, int lateral_ratio) {
  const float up = lead.row[EcgParameter::kPositiveT];
  if (up >= 1.4) return WaveShape::kPositive;

  // Behind the thin chest wall of a child R is high in any case.
  if (PatientAge < 17 && lead.number >= kLeadV4 && up > 0.7) return WaveShape::kPositive;
  if (PatientAge < 8 && lead.number == kLeadV4 && up >= lead.row[EcgParameter::kNegativeT]) return WaveShape::kPositive;

  const bool lateral = lead.number == kLeadI || lead.number == kLeadAvl || lead.number >= kLeadV5;
  const float least_height = lead.row[EcgParameter::kR] / static_cast<float>(lateral ? lateral_ratio : 10);
  const float benefit = up >= 1.0 && !HasDiagnosisForLowT() ? 0.2F : 0.0F;
  return up + benefit < least_height ? WaveShape::kFlat : WaveShape::kPositive;
}

void DecideStAndTCodes(const MeasuredLead& lead) {
  lead.row[EcgParameter::kStConvexity] = lead.MeanOf(EcgParameter::kStConvexity);
  lead.codes[EcgLeadCode::kStForm] = FormOfSt(lead);
  lead.codes[EcgLeadCode::kStConvexity] = ConvexityOfSt(lead.row[EcgParameter::kStConvexity]);

  lead.codes[EcgLeadCode::kT] = ShapeOfT(lead);
  lead.codes[EcgLeadCode::kTSharpness] =
      lead.row[EcgParameter::kTSharpness] > 115.0 ? ApexSharpness::kPointed : ApexSharpness::kRounded;
  lead.codes[EcgLeadCode::kTSymmetry] =
      std::abs(lead.row[EcgParameter::kTSymmetry]) < 13.0 ? TSymmetry::kSymmetric : TSymmetry::kAsymmetric;
}

}  // namespace ecg::measurement
