#pragma once

namespace ecg {

// The upkeep of ComplexWindow (complex_window.h). A complex enters at place 0, where it is assembled from the wave
// slots of the leads (complex_assembly.h) and gets its bounds (complex_bounds.h). It moves one place on with every
// beat. One that turns out to be false leaves for ComplexHistory (complex_history.h).

/// Empties the window, the wave slots and what is remembered of the latest beats, and marks the recording as processed
/// in "hol.dta"; raises an Error when that fails. A recording that is processed as a whole (OnlineMode 0) and has no
/// block of signal is refused with ExitCode instead.
void ResetBeatWindow();

/// After the signal window has moved by PortionLength: moves the positions of the complexes and of the wave slots with
/// it. Those that have left the window become none.
void RebaseWindowPositions();

/// Copies complex k - 1 to place k, for k from `oldest` down to `newest`. Only places 1..4 are written.
void ShiftComplexEntries(int oldest, int newest);

/// Matches complexes 0 and 1, as far as they exist, with the forms.
void MatchWindowComplexes();

}  // namespace ecg
