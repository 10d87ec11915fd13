#pragma once

namespace ecg::driver {

// A candidate that comes early and matches the forms poorly is an extrasystole, or else the T wave of complex 1, a P
// wave or noise. An extrasystole is as large as a beat, steep, and has a T wave of its own.

/// In how many leads the candidate is much smaller than the form that it comes closest to in size.
float SmallLeadScoreOfCandidate();

/// See Pass::t_wave_excess.
int TWaveExcessOfCandidate();

/// The verdict, from SmallLeadScore, that excess, the candidate's TWaveLikeness, its matches and its timing.
bool IsFalsePrematureCandidate(int t_wave_excess);

}  // namespace ecg::driver
