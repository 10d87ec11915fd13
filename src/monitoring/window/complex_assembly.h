#pragma once

namespace ecg {

/// Fills the empty complex 0 from the chosen slots of the leads, and gives it its onset and a first QRS end. Needs a
/// ComplexReferenceLead.
void AssembleNewComplex();

/// Complex 1 was no beat but a part of complex 2: that is measured anew where it has to be, and the candidate's
/// interval grows by that of complex 1.
void MergeOverlappingComplexes();

}  // namespace ecg
