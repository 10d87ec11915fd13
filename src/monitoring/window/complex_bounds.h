#pragma once

namespace ecg {

// Where the QRS of a complex begins and ends in all leads together.

/// Chooses the QRS end and duration of complex 0, and cuts back leads that end far later.
void DetermineComplexQrsEnd();

/// Tests the onset of a complex (0..4) against its neighbours and moves it where the leads say so. Leads whose waves
/// were searched again are marked in RemeasureLead.
void RedelineateComplex(int complex);

/// Sets ReferencePoint and AbsoluteReference of a complex (0..4), and from them the intervals on both sides of it.
void SetComplexReferencePoint(int complex);

/// Once the P wave of the beat under analysis is known: moves its onset back to where the PQ segment ends, and with it
/// BeatOnset and the BeatRR on both sides.
void AdvanceQrsOnset();

}  // namespace ecg
