#include "record_analysis/delineation/comparison/reference_lead.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/comparison/representative_cycle.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

/// The most frequent QRS form of a lead. A form is named by the landmark of its first wave: Landmark::kQApex, kRApex,
/// or kQrsOnset for a complex that has neither wave.
struct LeadForm {
  int lead = 0;
  int landmark = 0;
  int representative = 0;
  /// Cycles like the representative one, 0 = the lead has no such form.
  int count = 0;
  /// Their mean amplitudes: of the wave that names the form, and of the one beside it.
  float main_wave = 0.0F;
  float second_wave = 0.0F;
};

/// The QRS complexes of a lead.
class LeadComplexes {
 public:
  LeadComplexes(int pass, int lead) : pass_(pass), lead_(lead) {}

  /// Ordinary cycles that no neighbour comes close to.
  std::vector<int> UsableCycles() const {
    std::vector<int> cycles;
    for (int cycle = 1; cycle <= Cikl[pass_]; ++cycle) {
      if (!IsOrdinaryWithOnset(pass_, cycle) || !IsAcceptedIn(lead_, cycle)) continue;
      if (std::min<int>(RRInterval[pass_][cycle - 1], RRInterval[pass_][cycle]) > 0.5 * RegularMeanRR) {
        cycles.push_back(cycle);
      }
    }
    return cycles;
  }

  LeadForm FindForm(const std::vector<int>& usable, bool relaxed) const {
    const int landmark = MostFrequentForm(usable, relaxed);
    if (landmark == 0) return {};
    LeadForm form{lead_, landmark,
                  ChooseRepresentativeCycle(pass_, lead_, landmark, static_cast<int>(usable.size()), relaxed)};
    if (form.representative == 0) return {};

    for (const int cycle : usable) {
      if (!Matches(cycle, form) || (landmark == Landmark::kRApex && !CountsAsR(cycle, relaxed))) continue;
      ++form.count;
      form.main_wave += MainWave(cycle, landmark);
      form.second_wave += SecondWave(cycle, landmark);
    }
    if (form.count < 2) return {};
    form.main_wave /= static_cast<float>(form.count);
    form.second_wave /= static_cast<float>(form.count);
    return form;
  }

  /// The cycle has the form, and its first wave is about as high as in the representative cycle.
  bool Matches(int cycle, const LeadForm& form) const {
    if (form.landmark == Landmark::kQrsOnset) return HasNeitherQNorR(cycle);
    const bool by_q = form.landmark == Landmark::kQApex;
    const float typical = MainWave(form.representative, form.landmark);
    const float difference = std::abs(MainWave(cycle, form.landmark) - typical);
    return (by_q ? HasQ(cycle) : HasR(cycle)) && (difference < (by_q ? 1.0F : 2.0F) || difference < 0.25F * typical);
  }

  /// Samples from the cycle's QRS onset to a landmark.
  int Delay(int cycle, int landmark) const {
    return CycleLandmarkTable[lead_][cycle][landmark] - CycleQrsOnset[pass_][cycle];
  }

 private:
  /// As in CycleParameters.
  static constexpr double kLeastQ = 0.4;
  static constexpr double kLeastR = 0.6;

  float Amplitude(int cycle, int parameter) const { return CycleParameters[lead_][cycle][parameter]; }
  float Q(int cycle) const { return Amplitude(cycle, EcgParameter::kQ); }
  float R(int cycle) const { return Amplitude(cycle, EcgParameter::kFirstR); }

  bool HasQ(int cycle) const { return Delay(cycle, Landmark::kQApex) > 0 && Q(cycle) >= kLeastQ; }
  bool HasR(int cycle) const { return Delay(cycle, Landmark::kRApex) > 0 && R(cycle) >= kLeastR; }
  /// Of two R apexes now the one and now the other is found.
  bool CountsAsR(int cycle, bool relaxed) const { return HasR(cycle) && (relaxed || HasPlainR(lead_, cycle)); }
  bool HasNeitherQNorR(int cycle) const {
    return Delay(cycle, Landmark::kQrsOnset) > -5 && Q(cycle) < kLeastQ && R(cycle) < kLeastR;
  }

