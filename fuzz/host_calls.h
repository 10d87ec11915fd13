#pragma once

#include "fuzz_input.h"

namespace ecg::fuzz {

/// Calls the entry points of a library that has just been loaded, in any order and with any arguments, and with
/// whatever an earlier process has left of the log.
void MakeHostCalls(Input& input);

}  // namespace ecg::fuzz
