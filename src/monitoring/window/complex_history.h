#pragma once

namespace ecg {

/// Enters a complex that is about to be dropped into ComplexHistory. One that is a pacing stimulus is handed to the
/// complex behind it.
void RegisterComplex(int complex);

}  // namespace ecg
