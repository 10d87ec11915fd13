#include "record_analysis/delineation/comparison/cycle_deviation.h"

#include <algorithm>
#include <cmath>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/cycles/reference_cycles.h"

namespace ecg {
namespace {

constexpr int kMarkedDeviation = 2;
constexpr int kStrongDeviation = 3;

/// An amplitude of the cycle beside that of the representative cycle.
struct AmplitudePair {
  float value;
  float typical;

  /// To count, it must differ by a factor and by a margin: small waves vary by large factors, large ones by large
  /// margins. The products have the precision of the factor.
  template <class Factor>
  bool Differs(Factor up, Factor down, float margin_above, float margin_below) const {
    return (value > up * typical && value > typical + margin_above) ||
           (value < down * typical && value < typical - margin_below);
  }

  /// Of an amplitude that deviates.
  int Grade(float strong_margin, float marked_margin) const {
    const float difference = std::abs(value - typical);
    if ((value > 2 * typical || value < 0.5F * typical) && difference > strong_margin) return kStrongDeviation;
    if ((value > 1.6 * typical || value < 0.625 * typical) && difference > marked_margin) return kMarkedDeviation;
    return 1;
  }
};

int GradeAmplitude(const AmplitudePair& qrs) {
  return qrs.Differs(1.3, 0.7692307692307692, 3.5F, 3.0F) ? qrs.Grade(7.0F, 5.0F) : 0;
}

/// The larger the factor by which a wave has grown or shrunk, the smaller the margin that is asked of it.
int GradeWave(const AmplitudePair& wave) {
  const bool deviates = wave.Differs(1.4, 0.7142857142857143, 3.5F, 3.0F) || wave.Differs(1.6, 0.625, 2.5F, 2.5F) ||
                        wave.Differs(3.0F, 0.33333334F, 1.5F, 1.5F);
  return deviates ? wave.Grade(7.0F, 5.0F) : 0;
}

int GradeT(const AmplitudePair& t) {
  const bool deviates = t.Differs(1.4, 0.7142857142857143, 3.0F, 3.0F) || t.Differs(1.6, 0.625, 2.0F, 2.0F);
  return deviates ? t.Grade(6.0F, 4.0F) : 0;
}

/// In seconds. The complex must be wider than that of the lead and that of the record.
int GradeWidth(float width, float lead_width) {
  const float usual = std::max(lead_width, TypicalQrsDuration());
  if (width <= 1.25F * usual || width <= usual + 0.024) return 0;
  return width > 1.6 * usual ? kStrongDeviation : width > 1.4 * usual ? kMarkedDeviation : 1;
}

/// The deviations of a cycle, summed over its leads.
struct DeviationCounts {
  /// Leads by what deviates in them; except for the width a strong deviation counts twice.
  int amplitude = 0;
  int wave = 0;
  int t = 0;
  int width = 0;
  /// Leads whose QRS deviates at all, and those in which it deviates much or in more than its height.
  int deviating_leads = 0;
  int strong_leads = 0;

  void Add(const DeviationGrades& grades) {
    const auto weight = [](int grade) { return grade >= kStrongDeviation ? 2 : grade > 0 ? 1 : 0; };
    amplitude += weight(grades.amplitude);
    wave += weight(grades.wave);
    t += weight(grades.t);
    width += grades.width > 0;
    const int heights = grades.amplitude + grades.wave;
    strong_leads += heights > 2 || (heights > 0 && grades.t + grades.width > 0);
    deviating_leads += grades.amplitude > 0 || grades.wave > 0 || grades.width > 0;
  }

