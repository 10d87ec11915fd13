#pragma once

#include <cstddef>
#include <string>

#include "base/record_file.h"

namespace ecg {

// A pass that can't keep its results ends with an Error.

/// Raises that Error, with the path of the file, unless all went well.
void RequireFileOk(IoResult result, const std::string& path);

/// Appends a record to a file of the working directory, which is made if need be. It takes the place of a last record
/// that was cut short, so that it lies where readers look for it.
void AppendPassRecord(const char* name, const void* record, std::size_t size);

}  // namespace ecg
