#pragma once

#include "start/rest_cycles.h"

namespace ecg::start_pass {

/// How the ventricles are excited in the ECG at rest of a patient without a pacemaker, as a value of ConductionCode.
/// The cycles that show a changed conduction are marked for the changed form: all usual ones, or those of a transient
/// change.
///
/// A statement of the conclusion rules holds for the whole record: it takes back the transient change in EcgResult.
int FindConductionVariant(CycleMarks& marks);

/// Makes the form of that conduction the current one, and takes its QT.
void StartWithConduction(int variant);

}  // namespace ecg::start_pass