  float MainWave(int cycle, int landmark) const {
    if (landmark == Landmark::kQApex) return Q(cycle);
    return landmark == Landmark::kRApex ? R(cycle) : Amplitude(cycle, EcgParameter::kS);
  }

  float SecondWave(int cycle, int landmark) const {
    if (landmark == Landmark::kQApex) return R(cycle);
    if (landmark == Landmark::kQrsOnset) return Q(cycle) + R(cycle);
    const float first_s = Amplitude(cycle, EcgParameter::kFirstS);
    return first_s > 0 ? first_s : Amplitude(cycle, EcgParameter::kSecondS);
  }

  /// 0 = even that one is rare.
  int MostFrequentForm(const std::vector<int>& usable, bool relaxed) const {
    int with_q = 0;
    int with_r = 0;
    int others = 0;
    for (const int cycle : usable) ++(HasQ(cycle) ? with_q : CountsAsR(cycle, relaxed) ? with_r : others);
    const int most = std::max({with_q, with_r, others});
    if (2 * most < std::ssize(usable) && static_cast<float>(most) < 4.0F * RecordTenSecondUnits) return 0;
    return most == with_q ? Landmark::kQApex : most == with_r ? Landmark::kRApex : Landmark::kQrsOnset;
  }

  const int pass_;
  const int lead_;
};

/// More cycles count, then a smaller first wave, then a larger complex.
bool IsBetterReference(const LeadForm& form, const LeadForm& best) {
  if (best.count == 0) return true;
  const float size = form.main_wave + form.second_wave;
  const float best_size = best.main_wave + best.second_wave;
  const bool hardly_higher = form.main_wave < best.main_wave + 2.0F;

  if (form.count > best.count && hardly_higher) return true;
  if (form.count > best.count + 4 && form.main_wave < best.main_wave + 5.0F) return true;
  if (form.count == best.count) {
    if (form.main_wave < best.main_wave && form.second_wave > best.second_wave - 2.0F) return true;
    if (hardly_higher && size > best_size) return true;
  }
  return form.count > best.count - 3 && form.main_wave < best.main_wave - 2.0F && size > best_size + 2.0F;
}

LeadForm CompareLeads(int pass, bool relaxed) {
  LeadForm best;
  for (const int lead : LeadsOfPass(pass)) {
    const LeadComplexes complexes(pass, lead);
    const std::vector<int> usable = complexes.UsableCycles();
    LeadFormAmplitude[lead] = 0;
    CycleRejected[lead][kRepresentativeCycle] = usable.empty() ? kCycleRejected : kCycleAccepted;
    if (usable.empty()) continue;

    const LeadForm form = complexes.FindForm(usable, relaxed);
    if (form.count == 0 || !IsBetterReference(form, best)) continue;
    best = form;
    LeadFormAmplitude[lead] = form.main_wave;
  }
  return best;
}

}  // namespace

bool ChooseReferenceLead(int pass) {
  LeadForm form = CompareLeads(pass, false);
  if (form.count < 3) form = CompareLeads(pass, true);
  PassReferenceLead[pass] = form.lead;
  if (form.count == 0) return false;

  const LeadComplexes complexes(pass, form.lead);
  ReferenceLandmark[pass] = form.landmark;
  ReferenceLandmarkOffset = complexes.Delay(form.representative, form.landmark);
  ReferenceFormMatch[pass].Fill(0);
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    const int onset = CycleQrsOnset[pass][cycle];
    const int j_point = CyclePoint[Landmark::kJPoint][pass][cycle];
    CycleQrsDuration[pass][cycle] = onset > 0 && j_point > 0 ? j_point - onset : 0;
    ReferenceFormMatch[pass][cycle] = IsOrdinaryWithOnset(pass, cycle) && CycleQrsDuration[pass][cycle] > 0 &&
                                      IsAcceptedIn(form.lead, cycle) && complexes.Matches(cycle, form);
  }
  return true;
}

}  // namespace ecg
