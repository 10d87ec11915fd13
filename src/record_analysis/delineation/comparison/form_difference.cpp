#include "record_analysis/delineation/comparison/form_difference.h"

#include <algorithm>
#include <cstdlib>

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

constexpr int kHighestGrade = 3;

bool ShowsCycle(int lead, int cycle) {
  return QrsPointTable[kRPeak][lead][cycle] != 0 && CycleLeadStatus[lead][cycle] <= kLeadFormDeviates;
}

/// How much an amplitude differs from its reference, 0..kHighestGrade. Every grade asks for a factor and for a
/// distance, so that small waves don't differ by their noise; `least_factor` is that of grade 1.
int DifferenceGrade(int amplitude, int reference, double least_factor) {
  const bool larger = amplitude > least_factor * reference && amplitude > reference + 35;
  const bool smaller = amplitude < 1.0 / least_factor * reference && amplitude < reference - 30;
  if (!larger && !smaller) return 0;

  const int distance = std::abs(amplitude - reference);
  if ((amplitude > 2.0 * reference || amplitude < 0.5 * reference) && distance > 70) return kHighestGrade;
  if ((amplitude > 1.6 * reference || amplitude < 0.625 * reference) && distance > 50) return 2;
  return 1;
}

/// Of the complex from its top to its bottom.
int SizeGrade(int lead, int cycle) {
  return RefQrsAmplitude[lead] > 0 ? DifferenceGrade(QrsAmplitude[lead][cycle], RefQrsAmplitude[lead], 1.3) : 0;
}

/// Of R or of S, whichever differs more.
int WaveGrade(int lead, int cycle) {
  const auto grade = [](int amplitude, int reference) {
    return reference > kNoReference ? DifferenceGrade(amplitude, reference, 1.4) : 0;
  };
  return std::max(grade(RAmplitude[lead][cycle], RefRAmplitude[lead]),
                  grade(SAmplitude[lead][cycle], RefSAmplitude[lead]));
}

/// A lead with the highest grade counts for two.
int Votes(int grade) { return grade == kHighestGrade ? 2 : std::min(grade, 1); }

}  // namespace

bool CycleDiffersFromReferences(int pass, int cycle) {
  int size_votes = 0;
  int wave_votes = 0;
  int changed_leads = 0;
  int much_changed_leads = 0;
  bool chest_lead_much_changed = false;
  for (const int lead : LeadsOfPass(pass)) {
    if (!ShowsCycle(lead, cycle)) continue;
    const int size_grade = SizeGrade(lead, cycle);
    const int wave_grade = WaveGrade(lead, cycle);
    size_votes += Votes(size_grade);
    wave_votes += Votes(wave_grade);
    if (size_grade + wave_grade > 0) ++changed_leads;
    if (size_grade + wave_grade > 2) {
      ++much_changed_leads;
      if (lead >= kLeadV1) chest_lead_much_changed = true;
    }
  }

  if (LeadCount < 6) {
    const bool enough_leads = much_changed_leads > 0 || changed_leads > LeadLimit1;
    const bool enough_votes =
        size_votes > LeadLimit1 || wave_votes > LeadLimit1 || size_votes + wave_votes > LeadLimit6;
    return enough_leads && enough_votes;
  }
  const bool enough_leads = much_changed_leads > 1 && changed_leads > 2;
  const bool enough_votes = size_votes > 3 || wave_votes > 3 || size_votes + wave_votes > 4;
  // Breathing alone changes the limb leads.
  return chest_lead_much_changed && enough_leads && enough_votes;
}

int WpwLeadCount(int pass, int cycle) {
  int count = 0;
  for (const int lead : LeadsOfPass(pass)) {
    if (lead == kLeadV1 || lead == kLeadV2 || !ShowsCycle(lead, cycle)) continue;
    if (HasTrustedDeltaWave(lead, cycle) && CycleParameters[lead][cycle][EcgParameter::kPq] < 0.15) ++count;
  }
  return count;
}

bool HasTrustedDeltaWave(int lead, int cycle) {
  return LeadAtrialWaveAmplitude[lead] < 6 && CycleFormCodes[lead][cycle][EcgLeadCode::kWpw] == WaveCode::kDeltaWave;
}

}  // namespace ecg
