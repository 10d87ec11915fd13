#pragma once

#include "start/rest_cycles.h"

namespace ecg::start_pass {

// The first QRS forms, so that the first beats of the monitoring have something to be compared with. With them come
// the leads of the current P type, TrackedQt and the intervals that start from ReferenceRR. Of two forms, the one with
// more cycles becomes CurrentForm; the main form on a tie.
//
// AbortFlag is set when a lead has cycles but no QRS duration.

/// Fills form CurrentForm from the measurements of the record. With a transient change of the conduction these go to
/// the main form, and the changed one is learnt from its cycles.
void SeedFormsFromRecord(const CycleMarks& marks);

/// For a record with both own and paced beats: each main form is learnt from its cycles.
void SeedOwnAndPacedForms(const CycleMarks& marks);

/// TrackedQt and the QT in MonitoringResult become that of form CurrentForm.
void TrackQtOfCurrentForm();

}  // namespace ecg::start_pass
