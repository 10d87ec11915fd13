#pragma once

#include <cmath>

#include "monitoring/qrs_descriptor.h"
#include "recording/lead_list.h"
#include "recording/start_references.h"

// What comparison, matching and upkeep of the forms share.
namespace ecg::qrs_forms {

/// Lead codes of a complex or a form.
using CodesOfLeads = Table<ShortInt, 1, kMaxLeads>;

/// Number of leads under analysis for which `holds(lead)`.
int CountLeadsWhere(const auto& holds) {
  int count = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) count += holds(lead) ? 1 : 0;
  return count;
}

/// Number of leads in which a description has no QRS.
inline int EmptyLeads(const QrsDescriptor& descriptor) {
  return CountLeadsWhere([&](int lead) { return descriptor.SetA[lead][kSwingElement] == 0; });
}

inline bool IsQrsWave(int element) { return element >= kQElement && element <= kSecondSElement; }
inline bool IsTPhase(int element) { return element == kFirstTElement || element == kSecondTElement; }

/// One element of one lead in sets A, B and C.
struct ElementValues {
  int a = 0;
  int b = 0;
  int c = 0;
};

inline ElementValues ValuesOf(const QrsDescriptor& descriptor, int lead, int element) {
  return {descriptor.SetA[lead][element], descriptor.SetB[lead][element], descriptor.SetC[lead][element]};
}

inline void SetValues(QrsDescriptor& descriptor, int lead, int element, const ElementValues& values) {
  descriptor.SetA[lead][element] = values.a;
  descriptor.SetB[lead][element] = values.b;
  descriptor.SetC[lead][element] = values.c;
}

/// The sizes of the AmplitudeGrades or PositionGrades of a comparison, summed over all waves and leads.
inline float SummedGrades(const Table<Single, 1, kMaxLeads, 0, 15>& grades) {
  float sum = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    for (int element = kQElement; element <= kNotchElement; ++element) sum += std::abs(float{grades[lead][element]});
  }
  return sum;
}

inline int MainFormOtherThan(int form) { return form == kMainForm ? kChangedForm : kMainForm; }

/// Tells whether the ventricles have been excited in two ways, so that a further form may belong to either main form.
/// Atrial pacing leaves the QRS as it is.
inline bool HasTwoConductionStates() {
  return ConductionChangeEstablished > 0 || (BothMainForms > 0 && PacingChamber != kAtrialPacing);
}

}  // namespace ecg::qrs_forms
