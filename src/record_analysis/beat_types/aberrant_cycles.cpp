#include "record_analysis/beat_types/aberrant_cycles.h"

#include <cmath>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/ectopic_signs.h"
#include "record_analysis/beat_types/hidden_p_wave.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/rhythm_terms.h"

namespace ecg {
namespace {

using namespace ectopy;

bool IsCandidate(int pass, int cycle) {
  const int type = CycleType[pass][cycle];
  return type == kOtherFormCycle ||
         (type == kShortPqCycle && IntervalBefore(pass, cycle) < 0.85 * IntervalAfter(pass, cycle));
}

// ---- A P wave in the T wave before

bool LooksLikeAberrantCycle(int pass, int cycle) {
  for (int other = 2; other <= Cikl[pass]; ++other) {
    if (CycleType[pass][other] != kAberrantCycle) continue;
    if (IsSameShape(CompareCycleShape(pass, cycle, ShapeReference(pass, other)))) return true;
  }
  return false;
}

/// How the T wave of a cycle differs from the averaged one in a lead.
class TWaveChange {
 public:
  TWaveChange(int lead, int cycle) : has_peak_(HasPeakInTWave(lead, cycle)) {
    const auto& values = CycleParameters[lead][cycle];
    const auto& usual = EcgResult.Parameters[lead];
    top_ = values[EcgParameter::kPositiveT] - usual[EcgParameter::kPositiveT];
    bottom_ = usual[EcgParameter::kNegativeT] - values[EcgParameter::kNegativeT];
    usual_size_ = usual[EcgParameter::kPositiveT] + usual[EcgParameter::kNegativeT];
  }

  /// Of both phases together; above 0 = upwards.
  float Shift() const { return top_ + bottom_; }

  bool FitsUprightP() const {
    if (top_ > 2 || (top_ > 0.5 && Shift() > 1.2 && Shift() > 0.5 * usual_size_)) return true;
    const bool only_top_rises = bottom_ < 0.4 && top_ > 0.8 * usual_size_;
    return top_ > 0.7 && (only_top_rises || Shift() > 2 * usual_size_ || has_peak_);
  }

  bool FitsInvertedP() const { return bottom_ < -2 || (bottom_ < -1.1 && Shift() < -0.5 * usual_size_); }

