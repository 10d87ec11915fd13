#pragma once

namespace ecg::qrs_forms {

/// Makes a beat, whose complex is still in the window, one of a further form: the form counts it, follows it in the
/// leads that are clean, and now and then renews its links to the other forms.
void AddComplexToForm(int beat, int complex, int form);

}  // namespace ecg::qrs_forms
