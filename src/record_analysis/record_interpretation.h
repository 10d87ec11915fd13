#pragma once

namespace ecg {

/// Measures the averaged cycles, judges the rhythm and fills EcgResult. Does nothing yet.
void InterpretRecord();

}  // namespace ecg
