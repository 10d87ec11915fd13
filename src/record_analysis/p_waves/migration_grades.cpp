/*
 * Judges from the marks in PChangeMarks how firmly the leads keep their usual P wave and how far a
 * cycle departs from it. CountStableLeads adds the steady leads to Amig and Amig2. GradePChanges
 * then sums, over the leads of a cycle, the height that changed and the height that was kept,
 * stores both sums and derives Mig10 from them. Counting has to come first, because grading
 * overwrites marks whose change lies within the noise. Both steps pass over a lead in cycles where
 * its P wave can't be believed.
 */
#include <algorithm>
#include <cmath>

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/migration_steps.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::p_waves {
namespace {

bool ShowsPWave(int pass, int lead, int cycle) {
  return IsAcceptedIn(lead, cycle) && (!HasLargestTWaves(lead) || BothPqLieClearOfT(pass, lead, cycle));
}

// ---- Stable leads

bool IsOrdinaryAndInTime(int pass, int cycle) {
  const int interval = RRInterval[pass][cycle - 1];
  const bool slow_enough =
      CycleType[pass][cycle - 1] == kOrdinaryCycle && interval > 0.6 * RecordMeanRR && interval > 180;
  // With a RecordMeanRR of 250, an interval of 190 is enough after an ordinary cycle, while after
  // another type it takes more than 200.
  return CycleType[pass][cycle] == kOrdinaryCycle && (interval > 0.8 * RecordMeanRR || slow_enough);
}

bool DeviatesFromUprightP(int lead, int cycle) {
  const PWave wave = PWaveOf(lead, cycle);
  // Without a measured PQ a low wave is less certain, so the limit rises from 0.3 to 0.4.
  const bool lost = wave.positive < 0.3 || (wave.positive <= 0.4 && wave.pq == 0);
  const bool moved = wave.pq > 0 && std::fabs(wave.pq - PWaveOfResult(lead).pq) > 0.04;
  return PChange::IsOfHeight(PChangeMarks[lead][cycle]) || lost || moved;
}

void CountLeadIfStable(int pass, int lead) {
  const PWave usual = PWaveOfResult(lead);
  // Half of the characteristic cycles is enough: 5 of 10 pass, 4 don't.
  if (usual.positive <= 0.4 || 2 * LeadCharacteristicCount[lead] < CharacteristicCycleCount[pass]) return;

  int deviating = 0;
  int low = 0;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (!IsOrdinaryAndInTime(pass, cycle) || !ShowsPWave(pass, lead, cycle)) continue;
    deviating += DeviatesFromUprightP(lead, cycle);
    low += PWaveOf(lead, cycle).positive < 0.6;
  }
  const bool always_characteristic = LeadCharacteristicCount[lead] >= CharacteristicCycleCount[pass];
  // A lead that misses some characteristic cycles may not deviate once. Otherwise, with
  // RecordTenSecondUnits at 1, a pass of 10 cycles tolerates one deviation and a pass of 12
  // tolerates two.
  const float tolerated = !always_characteristic ? 0 : (Cikl[pass] < 11 ? 1 : 2) * RecordTenSecondUnits;
  if (deviating > tolerated) return;
  ++Amig;
  if (low < 2 * RecordTenSecondUnits && usual.size >= 1.2) ++Amig2;
}

// ---- Grades of the cycles

/// The P waves of a cycle over its leads.
class CycleChange {
 public:
  CycleChange(int pass, int cycle) : pass_(pass), cycle_(cycle) {}

  // All leads must be added before the grade is taken, since the limits apply to the sums.
  void WeighAndGrade() {
    for (const int lead : LeadsOfPass(pass_)) {
      if (ShowsPWave(pass_, lead, cycle_)) AddLead(lead);
    }
    wes_m[pass_][cycle_] = changed_;
    wes_a[pass_][cycle_] = kept_;
    Mig10[pass_][cycle_] = CycleType[pass_][cycle_] < kOtherFormCycle ? Grade() : GradeOfOtherForm();
  }

 private:
  void AddLead(int lead) {
    // A reference, so that the correction below reaches PChangeMarks.
    Integer& mark = PChangeMarks[lead][cycle_];
    const PWave wave = PWaveOf(lead, cycle_);
    const PWave usual = PWaveOfResult(lead);
    const double noise = 0.2 * AtrialActivityLevel[lead];
    const float off_result = std::fabs(wave.positive - usual.positive) + std::fabs(wave.negative - usual.negative);

    if (PChange::IsOfHeight(mark)) {
      const float off_pair = std::fabs(wave.positive - Ap1_har[lead]) + std::fabs(wave.negative - Ap2_har[lead]);
      // The larger distance counts. A wave of 0.2 and 0.5 against a usual 1.2 and 0.1 is off by
      // 1.4; an activity level of 1 takes away 0.2, and the remaining 1.2 makes this a changed
      // lead.
      const auto change = static_cast<float>(std::max(off_pair, off_result) - noise);
      if (change <= 0) mark = PChange::kUnusable;
      changed_ += std::max(change, 0.0F);
      changed_leads_ += change > 0.5;
    } else if (mark != PChange::kPq && wave.size > 0.4 && HasPqOfCycle(wave)) {
      // What both waves share is kept, phase by phase: 1.0 against a usual 0.8 keeps 0.8, and the
      // surplus counts as change only beyond the noise.
      kept_ = kept_ + std::min(wave.positive, usual.positive) + std::min(wave.negative, usual.negative);
      changed_ += std::max(static_cast<float>(off_result - noise), 0.0F);
    }
  }

  bool HasPqOfCycle(const PWave& wave) const {
    const float pq = Dpq[pass_][cycle_];
    // The PQ may differ by less than 0.04 s, and both values must have been measured.
    return wave.pq > 0 && pq > 0 && 10 * std::fabs(wave.pq - pq) < 0.4;
  }

  bool ChangesAThirdOfP() const { return changed_ > PAmplitudeSum * (1.0F / 3); }

  /// Hardly anything is left of the usual P wave.
  bool IsComplete() const {
    // With a PAmplitudeSum of 6, more than 5 must have changed and less than a fifth of that may
    // be kept.
    return changed_leads_ > LeadLimit4 && changed_ > 5.0 / 6 * PAmplitudeSum && changed_ > 5 * kept_ &&
           changed_ > kept_ + 1 + LeadLimit1 + LeadLimit2;
  }

  bool IsMarked() const {
    const bool large = changed_ > LeadLimit4 && changed_ > 0.2F * PAmplitudeSum && changed_ > 0.7 * kept_;
    const bool dominant = changed_ > 0.87 * LeadLimit4 && ChangesAThirdOfP() && changed_ > 3 * kept_;
    const bool in_several_leads = changed_leads_ > 1 && (changed_ > 0.4F * PAmplitudeSum || changed_ > LeadLimit4) &&
                                  changed_ > kept_ + 0.1 * LeadLimit5;
    // The floor of 2 holds for all three forms, so small limits alone can't mark a cycle.
    return changed_ > 2 && (large || dominant || in_several_leads);
  }

  /// The less the change outweighs what is kept, the larger it has to be.
  bool IsLikely() const {
    const bool outweighs = (changed_ > kept_ + 0.4 || changed_ > 1.2 * kept_) && changed_ > 0.42 * LeadLimit5;
    const bool balances = changed_ > kept_ - 0.4 && changed_ > 0.6 + 0.4 * LeadLimit5;
    const bool nearly_balances = changed_ > kept_ - 0.5 - 0.2 * LeadLimit1 && changed_ > 0.8 + 0.5 * LeadLimit5;
    return outweighs || (changed_leads_ > LeadLimit2 && (balances || nearly_balances));
  }

  // Becomes grade -1, which CountGrades counts as suspect but not as changed.
  bool IsWeak() const {
    return changed_ > PAmplitudeSum * (1.0F / 6) && (changed_ > kept_ + 0.2 || changed_ > 0.5 + LeadLimit2);
  }

  // Tested from the strongest grade down, as a cycle can meet several conditions. Small
  // differences spread over many leads give 0 as long as no single lead changed clearly.
  int Grade() const {
    if (changed_leads_ == 0) return 0;
    if (IsComplete()) return 3;
    if (IsMarked()) return 2;
    if (IsLikely()) return 1;
    return IsWeak() ? -1 : 0;
  }

  /// Before a QRS complex of another form the P wave is measured less surely.
  int GradeOfOtherForm() const { return Grade() > 1 && ChangesAThirdOfP() && changed_ > kept_ + 0.5 ? 1 : 0; }

  int pass_;
  int cycle_;
  /// Become wes_m and wes_a.
  float changed_ = 0;
  float kept_ = 0;
  /// Leads with a clear change.
  int changed_leads_ = 0;
};

}  // namespace

bool BothPqLieClearOfT(int pass, int lead, int cycle) {
  // The longer PQ puts the onset nearest to the T wave, so one test answers for both, and an
  // unmeasured 0 drops out.
  return LiesClearOfTWave(pass, cycle, std::max<float>(Dpq[pass][cycle], PWaveOf(lead, cycle).pq));
}

void CountStableLeads(int pass) {
  for (const int lead : LeadsOfPass(pass)) CountLeadIfStable(pass, lead);
}

void GradePChanges(int pass) {
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    // Excluded cycles keep the zeros that AnalyzeMigration filled in.
    if (CycleType[pass][cycle] != kExcludedCycle) CycleChange(pass, cycle).WeighAndGrade();
  }
}

}  // namespace ecg::p_waves