 private:
  bool has_peak_;
  // By how much the positive and the negative phase lie higher.
  float top_;
  float bottom_;
  float usual_size_;
};

bool HasPWaveInTWaveBefore(int pass, int cycle) {
  const bool early = FollowsTWaveClosely(pass, cycle) && IntervalBefore(pass, cycle) < 0.9 * RecordMeanRR;
  if (!early || CycleType[pass][cycle - 1] > kPrematureCycle) return false;

  int deformed_leads = 0;
  float deformation = 0;
  for (const int lead : LeadsOfPass(pass)) {
    if (CycleLeadStatus[lead][cycle - 1] != 0) continue;
    const TWaveChange change(lead, cycle - 1);
    if (!change.FitsUprightP() && !change.FitsInvertedP()) continue;
    ++deformed_leads;
    deformation += std::fabs(change.Shift());
  }
  if (deformed_leads > 1 && deformation > 2.3) return true;
  return deformation > 1.8 && (LeadCount <= 4 || LooksLikeAberrantCycle(pass, cycle));
}

// ---- A P wave in the open

/// End of the T wave or of a wave right behind it, 0 = not known.
int EndOfWaves(int pass, int cycle) {
  for (const int landmark : {Landmark::kUEnd, Landmark::kTEnd}) {
    if (CyclePoint[landmark][pass][cycle] > 0) return CyclePoint[landmark][pass][cycle];
  }
  return 0;
}

bool HasRoomForEarlyP(int pass, int cycle) {
  const int p_before = CyclePoint[Landmark::kPOnset][pass][cycle - 1];
  const int p_onset = CyclePoint[Landmark::kPOnset][pass][cycle];
  const bool p_is_late = p_before > 0 && p_onset > 0 && p_onset - p_before >= 1.05 * RecordMeanRR;
  return IntervalBefore(pass, cycle) >= ExpectedQt + 20 && !p_is_late &&
         CycleQrsOnset[pass][cycle] - EndOfWaves(pass, cycle - 1) >= 20;
}

/// A wave longer than `longest` is rather the end of the T wave, unless it has a sharp apex.
bool ShowsConductedP(int lead, int cycle, double longest) {
  const PWave wave = PWaveOf(lead, cycle);
  return rhythm::ShowsAtria(lead) && wave.size > 0.4 && wave.pq > 0.08 &&
         (wave.duration <= longest || wave.sharpness > 0);
}

bool BeginsAtTWave(int pass, int lead, int cycle) {
  const int t_end = EndOfWaves(pass, cycle - 1);
  const int onset = QrsPointTable[kQrsOnset][lead][cycle];
  return CycleType[pass][cycle - 1] != kExcludedCycle && t_end > 0 && onset > 0 && onset < t_end + 25;
}

/// The P wave of the lead times those of the others that have the same PQ. A single lead confirms itself.
float ConfirmedPWeight(int pass, int lead, int cycle) {
  const PWave wave = PWaveOf(lead, cycle);
  float weight = 0;
  for (const int other_lead : LeadsOfPass(pass)) {
    if ((other_lead == lead && LeadCount > 1) || !ShowsConductedP(other_lead, cycle, 0.1)) continue;
    const PWave other = PWaveOf(other_lead, cycle);
    if (std::fabs(wave.pq - other.pq) <= 0.04) weight += wave.size * other.size;
  }
  return weight;
}

bool HasOpenPWave(int pass, int cycle) {
  if (!HasRoomForEarlyP(pass, cycle)) return false;
  float best_weight = 0;
  float best_pq = 0;
  for (const int lead : LeadsOfPass(pass)) {
    if (!ShowsConductedP(lead, cycle, 0.12) || BeginsAtTWave(pass, lead, cycle)) continue;
    const float weight = ConfirmedPWeight(pass, lead, cycle);
    if (weight > best_weight) {
      best_weight = weight;
      best_pq = PWaveOf(lead, cycle).pq;
    }
  }
  return best_weight > 0.4 + 0.2 * LeadLimit1 && best_pq < 0.28;
}

// ---- The pass

void MarkAberrantCycles(int pass) {
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (!IsCandidate(pass, cycle)) continue;
    if (HasPWaveInTWaveBefore(pass, cycle)) {
      EcgResult.RecordCodes[EcgRecordCode::kAberrantTiming] = EctopyTiming::kPOnT;
    } else if (!HasOpenPWave(pass, cycle)) {
      continue;
    }
    CycleType[pass][cycle] = kAberrantCycle;
    AberrancyState = 2;
  }
}

/// The first one that neither the cycle before nor the end of the record distorts, 0 = none.
int FirstClearVentricularCycle(int pass) {
  for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] == kOtherFormCycle && IntervalBefore(pass, cycle) > 80) return cycle;
  }
  return 0;
}

/// A ventricular beat may follow a P wave by chance; its likeness to one that doesn't gives it away.
void RevertVentricularLookalikes(int pass) {
  const int ventricular = FirstClearVentricularCycle(pass);
  if (ventricular == 0) return;
  const ShapeReference reference(pass, ventricular);
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] != kAberrantCycle) continue;
    const ShapeDifference difference = CompareCycleShape(pass, cycle, reference);
    if (difference.changed_leads < LeadLimit4 || difference.score < LeadCountLimit) {
      CycleType[pass][cycle] = kOtherFormCycle;
      RevertState = 1;
    }
  }
}

}  // namespace

void FindAberrantCycles(bool search_only) {
  AberrancyState = 0;
  RevertState = 0;
  for (int pass = 1; pass <= PassCount; ++pass) {
    MarkAberrantCycles(pass);
    if (!search_only && AberrancyState > 0) RevertVentricularLookalikes(pass);
  }
}

}  // namespace ecg
