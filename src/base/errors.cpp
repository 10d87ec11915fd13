#include "base/errors.h"

namespace ecg {

void RaiseRangeError() { throw RangeError(); }

}  // namespace ecg
