#pragma once

#include "monitoring/classification/beat_terms.h"

namespace ecg::classifier {

// The steps of UpdateReferenceRR. A steady rhythm first renews the reference (reference_renewal.cpp). The intervals
// around the beat then give it a grade (timing_grade.cpp), which is checked against the plain neighbours, the single
// leads and the QRS peaks (grade_corrections.cpp). All of them need intervals above 0 before and behind the beat.

/// The intervals around the beat, in cycles of ReferenceRR.
struct CycleRatios {
  float current = IntervalRatio(CurrentRR(), ReferenceRR);
  float next = IntervalRatio(NextRR(), ReferenceRR);
  /// From the previous beat to the next one: 2 with a compensating pause, 1 when the beat is interpolated.
  float around = IntervalRatio(CurrentRR() + NextRR(), ReferenceRR);
  /// The same around the previous beat.
  float around_previous = IntervalRatio(PreviousRR() + CurrentRR(), ReferenceRR);
};

/// Samples since ReferenceRR was last set.
inline int ReferenceAge() { return CurrentComplex().AbsoluteOnset - ReferenceRRPosition; }

/// ReferenceRR has stood for about five beats or more, so that the rhythm may have moved away from it.
inline bool IsReferenceDue() { return (ReferenceAge() > Dur5000 && ReferenceRR < Dur1000) || ReferenceAge() > Dur7500; }

/// Takes MeanRR, and ReferenceRR when it is due, from three regular intervals. Reads RecordHeartRate.
void RenewReferenceInSteadyRhythm();

/// Corrects TimingGrade where the neighbouring intervals tell more than ReferenceRR.
void CorrectGradeByNeighbours(const CycleRatios& ratios);

/// Lowers TimingGrade where the beat only seems early, or the pause behind it proves nothing.
void VerifyGrade(const CycleRatios& ratios);

}  // namespace ecg::classifier
