// Descriptions that are made as a mean: a form from a run of complexes, and the one halfway between two forms.

#include <algorithm>
#include <optional>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_upkeep.h"
#include "monitoring/forms/upkeep/form_lead.h"
#include "recording/lead_limits.h"

namespace ecg {
namespace {

using namespace qrs_forms;

// ---- A run of complexes

/// Tells whether a complex of a run is quiet and like its neighbour in the run.
bool IsTypicalOfRun(int complex, int last) {
  return ComplexWindow[complex].ComplexNoiseTotalWide <= ScaledLimit400 &&
         ComplexWindow[std::min(complex, last - 1)].SameAsPrevious >= 1;
}

/// An element that none of the complexes shows keeps its means.
void AverageElement(int first, int last, const FormLead& form, int element) {
  ElementValues sum;
  int count = 0;
  for (int complex = first; complex <= last; ++complex) {
    const ElementValues values = ValuesOf(ComplexWindow[complex], form.lead(), element);
    const bool is_shown = ComplexWindow[complex].LeadCodes[form.lead()] >= kUsableLead && values.b > 0;
    if (!is_shown || !IsTypicalOfRun(complex, last)) continue;
    sum = {sum.a + values.a, sum.b + values.b, sum.c + values.c};
    ++count;
    form.AddToHistograms(element, values);
  }
  if (count == 0) return;

  form.SetMeans(element, {RoundedMean(sum.a, count), RoundedMean(sum.b, count), RoundedMean(sum.c, count)});
  form.RealB(element) = form.B(element);
  form.RealC(element) = form.C(element);
}

/// Every complex counts, by how well its leads agree on the measure.
void AverageMeasure(int first, int last, FormRecord& form, int measure) {
  float weights = 0.0F;
  float sum = 0.0F;
  for (int complex = first; complex <= last; ++complex) {
    const float weight = ComplexWindow[complex].MeasureWeights[measure];
    if (weight <= 0.0F) continue;
    weights += weight;
    sum += static_cast<float>(ComplexWindow[complex].Measures[measure]) * weight;
  }
  if (weights > 0.0F) form.Measures[measure] = RoundHalfEven(sum / weights);
}

// ---- Halfway between two forms

int Halfway(int first, int second) { return RoundedMean(first + second, 2); }

/// One of the two forms in a lead, renumbered where the other one has waves in front that it lacks.
class AlignedForm {
 public:
  AlignedForm(const FormRecord& form, const FormRecord& other, int lead) : form_(form), lead_(lead) {
    const LeadElements& own = form.SetA[lead];
    const LeadElements& others = other.SetA[lead];
    r_is_others_second_r_ = own[kSecondRElement] == 0 && others[kSecondRElement] > 1.5 * others[kRElement];
    t_is_others_second_phase_ =
        own[kFirstTElement] * others[kFirstTElement] < 0 && own[kSecondTElement] == 0 && others[kSecondTElement] != 0;
  }

  /// What it has to set against that element of the other form.
  std::optional<ElementValues> At(int element) const {
    if (t_is_others_second_phase_ && element == kFirstTElement) return std::nullopt;
    int own = element;
    if (t_is_others_second_phase_ && element == kSecondTElement) own = kFirstTElement;
    if (r_is_others_second_r_ && element <= kSecondSElement) own -= kSecondRElement - kRElement;
    if (own < kOnsetElement) return std::nullopt;
    return ValuesOf(form_, lead_, own);
  }

 private:
  const FormRecord& form_;
  const int lead_;
  bool r_is_others_second_r_;
  bool t_is_others_second_phase_;
};

/// What only one of the two shows is taken whole. Of two values one without a place or duration (set B) gives way; a
/// lone one is taken even so, as the T phases are that a form has from the ECG at rest.
ElementValues Halfway(const std::optional<ElementValues>& main, const std::optional<ElementValues>& other) {
  if (!main || !other) return main ? *main : other.value_or(ElementValues{});
  if (main->b == 0) return *other;
  if (other->b == 0) return *main;
  return {Halfway(main->a, other->a), Halfway(main->b, other->b), Halfway(main->c, other->c)};
}

}  // namespace

void AverageComplexesIntoForm(int first, int last, int form) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const FormLead form_lead(form, lead);
    for (int element = kOnsetElement; element <= kNotchElement; ++element)
      AverageElement(first, last, form_lead, element);
    form_lead.RenewLeadCode();
  }

  FormRecord& record = FormTable[form];
  for (int measure = 0; measure <= record.Measures.kLast; ++measure) AverageMeasure(first, last, record, measure);
  record.MeasureReal1 = record.Measures[kQrsMeasure];

  const int main_form = MainFormOtherThan(form);
  if (FormTable[main_form].ComplexCount > 0) CompareFormAmplitudes(main_form, form);
}

void CompareFormAmplitudes(int main_form, int form) {
  const FormRecord& main = FormTable[main_form];
  const FormRecord& other = FormTable[form];
  QrsDescriptor& halfway = SavedFormDescriptors[main_form][form];
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const AlignedForm aligned_main(main, other, lead);
    const AlignedForm aligned_other(other, main, lead);
    for (int element = kOnsetElement; element <= kNotchElement; ++element) {
      SetValues(halfway, lead, element, Halfway(aligned_main.At(element), aligned_other.At(element)));
    }
  }
  for (int measure = 0; measure <= halfway.Measures.kLast; ++measure) {
    halfway.Measures[measure] = Halfway(main.Measures[measure], other.Measures[measure]);
  }
}

}  // namespace ecg
