#pragma once

#include <string>

namespace ecg {

/// Twelve leads whose end fits their beginning: played over and over they make a recording of any length.
struct EndlessSignal {
  /// As the host delivers it.
  std::string signal;
  /// What one round holds. None of it lies in the first or the last ten seconds.
  int ventricular = 0;
  int supraventricular = 0;
  int pauses = 0;
};

/// A quarter of an hour on a ward: a rate that drifts, extrasystoles and pauses, minutes of muscle noise, and
/// electrodes that fall off and are put back.
EndlessSignal WardSignal();

/// A minute of a heart so fast that the tables of beats are full before the day is over.
EndlessSignal RacingSignal();

}  // namespace ecg
