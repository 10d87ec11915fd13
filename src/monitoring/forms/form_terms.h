#pragma once

#include <cmath>

#include "monitoring/complex_window.h"
#include "monitoring/qrs_descriptor.h"
#include "recording/lead_limits.h"
#include "recording/lead_list.h"
#include "recording/start_references.h"

// What comparison, matching and upkeep of the forms share.
namespace ecg::qrs_forms {

/// Lead codes of a complex or a form.
using CodesOfLeads = Table<ShortInt, 1, kMaxLeads>;

/// Number of leads in which a description has no QRS.
inline int EmptyLeads(const QrsDescriptor& descriptor) {
  return CountLeadsWhere([&](int lead) { return descriptor.SetA[lead][kSwingElement] == 0; });
}

/// Tells whether so many leads lack the complex that comparing it with another one says nothing.
inline bool LacksManyLeads(const CodesOfLeads& codes) {
  return CountLeadsWhere([&](int lead) { return codes[lead] <= kMissingLead; }) > LeadQuorum;
}

inline bool IsQrsWave(int element) { return element >= kQElement && element <= kSecondSElement; }
inline bool IsTPhase(int element) { return element == kFirstTElement || element == kSecondTElement; }

/// The amplitude of the phase with which the T wave ends.
inline int AmplitudeOfLastTPhase(const LeadElements& amplitudes) {
  return amplitudes[amplitudes[kSecondTElement] != 0 ? kSecondTElement : kFirstTElement];
}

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

}  // namespace ecg::qrs_forms
