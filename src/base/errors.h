#pragma once

#include <stdexcept>
#include <string>

namespace ecg {

/// A failure that ends the running operation. It travels up to the nearest guard: the host's call, the guard
/// around the analysis of a portion, or the guard of one set-up step.
class Error : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

/// A number did not fit where it was stored, or an index lay outside its table.
class RangeError : public Error {
 public:
  RangeError() : Error("Range check error") {}
};

/// Raises a RangeError. Out of line, so that the checks of every table stay one comparison and one branch.
[[noreturn, gnu::cold]] void RaiseRangeError();

}  // namespace ecg
