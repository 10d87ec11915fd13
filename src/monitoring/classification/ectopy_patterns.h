#pragma once

namespace ecg {

/// Marks the pattern that an extrasystole forms with the beats before it: a run, a pair, or every second, third or
/// fourth beat. May change classes, its own too, and ReferenceRR.
void MarkEctopyPattern(int beat, int beat_class);

/// The beat under analysis ends a run: marks a ventricular one as a paroxysm.
void MarkParoxysm();

}  // namespace ecg
