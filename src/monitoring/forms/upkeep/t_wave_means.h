#pragma once

#include "monitoring/forms/upkeep/form_lead.h"
#include "monitoring/qrs_descriptor.h"

// How the T wave of a form follows that of a complex in one lead. From beat to beat a phase may appear, vanish or be
// found in the other element, so the phases are lined up before they are averaged.
namespace ecg::qrs_forms {

/// A main form tells the phases apart by their amplitudes. Result: whether the form had a T wave that the complex's
/// could be lined up with.
bool FollowMainFormTWave(const FormLead& form, const QrsDescriptor& complex, int divisor);

/// A further form tells them apart by their places.
void FollowFurtherFormTWave(const FormLead& form, const QrsDescriptor& complex, int divisor);

}  // namespace ecg::qrs_forms
