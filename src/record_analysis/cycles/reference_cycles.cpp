#include "record_analysis/cycles/reference_cycles.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <limits>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

constexpr std::size_t kFewestCandidates = 3;

/// The entry that lies closest to all of them together, the first of equally close ones; 0 when there is none.
template <class Distance>
int MostCentral(const std::vector<int>& entries, const Distance& distance) {
  int central = 0;
  int least_sum = std::numeric_limits<int>::max();
  for (const int entry : entries) {
    int sum = 0;
    for (const int other : entries) sum += distance(entry, other);
    if (sum < least_sum) {
      central = entry;
      least_sum = sum;
    }
  }
  return central;
}

/// Whether the intervals around a cycle are those of a regular rhythm. A cycle without an interval on one side passes.
bool IsInRhythm(int pass, int cycle) {
  const int before = RRInterval[pass][cycle - 1];
  const int after = RRInterval[pass][cycle];
  if (before <= 0 || after <= 0) return true;

  const double mean = PassMeanRR[pass];
  const float both_ratio = static_cast<float>((before + after) / mean);
  if (both_ratio > 0.85 && both_ratio < 1.13) return false;  // it splits an ordinary interval in two
  const float before_ratio = static_cast<float>(before / mean);
  const float after_ratio = static_cast<float>(after / mean);
  const bool premature = before_ratio < 0.8;
  const bool early_with_pause = before_ratio < 0.94 && after_ratio > 1.06;
  return !premature && !early_with_pause;
}

/// The ordinary cycles of a lead, the widest QRS first.
std::vector<int> CandidatesByWidth(int pass, int lead) {
  const auto& widths = QrsWidth[lead];
  std::vector<int> candidates;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    const bool ordinary = QrsPointTable[kRPeak][lead][cycle] > 0 && CycleType[pass][cycle] == kOrdinaryCycle;
    if (ordinary && QrsAmplitude[lead][cycle] > 15 && widths[cycle] > 0) candidates.push_back(cycle);
  }
  std::stable_sort(candidates.begin(), candidates.end(), [&](int a, int b) { return widths[a] > widths[b]; });
  return candidates;
}

/// How much the QRS complexes of two cycles of a lead differ.
int FormDistance(int lead, int a, int b) {
  const auto difference = [&](const auto& measure) { return std::abs(measure[lead][a] - measure[lead][b]); };
  return 10 * (difference(QrsWidth) + difference(RWidth) + difference(SWidth)) + difference(RAmplitude) +
         difference(SAmplitude);
}

/// The candidate that resembles the other ones most, 0 when none is usable. A tall R counts against it.
int MostTypicalCycle(int pass, int lead, std::vector<int> candidates) {
  std::erase_if(candidates, [&](int cycle) { return OnsetOffIsoline[lead][cycle] != 0 || !IsInRhythm(pass, cycle); });
  return MostCentral(candidates,
                     [&](int cycle, int other) { return FormDistance(lead, cycle, other) + RAmplitude[lead][cycle]; });
}

int FindReferenceCycle(int pass, int lead, std::vector<int> candidates) {
  // Wide complexes are rarely the normal ones: the narrower part of the list comes first. A single lead, which no
  // other one corrects, also does without the very narrowest.
  const bool single_lead = LeadCount == 1;
  if (single_lead) candidates.resize(RoundHalfEven(candidates.size() * 0.9));
  const int first = RoundHalfEven(candidates.size() * (single_lead ? 0.5 : 0.6));
  const int cycle = MostTypicalCycle(pass, lead, {candidates.begin() + first - 1, candidates.end()});
  return cycle != 0 ? cycle : MostTypicalCycle(pass, lead, candidates);
}

/// In a record of one lead its reference alone tells which cycles have another form: with a new one they count as
/// ordinary again until they are judged anew. Only a reference of next to no size can pass for the old one.
void ForgetOtherForms(int pass, int lead, int reference) {
  const bool new_reference = QrsWidth[lead][reference] > 2 || std::abs(RefRWidth[lead] - RWidth[lead][reference]) > 2 ||
                             std::abs(RefSWidth[lead] - SWidth[lead][reference]) > 2 ||
                             RAmplitude[lead][reference] > 20 || SAmplitude[lead][reference] > 20;
  if (!new_reference) return;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] == kOtherFormCycle) CycleType[pass][cycle] = kOrdinaryCycle;
  }
}

void ChooseReferenceCycle(int pass, int lead) {
  const std::vector<int> candidates = CandidatesByWidth(pass, lead);
  if (candidates.size() < kFewestCandidates) {
    RefRAmplitude[lead] = kNoReference;
    RefSAmplitude[lead] = kNoReference;
    return;
  }
  const int reference = FindReferenceCycle(pass, lead, candidates);
  if (reference == 0) {
    RefQrsAmplitude[lead] = 0;
    RefQrsWidth[lead] = 0;
    RefRAmplitude[lead] = kNoReference;
    RefSAmplitude[lead] = kNoReference;
    return;
  }
  if (LeadCount == 1) ForgetOtherForms(pass, lead, reference);
  RefQrsAmplitude[lead] = QrsAmplitude[lead][reference];
  RefRAmplitude[lead] = RAmplitude[lead][reference];
  RefSAmplitude[lead] = SAmplitude[lead][reference];
  RefQrsWidth[lead] = QrsWidth[lead][reference];
  RefRWidth[lead] = RWidth[lead][reference];
  RefSWidth[lead] = SWidth[lead][reference];
}

/// The reference width that differs least from those of the other leads. The narrowest leads have no say: there a part
/// of the QRS runs along the isoline.
int FindTypicalWidth(int pass) {
  std::vector<int> widths;
  for (int i = 1; i <= LeadCount; ++i) {
    const int width = RefQrsWidth[LeadOfPass(pass, i)];
    if (width > 0) widths.push_back(width);
  }
  const int set_aside = LeadCount < 3 ? 0 : LeadCount < 6 ? 1 : 2;
  for (int i = 0; i < set_aside; ++i) {
    const auto narrowest = std::min_element(widths.begin(), widths.end());
    if (narrowest != widths.end() && *narrowest < 100) widths.erase(narrowest);
  }
  return MostCentral(widths, [](int width, int other) { return std::abs(width - other); });
}

}  // namespace

void ChooseReferenceCycles(int pass) {
  for (int i = 1; i <= LeadCount; ++i) ChooseReferenceCycle(pass, LeadOfPass(pass, i));
  TypicalQrsWidth = FindTypicalWidth(pass);
}

}  // namespace ecg
