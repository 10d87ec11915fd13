#pragma once

#include <map>
#include <string>

#include "fuzz_input.h"

namespace ecg::fuzz {

/// Contents by name.
using Files = std::map<std::string, std::string>;

/// What a recorder in good order leaves, for some patient.
Files DescribeWorkingFiles(Input& input, int lead_count);
/// The same with files that few recorders leave, odd entries in the description, and damage.
Files DescribeOddWorkingFiles(Input& input, int lead_count);

/// A rule base whose elements refer to each other at random, with damage.
Files DescribeRuleFiles(Input& input);

/// Makes these the only files of a directory.
void PutFiles(const std::string& directory, const Files& files);

}  // namespace ecg::fuzz
