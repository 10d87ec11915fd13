#pragma once

namespace ecg {

/// A parasystolic focus in the ventricles fires at its own pace, whatever the sinus node does. So its beats follow the
/// normal ones at varying intervals, and each other at multiples of one period.
///
/// Looks for that among the ventricular extrasystole `beat` and those of its form before it. What belongs to such a
/// focus, behind the beat too, becomes kParasystolicBeat.
void FindParasystole(int beat);

}  // namespace ecg
