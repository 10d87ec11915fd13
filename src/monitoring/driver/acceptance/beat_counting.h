#pragma once

namespace ecg::driver {

/// Gives complex 1 the next beat number, and enters it into its data block and into the per-beat tables as a normal
/// beat. Tells whether it was entered: in a recording that is processed as a whole, a complex before the first block
/// only gets the number.
bool RegisterLatestBeat();

}  // namespace ecg::driver
