#pragma once

namespace ecg {

// The beat-by-beat analysis works in passes, one for each complex that the leads find (stages.h lists the stages):
//
//  1. The complex is assembled as the candidate, complex 0 of ComplexWindow. It and the complex before it are tested
//     against each other, and one that is a T wave, a stimulus or noise is dropped (candidate/).
//  2. When both stand, complex 1 is counted as a beat. Now the interval behind complex 2 is known, and that is the
//     beat under analysis: it is screened, and may still be withdrawn or become an artefact (acceptance/).
//  3. It is measured and classified (analysis/). The references follow it, and the answers are renewed (outcome/).
//  4. Every complex moves one place on.
//
// What is left behind are the per-beat tables (beat_tables.h) and the values of the answers (answer_state.h).

/// Called after every 100 new frames. In monitoring a call handles at most one complex; the first call after a move of
/// the signal window only grades the completed block. An error leaves the call, but its complex is done with: the next
/// call goes on with the next one.
void RRst();

}  // namespace ecg
