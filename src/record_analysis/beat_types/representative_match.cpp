/*
 * Compares a cycle with the representative one lead by lead, adds up the grades in Deviations, and
 * judges the totals by one of two rules. From six leads on, several conditions must hold together,
 * among them a change in the chest leads; with fewer leads, one sign beside a changed lead can be
 * enough. Nothing is stored here.
 */
#include "record_analysis/beat_types/representative_match.h"

#include <optional>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/delineation/comparison/cycle_deviation.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

/// Numbers of leads.
struct Deviations {
  int changed = 0;
  int unusable = 0;
  int chest = 0;  ///< changed or unusable
  // By what deviates; a strong deviation of an amplitude counts twice.
  int amplitude = 0;
  int wave = 0;
  int width = 0;

  int Sum() const { return amplitude + wave + width; }
};

// An empty result makes the lead count as unusable, not as unchanged.
std::optional<DeviationGrades> GradesOf(int lead, int cycle) {
  if (QrsPointTable[kRPeak][lead][cycle] == 0 || CycleLeadStatus[lead][cycle] == kLeadFarTooLarge) return std::nullopt;
  const DeviationGrades grades = CompareCycleWithRepresentative(lead, cycle);
  if (grades.amplitude == DeviationGrades::kNotComparable) return std::nullopt;
  return grades;
}

// An amplitude grade of 2 alone is no change, but 3 is, and so is 1 together with a width grade of
// 1. Without any deviation in height, T and width must reach 4 together.
bool IsChanged(const DeviationGrades& grades) {
  const int heights = grades.amplitude + grades.wave;
  const int t_and_width = grades.t + grades.width;
  return heights > 2 || (heights > 0 && t_and_width > 0) || t_and_width > 3;
}

Deviations CountDeviations(int pass, int cycle) {
  Deviations count;
  for (const int lead : LeadsOfPass(pass)) {
    const std::optional<DeviationGrades> grades = GradesOf(lead, cycle);
    if (grades) {
      // Grades 1 and 2 add one, higher ones two. Leads that don't pass IsChanged are included, so
      // the sum can be above 0 while `changed` is 0.
      count.amplitude += (grades->amplitude > 0) + (grades->amplitude > 2);
      count.wave += (grades->wave > 0) + (grades->wave > 2);
      count.width += grades->width > 0;
      count.changed += IsChanged(*grades);
    } else {
      ++count.unusable;
    }
    count.chest += lead >= kLeadV1 && (!grades || IsChanged(*grades));
  }
  return count;
}

bool DiffersInManyLeads(const Deviations& count) {
  // Breathing changes the limb leads of any beat; another origin shows in the chest leads too.
  const bool in_chest_leads = count.chest >= 2 || (count.chest == 1 && LeadCount == 6);
  // Unusable leads lower the demand: with six leads, two changed ones suffice once two are
  // unusable, as 3.6 - 2 is below 2.
  const bool in_enough_leads = count.changed >= 3 || (count.changed == 2 && 2 > 0.6 * LeadCount - count.unusable);
  const bool wide_or_widespread = count.width >= 2 || count.changed > 0.4 * LeadCount - count.unusable;
  const bool by_enough =
      count.amplitude > 4 || count.wave > 4 || count.Sum() > 6 || (count.Sum() > 3 && count.unusable > 4);
  return in_chest_leads && in_enough_leads && wide_or_widespread && by_enough;
}

bool DiffersInFewLeads(const Deviations& count) {
  // Small deviations in leads that each count as unchanged must not decide, however many they are.
  if (count.changed == 0) return false;
  const bool by_enough = count.amplitude > LeadLimit5 || count.wave > LeadLimit5 || count.Sum() > LeadLimit6;
  return count.changed >= LeadLimit6 || by_enough || (count.Sum() > 0 && count.unusable > 0);
}

}  // namespace

bool CycleMatchesRepresentative(int pass, int cycle) {
  const Deviations count = CountDeviations(pass, cycle);
  // Both rules need a changed lead, so a cycle whose leads are all unusable counts as a match.
  return !(LeadCount >= 6 ? DiffersInManyLeads(count) : DiffersInFewLeads(count));
}

}  // namespace ecg