  /// Enough leads must deviate, and by enough. Less is asked of a beat that comes when an extrasystole would.
  bool TellOtherForm(bool timed_like_extrasystole) const {
    if (LeadCount == 1 && strong_leads > 0) return true;
    const int sum = amplitude + wave + t + width;
    if (timed_like_extrasystole) {
      const bool in_some_leads = strong_leads >= 1 || deviating_leads >= 2;
      const bool noticeable = amplitude > 1 || wave > 1 || (width > 0 && t > 0) || sum > 3;
      return in_some_leads && noticeable;
    }
    const bool in_several_leads = strong_leads >= 2 || deviating_leads >= 3;
    const bool marked = amplitude > 2 || wave > 2 || t + width > 2 || sum > 4;
    return in_several_leads && marked;
  }
};

/// Squeezed in between two beats, or early; the longer the pause behind it, the less early it must be.
bool IsTimedLikeExtrasystole(int cycle) {
  if (RRInterval[1][cycle - 1] == 0 || RRInterval[1][cycle] == 0) return false;
  const float before = RatioToMean(RRInterval[1][cycle - 1]);
  const float after = RatioToMean(RRInterval[1][cycle]);
  const float both = RatioToMean(RRInterval[1][cycle - 1] + RRInterval[1][cycle]);
  if (both > 0.85 && both < 1.3) return true;
  return before < 0.8 || (before < 0.85 && after > 1.05) || (before < 0.9 && after > 1.1);
}

bool LiesWithinOneInterval(int cycle) {
  const int before = RRInterval[1][cycle - 1];
  const int after = RRInterval[1][cycle];
  return before != 0 && after != 0 && cycle > 1 && cycle < Cikl[1] && RatioToMean(before + after) < 1.2;
}

void MarkIfDeviant(int cycle) {
  DeviationCounts counts;
  Table<int, 1, kMaxLeads> qrs_grades{};
  for (const int lead : LeadsOfPass(1)) {
    if (QrsPointTable[kRPeak][lead][cycle] == 0 || CycleLeadStatus[lead][cycle] > kLeadFormDeviates) continue;
    if (!IsAcceptedIn(lead, cycle)) continue;
    const DeviationGrades grades = CompareCycleWithRepresentative(lead, cycle);
    counts.Add(grades);
    qrs_grades[lead] = std::max({grades.amplitude, grades.wave, grades.width});
  }
  if (counts.TellOtherForm(IsTimedLikeExtrasystole(cycle))) {
    CycleType[1][cycle] = kOtherFormCycle;
    EctopyState = 1;
    return;
  }

  if (std::ranges::max(qrs_grades) < kStrongDeviation) return;
  for (const int lead : LeadsOfPass(1)) {
    if (qrs_grades[lead] >= kMarkedDeviation) CycleLeadStatus[lead][cycle] = kLeadFormDeviates;
  }
  if (LiesWithinOneInterval(cycle)) CycleType[1][cycle] = EctopyState == 1 ? kOtherFormCycle : kExcludedCycle;
}

}  // namespace

DeviationGrades CompareCycleWithRepresentative(int lead, int cycle) {
  const auto both = [&](int parameter) {
    return AmplitudePair{CycleParameters[lead][cycle][parameter],
                         CycleParameters[lead][kRepresentativeCycle][parameter]};
  };
  const AmplitudePair r = both(EcgParameter::kR);
  const AmplitudePair s = both(EcgParameter::kS);
  const AmplitudePair qrs{r.value + s.value, r.typical + s.typical};
  if (qrs.value <= 0 || qrs.typical <= 0) return {.amplitude = DeviationGrades::kNotComparable};

  const AmplitudePair upright_t = both(EcgParameter::kPositiveT);
  const AmplitudePair inverted_t = both(EcgParameter::kNegativeT);
  return {.amplitude = GradeAmplitude(qrs),
          .wave = std::max(GradeWave(r), GradeWave(s)),
          .t = GradeT({upright_t.value - inverted_t.value, upright_t.typical - inverted_t.typical}),
          .width = GradeWidth(CycleParameters[lead][cycle][EcgParameter::kQrs],
                              CycleParameters[lead][kRepresentativeCycle][EcgParameter::kQrs])};
}

void MarkDeviantCycles() {
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
    if (CycleType[1][cycle] == kOrdinaryCycle) MarkIfDeviant(cycle);
  }
}

}  // namespace ecg
